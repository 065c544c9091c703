#include "model/graph/TSModul.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/AudioEngine.h"
#include "gp/Settings.h"
#include "model/DocumentHost.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TypeData.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"

template <int32_t... Types>
static constexpr bool IsOneOf(int32_t type) {
    return ((type == Types) || ...);
}
static constexpr bool IsBetween(int32_t type, int32_t first, int32_t last) { return type >= first && type <= last; }

SelectionRecord::SelectionRecord() {
    std::fill_n(mTermPosition, kMaxChildren, 0);
    std::fill_n(mWrittenIndex, kMaxChildren, -1);
}

TSModul::TSModul(TEnsemble* ensemble, TSModul* parent)
    : mpEnsemble(ensemble),
      mpInstr(parent ? parent->mpInstr : nullptr),
      mpParent(parent),
      mId(ensemble->TakeNextModuleId()),
      mpSinkEntry(new SinkEntry{this, nullptr}),
      mNoEventLoops(parent ? parent->mNoEventLoops : 1) {}

TSModul::~TSModul() {
    mpEnsemble->ForgetModule(this);
    for (int32_t i = 0; i < mNumInPorts; ++i) delete mppInPort[i];
    mNumInPorts = 0;
    for (int32_t i = 0; i < mNumOutPorts; ++i) delete mppOutPort[i];
    mNumOutPorts = 0;
    while (mNumChildren) {
        TSModul* child = mppChild[--mNumChildren];
        mppChild[mNumChildren] = nullptr;
        delete child;
    }
    FreePortArrays();
    mpMem = nullptr;  // the engine's
    DeleteTypeData(*this);
    if (mType == ModuleType::kInstrument && mpInstr && mpInstr->mModule == this) delete mpInstr;
    delete mpParamX;
    delete mpParamY;
    delete mpStructView;
    delete mpCtrlData;
    delete mpGrainSettings;
    delete[] mpRampTable;
    ReleaseArraySlot();
    delete mpSinkEntry;
    delete mpKernelRecord;
}

void TSModul::SetType(int32_t type) {
    mType = type;
    mpDefinition = GetModuleDefinition(type);
    mpDescriptor = GetModuleDescriptor(type);
    if (!mpDescriptor) {  // a file may name any number
        mpDefinition = nullptr;
        return;
    }
    const bool canBeSink =
        IsForcedRoot() || IsOutputEndpoint() || IsBetween(type, ModuleType::kSwitch, ModuleType::kLevelMeter) ||
        IsBetween(type, ModuleType::kNoteOut, ModuleType::kSongPositionOut) ||
        IsBetween(type, ModuleType::kNoteRange, ModuleType::kSetRandom) ||
        IsBetween(type, ModuleType::kPolyDisplay, ModuleType::kICSend) ||
        IsOneOf<ModuleType::kSend, ModuleType::kReceive, ModuleType::kOscSend, ModuleType::kMultiPicture,
                ModuleType::kMultiText, ModuleType::kPanelIndex, ModuleType::kCloudDelay, ModuleType::kMonoTape,
                ModuleType::kStereoTape, ModuleType::kMaster, ModuleType::kTuning, ModuleType::kSnapValue,
                ModuleType::kChannelMessageOut>(type);
    if (canBeSink) CreateArraySlot();
    mIsThrough = IsOneOf<ModuleType::kMacro, ModuleType::kIn, ModuleType::kOut, ModuleType::kStackedMacro,
                         ModuleType::kInstrument, ModuleType::kSend, ModuleType::kReceive, ModuleType::kSwitch>(type);
    mSendsValues =
        IsBetween(type, ModuleType::kNotePitch, ModuleType::kSelectedPolyAftertouch) ||
        IsBetween(type, ModuleType::kVoiceInfo, ModuleType::kSnapshot) ||
        IsOneOf<ModuleType::kFader, ModuleType::kButton, ModuleType::kList, ModuleType::kStartStop,
                ModuleType::kConstant, ModuleType::kAudioTable, ModuleType::kSamplerFM, ModuleType::kSamplerLoop,
                ModuleType::kSampleLookup, ModuleType::kEventTable, ModuleType::kMonoTape, ModuleType::kStereoTape,
                ModuleType::kEventSmoother, ModuleType::kSnapValue, ModuleType::kSnapValueArray, ModuleType::kICReceive,
                ModuleType::kChannelMessage>(type);
    mHasDerivedOutputs =
        IsOneOf<ModuleType::kXY, ModuleType::kMultiPicture, ModuleType::kAudioTable, ModuleType::kEventTable,
                ModuleType::kPolyDisplay, ModuleType::kMultiDisplay, ModuleType::kSnapValueArray>(type);
    // What runs code or holds memory that an edit exchanges is entered under the ensemble's lock.
    mNeedsEnsembleLock = IsCoreCell() || IsSampler() ||
                         IsBetween(type, ModuleType::kDiffuserDelay, ModuleType::kCloudDelay) ||
                         IsOneOf<ModuleType::kSingleDelay, ModuleType::kVoiceShift>(type);
    if (IsCoreCell()) mNoEventLoops = 1;
    if (type == ModuleType::kReceive) mSendName = "Off";
}

void TSModul::CreateArraySlot() {
    if (!mpSinkEntry->mpSlot) mpSinkEntry->mpSlot = new SinkSlot{0, mpSinkEntry->mpModule, -1};
}

void TSModul::ReleaseArraySlot() {
    delete mpSinkEntry->mpSlot;
    mpSinkEntry->mpSlot = nullptr;
}

// ---- Kinds

bool TSModul::IsStructureHolder() const {
    return IsOneOf<ModuleType::kMacro, ModuleType::kStackedMacro, ModuleType::kInstrument>(mType);
}
bool TSModul::IsMacro() const { return IsOneOf<ModuleType::kMacro, ModuleType::kStackedMacro>(mType); }
bool TSModul::IsCoreCell() const { return IsOneOf<ModuleType::kAudioCoreCell, ModuleType::kEventCoreCell>(mType); }
bool TSModul::IsSampler() const { return IsBetween(mType, ModuleType::kSampler, ModuleType::kSampleLookup); }
bool TSModul::IsPanelControl() const {
    return IsOneOf<ModuleType::kReceive, ModuleType::kFader, ModuleType::kButton, ModuleType::kList,
                   ModuleType::kSwitch, ModuleType::kXY, ModuleType::kSwitch2x2>(mType);
}

bool TSModul::HasSnapshotValue() const {
    return IsPanelControl() || IsOneOf<ModuleType::kController, ModuleType::kSelectedPolyAftertouch,
                                       ModuleType::kSnapValue, ModuleType::kSnapValueArray>(mType);
}

bool TSModul::HasParamX() const {
    return IsBetween(mType, ModuleType::kSend, ModuleType::kOscReceive) ||
           IsBetween(mType, ModuleType::kButton, ModuleType::kLevelMeter) ||
           IsBetween(mType, ModuleType::kNotePitch, ModuleType::kClock) ||
           IsBetween(mType, ModuleType::kNoteOut, ModuleType::kSongPositionOut) || IsSampler() ||
           IsBetween(mType, ModuleType::kSingleDelay, ModuleType::kCloudDelay) ||
           IsBetween(mType, ModuleType::kMouseArea, ModuleType::kChannelMessageOut) ||
           IsOneOf<ModuleType::kInstrument, ModuleType::kFader, ModuleType::kMultiPicture, ModuleType::kMultiText,
                   ModuleType::kConstant, ModuleType::kAudioTable, ModuleType::kSyncPulse, ModuleType::kIteration,
                   ModuleType::kEventTable, ModuleType::kMonoTape, ModuleType::kStereoTape, ModuleType::kAudioSmoother,
                   ModuleType::kEventSmoother, ModuleType::kTempoInfo, ModuleType::kSnapshot, ModuleType::kSpread,
                   ModuleType::kSnapValue, ModuleType::kSwitch2x2>(mType);
}
bool TSModul::HasParamY() const {
    return IsOneOf<ModuleType::kXY, ModuleType::kMultiPicture, ModuleType::kMouseArea, ModuleType::kPolyDisplay,
                   ModuleType::kMultiDisplay>(mType);
}

bool TSModul::IsMidiListenerType() const {
    return IsPanelControl() || IsBetween(mType, ModuleType::kNotePitch, ModuleType::kStartStop) ||
           IsOneOf<ModuleType::kMaster, ModuleType::kVoiceInfo, ModuleType::kTuning, ModuleType::kNoteRange,
                   ModuleType::kMidiChannel, ModuleType::kSpread, ModuleType::kSnapValue, ModuleType::kSnapValueArray,
                   ModuleType::kChannelMessage>(mType);
}

bool TSModul::CarriesControlValue() const {
    return IsBetween(mType, ModuleType::kNotePitch, ModuleType::kSongPosition) ||
           IsBetween(mType, ModuleType::kTempoInfo, ModuleType::kMidiChannel) ||
           IsOneOf<ModuleType::kFader, ModuleType::kButton, ModuleType::kSwitch, ModuleType::kXY, ModuleType::kConstant,
                   ModuleType::kSyncPulse, ModuleType::kSpread, ModuleType::kSwitch2x2>(mType);
}

bool TSModul::IsOutputEndpoint() const {
    if (mAlwaysActive || (mFlags & kSolo)) return false;
    return IsBetween(mType, ModuleType::kXY, ModuleType::kLevelMeter) ||
           IsBetween(mType, ModuleType::kNoteOut, ModuleType::kChannelAftertouchOut) ||
           IsBetween(mType, ModuleType::kNoteRange, ModuleType::kSetRandom) ||
           IsOneOf<ModuleType::kOscSend, ModuleType::kMultiPicture, ModuleType::kMultiText, ModuleType::kPanelIndex,
                   ModuleType::kSelectedPolyAftertouchOut, ModuleType::kProgramChangeOut, ModuleType::kMonoTape,
                   ModuleType::kStereoTape, ModuleType::kMaster, ModuleType::kVoiceInfo, ModuleType::kTuning,
                   ModuleType::kICSend, ModuleType::kChannelMessageOut>(mType);
}

bool TSModul::IsForcedRoot() const {
    if (mAlwaysActive || mType == ModuleType::kAudioOut) return true;
    if (IsOneOf<ModuleType::kSwitch, ModuleType::kReceive>(mType) && mpEnsemble->mSwitchReceiveSources) return true;
    return mFlags & kSolo;
}

bool TSModul::IsAtEnsembleLevel() const {
    if (!mpParent) return false;
    return mpParent->IsMacro() ? mpParent->IsAtEnsembleLevel() : !mpParent->mpParent;
}

TStr TSModul::GetTypeName() const {
    switch (mType) {
        case ModuleType::kInstrument: return IsEnsembleRoot() ? "Ensemble" : "Instrument";
        case ModuleType::kLevelLamp: return "Level Lamp";
        case ModuleType::kLevelMeter: return "Level Meter";
        case ModuleType::kConstant: return "Constant";
        case ModuleType::kAdd: return "Add";
        case ModuleType::kMultiply: return "Multiply";
        case ModuleType::kInvert: return "Invert";
        case ModuleType::kReciprocal: return "Reciprocal, 1/x";
        case ModuleType::kDivide: return "Divide, x/y";
        case ModuleType::kSubtract: return "Subtract";
        case ModuleType::kMultiplyAdd: return "Multiply-Add";
        case ModuleType::kAudioVoiceCombiner: return "Audio Voice Combiner";
        case ModuleType::kEventVoiceCombiner: return "Event Voice Combiner";
        case ModuleType::kVoiceSpreader: return "Voice Spreader";
        case ModuleType::kSnapValueArray: return "Snap Value Array";
        default: return mpDescriptor ? mpDescriptor->mName : "";
    }
}

// ---- Texts

void RefreshModuleName(TSModul& module) {
    module.RefreshStructView(1);
    module.RefreshPanelViews(1);
    module.mpEnsemble->mApp->OnModuleNameChanged(&module);
    if (module.IsEnsembleRoot()) module.mpEnsemble->mApp->UpdateMainWindowTitle(false);
}

void TSModul::SetName(const TStr& text) {
    if (text.Text() == mName.Text()) return;
    mName = text;
    if (mType == ModuleType::kConstant && mpParamX) {
        char* end = nullptr;
        const float value = std::strtof(text.c_str(), &end);
        if (end != text.c_str() && std::isfinite(value)) {
            mpParamX->rangeMin = value;
            SendOutputValues(kGuiContext);
            RefreshPanelViews(0x80000000);
        }
    }
    if (mpTerminalInPort) mpTerminalInPort->SetLabel(text);
    if (mpTerminalOutPort) mpTerminalOutPort->SetLabel(text);
    RefreshModuleName(*this);
}

void TSModul::SetInfo(const TStr& text) {
    if (text.Text() == mInfo.Text()) return;
    mInfo = text;
    if (mpTerminalInPort) mpTerminalInPort->SetInfo(text);
    if (mpTerminalOutPort) mpTerminalOutPort->SetInfo(text);
    if (mType == ModuleType::kText) RefreshPanelViews(2);
}

// ---- Settings of the whole program

namespace {

struct ClassSettings {
    ClassSettings() {
        GlobalSettings().ReadBool("CreateBackups", false, mCreateBackups);
        GlobalSettings().ReadBool("ReloadLastEns", true, mReloadLastEnsemble);
    }
    bool mCreateBackups = false;
    bool mReloadLastEnsemble = true;
};

ClassSettings& GetClassSettings() {
    static ClassSettings settings;
    return settings;
}

}  // namespace

bool TSModul::GetCreateBackups() { return GetClassSettings().mCreateBackups; }
bool TSModul::GetReloadLastEnsemble() { return GetClassSettings().mReloadLastEnsemble; }

void TSModul::SetCreateBackups(bool on) {
    GetClassSettings().mCreateBackups = on;
    GlobalSettings().WriteBool("CreateBackups", on);
}

void TSModul::SetReloadLastEnsemble(bool on) {
    GetClassSettings().mReloadLastEnsemble = on;
    GlobalSettings().WriteBool("ReloadLastEns", on);
}
