/*
 * Builds and destroys modules, gives them their type, and answers what kind they are. SetType
 * looks up the catalogue row once; nearly all later questions go through Has, which tests the
 * traits of that row, or compare mType directly. Changes of name and info are passed on to the
 * terminal ports, the views and the application. Two settings of the whole program are read from
 * the global settings at each call and not kept here.
 */
#include "model/graph/TSModul.h"

#include <algorithm>

#include "engine/AudioEngine.h"
#include "engine/routines/Routines.h"
#include "gp/Settings.h"
#include "model/DocumentHost.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TypeData.h"
#include "model/instruments/OscConnections.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "platform/Text.h"

template <int32_t... Types>
static constexpr bool IsOneOf(int32_t type) {
    return ((type == Types) || ...);
}

SelectionRecord::SelectionRecord() {
    std::fill_n(mTermPosition, kMaxChildren, 0);
    std::fill_n(mWrittenIndex, kMaxChildren, -1);
}

// The type is still the default one here, and the parent's child array isn't touched. A child
// starts with its parent's choice about cutting event loops; the root starts with loops cut.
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
        // Counted down and cleared before the delete, so whatever the child's destructor sets off
        // no longer finds it in this array.
        TSModul* child = mppChild[--mNumChildren];
        mppChild[mNumChildren] = nullptr;
        delete child;
    }
    FreePortArrays();
    mpMem = nullptr;  // the engine's
    DeleteTypeData(*this);
    // Modules inside an Instrument share this pointer, so only the module it belongs to deletes
    // it, and only after its children are gone.
    if (mType == ModuleType::kInstrument && mpInstr && mpInstr->mModule == this) delete mpInstr;
    delete mpParamX;
    delete mpParamY;
    delete mpStructView;
    delete mpCtrlData;
    delete mpGrainSettings;
    delete[] mpRampTable;
    // Works through mpSinkEntry, so it has to come before that is deleted.
    ReleaseArraySlot();
    delete mpSinkEntry;
}

void TSModul::SetType(int32_t type) {
    mType = type;
    mpDefinition = GetModuleDefinition(type);
    mpDescriptor = GetModuleDescriptor(type);
    if (!mpDescriptor) {  // a file may name any number
        // mType keeps the unknown number, but without a descriptor Has answers false to every
        // trait.
        mpDefinition = nullptr;
        return;
    }
    // These tests read mType and mpDescriptor, so both must be set by now.
    if (IsForcedRoot() || IsOutputEndpoint() || Has(kCanBeSink)) CreateArraySlot();
    mIsThrough = Has(kIsThrough);
    mSendsValues = Has(kSendsValues);
    mHasDerivedOutputs = RoutinesOf(type).sendDerived != nullptr;
    mNeedsEnsembleLock = Has(kNeedsEnsembleLock);
    if (IsCoreCell()) mNoEventLoops = 1;
    if (type == ModuleType::kReceive) mSendName = "Off";
}

void TSModul::CreateArraySlot() {
    // An existing slot stays, with its position, when the type is set again.
    if (!mpSinkEntry->mpSlot) mpSinkEntry->mpSlot = new SinkSlot{mpSinkEntry->mpModule, -1};
}

void TSModul::ReleaseArraySlot() {
    delete mpSinkEntry->mpSlot;
    mpSinkEntry->mpSlot = nullptr;
}

// ---- Kinds

bool TSModul::Has(uint32_t traits) const { return mpDescriptor && (mpDescriptor->mTraits & traits); }
bool TSModul::IsStructureHolder() const {
    return IsOneOf<ModuleType::kMacro, ModuleType::kStackedMacro, ModuleType::kInstrument>(mType);
}
bool TSModul::IsMacro() const { return IsOneOf<ModuleType::kMacro, ModuleType::kStackedMacro>(mType); }
bool TSModul::IsCoreCell() const { return IsOneOf<ModuleType::kAudioCoreCell, ModuleType::kEventCoreCell>(mType); }
bool TSModul::IsSampler() const { return Has(kIsSampler); }
bool TSModul::IsPanelControl() const { return Has(kIsPanelControl); }

bool TSModul::HasSnapshotValue() const { return Has(kIsPanelControl | kHasSnapshotValue); }

bool TSModul::HasParamX() const { return Has(kHasParamX); }
bool TSModul::HasParamY() const { return Has(kHasParamY); }

bool TSModul::IsMidiListenerType() const { return Has(kIsPanelControl | kHearsMidi); }

bool TSModul::CarriesControlValue() const { return Has(kCarriesControlValue); }

bool TSModul::IsOutputEndpoint() const {
    // An always active or solo module is left to IsForcedRoot, so no module counts as both.
    if (mAlwaysActive || (mFlags & kSolo)) return false;
    return Has(kIsEndpoint);
}

bool TSModul::IsForcedRoot() const {
    if (mAlwaysActive || mType == ModuleType::kAudioOut) return true;
    // Switches and Receives count as roots only while the ensemble's option for them is on.
    if (IsOneOf<ModuleType::kSwitch, ModuleType::kReceive>(mType) && mpEnsemble->mSwitchReceiveSources) return true;
    return mFlags & kSolo;
}

bool TSModul::IsAtEnsembleLevel() const {
    if (!mpParent) return false;
    // Macros are looked through: a module in a macro directly below the root is at ensemble level,
    // one in an Instrument below the root isn't. The root itself never is.
    return mpParent->IsMacro() ? mpParent->IsAtEnsembleLevel() : !mpParent->mpParent;
}

TStr TSModul::GetTypeName() const {
    if (!mpDescriptor) return "";
    // The root has the type of an Instrument, so it must be told apart before the catalogue's name
    // is used.
    if (mType == ModuleType::kInstrument && IsEnsembleRoot()) return "Ensemble";
    return mpDescriptor->mTypeName ? mpDescriptor->mTypeName : mpDescriptor->mName;
}

// ---- Texts

void RefreshModuleName(TSModul& module) {
    if (module.mpParamX && module.mpParamX->oscRecord) module.mpParamX->oscRecord->TakeModuleName();
    module.RefreshStructView(kRefreshState);
    module.RefreshPanelViews(kRefreshState);
    module.mpEnsemble->mApp->OnModuleNameChanged(&module);
    if (module.IsEnsembleRoot()) module.mpEnsemble->mApp->UpdateMainWindowTitle(false);
}

void TSModul::SetName(const TStr& text) {
    if (text.Text() == mName.Text()) return;
    if (mType == ModuleType::kConstant && mpParamX) {  // its name is its value
        // Text that gives no number is refused as a whole: name and value both stay as they were.
        const std::optional<float> value = platform::ParseFloat(text.Text());
        if (!value) return;
        // Stored before the values are sent, so that the outputs tell the new number.
        mpParamX->rangeMin = *value;
        SendOutputValues(kGuiContext);
        RefreshPanelViews(kRefreshLayout);
    }
    mName = text;
    // The holder's port that this terminal stands for carries the same name.
    if (mpTerminalInPort) mpTerminalInPort->SetLabel(text);
    if (mpTerminalOutPort) mpTerminalOutPort->SetLabel(text);
    RefreshModuleName(*this);
}

void TSModul::SetInfo(const TStr& text) {
    if (text.Text() == mInfo.Text()) return;
    mInfo = text;
    if (mpTerminalInPort) mpTerminalInPort->SetInfo(text);
    if (mpTerminalOutPort) mpTerminalOutPort->SetInfo(text);
    if (mType == ModuleType::kText) RefreshPanelViews(kRefreshValue);
}

// ---- Settings of the whole program

static bool ReadClassSetting(const char* name, bool value) {
    GlobalSettings().ReadBool(name, value, value);
    return value;
}

bool TSModul::GetCreateBackups() { return ReadClassSetting("CreateBackups", false); }
// The key is shorter than the method's name; the getter and the setter must spell it alike, or a
// stored choice isn't found again.
bool TSModul::GetReloadLastEnsemble() { return ReadClassSetting("ReloadLastEns", true); }
void TSModul::SetCreateBackups(bool on) { GlobalSettings().WriteBool("CreateBackups", on); }
void TSModul::SetReloadLastEnsemble(bool on) { GlobalSettings().WriteBool("ReloadLastEns", on); }
