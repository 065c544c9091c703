/*
 * Saves and loads the state of one instrument as a flat run of numbers without tags, so Read has
 * to take each field exactly where Write put it. Write knows only the newest layout, while Read
 * follows two version numbers: the module's decides about colours, automation, id pairs and voice
 * master, and the record's own about the settings between them. Loaded numbers that serve as an
 * index are checked or clamped first. Voice counts and the voice master are only noted in members
 * here, not applied.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/records/ICtrlData.h"
#include "model/records/SkinableViewData.h"
#include "model/records/UserPictures.h"
#include "model/snapshots/InstrSnapBank.h"
#include "resources/MessageIds.h"
#include "tools/TInOut.h"
#include "tools/TMessageText.h"

// The part of an Instrument module's record that holds what TInstr keeps.

namespace {

// Write puts this in front of the settings, and ReadSettings tests it field by field. A new field
// there needs a higher number and a test of its own, or older records are read out of step.
constexpr int32_t kRecordVersion = 16;
// The order is that of the file. The first kOldBaseColors entries are all that modules before
// version 309 hold, so these must stay in front.
constexpr int32_t kStoredColors[] = {0, 9, 25, 26, 27, 28, 29, 30, 31};
constexpr int32_t kOldBaseColors = 4;

// The stream moves on in any case, but an infinity or NaN leaves the value as it was.
void ReadFinite(TInOut& stream, float& value) {
    float read = 0;
    stream.ReadFloat(read);
    if (std::isfinite(read)) value = read;
}

// While a document is read, nobody has added them up yet.
float TuningAround(const TInstr& instrument) {
    float sum = 0;
    // Climbs from parent to parent and leaves out the instrument's own tuning: inside one tuned by
    // 2 that lies in one tuned by 3, the result is 5.
    for (const TSModul* around = instrument.mModule->mpParent; around; around = around->mpInstr->mModule->mpParent)
        sum += around->mpInstr->mOwnTuning;
    return sum;
}

// The number goes straight into mBanks and mParentRecalls as an index, so one out of range is
// refused with an error instead of being clamped to some other bank.
int32_t ReadBankNumber(TInOut& stream) {
    int32_t bank = -1;
    stream.ReadInt32(bank);
    if (bank < 0 || bank >= kNumSnapBanks) ThrowResourceError(MessageId::kNotAValidFile);
    return bank;
}

}  // namespace

// ---- Write

void TInstr::Write(TInOut& stream) {
    const bool copying = mEnsemble->mCopying;
    const bool isEnsemble = mEnsemble->mApp->GetFileOperation() == kWritingEnsemble;
    const VoiceAllocator& voices = mVoiceAllocator;
    for (int32_t cell : kStoredColors) stream.WriteInt32(static_cast<int32_t>(SwapRedAndBlue(*mColors[cell])));
    // A copy carries -1 as its automation base, which Read takes for none, so that it doesn't
    // claim the range of its original.
    stream.WriteInt32(kRecordVersion).WriteInt32(copying ? -1 : mAutomationBase).WriteInt32(mMaxAutomationId);
    stream.WriteInt32(mLastAutomationId).WriteInt32(mHideNameInAutomation);
    // The reader loops this many times, so the number must equal that of the non-null entries in
    // mBanks.
    stream.WriteInt32(mNumBanks);
    for (const InstrSnapBank* bank : mBanks) {
        if (!bank) continue;
        stream.WriteInt32(bank->mNumber);
        bank->Write(stream, isEnsemble ? TuningAround(*this) : 0);
    }
    stream.WriteInt32(GetCurrentBankNumber()).WriteInt32(mRecallByParent).WriteInt32(mStoreByParent);
    stream.WriteInt32(voices.mNumVoices).WriteInt32(voices.mNumUnison).WriteInt32(voices.mMinUnison);
    stream.WriteInt32(mLowerNoteLimit).WriteInt32(mUpperNoteLimit).WriteInt32(mSustainCtrl).WriteInt32(mHoldCtrl);
    stream.WriteInt32(mTranspose).WriteInt32(mRecallByMidi).WriteInt32(voices.mAssignMode);
    stream.WriteFloat(mOwnTuning).WriteFloat(mUnisonSpread).WriteInt32(mReceiveChannel).WriteInt32(mSendChannel);
    stream.WriteInt32(mMidiInActive).WriteInt32(mMidiOutActive);
    // The reader decides by the same two flags, written above, whether tables follow.
    if (mRecallByParent || mStoreByParent) {
        stream.WriteInt32(CountParentRecallTables());
        for (int32_t bank = 0; bank < kNumSnapBanks; ++bank)
            if (mParentRecalls[bank]) stream.WriteInt32(bank).WriteInt32Array(mParentRecalls[bank], kNumSnapshots);
    }
    stream.WriteInt32(mSnapshotA).WriteInt32(mSnapshotB).WriteFloat(mRandomAmount).WriteFloat(mMorphTime);
    stream.WriteInt32(mMidiInPort).WriteInt32(mAllMidiInPorts).WriteInt32(mMidiOutPort).WriteInt32(mAllMidiOutPorts);
    stream.WriteInt32(mLastSendId);
    const bool isTarget = mEnsemble->mApp->GetTargetInstrument() == this;
    // On loading, a set flag passes the instrument to SetSnapMasterInstrument, so a copied root
    // leaves it out.
    stream.WriteInt32(isTarget && !(copying && mModule->IsEnsembleRoot()));
    // Only the target of a morph is stored. Read takes it for the position too, so a morph that
    // was under way counts as finished after loading.
    stream.WriteInt32(mSnapChanged).WriteInt32(mMorphCtrl).WriteFloat(mMorphTarget).WriteInt32(mRecallSide);
    stream.WriteInt32(mSelectedBank).WriteInt32(mSelectedSnapshot);
    stream.WriteInt32(static_cast<int32_t>(mSnapIdRemap.size()));
    for (const auto& [oldId, newId] : mSnapIdRemap) stream.WriteInt32(oldId).WriteInt32(newId);
    stream.WriteInt32(mLockVoices);
    WriteVoiceMaster(stream);
}

// Inside one ensemble the module's id finds it; a file of its own numbers what it holds.
void TInstr::WriteVoiceMaster(TInOut& stream) const {
    const TInstr* master = mVoicesSlave->mpMaster;
    int32_t id = 0, serial = 0;
    if (master) {
        const bool whole = mEnsemble->mApp->GetFileOperation() == kWritingEnsemble;
        // Outside an ensemble file the save number comes first, and the id steps in only for a
        // copy whose master has none. A master numbered 3 gives 0 and 3; one with id 12 and no
        // number gives 12 and 0 in a copy. Without a master both are 0.
        if (!whole) serial = master->mModule->mSaveNumber;
        if (whole || (serial == 0 && mEnsemble->mCopying))
            id = master->mModule->IsEnsembleRoot() ? kRootAsMaster : master->mModule->mId;
    }
    stream.WriteInt32(id).WriteInt32(serial);
}

// ---- Read

void TInstr::Read(TInOut& stream) {
    const int32_t moduleVersion = mModule->mFileVersion;
    const int32_t numColors = moduleVersion >= 309 ? static_cast<int32_t>(std::size(kStoredColors)) : kOldBaseColors;
    for (int32_t i = 0; i < numColors; ++i) {
        int32_t color = 0;
        stream.ReadInt32(color);
        *mColors[kStoredColors[i]] = SwapRedAndBlue(static_cast<uint32_t>(color) | 0xFF000000);
        // The old picture lies between the fourth and the fifth colour, so it must be taken from
        // the stream right here.
        if (i == kOldBaseColors - 1 && moduleVersion >= 304 && moduleVersion <= 360) ReadOldPanelPicture(stream);
    }
    // Stays 0 for modules before version 318, which makes Read pass over the settings altogether.
    int32_t version = 0;
    if (moduleVersion >= 318) {
        stream.ReadInt32(version).ReadInt32(mAutomationBase).ReadInt32(mMaxAutomationId).ReadInt32(mLastAutomationId);
        mMaxAutomationId = std::clamp(mMaxAutomationId, 1, 9999);
        mLastAutomationId = std::clamp(mLastAutomationId, 0, kHighestAutomationId);
        if (mAutomationBase < 0 || mAutomationBase > kHighestAutomationId)
            mAutomationBase = -1;  // it gets the next free one
    }
    if (moduleVersion >= 344) {
        int32_t hide = 1;
        stream.ReadInt32(hide);
        mHideNameInAutomation = hide != 0;
    }
    // ReadSettings fills these only from versions 12 and 13 on; older records must not keep what
    // the instrument had before.
    mMorphCtrl = -1;
    mMorphPosition = 0;
    mRecallSide = 0;
    if (version >= 4) ReadSettings(stream, version);
    mMorphTarget = mMorphPosition;
    if (moduleVersion >= 346) {
        const int32_t pairs = ReadCount(stream, 0, INT32_MAX, 2 * sizeof(int32_t));
        mSnapIdRemap.clear();
        for (int32_t i = 0; i < pairs; ++i) {
            int32_t oldId = 0, newId = 0;
            stream.ReadInt32(oldId).ReadInt32(newId);
            AddSnapIdRemap(oldId, newId);
        }
    }
    mLockVoices = 0;
    if (moduleVersion >= 407) stream.ReadInt32(mLockVoices);
    mMasterId = mMasterSerial = 0;
    // Version 407 has a single number here, an id in an ensemble file and a serial in others.
    // Later ones have both.
    if (moduleVersion == 407)
        stream.ReadInt32(mEnsemble->mApp->GetFileOperation() == kReadingEnsemble ? mMasterId : mMasterSerial);
    else if (moduleVersion > 407)
        stream.ReadInt32(mMasterId).ReadInt32(mMasterSerial);
    // An id from another ensemble could hit an unrelated module in this one, so it is dropped. The
    // root's marker means the same everywhere and stays.
    if (mEnsemble->mPasteTarget && mEnsemble->mIsClipboardForeign && mMasterId != kRootAsMaster) mMasterId = 0;
}

// Both panels had one picture.
void TInstr::ReadOldPanelPicture(TInOut& stream) {
    const int32_t picture = ReadLegacyPictureRef(stream, mModule->mFileVersion);
    for (int32_t panel : {1, 2})
        if (auto* record = dynamic_cast<SkinableViewData*>(mModule->mpCtrlData->GetViewData(panel)))
            record->SetPictureId(picture);
    // The picture is released only after both panels have had the chance to take it over.
    ReleaseUserPicture(picture);
}

void TInstr::ReadSettings(TInOut& stream, int32_t version) {
    ReadBanks(stream);
    stream.ReadInt32(mRecallByParent).ReadInt32(mStoreByParent);
    // Depending on the version, either the three counts or the packed number is filled, and the
    // rest stays 0 as a sign that it wasn't in the file.
    mLoadedVoices = mLoadedUnison = mLoadedMinUnison = mLoadedPackedVoices = 0;
    if (version >= 10)
        stream.ReadInt32(mLoadedVoices).ReadInt32(mLoadedUnison).ReadInt32(mLoadedMinUnison);
    else
        stream.ReadInt32(mLoadedPackedVoices);
    stream.ReadInt32(mLowerNoteLimit).ReadInt32(mUpperNoteLimit).ReadInt32(mSustainCtrl).ReadInt32(mHoldCtrl);
    stream.ReadInt32(mTranspose).ReadInt32(mRecallByMidi).ReadInt32(mVoiceAllocator.mAssignMode);
    mLowerNoteLimit = std::clamp(mLowerNoteLimit, 0, 127);
    mUpperNoteLimit = std::clamp(mUpperNoteLimit, 0, 127);
    mTranspose = std::clamp(mTranspose, -127, 127);
    ReadFinite(stream, mOwnTuning);
    ReadFinite(stream, mUnisonSpread);
    int32_t receive = 0, send = 0;
    stream.ReadInt32(receive).ReadInt32(send).ReadInt32(mMidiInActive).ReadInt32(mMidiOutActive);
    // The file counts channels from 0 and the setters from 1: a stored receive channel of -1
    // becomes 0, and 15 becomes 16.
    SetReceiveChannel(std::clamp(receive, -1, 15) + 1, kGuiContext);
    SetSendChannel(std::clamp(send, 0, 15) + 1, kGuiContext);
    if (version >= 5 && (mRecallByParent || mStoreByParent)) ReadParentRecalls(stream);

    if (version >= 7) {
        stream.ReadInt32(mSnapshotA).ReadInt32(mSnapshotB);
        if (version >= 14) {
            ReadFinite(stream, mRandomAmount);
            ReadFinite(stream, mMorphTime);
        } else {
            // Versions 7 to 13 store a whole percentage, so 50 gives 0.5, and they have no morph
            // time, which keeps its value.
            int32_t percent = 50;
            stream.ReadInt32(percent);
            mRandomAmount = static_cast<float>(percent) * 0.01f;
        }
        mRandomAmount = std::clamp(mRandomAmount, 0.0f, 1.0f);
        mSnapshotA = DecodePlace(mSnapshotA).GetCode();
        mSnapshotB = DecodePlace(mSnapshotB).GetCode();
        stream.ReadInt32(mMidiInPort).ReadInt32(mAllMidiInPorts).ReadInt32(mMidiOutPort).ReadInt32(mAllMidiOutPorts);
    }
    if (version >= 8) stream.ReadInt32(mLastSendId);
    int32_t isTarget = 0;
    if (version >= 9) stream.ReadInt32(isTarget);
    if (isTarget) mEnsemble->mApp->SetSnapMasterInstrument(this);
    if (version >= 11) stream.ReadInt32(mSnapChanged);
    if (version >= 12) stream.ReadInt32(mMorphCtrl);
    if (version >= 13) {
        ReadFinite(stream, mMorphPosition);
        stream.ReadInt32(mRecallSide);
        mMorphPosition = std::clamp(mMorphPosition, 0.0f, 1.0f);
    }
    // Older records leave the selected bank as ReadBanks has set it.
    if (version < 15) return;
    const int32_t bank = ReadInt(stream);
    mSelectedBank = bank >= 0 && bank < kNumSnapBanks && mBanks[bank] ? bank : GetCurrentBankNumber();
    mSelectedSnapshot = std::clamp(ReadInt(stream), 0, kNumSnapshots - 1);
}

void TInstr::ReadBanks(TInOut& stream) {
    const int32_t count = ReadCount(stream, 0, kNumSnapBanks, 2 * sizeof(int32_t));
    const bool isEnsemble = mEnsemble->mApp->GetFileOperation() == kReadingEnsemble;
    bool hasFirst = false;
    for (int32_t i = 0; i < count; ++i) {
        const int32_t number = ReadBankNumber(stream);
        hasFirst |= number == 0;
        // A number that comes twice is read into the same bank again, so no bank is lost.
        if (!mBanks[number]) mBanks[number] = new InstrSnapBank(number, mModule->IsEnsembleRoot());
        mBanks[number]->Read(stream, isEnsemble ? TuningAround(*this) : 0);
    }
    int32_t selected = 0;
    stream.ReadInt32(selected);
    // Bank 0 is there as a fallback at this point, because the constructor's is deleted only
    // further down and only when another bank is selected.
    if (selected < 0 || selected >= kNumSnapBanks || !mBanks[selected]) selected = 0;
    mSelectedBank = selected;
    mCurrentBank = mBanks[selected];
    // mCurrentBank has moved to another bank by now, so nothing points to the deleted one. A new
    // instrument that reads banks 2 and 5 with 5 selected ends with two banks; with the missing 7
    // selected it keeps bank 0 and has three.
    if (!hasFirst && selected != 0) {
        delete mBanks[0];  // the constructor's
        mBanks[0] = nullptr;
    }
    mNumBanks =
        static_cast<int32_t>(std::count_if(std::begin(mBanks), std::end(mBanks), [](auto* bank) { return bank; }));
}

void TInstr::ReadParentRecalls(TInOut& stream) {
    const int32_t count = ReadCount(stream, 0, kNumSnapBanks, (1 + kNumSnapshots) * sizeof(int32_t));
    for (int32_t i = 0; i < count; ++i) {
        int32_t*& table = mParentRecalls[ReadBankNumber(stream)];
        if (!table) table = new int32_t[kNumSnapshots];
        // -1 marks a slot that recalls nothing.
        std::fill_n(table, kNumSnapshots, -1);
        stream.ReadInt32Array(table, kNumSnapshots);
        std::transform(table, table + kNumSnapshots, table,
                       [this](int32_t code) { return DecodePlace(code).GetCode(); });
    }
    // The codes mean snapshots of the parent, so its banks must have been read before. A table is
    // dropped if the parent lacks that bank or doesn't keep what was read.
    const TInstr* parent = mModule->mpParent ? mModule->mpParent->mpInstr : nullptr;
    const bool keeps = parent && parent->KeepsReadSnapshots();
    for (int32_t bank = 0; bank < kNumSnapBanks; ++bank) {
        int32_t*& table = mParentRecalls[bank];
        if (!keeps || !parent->mBanks[bank]) delete[] std::exchange(table, nullptr);
        for (int32_t slot = 0; table && slot < kNumSnapshots; ++slot)  // earlier versions left those of deleted ones
            if (!parent->mBanks[bank]->mUsed[slot]) table[slot] = -1;
    }
}

// Whether what is read into the instrument comes from it: snapshots of another one mean nothing here.
bool TInstr::KeepsReadSnapshots() const {
    return mStreamMode == kReading || (mEnsemble->mPasteTarget && mEnsemble->mPasteSameInstrument);
}
