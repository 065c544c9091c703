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
    if (mType == kInstrument && mpInstr && mpInstr->mModule == this) delete mpInstr;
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
    const bool canBeSink = IsForcedRoot() || IsOutputEndpoint() || IsBetween(type, 24, 31) || IsBetween(type, 80, 89) ||
                           IsBetween(type, 459, 462) || IsBetween(type, 527, 531) ||
                           IsOneOf<11, 12, 13, 33, 36, 37, 344, 440, 441, 454, 457, 464, 533>(type);
    if (canBeSink) CreateArraySlot();
    mIsThrough = IsOneOf<kMacro, kIn, kOut, kStackedMacro, kInstrument, kSend, kReceive, kSwitch>(type);
    mSendsValues = IsBetween(type, 50, 60) || IsBetween(type, 456, 461) ||
                   IsOneOf<20, 22, 23, 62, 100, 208, 221, 222, 227, 421, 440, 441, 453, 464, 529, 530, 532>(type);
    mHasDerivedOutputs = IsOneOf<25, 33, 208, 421, 527, 528, 529>(type);
    // What runs code or holds memory that an edit exchanges is entered under the ensemble's lock.
    mNeedsEnsembleLock = IsCoreCell() || IsSampler() || IsBetween(type, 342, 344) || IsOneOf<340, 534>(type);
    if (IsCoreCell()) mNoEventLoops = 1;
    if (type == kReceive) mSendName = "Off";
}

void TSModul::CreateArraySlot() {
    if (!mpSinkEntry->mpSlot) mpSinkEntry->mpSlot = new SinkSlot{0, mpSinkEntry->mpModule, -1};
}

void TSModul::ReleaseArraySlot() {
    delete mpSinkEntry->mpSlot;
    mpSinkEntry->mpSlot = nullptr;
}

// ---- Kinds

bool TSModul::IsStructureHolder() const { return IsOneOf<kMacro, kStackedMacro, kInstrument>(mType); }
bool TSModul::IsMacro() const { return IsOneOf<kMacro, kStackedMacro>(mType); }
bool TSModul::IsCoreCell() const { return IsOneOf<kAudioCoreCell, kEventCoreCell>(mType); }
bool TSModul::IsSampler() const { return IsBetween(mType, 220, 227); }
bool TSModul::IsPanelControl() const { return IsOneOf<kReceive, kFader, kButton, kList, kSwitch, kXY, 523>(mType); }

bool TSModul::HasSnapshotValue() const {
    return IsPanelControl() || IsOneOf<57, 60, kSnapValue, kSnapValueArray>(mType);
}

bool TSModul::HasParamX() const {
    return IsBetween(mType, 11, 14) || IsBetween(mType, 22, 31) || IsBetween(mType, 50, 63) ||
           IsBetween(mType, 80, 89) || IsSampler() || IsBetween(mType, 340, 344) || IsBetween(mType, 526, 533) ||
           IsOneOf<9, 20, 33, 36, 100, 208, 240, 413, 421, 440, 441, 452, 453, 455, 461, 463, 464, 523>(mType);
}
bool TSModul::HasParamY() const { return IsOneOf<kXY, 33, 526, 527, 528>(mType); }

bool TSModul::IsMidiListenerType() const {
    return IsPanelControl() || IsBetween(mType, 50, 62) ||
           IsOneOf<454, 456, 457, 459, 460, 463, kSnapValue, kSnapValueArray, 532>(mType);
}

bool TSModul::CarriesControlValue() const {
    return IsBetween(mType, 50, 64) || IsBetween(mType, 455, 460) ||
           IsOneOf<kFader, kButton, kSwitch, kXY, kConstant, 240, 463, 523>(mType);
}

bool TSModul::IsOutputEndpoint() const {
    if (mAlwaysActive || (mFlags & kSolo)) return false;
    return IsBetween(mType, 25, 31) || IsBetween(mType, 80, 83) || IsBetween(mType, 459, 462) ||
           IsOneOf<13, 33, 36, 37, 85, 86, 440, 441, 454, 456, 457, 531, 533>(mType);
}

bool TSModul::IsForcedRoot() const {
    if (mAlwaysActive || mType == kAudioOut) return true;
    if (IsOneOf<kSwitch, kReceive>(mType) && mpEnsemble->mSwitchReceiveSources) return true;
    return mFlags & kSolo;
}

bool TSModul::IsAtEnsembleLevel() const {
    if (!mpParent) return false;
    return mpParent->IsMacro() ? mpParent->IsAtEnsembleLevel() : !mpParent->mpParent;
}

TStr TSModul::GetTypeName() const {
    switch (mType) {
        case kInstrument: return IsEnsembleRoot() ? "Ensemble" : "Instrument";
        case 28: return "Level Lamp";
        case 31: return "Level Meter";
        case kConstant: return "Constant";
        case 110: return "Add";
        case 111: return "Multiply";
        case 112: return "Invert";
        case 113: return "Reciprocal, 1/x";
        case 114: return "Divide, x/y";
        case 115: return "Subtract";
        case 116: return "Multiply-Add";
        case 442: return "Audio Voice Combiner";
        case 443: return "Event Voice Combiner";
        case kVoiceSpreader: return "Voice Spreader";
        case kSnapValueArray: return "Snap Value Array";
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
    if (mType == kConstant && mpParamX) {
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
    if (mType == kText) RefreshPanelViews(2);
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
