/*
 * Reads and writes the snapshots of one bank as a stream: a signature and version, the snapshots'
 * names and settings, then one record per module with its values. Loading passes over the data
 * twice. ReadCheckedCount first runs everything through ReadBank without an instrument, so damage
 * shows before a slot is touched, and seeks back; ReadBankUndoable then reads into the current
 * bank and registers the former contents with the command history. The version picks the layout at
 * each level, and a record whose module isn't found is still read to its end to keep the stream in
 * step.
 */
#include "model/snapshots/SnapBankFile.h"

#include <algorithm>
#include <map>
#include <stdexcept>

#include "engine/EngineHold.h"
#include "gp/Messages.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/ForEachStorage.h"
#include "model/snapshots/InstrSnapCommands.h"
#include "resources/MessageIds.h"
#include "tools/TFile.h"
#include "tools/TInOut.h"
#include "tools/TMessageText.h"

// Files with the snapshots of one bank.

void ReadFileHeaderOrThrow(TInOut& stream);

namespace {

constexpr const char* kSignature = "PlumbSwiftOrchardLantern-WhisperBrassFoxOnHill";
// Stamped into new files and the highest version accepted when reading.
constexpr int32_t kNewestVersion = 426;
constexpr int32_t kFirstSnapId = 10000;
// 20 bytes: three integers and a float take 16, and the remaining 4 are counted for the name, even
// an empty one.
constexpr int32_t kShortestSnapshot = 5 * sizeof(int32_t);

bool AskForNewBank() {
    const char* question = "Not enough storage locations in this bank! Load into a new bank?";
    return ShowMessageBox(question, kButtonsYesNoCancel) == kButtonYes;
}

// From version 342 on the fields come in the order in which WriteSnapBankFile writes them, so the
// two must change together.
void ReadSnapshot(TInOut& stream, int32_t version, InstrSnapBank& bank, int32_t slot) {
    if (version < 342) return bank.ReadPackedSnapshot(stream, slot);
    stream.ReadStr(bank.mNames[slot]);
    stream.ReadInt32(bank.mUnisonVoices[slot]).ReadInt32(bank.mMinUnisonVoices[slot]).ReadInt32(bank.mUsed[slot]);
    stream.ReadFloat(bank.mUnisonSpread[slot]);
}

// Takes null as well, so callers can pass a module's parameter on without checking it first.
TSrcVar* WithValues(TSrcVar* parameter) {
    return parameter && parameter->snapStorage && parameter->snapStorage->HasCurrentArray() ? parameter : nullptr;
}

// Finds the module that a record belongs to. Old files have several modules under one id.
class ModuleFinder {
public:
    // Without an instrument it finds none.
    ModuleFinder(const TInstr* instrument, int32_t version) : mInstrument(instrument), mVersion(version) {}

    // Call this once per record, in file order, because before version 346 each call counts the id
    // up. The first record of an id goes to the module with that snapshot number, later ones
    // through mSnapIdRemap. The third record of id 5 has repetition 2, passes the first remap
    // entry for 10005 and takes the second.
    TSModul* Find(int32_t id) {
        if (!mInstrument) return nullptr;
        int32_t repetition = mVersion < 346 ? mSeen[id]++ : 0;
        if (repetition == 0) {
            for (TSModul* module : *mInstrument->mSnapModules)
                if (WithValues(module->mpParamX) && module->GetSnapshotNumber() == id) return module;
            return nullptr;
        }
        // The countdown runs only on entries with a matching old id, since && skips it for the
        // others.
        for (const auto& [oldId, newId] : mInstrument->mSnapIdRemap)
            if (oldId == id + kFirstSnapId && --repetition == 0) return mInstrument->mModule->FindBySnapId(newId);
        return nullptr;
    }

private:
    const TInstr* mInstrument;
    int32_t mVersion;
    std::map<int32_t, int32_t> mSeen;
};

// One number per snapshot: a position in the oldest files, else the value.
void ReadOldValues(TInOut& stream, int32_t version, TSrcVar* parameter, int32_t first, int32_t count) {
    // Stays null when the parameter is missing or has no current array; the loop below then only
    // moves the stream on.
    float* values =
        WithValues(parameter) ? parameter->snapStorage->GetValues(parameter->snapStorage->GetCurrentArray()) : nullptr;
    for (int32_t slot = first; slot < first + count; ++slot) {
        int32_t position = 0;
        float value = 0;
        if (version < 320)
            stream.ReadInt32(position);
        else
            stream.ReadFloat(value);
        // Comes after the read, so a skipped slot still uses up its number in the stream.
        if (!values || slot >= kNumSnapshots) continue;
        // Before version 260 a fader's position is scaled up first: 7 becomes 7000, then is
        // converted to a value.
        if (version < 260 && parameter->module->mType == ModuleType::kFader) position *= 1000;
        values[slot] = version < 320 ? parameter->LegacyValueToValue(position) : value;
        if (version < 346) parameter->AlignSnapshotValue(slot);
    }
}

void ReadOldModule(TInOut& stream, int32_t version, ModuleFinder& finder, int32_t first, int32_t count) {
    constexpr int32_t kIdOffset = 2000, kTwoParameters = 100000;
    int32_t id = 0;
    stream.ReadInt32(id);
    // An id of 2005 gives 5, and 102005 gives 100005, which means module 5 with two parameters.
    // Anything below the offset becomes 0 instead of negative.
    id = std::max(id, kIdOffset) - kIdOffset;
    const bool hasTwo = id >= kTwoParameters;
    const TSModul* module = finder.Find(hasTwo ? id - kTwoParameters : id);
    ReadOldValues(stream, version, module ? module->mpParamX : nullptr, first, count);
    if (hasTwo) ReadOldValues(stream, version, module ? module->mpParamY : nullptr, first, count);
}

// The flag for a second parameter stands behind the values of the first, so it can't be read
// earlier.
void ReadModule(TInOut& stream, ModuleFinder& finder, int32_t first, int32_t count) {
    int32_t id = 0, hasTwo = 0;
    stream.ReadInt32(id);
    const TSModul* module = finder.Find(id);
    ReadBankFileValues(module ? module->mpParamX : nullptr, stream, first, count);
    stream.ReadInt32(hasTwo);
    if (hasTwo) ReadBankFileValues(module ? module->mpParamY : nullptr, stream, first, count);
}

// Without an instrument everything is read and nothing kept.
void ReadBank(TInOut& stream, int32_t version, TInstr* instrument, int32_t slot, int32_t count) {
    InstrSnapBank surplus(0, false);  // takes what has no slot
    // The stream's state is tested on each round, so a count larger than the file doesn't keep the
    // loop running to its end.
    for (int32_t i = slot; i < slot + count && stream.GetStorage()->IsGood(); ++i)
        ReadSnapshot(stream, version, instrument && i < kNumSnapshots ? *instrument->mCurrentBank : surplus,
                     i < kNumSnapshots ? i : 0);

    const int32_t modules = ReadCount(stream, 0, INT32_MAX, 0);
    ModuleFinder finder(instrument, version);
    for (int32_t i = 0; i < modules && stream.GetStorage()->IsGood(); ++i) {
        if (version >= 405)
            ReadModule(stream, finder, slot, count);
        else if (version <= 401)
            ReadOldModule(stream, version, finder, slot, count);
        else
            break;  // these versions wrote no values
    }
}

// The number of snapshots, once the file is known to be whole.
int32_t ReadCheckedCount(TInOut& stream, int32_t version) {
    // On success the stream stands just behind the count, ready for ReadBank to run again. A bad
    // stream and a caught logic_error both fall through to the throw at the end; other exceptions
    // pass unchanged.
    try {
        const int32_t count = ReadCount(stream, 0, INT32_MAX, version >= 342 ? kShortestSnapshot : 2 * sizeof(int32_t));
        const int64_t start = stream.GetStorage()->Tell();
        ReadBank(stream, version, nullptr, 0, count);
        if (stream.GetStorage()->IsGood()) {
            stream.GetStorage()->Seek(start);
            return count;
        }
    } catch (const std::logic_error&) {  // every kind of damage has the one text
    }
    ThrowResourceError(MessageId::kUnknownFormat);
}

// All that lies between the file's header and the number of snapshots.
int32_t ReadBankVersion(TInOut& stream) {
    TStr signature, ignored;
    int32_t version = 0;
    // The two ignored strings are the bank's name and the empty string that WriteSnapBankFile puts
    // there.
    stream.ReadStr(signature).ReadStr(ignored).ReadStr(ignored).ReadInt32(version);
    // The signature is judged before the upper limit, so a foreign file is reported as unknown,
    // not as one from a newer program.
    if (signature.Text() != kSignature || version < 1) ThrowResourceError(MessageId::kUnknownFormat);
    if (version > kNewestVersion) ThrowResourceError(MessageId::kNewerProgram);
    return version;
}

}  // namespace

void CheckSnapBankFile(TInOut& stream) {
    ReadFileHeaderOrThrow(stream);
    ReadCheckedCount(stream, ReadBankVersion(stream));
}

// Skips the full check of ReadCheckedCount, so that a file cut short still gives its names. Names
// are appended, and after an exception the result depends on whether the vector holds any, so it
// must come in empty.
bool ReadSnapshotNames(const ZA::GP::FileName& file, std::vector<std::string>& names) {
    constexpr int32_t kMostNames = 127;
    try {
        TFile stream;
        stream.OpenRead(file);
        ReadFileHeaderOrThrow(stream);
        const int32_t version = ReadBankVersion(stream);
        const int32_t count = ReadInt(stream);
        if (count < 0 || !stream.GetStorage()->IsGood()) return false;
        // Slot 0 serves as scratch space for every snapshot; only its name is kept.
        InstrSnapBank bank(0, false);
        for (int32_t i = 0; i < std::min(count, kMostNames); ++i) {
            ReadSnapshot(stream, version, bank, 0);
            // Tested before the name is added, so a snapshot that was cut off leaves no partial
            // name.
            if (!stream.GetStorage()->IsGood()) break;
            names.push_back(bank.mNames[0].Text());
        }
        return true;
    } catch (const std::exception&) {
        return !names.empty();
    }
}

// Returns the number of snapshots in the file, or 0 when the user declines a new bank or none is
// created.
int32_t TInstr::LoadSnapBankFile(TInOut& stream, int32_t slot, bool header) {
    if (header) ReadFileHeaderOrThrow(stream);
    const int32_t version = ReadBankVersion(stream);
    const int32_t count = ReadCheckedCount(stream, version);
    // Subtracting on this side can't overflow, while slot + count could with a huge count.
    const bool isTooLong = count > kNumSnapshots - slot;
    if (isTooLong && !AskForNewBank()) return 0;
    int32_t loaded = 0;
    RunGroup(*mEnsemble->mCommandManager, "Load Snapshot Bank", [&] {
        // Created inside the group, so that the new bank and its contents belong to one step of
        // the history. It has to come before the read, which fills whichever bank is current.
        if (isTooLong && !CreateNewSnapBank(kGuiContext)) return;
        loaded = count;
        ReadBankUndoable(stream, version, isTooLong ? 0 : slot, count);
    });
    return loaded;
}

// The file is read into the slots at once. Then the history is given what was there.
void TInstr::ReadBankUndoable(TInOut& stream, int32_t version, int32_t first, int32_t count) {
    const EngineHold hold(*mEnsemble);
    CommandManager& history = *mEnsemble->mCommandManager;
    const int32_t bank = GetCurrentBankNumber(), end = std::min(first + count, kNumSnapshots);
    std::vector<std::pair<ISnapArray*, SnapValues>> values;
    std::vector<SnapSlotRecord> records;
    for (int32_t slot = first; slot < end; ++slot) {
        // The record is taken before an unused slot is reset, so the history gets what the slot
        // really held.
        records.push_back(SnapSlotRecord::Of(*mCurrentBank, slot));
        if (!records.back().used) SnapSlotRecord().PutInto(*mCurrentBank, slot);
        // Old values are stored slot by slot, and within a slot in module order; the registering
        // loop below relies on exactly this order.
        for (const TSModul* module : *mSnapModules)
            ForEachStorage(*module, [&](ISnapArray& it) { values.emplace_back(&it, it.CopyStored(bank, slot)); });
    }
    ReadBank(stream, version, this, first, count);
    auto value = values.begin();
    for (int32_t slot = first; slot < end; ++slot) {
        history.Register(new ReplaceSnapCommand(this, "Load Snapshot", bank, slot, records[slot - first]));
        // Each slot has the same number of storages: 12 values for 3 slots make 4 per slot. With
        // no slots the outer loop doesn't run, so nothing is divided by zero.
        for (size_t i = 0; i < values.size() / records.size(); ++i, ++value)
            value->first->RegisterStored(bank, slot, std::move(value->second));
    }
}

void TInstr::WriteSnapBankFile(TInOut& stream) const {
    const InstrSnapBank& bank = *mCurrentBank;
    // Unused slots before the last used one are written too, which keeps positions intact: with
    // slot 4 as the last, five snapshots go out.
    const int32_t count = bank.GetLastUsedSnapshot() + 1;
    stream.WriteStr(kSignature).WriteStr(bank.mName).WriteStr("").WriteInt32(kNewestVersion).WriteInt32(count);
    for (int32_t slot = 0; slot < count; ++slot) {
        stream.WriteStr(bank.mNames[slot]).WriteInt32(bank.mUnisonVoices[slot]).WriteInt32(bank.mMinUnisonVoices[slot]);
        stream.WriteInt32(bank.mUsed[slot]).WriteFloat(bank.mUnisonSpread[slot]);
    }
    stream.WriteInt32(mSnapModules->Count());
    for (const TSModul* module : *mSnapModules) {
        // Only XY modules write a second parameter; the flag written after the first one's values
        // tells ReadModule whether to expect it.
        const TSrcVar* second = module->mType == ModuleType::kXY ? module->mpParamY : nullptr;
        stream.WriteInt32(module->GetSnapshotNumber());
        module->mpParamX->snapStorage->WriteSnapshotRange(stream, 0, count);
        stream.WriteInt32(second != nullptr);
        if (second) second->snapStorage->WriteSnapshotRange(stream, 0, count);
    }
}
