/*
 * Writes a parameter's snapshot storage to a stream and reads it back, from the present layout and
 * from older ones. ReadSnapArray checks the header, builds a new storage, lets Read or ReadOld
 * fill it, and only then exchanges it for the parameter's old one, so a rejected record leaves
 * that one in place. Files of snapshot banks take another path: WriteSnapshotRange and
 * ReadSnapshotRange handle some slots of one bank in an existing storage. Nothing in the stream
 * says where a value ends, so readers must follow the writers' order exactly and also consume what
 * they don't keep.
 */
#include <algorithm>

#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"
#include "model/snapshots/InstrSnapBank.h"
#include "resources/MessageIds.h"
#include "tools/MemoryFile.h"
#include "tools/TMessageText.h"

namespace {

// Bounds the entries of an old record and the values per snapshot in a bank file, before memory is
// reserved for them.
constexpr int32_t kMostEntries = 1 << 20;

bool IsGood(TInOut& stream) { return stream.GetStorage()->IsGood(); }

// The instrument's bank decides, not the storage: values in a slot that it doesn't count as used
// are not written.
bool IsSnapshotUsed(const TSrcVar& parameter, int32_t bank, int32_t snap) {
    const InstrSnapBank* record = parameter.module->mpInstr->mBanks[bank];
    return record && record->mUsed[snap];
}

}  // namespace

// Record: version, entries, parameters, self-iteration; what the parameters are; the banks with their values.

void ISnapArray::Write(TInOut& stream) const {
    // Writes one field for all parameters before the next field begins: with two parameters, both
    // minimums and then both maximums. Read expects the same grouping.
    const auto writeColumn = [&](float Definition::*field) {
        for (int32_t p = 0; p < parameterCount; ++p) stream.WriteFloat(GetDefinition(p).*field);
    };
    stream.WriteInt32(kVersion).WriteInt32(entryCount).WriteInt32(parameterCount).WriteInt32(selfIteration);
    // A single parameter writes neither its present value nor default, min and max here; its
    // clipping is written in any case.
    if (parameterCount > 1) {
        stream.WriteFloatArray(Current(), parameterCount);
        writeColumn(&Definition::defaultValue);
        writeColumn(&Definition::min);
        writeColumn(&Definition::max);
    }
    writeColumn(&Definition::clipping);
    // Four entries of two parameters make eight floats. With one entry, the block above has
    // already covered several parameters.
    if (entryCount > 1) stream.WriteFloatArray(GetValuesToKeep().data(), GetShape().Count());

    stream.WriteInt32(kNumSnapBanks);
    for (int32_t bank = 0; bank < kNumSnapBanks; ++bank) {
        // A bank counts only if both the storage and the instrument have it.
        const bool present = HasArray(bank) && owner->module->mpInstr->mBanks[bank];
        stream.WriteInt32(present);
        if (!present) continue;
        stream.WriteInt32(kNumSnapshots);
        for (int32_t snap = 0; snap < kNumSnapshots; ++snap) {
            const float* stored = IsSnapshotUsed(*owner, bank, snap) ? GetStored(bank, snap) : nullptr;
            // Here 1 means that no values follow. WriteSnapshotRange uses the opposite sense.
            stream.WriteInt32(!stored);
            if (stored) stream.WriteFloatArray(stored, GetShape().Count());
        }
    }
}

void ISnapArray::ReadValue(TInOut& stream, std::vector<float>& values, int32_t count) const {
    values.resize(count);
    // A short read ends the loading, so callers can rely on having count values.
    if (stream.ReadFloatArray(values.data(), count) != count) ThrowResourceError(MessageId::kNotAValidFile);
}

// dense: every slot has a value, and none says that it is absent.
void ISnapArray::ReadBanks(TInOut& stream, bool dense, bool load) {
    std::vector<float> value;
    const int32_t banks = ReadCount(stream, 0, INT32_MAX, sizeof(int32_t));
    for (int32_t bank = 0; bank < banks; ++bank) {
        int32_t present = 0;
        stream.ReadInt32(present);
        if (!present) continue;
        // Banks beyond those known here, and all of them without load, are still read through to
        // reach what comes after.
        const bool keep = load && bank < kNumSnapBanks;
        if (keep && !HasArray(bank)) CreateArray(bank);
        const int32_t snaps = ReadCount(stream, 0, INT32_MAX, sizeof(int32_t));
        for (int32_t snap = 0; snap < snaps; ++snap) {
            // Stays 0 for dense records, which have no such flag, so the values are read at once.
            int32_t absent = 0;
            if (!dense) stream.ReadInt32(absent);
            if (absent) continue;
            // Read before the test below, or the next flag would be taken from the middle of
            // skipped values.
            ReadValue(stream, value, GetShape().Count());
            if (keep && snap < kNumSnapshots) mBanks[bank]->Set(snap, value.data());
        }
    }
}

void ISnapArray::Read(TInOut& stream, int32_t version, bool load) {
    std::vector<float> value;
    if (version >= 4) {
        // The stream brings one field at a time, so each definition is fetched, changed in that
        // field and set again.
        const auto readColumn = [&](float Definition::*field) {
            ReadValue(stream, value, parameterCount);
            for (int32_t p = 0; p < parameterCount; ++p) {
                Definition definition = GetDefinition(p);
                definition.*field = value[p];
                SetDefinition(p, definition);
            }
        };
        if (parameterCount > 1) {
            ReadValue(stream, value, parameterCount);
            std::copy(value.begin(), value.end(), Current());
            readColumn(&Definition::defaultValue);
            readColumn(&Definition::min);
            readColumn(&Definition::max);
        } else if (version < 6) {
            ReadValue(stream, value, 4);  // never meant anything
        }
        // A single parameter has four floats to skip in versions 4 and 5, but one clipping value
        // from version 6 on.
        if (version >= 6) readColumn(&Definition::clipping);
        if (entryCount > 1) ReadCurrent(stream);
    }
    ReadBanks(stream, false, load);
    // Before version 4 the present values stand after the banks, and there are no definitions.
    if (version < 4) ReadCurrent(stream);
}

void ISnapArray::ReadCurrent(TInOut& stream) {
    std::vector<float> value;
    ReadValue(stream, value, GetShape().Count());
    std::copy(value.begin(), value.end(), Current());
}

void ISnapArray::ReadOld(TInOut& stream, bool dense, bool load) {
    if (!dense) {
        // The record brings its own number of entries, which replaces the provisional 2 that
        // ReadSnapArray assumed. This must come before ReadBanks, which takes the size of each
        // value from the shape.
        const int32_t entries = ReadCount(stream, 1, kMostEntries, sizeof(float));
        Reshape({entries, 1}, {0}, nullptr, {});
    }
    ReadBanks(stream, dense, load);
    if (!dense) ReadCurrent(stream);
}

void ReadSnapArray(TSrcVar* parameter, TInOut& stream, bool load) {
    int32_t version = 0, selfIteration = 1;
    SnapShape shape;
    stream.ReadInt32(version);
    if (version < 1 || !IsGood(stream)) ThrowResourceError(MessageId::kNotAValidFile);
    bool several = false;
    if (version == 1) {
        int32_t flag = 0;
        stream.ReadInt32(flag);
        several = flag;
        shape.entries = several ? 2 : 1;
    } else {
        stream.ReadInt32(shape.entries).ReadInt32(shape.parameters);
        if (version >= 5) stream.ReadInt32(selfIteration);
        // Every number of the present values is still to come.
        const int64_t size = int64_t(shape.entries) * shape.parameters * int64_t(sizeof(float));
        // Four entries of two parameters need at least 32 more bytes, so a damaged count is
        // refused before a storage of that size is created.
        if (shape.entries < 1 || shape.parameters < 1 || shape.parameters > kMaxGrowingPorts ||
            size > stream.GetStorage()->GetRemaining())
            ThrowResourceError(MessageId::kNotAValidFile);
    }
    std::unique_ptr<ISnapArray> storage(CreateSnapArray(parameter, shape.entries, shape.parameters));
    // The storage may come out in another shape than the one asked for; reading on would then
    // split the stream at wrong places.
    if (!storage || storage->GetShape() != shape) ThrowResourceError(MessageId::kNotAValidFile);
    storage->selfIteration = selfIteration;
    // One value per snapshot in versions 1 and 2 means the layout without flags for absent slots.
    // Version 1 with several entries also goes to ReadOld, while version 2 with several values
    // goes to Read.
    const bool dense = shape.Count() == 1 && version <= 2;
    if (version == 1 || dense)
        storage->ReadOld(stream, dense, load);
    else
        storage->Read(stream, version, load);
    // Reading needs no lock, as the parameter doesn't refer to the new storage until here. The old
    // one is deleted, so pointers to it must not be kept.
    EnsembleLock lock(*parameter->module->mpEnsemble, kGuiContext);
    delete parameter->snapStorage;
    parameter->snapStorage = storage.release();
}

// ---- One instrument's snapshots, as files of snapshot banks hold them

void ISnapArray::WriteSnapshotRange(TInOut& stream, int32_t first, int32_t end) const {
    stream.WriteInt32(kVersion).WriteInt32(entryCount).WriteInt32(parameterCount).WriteInt32(selfIteration);
    // Slots first to end - 1 of the instrument's current bank. Definitions and present values are
    // left out.
    const int32_t bank = owner->module->mpInstr->GetCurrentBankNumber();
    for (int32_t snap = first; snap < end; ++snap) {
        const float* stored = IsSnapshotUsed(*owner, bank, snap) ? GetStored(bank, snap) : nullptr;
        stream.WriteInt32(stored != nullptr);
        if (stored) stream.WriteFloatArray(stored, GetShape().Count());
    }
}

// The file's values may have another shape: what they lack stays as it was or gets the default.
void ISnapArray::ReadSnapshotRange(TInOut& stream, int32_t first, int32_t count, SnapShape shape) {
    std::vector<float> value, stored;
    for (int32_t snap = first; snap < first + count && IsGood(stream); ++snap) {
        int32_t present = 0;
        stream.ReadInt32(present);
        if (!present) continue;
        ReadValue(stream, value, shape.Count());
        if (snap >= kNumSnapshots || !HasCurrentArray()) continue;
        const int32_t bank = GetCurrentArray();
        // Copied to a vector of its own, so that what the file lacks survives when the slot is
        // set.
        if (const float* old = GetStored(bank, snap)) {
            stored.assign(old, old + GetShape().Count());
        } else {
            stored.clear();
            // Values lie entry by entry, so the remainder is the parameter: with three parameters,
            // i = 4 is parameter 1 of entry 1.
            for (int32_t i = 0; i < GetShape().Count(); ++i) stored.push_back(GetDefault(i % parameterCount));
        }
        // Only the part common to both shapes is taken, each side with its own row length. With
        // two parameters here and three in the file, entry 1, parameter 1 goes from value[4] to
        // stored[3].
        for (int32_t e = 0; e < std::min(entryCount, shape.entries); ++e)
            for (int32_t p = 0; p < std::min(parameterCount, shape.parameters); ++p)
                stored[e * parameterCount + p] = value[e * shape.parameters + p];
        mBanks[bank]->Set(snap, stored.data());
    }
}

void ReadBankFileValues(TSrcVar* parameter, TInOut& stream, int32_t first, int32_t count) {
    constexpr int32_t kOldestVersion = 5;
    int32_t version = 0, selfIteration = 0;
    SnapShape shape;
    stream.ReadInt32(version).ReadInt32(shape.entries).ReadInt32(shape.parameters).ReadInt32(selfIteration);
    const int64_t size = int64_t(shape.entries) * shape.parameters;
    if (version < kOldestVersion || shape.entries < 1 || shape.parameters < 1 || size > kMostEntries)
        ThrowResourceError(MessageId::kUnknownFormat);
    // Without a parameter or storage to receive them, the values are read and dropped below, so
    // that the stream stands at whatever follows this record.
    if (parameter && parameter->snapStorage) {
        parameter->snapStorage->ReadSnapshotRange(stream, first, count, shape);
        return;
    }
    std::vector<float> skipped(size);
    for (int32_t i = 0; i < count && IsGood(stream); ++i) {
        int32_t present = 0;
        stream.ReadInt32(present);
        if (present) stream.ReadFloatArray(skipped.data(), size);
    }
}
