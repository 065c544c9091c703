/*
 * Saves a control parameter as a versioned binary record and restores it, turning the numbers of
 * older records into present values. Fields carry no names or tags, so reading has to follow the
 * order of writing exactly, with the version number deciding which fields exist and in what form.
 * Connection ends are handed to the ensemble's lists as they are read, and snapshot values go into
 * the parameter's snapshot storage. Limits are applied once the plain fields are in, and the heard
 * values of the storage are settled last. The align functions work on values already loaded and
 * move them onto the parameter's step grid.
 */
#include <algorithm>
#include <cmath>
#include <cstring>

#include "model/DocumentHost.h"
#include "model/files/OldModuleRecord.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"
#include "model/snapshots/InstrSnapBank.h"
#include "tools/TInOut.h"

namespace {

// Read compares against this number field by field. A changed layout needs a higher number here
// and a matching branch there, or existing records are read out of place.
constexpr int32_t kVersion = 21;
constexpr uint32_t kIdOffset = 1u << 30;  // keeps the ids of an inserted file apart from those of the ensemble

// Every negative id becomes -1, "no id", and is not shifted. With the offset of an inserted file,
// 5 becomes 1073741829. The sum is unsigned, so it cannot overflow as a signed one would.
int32_t WithOffset(int32_t id, uint32_t offset) { return id < 0 ? -1 : static_cast<int32_t>(id + offset); }

// Reinterprets the bits without converting the number: 0x3F800000 gives 1.0, not 1065353216.0.
float BitsToFloat(int32_t bits) {
    float value;
    std::memcpy(&value, &bits, sizeof value);
    return value;
}

// What an old number means depends on inputs, entries or a resolution that are read later.
float OldSnapshotValue(const TSrcVar& parameter, int32_t old) {
    // Negative numbers are not put aside; they are converted at once.
    return old >= 0 && HoldsOldNumbers(*parameter.module) ? PutOldNumberAside(old) : parameter.LegacyValueToValue(old);
}

// Old records have blocks that no reader needs any more.
void SkipCountedInts(TInOut& stream) { SkipInts(stream, ReadCount(stream, 0, INT32_MAX, sizeof(int32_t))); }

}  // namespace

// Optional parts are preceded by a word of 0 or 1, which tells Read whether the part follows.
void TSrcVar::Write(TInOut& stream) {
    const EnsembleLock lock(*module->mpEnsemble, kGuiContext);            // a copy is made while MIDI and OSC move it
    const bool whole = module->mpInstr->mStreamMode == TInstr::kWriting;  // with its instrument
    stream.WriteInt32(kVersion);
    stream.WriteInt32(sender != nullptr);
    if (sender) sender->Write(stream);
    stream.WriteInt32(receiver != nullptr);
    if (receiver) receiver->Write(stream);
    stream.WriteFloat(defaultValue).WriteInt32(snapIsolate).WriteInt32(softTakeover);
    stream.WriteInt32(snapStorage != nullptr);
    if (snapStorage) {
        snapStorage->Write(stream);
        stream.WriteInt32(module->mpInstr->GetCurrentBankNumber());
    }
    // With a single snapshot value, that value in the storage is the one written, instead of the
    // parameter's own.
    const bool isSingle = snapStorage && snapStorage->GetShape().Count() == 1;
    stream.WriteFloat(isSingle ? snapStorage->GetValuesToKeep()[0] : GetValueToKeep())
        .WriteInt32(midiNumber)
        .WriteDouble(step)
        .WriteInt32(positionMin)
        .WriteInt32(resolution);
    stream.WriteFloat(rangeMin).WriteFloat(rangeMax);
    // The automation id goes along only with the whole instrument; a module written by itself gets
    // -1. The send id below follows the same rule with 0.
    stream.WriteInt32(whole ? automationId : -1).WriteInt32(automationDisabled).WriteInt32(disableMidiOut);
    stream.WriteInt32(continuous).WriteInt32(snapOption);
    stream.WriteInt32(oscRecord != nullptr);
    if (oscRecord) oscRecord->Write(stream);
    stream.WriteInt32(switchOffEnabled)
        .WriteInt32(whole ? sendId : 0)
        .WriteInt32(perSecondValue)
        .WriteInt32(perSecondOn);
    stream.WriteInt32(snapValueOption).WriteInt32(alwaysUseInstrumentSendChannel);
    stream.WriteInt8(noICSendMenuEntry).WriteInt8(static_cast<int8_t>(clippingBehavior));
    // Only a copy carries this block, and nothing in the fields before it announces it. Read
    // expects it when a paste target is set, so the two conditions have to go together.
    if (snapStorage && module->mpEnsemble->mCopying) {
        const std::vector<float> heard = snapStorage->CopyHeard();
        stream.WriteFloatArray(heard.data(), static_cast<int32_t>(heard.size()));
    }
}

void TSrcVar::Read(TInOut& stream) {
    TEnsemble& ensemble = *module->mpEnsemble;
    const bool keep = module->mpInstr->KeepsReadSnapshots();
    // Ids stay as they are when a whole ensemble is read or a copy is pasted; otherwise they are
    // moved out of the way of those in use.
    const uint32_t offset =
        ensemble.mApp->GetFileOperation() == kReadingEnsemble || ensemble.mPasteTarget ? 0 : kIdOffset;
    int32_t version = 0, flag = 0;
    stream.ReadInt32(version);

    // From version 21 both ends stand at the front. Before that only the sender does, and the
    // receiver follows after softTakeover.
    if (version >= 21) {
        stream.ReadInt32(flag);
        if (flag) ReadSender(stream, offset);
        stream.ReadInt32(flag);
        if (flag) ReadReceiver(stream, offset);
    } else {
        ReadOldSender(stream, offset);
    }
    // Up to version 5 the default is an integer from 0 to 127000, so 63500 becomes 0.5.
    if (version <= 5) {
        int32_t thousandths = 0;
        stream.ReadInt32(thousandths);
        defaultValue = static_cast<float>(thousandths) / 127000.0f;
    } else {
        stream.ReadFloat(defaultValue);
    }
    stream.ReadInt32(snapIsolate).ReadInt32(softTakeover);
    if (version <= 20) ReadOldReceiver(stream, version, offset);
    if (version >= 16)
        ReadSnapshots(stream, keep);
    else
        ReadOldSnapshots(stream, version, keep);

    if (version >= 3) {
        // Versions 3 to 5 hold an integer in this place. It goes to stepCursor, and value stays as
        // it was.
        if (version <= 5)
            stream.ReadInt32(stepCursor);
        else
            stream.ReadFloat(value);
        stream.ReadInt32(midiNumber).ReadDouble(step).ReadInt32(positionMin).ReadInt32(resolution);
    }
    // Fields that a record is too old to have keep what the parameter held before.
    if (version >= 4) stream.ReadFloat(rangeMin).ReadFloat(rangeMax);
    if (version >= 5) stream.ReadInt32(automationId).ReadInt32(automationDisabled).ReadInt32(disableMidiOut);
    if (version >= 8) stream.ReadInt32(continuous);
    // For a Snap Value these two words are its own switches: value clipping goes off and the event
    // at store goes on. This has to come after both words have been read, or the old contents
    // would win.
    if (module->mType == ModuleType::kSnapValue && version <= 19) {
        disableMidiOut = 0;
        continuous = 1;
    }
    if (version >= 9) {
        stream.ReadInt32(snapOption).ReadInt32(flag);
        if (flag) {
            if (!oscRecord) oscRecord = new OscTargetList(this);
            oscRecord->Read(stream);
        }
    }
    if (version >= 10) stream.ReadInt32(switchOffEnabled);
    if (version >= 11) stream.ReadInt32(sendId);
    if (version >= 12) stream.ReadInt32(perSecondValue).ReadInt32(perSecondOn);
    // This guess from the module's file version counts only for records below version 14; later
    // ones overwrite it with their own word.
    snapValueOption = module->mType == ModuleType::kSnapValue && module->mFileVersion < 354;
    if (version >= 14) stream.ReadInt32(snapValueOption);
    if (version >= 17) stream.ReadInt32(alwaysUseInstrumentSendChannel);
    int8_t byte = 0;
    if (version >= 18) stream.ReadInt8(byte);
    noICSendMenuEntry = byte != 0;
    // A record without this byte gets 1, clipping. A byte outside 0 to 2 becomes 0, so 3 means no
    // clipping.
    byte = 1;
    if (version >= 19) stream.ReadInt8(byte);
    clippingBehavior = byte >= 0 && byte <= 2 ? byte : 0;

    // Needs the range and the step from the stream, so it cannot move further up.
    LimitReadValues();
    // The parameter now has a value of its own, but no remote knob has been touched yet, so
    // kNoValueYet no longer fits.
    lastRemoteValue = kNoRemoteValue;
    if (!snapStorage) return;
    snapStorage->UpdateParamFlags();
    // The copy provides a buffer of the right size. A paste fills it from the stream, a record
    // with values sets it to kAnything, and in the remaining case it goes back unchanged.
    std::vector<float> heard = snapStorage->CopyHeard();
    const bool hasValues = version >= 16 || snapStorage->entryCount == 1;
    if (ensemble.mPasteTarget)
        stream.ReadFloatArray(heard.data(), static_cast<int32_t>(heard.size()));
    else if (hasValues)
        std::ranges::fill(heard, ISnapArray::kAnything);
    snapStorage->PutHeard(heard.data());
}

// A damaged file must not make a control that divides by zero or points behind its entries.
void TSrcVar::LimitReadValues() {
    // These types keep numbers outside 0..1: a value of 1.5 stays for them and becomes 1 for the
    // others.
    const bool anyNumber = module->mType == ModuleType::kSnapValue || module->mType == ModuleType::kSnapValueArray ||
                           module->mType == ModuleType::kICReceive;
    for (float* x : {&value, &defaultValue}) {
        // Comes before the clamp, because std::clamp lets NaN through.
        if (!std::isfinite(*x)) *x = 0;
        if (!anyNumber) *x = std::clamp(*x, 0.0f, 1.0f);
    }
    if (!std::isfinite(rangeMin)) rangeMin = 0;
    if (!std::isfinite(rangeMax)) rangeMax = 1;
    resolution = std::max(resolution, 1);
    // Uses the range repaired above. A range of 0 to 10 gives a step of about 0.079; an empty
    // range gives 1, as a step of 0 would be divided by later.
    if (!std::isfinite(step) || step <= 0) step = rangeMax != rangeMin ? std::fabs(rangeMax - rangeMin) / 127 : 1;
}

// ---- Connections. Every end waits in the ensemble's lists until all are read.

void TSrcVar::ReadSender(TInOut& stream, uint32_t offset) {
    // An end that exists already is reused and filled anew.
    if (!sender) sender = new SenderSrcVarConnection(this);
    ReadEnd(*sender, stream, offset);
    module->mpEnsemble->mEnsCom->RegisterSender(this);
}

void TSrcVar::ReadReceiver(TInOut& stream, uint32_t offset) {
    if (!receiver) receiver = new ReceiverSrcVarConnection(this);
    ReadEnd(*receiver, stream, offset);
    module->mpEnsemble->mEnsCom->RegisterReceiver(this);
}

// An end's own id and the ids of its peers move by the same offset, so ends that were linked in
// the file still find each other.
void TSrcVar::ReadEnd(SrcVarConnection& end, TInOut& stream, uint32_t offset) {
    end.Read(stream);
    end.id = WithOffset(end.id, offset);
    for (int32_t& peerId : end.peerIds) peerId = WithOffset(peerId, offset);
}

void TSrcVar::ReadOldSender(TInOut& stream, uint32_t offset) {
    int32_t id = -1, listed = 0;
    const int32_t type = module->mType;
    // Old records hold an id but do not say which ends exist; that follows from the module's type.
    // The two words are read for every type to keep the stream in place.
    if (!sender && (type == ModuleType::kControllerOut || type == ModuleType::kLamp || type == ModuleType::kMeter ||
                    type == ModuleType::kMultiPicture))
        sender = new SenderSrcVarConnection(this);
    if (!receiver && type == ModuleType::kController) receiver = new ReceiverSrcVarConnection(this);
    stream.ReadInt32(id).ReadInt32(listed);
    SetSenderId(WithOffset(id, offset));
    if (sender && listed) module->mpEnsemble->mEnsCom->RegisterSender(this);
}

void TSrcVar::ReadOldReceiver(TInOut& stream, int32_t version, uint32_t offset) {
    constexpr size_t kMostIds = 16;
    int32_t flag = 0;
    stream.ReadInt32(flag);
    if (!flag) return;
    // Version 15 brought the block that the present format still uses; older records have a plain
    // list of ids.
    if (version >= 15) {
        ReadReceiver(stream, offset);
        return;
    }
    if (!receiver) receiver = new ReceiverSrcVarConnection(this);
    SkipInts(stream, 1);
    const int32_t count = ReadCount(stream, 0, INT32_MAX, sizeof(int32_t));
    for (int32_t i = 0; i < count; ++i) {
        int32_t id = 0;
        stream.ReadInt32(id);
        // Ids beyond the sixteenth are still read from the stream and then dropped, so that the
        // next field is found.
        if (receiver->peerIds.size() < kMostIds) receiver->AddPeerId(WithOffset(id, offset));
    }
    module->mpEnsemble->mEnsCom->RegisterReceiver(this);
}

// ---- Snapshots

void TSrcVar::ReadSnapshots(TInOut& stream, bool keep) {
    int32_t present = 0;
    stream.ReadInt32(present);
    if (!present) return;
    // The values are passed over by keep, but the block is read either way because other fields
    // follow it.
    ReadSnapArray(this, stream, keep);
    SkipInts(stream, 1);  // the instrument's bank
    UpdateSnapshotEntry();
}

void TSrcVar::ReadOldSnapshots(TInOut& stream, int32_t version, bool keep) {
    // Modules of these kinds have a snapshot block in their old records even where the parameter
    // has no storage now. It must be skipped, or everything after it is read from the wrong place.
    const bool hasLegacyBlock = (module->mType == ModuleType::kMultiText && module->mFileVersion <= 331) ||
                                (module->mType == ModuleType::kMultiPicture && version <= 12) ||
                                module->mType == ModuleType::kSnapshot;
    if (version <= 5) {
        if (snapStorage)
            ReadOldestValues(stream);
        else if (hasLegacyBlock)
            SkipCountedInts(stream);
        return;
    }
    if (!snapStorage) {
        if (!hasLegacyBlock) return;
        // An item is one word and a counted list, so it takes at least two ints.
        const int32_t items = ReadCount(stream, 0, INT32_MAX, 2 * sizeof(int32_t));
        for (int32_t i = 0; i < items; ++i) {
            SkipInts(stream, 1);
            SkipCountedInts(stream);
        }
        SkipInts(stream, 1);
        return;
    }
    const int32_t banks = ReadCount(stream, 0, INT32_MAX, sizeof(int32_t));
    for (int32_t i = 0; i < banks; ++i) {
        int32_t bank = -1;
        stream.ReadInt32(bank);
        // An unused bank is just this -1, with no count or values behind it.
        if (bank == -1) continue;
        keep = keep && bank >= 0 && bank < kNumSnapBanks;
        if (keep && !snapStorage->HasArray(bank)) snapStorage->CreateArray(bank);
        // Without a target the numbers are still read, then dropped.
        float* values = keep ? snapStorage->GetValues(bank) : nullptr;
        const int32_t count = ReadCount(stream, 0, INT32_MAX, sizeof(int32_t));
        for (int32_t snap = 0; snap < count; ++snap) {
            int32_t bits = 0;
            stream.ReadInt32(bits);
            // Version 6 stores old integers, versions 7 to 15 the bits of a float.
            if (values && snap < kNumSnapSlots)
                values[snap] = version == 6 ? OldSnapshotValue(*this, bits) : BitsToFloat(bits);
        }
    }
    SkipInts(stream, 1);  // the instrument's bank
    UpdateSnapshotEntry();
}

// These records know one list of values without banks; it goes into the current array.
void TSrcVar::ReadOldestValues(TInOut& stream) {
    float* values = snapStorage->GetValues(snapStorage->GetCurrentArray());
    const int32_t count = ReadCount(stream, 0, INT32_MAX, sizeof(int32_t));
    for (int32_t snap = 0; snap < count; ++snap) {
        int32_t old = 0;
        stream.ReadInt32(old);
        if (values && snap < kNumSnapSlots) values[snap] = OldSnapshotValue(*this, old);
    }
    // Slots that the record does not mention get 0: with a count of 10, clearing starts at slot
    // 10.
    for (int32_t snap = count; values && snap < kNumSnapshots; ++snap) values[snap] = 0;
}

// ---- Values of old records

float TSrcVar::LegacyValueToValue(int32_t old) const {
    int32_t position = old;
    if (module->mType == ModuleType::kFader || module->mType == ModuleType::kXY) {
        // Scales 0..127000 to the positions and rounds: with a resolution of 100, 63500 gives 50.
        // The clamp works on doubles before the cast, where a number too large for an int would be
        // undefined.
        position = static_cast<int32_t>(std::clamp(old * (resolution / 127000.0) + 0.5, 0.0, double(resolution)));
    } else if (module->mType == ModuleType::kSwitch || module->mType == ModuleType::kSwitch2x2) {
        // From 1000 on, switch numbers count in thousands, so 3000 means 3.
        if (old >= 1000) position = old / 1000;
        // With one input, 0 becomes position 1 and anything else 0. With any other number of
        // inputs the position moves up by one, 3 to 4, and the limit keeps that from overflowing.
        position = module->mNumInPorts == 1 ? position == 0 : std::min(position, INT32_MAX - 1) + 1;
    }
    return PositionToValue(position);
}

void TSrcVar::AlignStoredValues() {
    const int32_t steps = GetStepCount();
    const double range = std::fabs(rangeMax - rangeMin);
    // First the step is made to fit the range a whole number of times. With a range of 1, a step
    // of 0.3 and a count of 3, it becomes 0.3333.
    if (std::fabs(range / step - steps) > 0.001) step = range / steps;
    for (int32_t bank = 0; snapStorage && bank < kNumSnapBanks; ++bank) {
        const InstrSnapBank* record = module->mpInstr->mBanks[bank];
        float* values = snapStorage->GetValues(bank);
        // Only slots in use are aligned, and -1 is left alone because it is a mark and not a
        // value.
        for (int32_t snap = 0; record && values && snap < kNumSnapshots; ++snap)
            if (record->mUsed[snap] && values[snap] != -1) values[snap] = AlignToStep(values[snap]);
    }
    value = AlignToStep(value);
}

// Returns x itself when its position already lies on a step, so such values do not drift.
float TSrcVar::AlignToStep(float x) const {
    const float onPosition = PositionToValue(ValueToPosition(x));
    const float wanted = QuantizeToStep(onPosition);
    if (wanted == NormalizedToRange(onPosition)) return x;
    // Just under one position of the finer grid: for 127 positions and fewer steps, about 0.00787.
    // The lower neighbour is tried first, both held to 0..1.
    const float gap = 0.999f / static_cast<float>(std::max(GetStepCount(), resolution));
    for (const float candidate : {std::max(x - gap, 0.0f), std::min(x + gap, 1.0f)})
        if (NormalizedToRange(candidate) == wanted) return candidate;
    // Neither neighbour gives the wanted step, so the value stays.
    return x;
}

// Aligns one slot of the current array, for faders and XY modules only. The index is used as it
// comes, so the caller must pass an existing slot.
void TSrcVar::AlignSnapshotValue(int32_t index) {
    float* values = snapStorage ? snapStorage->GetValues(snapStorage->GetCurrentArray()) : nullptr;
    const bool glides = module->mType == ModuleType::kFader || module->mType == ModuleType::kXY;
    if (values && glides && values[index] != -1) values[index] = AlignToStep(values[index]);
}
