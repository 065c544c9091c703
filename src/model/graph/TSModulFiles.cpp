// Modules in streams: one record each, then their ports, then their children.

#include <algorithm>
#include <utility>

#include "engine/AudioEngine.h"
#include "media/files/THDStreaming.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TRecordBuffer.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "model/DocumentHost.h"
#include "model/catalogue/ModuleDefinition.h"
#include "model/files/ModuleStream.h"
#include "model/files/OldModuleRecord.h"
#include "model/graph/K5XData.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/TypeData.h"
#include "model/instruments/OscConnections.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "model/records/UserPictures.h"
#include "model/snapshots/ISnapArray.h"
#include "resources/MessageIds.h"
#include "tools/TInOut.h"
#include "tools/TMessageText.h"

namespace {

// Writes a module and its subtree to a stream and reads them back, for files and for copies.
// WriteToStream prepares numbers and marks through WriteScope, then WriteStructure recurses: a
// module's record, its ports, its children. ReadStructure follows the same path, and ReadChild
// undoes a child that fails halfway. Fields carry no tags, so both sides must keep the same order,
// and mFileVersion decides which fields a reader expects. While an instrument passes through, its
// mStreamMode tells the modules inside whether snapshot ids belong in the stream. Wires are
// restored by a separate walk, RestoreWiresTree.
bool IsTape(int32_t type) { return type == ModuleType::kMonoTape || type == ModuleType::kStereoTape; }
bool IsTable(int32_t type) { return type == ModuleType::kAudioTable || type == ModuleType::kEventTable; }
// Must name the same types for which AllocateGrainBuffers creates mpGrainSettings, because
// WriteRecord dereferences it for these types without a test.
bool StoresGrainSettings(int32_t type) { return type == ModuleType::kGrainCloud || type == ModuleType::kCloudDelay; }

// The instrument's snapshots go with its controls only while the instrument itself is in the stream.
class StreamModeScope {
public:
    // Takes a null module too; WriteStructure passes null for a partial copy, and the scope then
    // changes nothing.
    StreamModeScope(const TSModul* module, TInstr::StreamMode mode)
        : mInstrument(module && module->mType == ModuleType::kInstrument ? module->mpInstr : nullptr) {
        if (mInstrument) mInstrument->mStreamMode = mode;
    }
    // Runs on exceptions as well, so a failed read leaves the instrument idle. It sets kIdle and
    // not the earlier mode, so two scopes for one instrument must not nest.
    ~StreamModeScope() {
        if (mInstrument) mInstrument->mStreamMode = TInstr::kIdle;
    }
    StreamModeScope(const StreamModeScope&) = delete;
    StreamModeScope& operator=(const StreamModeScope&) = delete;

private:
    TInstr* mInstrument;
};

}  // namespace

// ---- What belongs to the type

// The take that no file has goes with copies only.
enum TapeMedium : int32_t { kInMemory, kOnDisk, kWithTake };

// The slot after the medium holds either the length in seconds or a zero that announces a path. A
// tape of 12500 ms gives 12, 12 without a file and 0, path, 12 with one.
static void WriteTape(TInOut& stream, const TSModul& module) {
    const TRecordBuffer& tape = *module.mpRecBuffer;
    // At least 1, since a tape of 500 ms would otherwise give 0, which the reader takes as the
    // sign of a path.
    const int32_t seconds = std::max(tape.GetLengthMs() / 1000, 1);
    // A take decides the medium even for a tape on disk; the path of its file is still written
    // below.
    const bool hasTake = module.mpEnsemble->mCopying && tape.HasUnsavedTake();
    stream.WriteInt32(hasTake ? kWithTake : tape.isOnDisk ? kOnDisk : kInMemory);
    if (const std::string& file = (tape.isOnDisk ? tape.fileName : tape.keptFile).GetPath(); !file.empty())
        stream.WriteInt32(0).WriteStr(file);
    else
        stream.WriteInt32(seconds);
    // Behind a path this is the only place where the length is stored.
    stream.WriteInt32(seconds);
    if (hasTake) tape.WriteTake(stream);
}

static void ReadTape(TInOut& stream, TSModul& module) {
    constexpr int32_t kLongest = 3600;  // seconds
    const int32_t version = module.mFileVersion;
    // The medium word exists from version 263 on; older tapes count as in memory.
    const int32_t medium = version >= 263 ? ReadInt(stream) : kInMemory;
    float oldLength = 0;
    // Before version 264 the length was a float. 0.5 becomes 0 below, so a path is read next, and
    // 7200 is cut to 3600.
    if (version < 264) stream.ReadFloat(oldLength);
    const int32_t length = version >= 264   ? std::clamp(ReadInt(stream), 0, kLongest)
                           : oldLength >= 1 ? static_cast<int32_t>(std::min<float>(oldLength, kLongest))
                                            : 0;
    TStr path;
    if (!length) stream.ReadStr(path);
    // Files older than 266 have no second length, so a tape with a path gets 20 seconds there.
    const int32_t seconds = version >= 266 ? std::clamp(ReadInt(stream), 1, kLongest) : 20;
    module.mpParamX->rangeMax = static_cast<float>(length ? length : seconds);
    TRecordBuffer& tape = *module.mpRecBuffer;
    tape.SetLengthMs(1000 * (length ? length : seconds));
    // Has to come before the return for an empty path, because the take is in the stream whether
    // or not a path is.
    if (medium == kWithTake) tape.ReadTake(stream);
    if (path.IsEmpty()) return;
    // A tape that comes with a take is not marked as on disk, so its path ends up in keptFile
    // below.
    tape.isOnDisk = medium != kInMemory && medium != kWithTake;
    const ZA::GP::FileName file(path.Text());
    // With a take SetFile is not tried, and the path is merely remembered. Without one, the path
    // is remembered when SetFile fails, so that saving again does not lose it.
    if (medium != kWithTake && tape.SetFile(file)) return;
    (tape.isOnDisk ? tape.fileName : tape.keptFile) = file;  // it may be back the next time
    module.mpStreaming->mMissedFile = file.GetPath();
}

// A copy may be pasted into another ensemble: it takes along what no file could give back there.
static bool WritesSamples(const TSModul& sampler) {
    // Comes first, so that undo and redo states leave the samples out whatever the option bit
    // says.
    if (sampler.mpEnsemble->IsUndoRedoActive()) return false;
    if (!sampler.mpEnsemble->mCopying) return sampler.mOptionBits & TSModul::kStoreSamples;
    // One zone is enough: its sample has data, but its file does not exist. A sample marked
    // kNoData does not count.
    return std::ranges::any_of(sampler.mpSampleMap->entries, [](const auto& zone) {
        return zone->sample->location != TAudioFileBuf::kNoData && !zone->sample->fileName.Exists();
    });
}

// The order of these blocks is the order in ReadTypeBlock; a change here needs the same change
// there, behind a version test.
static void WriteTypeBlock(TInOut& stream, TSModul& module) {
    if (module.mType == ModuleType::kSyncPulse) stream.WriteInt32(module.mSyncA).WriteInt32(module.mSyncB);
    if (module.IsSampler()) module.mpSampleMap->Write(stream, WritesSamples(module));
    if (IsTape(module.mType)) WriteTape(stream, module);
    if (IsTable(module.mType)) module.mpArrayParams->Write(stream);
    if (module.mType == ModuleType::kInstrument) module.mpInstr->Write(stream);
}

static void ReadTypeBlock(TInOut& stream, TSModul& module) {
    if (module.mType == ModuleType::kSyncPulse && module.mFileVersion >= 140) {
        // A stored 0 or negative number becomes 1. Before version 140 nothing is stored, and both
        // members stay as they are.
        module.mSyncA = std::max(ReadInt(stream), 1);
        module.mSyncB = std::max(ReadInt(stream), 1);
    }
    // Must come before the reads below, which go straight through the sample map, tape buffer or
    // table parameters.
    if (module.IsSampler() || IsTape(module.mType) || IsTable(module.mType)) CreateTypeData(module);
    if (module.IsSampler() && module.mFileVersion < 161) module.mpSampleMap->ReadOlderMapRecord(stream);
    if (module.IsSampler() && module.mFileVersion >= 161) module.mpSampleMap->Read(stream, false);
    if (IsTape(module.mType)) ReadTape(stream, module);
    if (IsTable(module.mType)) module.mpArrayParams->Read(stream);
    if (module.mType != ModuleType::kInstrument) return;
    // Instruments older than 303 have no data at this place, but their panel colours are derived
    // all the same.
    if (module.mFileVersion >= 303) module.mpInstr->Read(stream);
    module.mpInstr->DerivePanelColors();
}

// ---- One module

static void WriteSnapshotId(TInOut& stream, const TSModul& module) {
    // A copy of single modules leaves their instrument idle, so they write nothing here. Otherwise
    // a 1 and the id are written, or a lone 0.
    if (!module.mpInstr || module.mpInstr->mStreamMode != TInstr::kWriting) return;
    stream.WriteInt32(module.HasSnapshotValue());
    if (module.HasSnapshotValue()) stream.WriteInt32(module.mSnapId);
}

static void ReadSnapshotId(TInOut& stream, TSModul& module) {
    // -1 stands for no id until one is read or given out below.
    module.mSnapId = -1;
    if (module.mpInstr->mStreamMode == TInstr::kReading && module.mFileVersion >= 341) {
        // ReadInt has to stay on the left: version 341 stores the word without an id behind it,
        // and with the operands swapped that word would remain unread.
        const bool isFollowed = ReadInt(stream) && module.mFileVersion >= 342;
        if (isFollowed) module.mSnapId = ReadInt(stream);
    }
    if (!module.HasSnapshotValue()) {
        module.mSnapId = -1;
    } else if (module.mSnapId < 0 || module.mSnapId == INT32_MAX) {
        // INT32_MAX is treated like a missing id, because the next id after it would overflow.
        module.mSnapId = module.mpInstr->NextSnapId(true);
    } else if (module.mSnapId >= module.mpInstr->NextSnapId(false)) {
        // Keeps later ids clear of those read: if 10 is next and 25 is read, 26 becomes next,
        // while a 7 changes nothing.
        module.mpInstr->SetNextSnapId(module.mSnapId + 1);
    }
}

// A terminal's flags repeat what its port carries.
static uint32_t GetFlagsToWrite(const TSModul& module) {
    const uint32_t flags = module.mFlags & ~(TSModul::kSolo | TSModul::kHoldsReached);  // as they are read
    const bool isTerminal = module.mType == ModuleType::kIn || module.mType == ModuleType::kOut ||
                            module.mType == ModuleType::kSend || module.mType == ModuleType::kReceive;
    if (!isTerminal) return flags;
    // Takes the first output when there are no inputs, so a terminal must have at least one port
    // here. Kinds 2 and 3 set kEventKind, 0 and 1 clear it.
    const int32_t kind = module.mNumInPorts ? module.mppInPort[0]->mKind : module.mppOutPort[0]->mKind;
    return (flags & ~TSModul::kEventKind) | (kind & 2 ? uint32_t{TSModul::kEventKind} : 0);
}

// An instrument's "Panel To Midi Out" has the bit that a control's has.
static uint32_t GetOptionsToWrite(const TSModul& module) {
    if (module.mType != ModuleType::kInstrument) return module.mOptionBits;
    // The bit is rebuilt from mPanelToMidi, so an outdated copy in mOptionBits does not reach the
    // stream. ReadFlagWord goes the other way.
    return (module.mOptionBits & ~TSModul::kPanelToMidi) | (module.mpInstr->mPanelToMidi ? TSModul::kPanelToMidi : 0);
}

// Not const: it refreshes the default-text bits in mStateBits and marks the ensemble's first
// record as done. ReadRecord expects the fields in exactly this order.
void TSModul::WriteRecord(TInOut& stream, const SelectionRecord* selection) {
    WriteRecordStart(stream, "KSModul");
    stream.WriteInt32(kCurrentVersionWord);
    // Only the first record of a stream has this string. The mark is set right after it, and
    // ReadVersion uses the same mark to know whether to read one.
    if (!mpEnsemble->IsPastFirstModuleRecord()) stream.WriteStr("Module");
    mpEnsemble->MarkModuleRecordDone();

    stream.WriteInt32(mType);
    if (HasParamX()) mpParamX->Write(stream);
    if (HasParamY()) mpParamY->Write(stream);
    stream.WriteInt32(mAlwaysActive);
    if (StoresGrainSettings(mType)) {
        const GrainSettings& grains = *mpGrainSettings;
        // Eight words, of which the last three are zeros that ReadRecord skips.
        for (int32_t word : {grains.mAttackShape, grains.mDecayShape, grains.mMaxGrains, grains.mGainCorrection,
                             grains.mPJStatic, 0, 0, 0})
            stream.WriteInt32(word);
    }
    // Only direct children of the copied structure get a closed-up position; deeper modules are
    // written with no selection and keep their own index.
    const bool isSelected = selection && selection->mpStructure == mpParent;
    stream.WriteInt32(isSelected ? selection->mTermPosition[mpParent->IndexOfChild(this)] : mTerminalIndex);
    // ReadStructure learns from these counts how many ports and children follow the record.
    stream.WriteInt32(mNumInPorts).WriteInt32(mNumChildren).WriteInt32(mNumOutPorts);
    mpStructView->Write(stream);
    if (mpCtrlData) mpCtrlData->Write(stream);

    // Both bits are worked out anew at each write. A name equal to the descriptor's sets its bit
    // and is left out, and the reader then takes the descriptor's text.
    mStateBits &= ~(kDefaultName | kDefaultInfo);
    if (mName.Text() == mpDescriptor->mName) mStateBits |= kDefaultName;
    if (mInfo.Text() == mpDescriptor->mInfo) mStateBits |= kDefaultInfo;
    const uint32_t state = mStateBits & ~kRunState;
    // One byte each, from the lowest: state, options, flags, spare. Bytes 01, 02, 04 and 08 make
    // 0x08040201. The run state is left out, and ReadFlagWord sets it again.
    const uint32_t flags =
        state | GetOptionsToWrite(*this) << 8 | GetFlagsToWrite(*this) << 16 | uint32_t{mSpareFlags} << 24;
    stream.WriteInt32(static_cast<int32_t>(flags));
    // Four strings that ReadRecord reads and drops; leaving them out would shift everything behind
    // them.
    for (int32_t i = 0; i < 4 && IsStructureHolder(); ++i) stream.WriteStr({});
    if (!(mStateBits & kDefaultName)) stream.WriteStr(mName);
    if (!(mStateBits & kDefaultInfo)) stream.WriteStr(mInfo);
    if (mpDescriptor->mPanelViewKind != kNoPanelView) stream.WriteInt32(mMode);
    WriteTypeBlock(stream, *this);
    WriteSnapshotId(stream, *this);
    // An ensemble keeps its modules' ids, since windows and voice masters name them; elsewhere they are numbered anew.
    stream.WriteInt32(mpEnsemble->mApp->GetFileOperation() == kWritingEnsemble ? mId : mSaveNumber);
    stream.WriteInt32(mBlockCount).WriteInt32(mNoEventLoops);
    if (mpK5XData) mpK5XData->WriteCoreStructure(stream);
    WriteRecordEnd(stream);
}

// Big-endian files hold the bits in the opposite order, but not those inside a number of two bits.
static uint32_t ReverseFlagWord(uint32_t from) {
    uint32_t word = 0;
    for (int32_t i = 0; i < 32; ++i, from >>= 1) word = word << 1 | (from & 1);
    constexpr uint32_t kLowBits = 1u << 6 | 1u << 8;  // the remote type, the mode
    // The full reversal also swapped the halves of the numbers in bits 6-7 and 8-9, so they are
    // swapped back. Source bit 31 lands on 0 and stays, while source bit 25 lands on 6 and moves
    // to 7.
    return (word & ~(3 * kLowBits)) | (word & kLowBits) << 1 | (word >> 1 & kLowBits);
}

static void ReadFlagWord(TInOut& stream, TSModul& module, const OldModuleRecord& old) {
    uint32_t word = static_cast<uint32_t>(ReadInt(stream));
    // The older record sorts its flags first, since the reversal relies on their final places.
    if (stream.GetByteOrder() == 1) word = ReverseFlagWord(old.PutFlagsInOrder(word));
    // A module that was read starts with its run state on, whatever was stored.
    module.mStateBits = static_cast<uint8_t>(word) | TSModul::kRunState;
    module.mOptionBits = static_cast<uint8_t>(word >> 8);
    module.mFlags = static_cast<uint8_t>(word >> 16) & ~(TSModul::kSolo | TSModul::kHoldsReached);
    module.mSpareFlags = static_cast<uint8_t>(word >> 24);
    if (module.mType == ModuleType::kInstrument)
        module.mpInstr->mPanelToMidi = (module.mOptionBits & TSModul::kPanelToMidi) != 0;
}

// Takes the module's own pointer by reference, so the new parameter already belongs to the module
// if Read throws.
static void ReplaceParameter(TInOut& stream, TSModul* module, TSrcVar*& parameter, bool isStored) {
    delete parameter;
    // Cleared before the allocation, so that an exception there leaves no pointer to the deleted
    // parameter.
    parameter = nullptr;
    parameter = new TSrcVar(module);
    isStored ? parameter->Read(stream) : parameter->SetSenderId(-1);
}

// The first record of a stream says what the stream holds.
static int32_t ReadVersion(TInOut& stream, TEnsemble& ensemble) {
    // The version is in bits 8 to 19 and the marker in bits 20 to 29: 0x19800 gives version 408
    // and marker 0.
    const int32_t word = ReadInt(stream), version = word >> 8 & 0xFFF, marker = word >> 20 & 0x3FF;
    if (version >= 100 && version < 198 && (word & 0xFF)) ThrowNotValid();
    if (version > kCurrentFileVersion) ThrowResourceError(MessageId::kNewerProgram);
    // The preset value lets records without the string pass the test below: later records,
    // versions under 100, and version 100 without a marker.
    TStr kind = "Module";
    if (!ensemble.IsPastFirstModuleRecord() && (version > 100 || (version == 100 && marker))) stream.ReadStr(kind);
    if (kind.Text() != "Module" || (version < 100 && marker))
        ThrowResourceError(MessageId::kNotAValidFile, FormatVersionText(version));
    ensemble.MarkModuleRecordDone();
    return version;
}

// A Comment is about to become a Text, and has that one's records.
static void ReplaceViewRecords(TSModul& module) {
    const bool isComment = module.mType == ModuleType::kComment;
    // The members are null while the new records are made, so an exception in between leaves
    // nothing to delete twice.
    delete std::exchange(module.mpStructView, nullptr);
    delete std::exchange(module.mpCtrlData, nullptr);
    if (isComment) module.SetType(ModuleType::kText);
    module.mpStructView = CreateModViewData(&module);
    module.mpCtrlData = CreateCtrlData(&module);
    // The type goes back to Comment for the rest of the record; ReadRecord makes the change final
    // once everything is read.
    if (isComment) module.SetType(ModuleType::kComment);
}

void TSModul::ReadRecord(TInOut& stream) {
    ExpectRecordStart(stream, "KSModul");
    // Needed before anything else, since nearly every later step asks for the version.
    mFileVersion = ReadVersion(stream, *mpEnsemble);
    mIsOpened = true;
    OldModuleRecord old(stream, *this);
    const int32_t type = old.ReadType();
    if (IsEnsembleRoot() && type != ModuleType::kInstrument) ThrowNotValid();
    SetType(type);
    // A type without a descriptor is unknown here, and the code below relies on the descriptor.
    if (!mpDescriptor) ThrowNotValid();
    if (mType == ModuleType::kInstrument) {
        // Only the root of an ensemble record keeps an instrument it already has. The root deletes
        // its old one before making another; other modules just let go of the pointer.
        if (!IsEnsembleRoot() || !old.IsRootInEnsembleRecord() || !mpInstr) {
            if (IsEnsembleRoot()) delete mpInstr;
            mpInstr = nullptr;
            mpInstr = new TInstr(this);
        }
        // Set already here because ReadSnapshotId, further down, checks it. The scope in
        // ReadStructure takes over after the record and resets it.
        mpInstr->mStreamMode = TInstr::kReading;
    }
    if (!mIsThrough && !mpMem) CreateRuntimeRecord();
    if (HasParamX()) ReplaceParameter(stream, this, mpParamX, old.StoresParameterX());
    if (HasParamY()) ReplaceParameter(stream, this, mpParamY, old.StoresParameterY());
    mAlwaysActive = mFileVersion >= 304 && ReadInt(stream);
    // Has to precede the grain values, which are written into the settings it creates.
    // SetGrainCount limits the stored count to 1 to 128.
    AllocateGrainBuffers();
    if (StoresGrainSettings(mType)) {
        BuildGrainAttackTable(ReadInt(stream));
        BuildGrainDecayTable(ReadInt(stream));
        SetGrainCount(ReadInt(stream));
        mpGrainSettings->mGainCorrection = ReadInt(stream);
        mpGrainSettings->mPJStatic = ReadInt(stream);
        SkipInts(stream, old.HasViewRecords() ? 3 : 0);
    }
    // Read for every type to keep the stream in step, though only three types use it.
    const int32_t position = ReadInt(stream);
    // An instrument's means nothing today, and is only written back.
    if (mType == ModuleType::kIn || mType == ModuleType::kOut || mType == ModuleType::kInstrument)
        mTerminalIndex = position;
    AllocatePortArrays();
    old.ReadCounts();

    // The views are made new for the type just read, before their stored contents go into them.
    ReplaceViewRecords(*this);
    if (old.HasViewRecords()) {
        mpStructView->Read(stream, mFileVersion);
        if (mpCtrlData) mpCtrlData->Read(stream, mFileVersion);
        ReadFlagWord(stream, *this, old);
        TStr unused;
        for (int32_t i = 0; i < 4 && IsStructureHolder(); ++i) stream.ReadStr(unused);
    } else {
        old.ReadFlagsAndWindows();
    }
    // The defaults stay where the flag word says that no text was stored, so the flags must be
    // known by now.
    mName = mpDescriptor->mName;
    mInfo = mpDescriptor->mInfo;
    if (!(mStateBits & kDefaultName)) stream.ReadStr(mName);
    // Replaces the stored name after reading it, as the string must be consumed anyway. The OSC
    // record takes the name only afterwards.
    if (IsEnsembleRoot()) mName = "Ensemble";
    if (mpParamX && mpParamX->oscRecord) mpParamX->oscRecord->TakeModuleName();
    if (!(mStateBits & kDefaultInfo)) stream.ReadStr(mInfo);
    old.ReadBehindTexts();
    ReadTypeBlock(stream, *this);
    ReadSnapshotId(stream, *this);

    const bool isEnsemble = mpEnsemble->mApp->GetFileOperation() == kReadingEnsemble;
    // Ids are stored from 341 on in ensembles and from 407 on elsewhere.
    if (mFileVersion >= (isEnsemble ? 341 : 407)) {
        const int32_t id = ReadInt(stream);
        if (!isEnsemble) {
            // Outside an ensemble the number serves as mSaveNumber only, and the module keeps the
            // id it has.
            mSaveNumber = id;
        } else if (id >= 0 && id < INT32_MAX) {
            mId = id;
            // Keeps ids given out later from meeting this one. Negative ids and INT32_MAX are
            // ignored.
            mpEnsemble->RaiseNextModuleId(id);
        }
    }
    if (mFileVersion >= 337) mBlockCount = std::clamp(ReadInt(stream), 0, kMaxGrowingPorts);
    // The word is read before IsCoreCell is asked; the other way round, a core cell would leave it
    // in the stream.
    mNoEventLoops = (mFileVersion >= 349 && ReadInt(stream) != 0) || IsCoreCell();
    if (IsCoreCell()) {
        mpK5XData = new K5XData(this);
        mpK5XData->ReadCoreStructure(stream);
    }
    old.AdaptSettings();
    if (mType == ModuleType::kComment) {  // comments became texts that no panel shows
        SetType(ModuleType::kText);
        SetPanelVisible(3, false);
    }
    ExpectRecordEnd(stream);
    for (TSrcVar* parameter : {mpParamX, mpParamY})
        if (parameter) parameter->ResetForeignSnapshots();
}

// ---- Trees

void TSModul::WriteStructure(TInOut& stream, const SelectionRecord* selection) {
    const bool isSelection = selection && selection->mpStructure == this;
    // A partial copy leaves the instrument's mode alone, so its modules store no snapshot ids; an
    // instrument among the copied children still opens its own scope.
    const StreamModeScope mode(isSelection ? nullptr : this, TInstr::kWriting);
    // Tells whether the terminal of a port is among the copied children. It uses the selection
    // without a test, so it may run only for a partial copy.
    const auto isWritten = [&](int32_t type, int32_t port) {
        for (int32_t i = 0; i < mNumChildren; ++i)
            if (selection->mWrittenIndex[i] >= 0 && mppChild[i]->mType == type && mppChild[i]->mTerminalIndex == port)
                return true;
        return false;
    };
    if (!isSelection) WriteRecord(stream, selection);
    // If one of three In terminals is copied, one input is written, matching the count that
    // WriteToStream put in front.
    for (int32_t i = 0; i < mNumInPorts; ++i)
        if (!isSelection || isWritten(ModuleType::kIn, i)) mppInPort[i]->Write(stream);
    for (int32_t i = 0; i < mNumOutPorts; ++i)
        if (!isSelection || isWritten(ModuleType::kOut, i)) mppOutPort[i]->Write(stream, selection);
    // Child order is also the order in which NumberSelected gave the written indexes.
    for (int32_t i = 0; i < mNumChildren; ++i) {
        if (!isSelection)
            mppChild[i]->WriteStructure(stream, nullptr);
        else if (selection->mWrittenIndex[i] >= 0)
            mppChild[i]->WriteStructure(stream, selection);
    }
}

static void BindTerminal(TSModul& terminal, int32_t inOffset, int32_t outOffset) {
    TSModul* holder = terminal.mpParent;
    const bool isInput = terminal.mType == ModuleType::kIn;
    // The offset moves a pasted terminal behind ports that exist already: index 1 with offset 3
    // binds to port 4.
    terminal.mTerminalIndex += isInput ? inOffset : outOffset;
    const int32_t index = terminal.mTerminalIndex;
    if (index < 0 || index >= (isInput ? holder->mNumInPorts : holder->mNumOutPorts)) ThrowNotValid();
    // A port has one inner terminal at most, so a second one for the same port makes the stream
    // invalid.
    if (isInput ? holder->mppInPort[index]->mpInnerTerminal : holder->mppOutPort[index]->mpInnerTerminal)
        ThrowNotValid();
    if (isInput) {
        terminal.mpTerminalInPort = holder->mppInPort[index];
        terminal.mpTerminalInPort->mpInnerTerminal = &terminal;
    } else {
        terminal.mpTerminalOutPort = holder->mppOutPort[index];
        terminal.mpTerminalOutPort->mpInnerTerminal = &terminal;
    }
}

// Kernels and handlers take the ports of a growing module by whole blocks, and a list of values has an output for each.
static bool HasUsablePorts(const TSModul& module) {
    const auto* growing = dynamic_cast<const GIOPModuleDefinition*>(module.mpDefinition);
    if (!growing) return true;
    if (!growing->HasWholeBlocks(&module)) return false;
    // With 10 outputs and the growing ones starting at 2, the list may hold 8 values.
    return module.mType != ModuleType::kSnapValueArray ||
           module.mpParamX->snapStorage->parameterCount <= module.mNumOutPorts - growing->GrowingOutputs().mFirst;
}

void TSModul::ReadStructure(TInOut& stream, int32_t inOffset, int32_t outOffset) {
    // Checked before reading, because each level of nesting is another recursive call.
    if (GetDepth() > kMaxDepth) ThrowNotValid();
    ReadRecord(stream);
    const bool isEdit = mpEnsemble->mApp->GetFileOperation() != kReadingEnsemble;
    // Comes after the record, since the type must be known. A full ensemble load skips it.
    if (isEdit && mpParent && !mpParent->HasDepthFor(mType)) ThrowError(kTooDeepText);
    const StreamModeScope mode(this, TInstr::kReading);
    const int32_t numOut = mNumOutPortsRead, numChildren = mNumChildrenRead;
    for (int32_t left = ReadOldInputs(stream, *this, mNumInPortsRead); left > 0; --left) {
        mppInPort[mNumInPorts] = new TInPort(this);
        // The count rises before the port is read, so a port that throws is already counted among
        // the module's own.
        mppInPort[mNumInPorts++]->ReadAnyVersion(stream);
    }
    while (mNumOutPorts < std::min(numOut, mOutCapacity)) {
        mppOutPort[mNumOutPorts] = new TOutPort(this);
        mppOutPort[mNumOutPorts++]->Read(stream);
    }
    // Reads the surplus port into a temporary, so that the stream stays in step.
    if (numOut > mOutCapacity) TOutPort(this).Read(stream);  // Noise once had a second
    // The holder read its ports before its children, so the port to bind exists by now.
    if (mType == ModuleType::kIn || mType == ModuleType::kOut) BindTerminal(*this, inOffset, outOffset);
    CompleteFromDescriptor(*mpDescriptor);
    if (!HasUsablePorts(*this)) ThrowNotValid();
    if (mpK5XData) mpK5XData->AdoptReadPorts();
    for (int32_t i = 0; i < numChildren; ++i) ReadChild(stream);
    if (mType == ModuleType::kSnapValue && mpParamX->snapStorage) {
        // Runs when the module came without its instrument, whose voice count may differ from the
        // stored one.
        if (mpInstr->mStreamMode != TInstr::kReading) ResizeSnapValueArray(mpParamX, NumVoices(), false);
        mpParamX->snapStorage->LetStand();
    }
}

TSModul* TSModul::ReadChild(TInOut& stream, int32_t inOffset, int32_t outOffset) {
    if (mNumChildren == kMaxChildren) ThrowNotValid();
    TSModul* child = new TSModul(mpEnsemble, this);
    // The child is in the list while it reads itself. If that throws, it is taken out again,
    // deleted, and the exception goes on to the caller.
    mppChild[mNumChildren++] = child;
    try {
        child->ReadStructure(stream, inOffset, outOffset);
    } catch (...) {
        RemoveChild(child);
        delete child;
        throw;
    }
    return child;
}

void TSModul::RestoreWiresTree(bool trim) {
    // Children come first, so inner levels have their wires before this module's own ports. Voice
    // spreaders are passed over.
    for (int32_t i = 0; i < mNumChildren; ++i)
        if (mppChild[i]->mType != ModuleType::kVoiceSpreader) mppChild[i]->RestoreWiresTree(trim);
    for (int32_t i = 0; i < mNumChildren && trim; ++i) mppChild[i]->TrimGrowingPorts();
    for (int32_t i = 0; i < mNumOutPorts; ++i) mppOutPort[i]->RestoreWires();
    for (int32_t i = 0; i < mNumInPorts; ++i) mppInPort[i]->RestoreOldWire();
    for (int32_t i = 0; i < mNumOutPorts; ++i) {
        if (!(mppOutPort[i]->mFlags & TOutPort::kMuted)) continue;
        // The port came with the flag alone. It is cleared so that Mute starts from an unmuted
        // port, now that the wires are back.
        mppOutPort[i]->mFlags &= ~TOutPort::kMuted;
        mppOutPort[i]->Mute();
    }
}

void TSModul::RemoveSpreadersAndDecosTree() {
    // Runs backwards because a deletion moves the later children down: after child 2 goes, the
    // former 3 has been visited already and 1 keeps its index.
    for (int32_t i = mNumChildren - 1; i >= 0; --i) {
        if (mppChild[i]->mType == ModuleType::kVoiceSpreader || mppChild[i]->mType == ModuleType::kDeco)
            DeleteWithViews(mppChild[i]);
        else
            mppChild[i]->RemoveSpreadersAndDecosTree();
    }
}

// ---- Streams

namespace {

// Numbers the modules of one stream, and lets shared pictures, samples and tables be written once in it.
class WriteScope {
public:
    WriteScope(TSModul* top, bool isFile) : mTop(top) {
        mTop->ClearNumbers();
        mTop->mpEnsemble->SetCopyCounter(1);
        mTop->mpEnsemble->BeginModuleStream();
        NumberInternalConnections(mTop->mpEnsemble->mRoot);
        // Comes before MarkStored and the writing, so that marks left by an earlier stream cannot
        // hold back data from this one.
        ClearWrittenMarks();
        MarkStored(*mTop);
        GetUserPictures().ResetStreamTable();
        mTop->mpEnsemble->mApp->BeginCoreWrite(isFile);
    }
    // Clears numbers and marks also when writing throws, as WriteToStream does when storage runs
    // out.
    ~WriteScope() {
        mTop->mpEnsemble->mApp->EndCoreWrite();
        mTop->ClearNumbers();
        mTop->mpEnsemble->SetCopyCounter(0);
        ClearWrittenMarks();
    }
    WriteScope(const WriteScope&) = delete;
    WriteScope& operator=(const WriteScope&) = delete;

private:
    void ClearWrittenMarks() const {
        TRealArray::ClearWrittenFlags(*mTop->mpEnsemble);
        TAudioFileBuf::ClearWrittenMarks(*mTop->mpEnsemble);
    }
    // What one module stores goes with the first that refers to it, so that no other needs the file.
    static void MarkStored(const TSModul& module) {
        // Runs over the whole tree before anything is written, because the first module to refer
        // to a sample may not be the one with the option.
        if (module.mpSampleMap && module.mOptionBits & TSModul::kStoreSamples)
            for (const auto& zone : module.mpSampleMap->entries) zone->sample->MarkStored();
        if (module.mpTable && module.mpArrayParams->backupData) module.mpTable->isStored = true;
        for (int32_t i = 0; i < module.mNumChildren; ++i) MarkStored(*module.mppChild[i]);
    }

    TSModul* mTop;
};

// The children that a copy takes: the selected ones, or those in the list.
SelectionRecord NumberSelected(TSModul* structure, const std::vector<TSModul*>* list) {
    SelectionRecord selection;
    selection.mpStructure = structure;
    const auto isTaken = [&](const TSModul* module) {
        return list ? std::find(list->begin(), list->end(), module) != list->end() : module->mSelected != 0;
    };
    for (int32_t i = 0; i < structure->mNumChildren; ++i) {
        TSModul* child = structure->mppChild[i];
        selection.mTermPosition[i] = child->mTerminalIndex;
        // A voice spreader goes along with the module wired to its first input, even if it is not
        // selected itself.
        const bool isSpreader =
            child->mType == ModuleType::kVoiceSpreader && child->mNumInPorts && child->mppInPort[0]->mpSource;
        if (!isTaken(child) && !(isSpreader && isTaken(child->mppInPort[0]->mpSource->mpModule))) continue;
        // Taken children are numbered 0, 1, 2 in child order; a negative entry means left behind.
        selection.mWrittenIndex[i] = selection.mNumWritten++;
        child->NumberTree();
    }
    // Terminals that stay behind leave no gaps among the ports.
    for (int32_t i = 0; i < structure->mNumChildren; ++i) {
        const TSModul* left = structure->mppChild[i];
        if (selection.mWrittenIndex[i] >= 0 || (left->mType != ModuleType::kIn && left->mType != ModuleType::kOut))
            continue;
        // Compares the original indexes, so several gaps add up: of inputs 0 to 3 with 0 and 2
        // left behind, 1 becomes 0 and 3 becomes 1.
        for (int32_t k = 0; k < structure->mNumChildren; ++k)
            if (structure->mppChild[k]->mType == left->mType &&
                structure->mppChild[k]->mTerminalIndex > left->mTerminalIndex)
                --selection.mTermPosition[k];
    }
    return selection;
}

}  // namespace

// Mode 0 writes this module with everything in it. Any other mode writes only chosen children:
// those in the list or, if it is null, the selected ones.
void TSModul::WriteToStream(TInOut& stream, int32_t mode, const std::vector<TSModul*>* list) {
    const WriteScope scope(this, !mode);
    WriteStreamHeader(stream);
    if (!mode) {
        if (IsEnsembleRoot()) mpEnsemble->WriteEnsembleRecord(stream);
        NumberTree();
        WriteStructure(stream, nullptr);
        return;
    }
    const SelectionRecord selection = NumberSelected(this, list);
    // These counts must equal the number of ports that WriteStructure lets through for the
    // selection.
    int32_t numIn = 0, numOut = 0;
    for (int32_t i = 0; i < mNumChildren; ++i) {
        if (selection.mWrittenIndex[i] < 0) continue;
        numIn += mppChild[i]->mType == ModuleType::kIn;
        numOut += mppChild[i]->mType == ModuleType::kOut;
    }
    stream.WriteInt32(kCurrentFileVersion).WriteInt32(selection.mNumWritten).WriteInt32(numIn).WriteInt32(numOut);
    stream.WriteInt32(mId).WriteInt32(mpInstr->mModule->mId);
    WriteStructure(stream, &selection);
    // One check at the end covers all writes before it; the scope still cleans up.
    if (!stream.GetStorage()->IsGood()) ThrowError("Memory is getting low! Please save your work.");
}
