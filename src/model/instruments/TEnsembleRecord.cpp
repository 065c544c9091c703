/*
 * Reads and writes the ensemble's own record: a tagged start, a packed version word, the settings
 * in fixed order, the window layouts and a closing check, after which the module stream begins.
 * The writer emits the current form alone, while the reader walks one sequence of version tests.
 * Fields that a version lacks are left as they are, so ResetSettings has to give them their
 * defaults beforehand. Other functions here take window places from old module records, and ask
 * the user about samples that would not be stored and about legacy mode.
 */
#include <algorithm>
#include <cmath>

#include "engine/AudioEngine.h"
#include "engine/decks/EngineDecks.h"
#include "engine/decks/TPlayDeck.h"
#include "engine/decks/TRecordDeck.h"
#include "gp/BinaryStream.h"
#include "gp/Messages.h"
#include "media/samples/TAudioFileBuf.h"
#include "model/DocumentHost.h"
#include "model/files/ModuleStream.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/LegacyMode.h"
#include "model/instruments/PanelsetStore.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/InstrSnapBank.h"
#include "resources/MessageIds.h"
#include "tools/TInOut.h"
#include "tools/TMessageText.h"

// The first record of an ensemble's file: everything that belongs to the document as a whole.

namespace {

constexpr char kTag[] = "KEnsemble";
constexpr int32_t kNumStoredValues = 128;

// Up to version 150 a word from 1102 to 1115 is a place in the table; other words are the rate
// itself. Up to version 142 the word is stored 98 lower: 1008 becomes 1106, entry 4, so 44100. The
// clamp keeps that addition from overflowing. A result outside 1000 to 1000000 gives 44100.
int32_t DecodeSampleRate(int32_t code, int32_t version) {
    static constexpr int32_t kRates[] = {132300, 88200, 66150, 53333, 44100, 40000, 35556,
                                         33075,  29091, 26667, 24615, 22050, 21333, 20000};
    constexpr int32_t kFirstCode = 1102, kNumCodes = std::size(kRates);
    if (version <= 142) code = std::clamp(code, 0, 1000000) + 98;
    const bool isCode = version <= 150 && code >= kFirstCode && code < kFirstCode + kNumCodes;
    const int32_t rate = isCode ? kRates[code - kFirstCode] : code;
    return rate >= 1000 && rate <= 1000000 ? rate : 44100;
}

// The two stream classes number the byte orders the other way round: 1 becomes 0, anything else 1.
// Both work on the same storage, which lets the window layouts sit in the middle of the record.
ZA::GP::BinaryStream SameStorage(TInOut& stream) {
    return ZA::GP::BinaryStream(stream.GetStorage(), stream.GetByteOrder() == 1 ? 0 : 1);
}

}  // namespace

// The settings of a new document. Files of old versions don't say all of them.
void TEnsemble::ResetSettings() {
    mSampleRate = 44100;
    mAudioEngine->SetControlRate(400);
    mAudioEngine->mMasterLevel = 0;
    mAudioEngine->SetTempo(120, kGuiContext);
    mAudioEngine->mpDecks->SetSettings({});  // what plays or records goes on
    mPlayDeck->SetLoop(false);
    mPlayDeck->RestoreFile("");
    mRecordDeck->SetLoop(false);
    mRecordDeck->RestoreFile("");
    mAutomaticLayout = 1;
    mProtected = mTempoBySnapshot = mLegacyModeOff = 0;
    mHasMovedSamples = false;
    std::ranges::fill(mStoredValues, -1.0f);
    mWindowLayouts = {};
    mPanelsetStore->Reset();
}

// ---- Read

uint32_t TEnsemble::ReadVersionWord(TInOut& stream) {
    // Bits 0 to 7 hold the instrument count, 8 to 19 the version and 20 to 29 a marker: 0x19E00 is
    // version 414 with the other two at 0.
    ExpectRecordStart(stream, kTag);
    const uint32_t word = ReadInt(stream);
    const int32_t instruments = word & 0xFF, version = word >> 8 & 0xFFF, marker = word >> 20 & 0x3FF;
    // The count must be 0 from version 100 on, the marker before it. A word that breaks this is
    // reported as invalid even if its version is too high as well.
    if (instruments > 16 || (version >= 100 ? instruments : marker) != 0) ThrowResourceError(MessageId::kNotAValidFile);
    if (version > kCurrentFileVersion) ThrowResourceError(MessageId::kNewerProgram);
    return word;
}

void TEnsemble::ReadEnsembleRecord(TInOut& stream) {
    const uint32_t word = ReadVersionWord(stream);
    const int32_t instruments = word & 0xFF, version = word >> 8 & 0xFFF, marker = word >> 20 & 0x3FF;
    if (mModuleStreamState > 0) ThrowResourceError(MessageId::kNotAValidFile);
    mCurrentStructure = mSecondStructure = StructureProxy(mRoot);
    // Version 100 exists with and without the kind; a marker other than 0 tells that it follows.
    if (version > 100 || (version == 100 && marker)) {
        TStr kind;
        stream.ReadStr(kind);
        if (kind.Text() != "Ensemble") ThrowResourceError(MessageId::kNotAValidFile);
    }
    if (version >= 98) mSampleRate = DecodeSampleRate(ReadInt(stream), version);
    if (version >= 196) {
        mAudioEngine->SetControlRate(ReadInt(stream));
        float level = 0, tempo = 0;  // in earlier versions the first word is spare
        stream.ReadFloat(level).ReadFloat(tempo);
        // Both words are consumed from version 196 on, but the level counts only in the current
        // version. A value that is not finite, or a tempo not above 0, leaves the engine's value
        // alone.
        if (version == kCurrentFileVersion && std::isfinite(level)) mAudioEngine->mMasterLevel = level;
        if (std::isfinite(tempo) && tempo > 0) mAudioEngine->SetTempo(tempo, kGuiContext);
    }
    if (version >= 340) ReadDeckSettings(stream);
    if (version >= 335) mAutomaticLayout = ReadInt(stream);
    if (version >= 339) mProtected = ReadInt(stream);
    // The floats travel as raw 32-bit words, here and in the writer.
    if (version >= 232) stream.ReadInt32Array(reinterpret_cast<int32_t*>(mStoredValues), kNumStoredValues);
    if (version >= 310) ReadWindowLayouts(stream, version);
    if (version < 100) ReadOldInstruments(stream, version, instruments);
    if (version >= 348) mTempoBySnapshot = ReadInt(stream) != 0;
    if (version >= 358) {
        // The file says whether legacy mode is on, the member whether it is off. From version 358
        // to 404 the word is read but has no say, and the mode is on; from 405 on a 0 turns it
        // off.
        const int32_t legacy = ReadInt(stream);
        mLegacyModeOff = version >= 405 && legacy == 0;
    }
    if (version >= 414) mPanelsetStore->Read(stream);
    if (IsUndoRedoActive()) ReadInt(stream);
    ExpectRecordEnd(stream);
    BeginModuleStream();
}

void TEnsemble::ReadDeckSettings(TInOut& stream) {
    AudioEngine& engine = *mAudioEngine;
    // Falls back to 0 outside the range: with a limit of 2, a stored 3 gives 0.
    const auto upTo = [&](int32_t most) {
        const int32_t mode = ReadInt(stream);
        return mode >= 0 && mode <= most ? mode : 0;
    };
    engine.mRecLengthBeats = std::max(ReadInt(stream), 1);
    engine.mRecStartBeat = std::max(ReadInt(stream), 0);
    engine.mRecStartMode = upTo(2);
    engine.mRecStopMode = upTo(3);
    engine.mPlayerFollowsRecorder = ReadInt(stream) != 0;
    // The recorder's loop comes before the player's, yet the player's path comes before the
    // recorder's. The writer keeps the same order.
    mRecordDeck->SetLoop(ReadInt(stream) != 0);
    mPlayDeck->SetLoop(ReadInt(stream) != 0);
    TStr played, recorded;
    stream.ReadStr(played).ReadStr(recorded);
    if (mApp->IsQuiet()) return;  // only a trial
    mPlayDeck->RestoreFile(played.Text());
    mRecordDeck->RestoreFile(recorded.Text());
}

// Before instruments were modules, the ensemble's record held them. The first is the root's.
void TEnsemble::ReadOldInstruments(TInOut& stream, int32_t version, int32_t count) {
    const bool hasMore = version > 96;
    // While it is deleted, mRoot still points to it; the destructor relies on that to tell that
    // the root's own instrument is going.
    delete mRoot->mpInstr;
    mRoot->mpInstr = new TInstr(mRoot);
    TInstr& instrument = *mRoot->mpInstr;
    instrument.mLoadedPackedVoices = ReadInt(stream);
    stream.ReadInt32(instrument.mLowerNoteLimit).ReadInt32(instrument.mUpperNoteLimit);
    stream.ReadInt32(instrument.mSustainCtrl).ReadInt32(instrument.mHoldCtrl);
    const int32_t channels = ReadCount(stream, 0, 64, sizeof(int32_t));
    if (hasMore) stream.ReadInt32(instrument.mTranspose).ReadInt32(instrument.mRecallByMidi);
    for (int32_t i = 0; i < channels; ++i) {
        const int32_t channel = ReadInt(stream);
        // The first channel of the list wins and the others are read past. 0 stands for none, 1 to
        // 16 for the channels.
        if (i == 0) instrument.SetReceiveChannel(std::clamp(channel, 0, 16), kGuiContext);
    }
    TStr dropped;
    stream.ReadStr(dropped);
    InstrSnapBank& bank = *instrument.mCurrentBank;
    for (int32_t slot = 0; slot < kNumSnapshots; ++slot) {
        stream.ReadStr(bank.mNames[slot]);
        bank.mUsed[slot] = hasMore ? ReadInt(stream) : 1;
    }
    for (int32_t i = 1; i < count; ++i) {
        // The other instruments are read past field by field: five words for voices, note limits
        // and pedals, then the channels, two more words from version 97 on, a string and the
        // snapshots. A change to what is read for the first instrument has to be mirrored here, or
        // the stream loses its place.
        for (int32_t n = 0; n < 5; ++n) ReadInt(stream);
        const int32_t others = ReadCount(stream, 0, 64, sizeof(int32_t));
        for (int32_t n = 0; n < others + (hasMore ? 2 : 0); ++n) ReadInt(stream);
        stream.ReadStr(dropped);
        for (int32_t slot = 0; slot < kNumSnapshots; ++slot) {
            stream.ReadStr(dropped);
            if (hasMore) ReadInt(stream);
        }
    }
}

// ---- Write

void TEnsemble::WriteEnsembleRecord(TInOut& stream) {
    // The order has to match what ReadEnsembleRecord expects for the current version, since
    // nothing in the record names a field. A new field needs a higher file version and a test for
    // it in the reader.
    const AudioEngine& engine = *mAudioEngine;
    mApp->StoreWindowLayout();
    WriteRecordStart(stream, kTag);
    stream.WriteInt32(kCurrentFileVersion << 8).WriteStr("Ensemble").WriteInt32(mSampleRate);
    stream.WriteInt32(engine.mControlRate).WriteFloat(engine.mMasterLevel).WriteFloat(engine.mTempo);
    stream.WriteInt32(engine.mRecLengthBeats).WriteInt32(engine.mRecStartBeat).WriteInt32(engine.mRecStartMode);
    stream.WriteInt32(engine.mRecStopMode).WriteInt32(engine.mPlayerFollowsRecorder);
    stream.WriteInt32(engine.mRecorderLoop).WriteInt32(engine.mPlayerLoop);
    stream.WriteStr(mPlayDeck->GetStoredPath().c_str())
        .WriteStr(mRecordDeck->GetStoredPath().c_str())
        .WriteInt32(mAutomaticLayout)
        .WriteInt32(mProtected);
    stream.WriteInt32Array(reinterpret_cast<const int32_t*>(mStoredValues), kNumStoredValues);
    WriteWindowLayouts(stream);
    stream.WriteInt32(mTempoBySnapshot).WriteInt32(!mLegacyModeOff);
    mPanelsetStore->Write(stream);
    WriteRecordEnd(stream);
    BeginModuleStream();
}

// ---- Windows

void TEnsemble::WriteWindowLayouts(TInOut& stream) const {
    constexpr int32_t kSetVersion = 1;
    // ReadWindowLayoutSet has to read the parts in this same order.
    ZA::GP::BinaryStream binary = SameStorage(stream);
    const WindowLayoutSet& set = mWindowLayouts;
    binary.WriteInt32(kSetVersion);
    set.mPlayer.WriteFields(binary);
    set.mRecorder.WriteFields(binary);
    set.mProperties.Write(binary);
    set.mMapEditor.Write(binary);
    set.mBrowser.Write(binary);
    set.mSnapshots.WriteSnapshotWindow(binary);
    set.mPanel.Write(binary);
    binary.WriteInt32(static_cast<int32_t>(set.mStructures.size()));
    for (const StructureWindowStateRecord& window : set.mStructures) window.Write(binary);
    set.mCurrentStructure.Write(binary);
}

static bool ReadStructureWindows(ZA::GP::BinaryStream& stream, WindowLayoutSet& set) {
    // A count of 0 or less reads no windows. The list grows one by one and the first window that
    // fails ends the loop, so too large a count reserves nothing; the windows read before stay in
    // the set.
    const int32_t count = stream.ReadInt32();
    for (int32_t i = 0; i < count; ++i) {
        StructureWindowStateRecord window;
        if (!window.Read(stream)) return false;
        set.mStructures.push_back(window);
    }
    return set.mCurrentStructure.Read(stream);
}

bool TEnsemble::ReadWindowLayoutSet(ZA::GP::BinaryStream& stream) {
    WindowLayoutSet& set = mWindowLayouts;
    stream.ReadInt32();
    // The chain stops at the first part that cannot be read; the parts before it stay read and
    // those after it are not touched.
    return set.mPlayer.ReadFields(stream) && set.mRecorder.ReadFields(stream) && set.mProperties.Read(stream) &&
           set.mMapEditor.Read(stream) && set.mBrowser.Read(stream) && set.mSnapshots.ReadSnapshotWindow(stream) &&
           set.mPanel.Read(stream) && ReadStructureWindows(stream, set);
}

void TEnsemble::ReadWindowLayouts(TInOut& stream, int32_t version) {
    // There are three forms: the legacy layouts up to version 408, from 409 to 412 the windows in
    // another order and without a version of their own, and from 413 on the set as
    // WriteWindowLayouts puts it.
    if (version < 409) {
        ReadLegacyWindowLayouts(stream, version);
        return;
    }
    ZA::GP::BinaryStream binary = SameStorage(stream);
    if (version > 412) {
        ReadWindowLayoutSet(binary);
        return;
    }
    WindowLayoutSet& set = mWindowLayouts;
    WindowStateRecord dropped;
    // Versions 409 and 410 hold the panel as bare fields, and one more window behind the recorder,
    // which is dropped.
    if (version > 410)
        set.mPanel.Read(binary);
    else
        set.mPanel.ReadFields(binary);
    ReadStructureWindows(binary, set);
    set.mBrowser.Read(binary);
    set.mSnapshots.ReadSnapshotWindow(binary);
    set.mPlayer.ReadFields(binary);
    set.mRecorder.ReadFields(binary);
    if (version <= 410) dropped.ReadFields(binary);
    set.mProperties.Read(binary);
    set.mMapEditor.Read(binary);
}

// Old files hold nine layouts, some of them four times over; the ensemble shows the first.
void TEnsemble::ReadLegacyWindowLayouts(TInOut& stream, int32_t version) {
    constexpr int32_t kNumLayouts = 9;
    WindowStateRecord dropped;
    const bool isOldest = version <= 346;
    // From version 347 on nine window states stand in front, and 36 layouts follow instead of 9.
    if (!isOldest)
        for (int32_t i = 0; i < kNumLayouts; ++i) ReadLegacyWindowState(stream, dropped);
    for (int32_t i = 0; i < (isOldest ? 1 : 4) * kNumLayouts; ++i) {
        WindowLayoutSet set;
        if (isOldest) {
            if (version <= 312)
                ReadLegacyWindowPlacement(stream, dropped);
            else
                ReadLegacyWindowState(stream, dropped);
        }
        if (version >= 336) set.mBrowser.ReadLegacy(stream);
        if (version >= 341) set.mSnapshots.ReadSnapshotWindowLegacy(stream);
        // Before version 340 six blocks are skipped. From 340 to 346 four more windows follow the
        // recorder and are dropped.
        if (version < 340) {
            for (int32_t n = 0; n < 6; ++n) SkipLegacyWindowBlock(stream, dropped);
        } else {
            ReadLegacyCompactWindowState(stream, set.mPlayer, nullptr);
            ReadLegacyCompactWindowState(stream, set.mRecorder, nullptr);
            for (int32_t n = 0; isOldest && n < 4; ++n) ReadLegacyCompactWindowState(stream, dropped, nullptr);
        }
        if (version >= 350) {
            set.mProperties.ReadLegacy(stream);
            ReadLegacyCompactWindowState(stream, set.mMapEditor, nullptr);
            set.mMapEditor.mExtraWord = ReadInt(stream);
        }
        // Of 36 layouts, numbers 0, 9, 18 and 27 pass here, each replacing the one before. The
        // whole set is assigned, which clears the panel and structure windows, so those from
        // module records can only be added afterwards.
        if (i % kNumLayouts == 0) mWindowLayouts = set;
    }
}

// Old module records carry the places of windows too. Their order is counted from behind.
static constexpr int32_t kLastPlace = 0xFFFFFF;

void TEnsemble::StorePanelWindowLayout(const ToolWindowLayout& layout) {
    mWindowLayouts.mPanel = layout;
    // Turns the order round: place 0 becomes 16777215 and place 3 becomes 16777212.
    mWindowLayouts.mPanel.zPosition = kLastPlace - layout.zPosition;
}

void TEnsemble::AddStructureWindowLayout(TSModul* module, const WindowStateRecord& placement) {
    StructureWindowStateRecord window;
    static_cast<WindowStateRecord&>(window) = placement;
    window.zPosition = kLastPlace - placement.zPosition;
    window.mStructure = StructureProxy(module);
    mWindowLayouts.mStructures.push_back(window);
}

// ---- Samples that neither this file nor another would hold

static std::string WarnOfLoss(std::vector<TAudioFileBuf*> samples, const TSModul* module) {
    // Works on its own copy, as the caller still needs the full list if the answer is 'Yes'.
    std::erase_if(samples, [&](const TAudioFileBuf* sample) { return sample->IsInMapFile(module); });
    if (samples.empty()) return "";
    // One name is shown and the others are counted: three samples give the first name "and 2
    // more".
    const size_t others = samples.size() - 1;
    const std::string more = others ? " and " + std::to_string(others) + " more" : "";
    return "\n\nWARNING: There is no sound file for the sample " + samples.front()->fileName.GetBaseName() + more +
           ". If you choose 'No', " + (others ? "they" : "it") + " will be missing when the file is opened again.";
}

// The user may have them stored after all; false when nothing is to be saved. Without a module: the whole ensemble.
bool TEnsemble::ConfirmSampleMapStorage(TSModul* module) {
    std::vector<TAudioFileBuf*> samples(mSampleBuffers.begin(), mSampleBuffers.end());
    // Samples that can be recovered need no question; if no others are left, saving goes ahead
    // without one.
    std::erase_if(samples, [&](const TAudioFileBuf* sample) { return sample->IsDataRecoverable(module); });
    if (samples.empty()) return true;
    const TStr kind = !module ? "Ensemble" : module->mType == ModuleType::kInstrument ? "Instrument" : "Macro";
    const TStr question =
        TStr("This message is a reminder that you have sample maps loaded in this ") + kind +
        " which will not be stored with the ensemble.\n"
        "This feature keeps the size of the ensemble file small, however if you move the samples or sample maps the " +
        kind +
        " may not be able to find them again.\n"
        "If you would like to change the properties of all sampler modules to automatically save the audio data in "
        "the " +
        kind + " choose 'Yes', if you wish to NOT store the audio data in the " + kind +
        " (as is currently the setting) choose 'No'." + WarnOfLoss(samples, module).c_str();
    const int32_t answer = ShowTextMessage(question, kButtonsYesNoCancel);
    if (answer == kButtonYes)
        for (TAudioFileBuf* sample : samples) sample->StoreWithModules(module);
    // 'No' also lets the saving go on, with the samples' settings left as they are.
    return answer != kButtonCancel;
}

// ---- Legacy mode

void TEnsemble::OfferLegacyModeOff(const TStr& reason) {
    const TStr question = TStr("WARNING:\n\n") + reason +
                          "\nBecause Core Cell Modules are not designed to run properly under this circumstances,\n"
                          "we strongly recommend to set the \"KALVORO 4 LEGACY MODE\"-Property OFF.\n\n"
                          "Turn \"KALVORO 4 LEGACY MODE\"-Property OFF now?";
    if (ShowTextMessage(question, kButtonsYesNo) == kButtonYes) SetLegacyMode(*this, false);
}
