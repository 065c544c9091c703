/*
 * Reads and changes the values that a module keeps in its parameters, mpParamX and, for a second
 * axis, mpParamY. Either may be missing: getters then give a fixed fallback, and nothing is
 * written to the parameter. Settings that change the output go through EditParameter, which sends
 * the outputs again, while those that views need go through Store. Movements of a control arrive
 * in SetControlPosition, which takes a snapshot backup before it sets the value and may lead to a
 * full update or a snapshot recall.
 */
#include <algorithm>
#include <functional>

#include "engine/AudioEngine.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/DocumentHost.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"

void RefreshModuleName(TSModul& module);

namespace {

// A setting that the module computes with.
template <class Set, class Value>
void EditParameter(TSModul* module, TSrcVar* parameter, const Set& set, Value value) {
    if (!parameter) return;
    // std::invoke lets set be a free function such as SetMin or a member of TSrcVar such as
    // SetStepSize. The outputs are sent only afterwards, so that they follow the new setting.
    std::invoke(set, parameter, value);
    module->SendOutputValues(kGuiContext);
    module->RefreshPanelViews(kRefreshLayout);
}

// The ends of what a control moves in never meet. Elsewhere they may: a display has its origin and width there.
bool KeepsRangeApart(const TSrcVar* parameter) {
    const int32_t type = parameter->module->mType;
    return type == ModuleType::kFader || type == ModuleType::kXY || type == ModuleType::kMultiPicture ||
           type == ModuleType::kMouseArea;
}

void SetMin(TSrcVar* parameter, float x) {
    if (KeepsRangeApart(parameter))
        parameter->SetRangeMin(x);
    else
        parameter->rangeMin = x;
}

void SetMax(TSrcVar* parameter, float x) {
    if (KeepsRangeApart(parameter))
        parameter->SetRangeMax(x);
    else
        parameter->rangeMax = x;
}

// Zero or a negative number becomes 1.
void SetResolution(TSrcVar* parameter, int32_t n) { parameter->resolution = std::max(n, 1); }

void UpdateSnapshotFlags(TSrcVar* parameter) {
    if (parameter && parameter->snapStorage) parameter->snapStorage->UpdateParamFlags();
}

template <class T>
T Read(const TSrcVar* parameter, T TSrcVar::*field, T otherwise) {
    return parameter ? parameter->*field : otherwise;
}

// What a controller has said last counts in its new limits. A note's gate and velocity say nothing again.
void RescaleController(TSModul& module) {
    if (module.HasSnapshotValue()) module.SendOutputValues(kGuiContext);
}

// A setting that only views and the next message ask for.
template <class T, class Value>
void Store(TSModul* module, TSrcVar* parameter, T TSrcVar::*field, Value value) {
    if (!parameter) return;
    parameter->*field = static_cast<T>(value);
    module->RefreshPanelViews(kRefreshLayout);
}

}  // namespace

// ---- Range and steps

float TSModul::GetRangeMin() const { return Read(mpParamX, &TSrcVar::rangeMin, 0.0f); }
float TSModul::GetRangeMinY() const { return Read(mpParamY, &TSrcVar::rangeMin, 0.0f); }
float TSModul::GetRangeMax() const { return Read(mpParamX, &TSrcVar::rangeMax, 1.0f); }
float TSModul::GetRangeMaxY() const { return Read(mpParamY, &TSrcVar::rangeMax, 1.0f); }

void TSModul::SetRangeMin(float x) {
    EditParameter(this, mpParamX, SetMin, x);
    if (mType != ModuleType::kConstant) return;
    mName.Format("%G", x);  // the name shows the value; the value keeps all its digits
    RefreshModuleName(*this);
}

void TSModul::SetRangeMinY(float x) { EditParameter(this, mpParamY, SetMin, x); }
void TSModul::SetRangeMax(float x) { EditParameter(this, mpParamX, SetMax, x); }
void TSModul::SetRangeMaxY(float x) { EditParameter(this, mpParamY, SetMax, x); }

float TSModul::GetStepSize() const { return mpParamX ? static_cast<float>(mpParamX->step) : 0; }
float TSModul::GetStepSizeY() const { return mpParamY ? static_cast<float>(mpParamY->step) : 0; }
void TSModul::SetStepSize(float x) { EditParameter(this, mpParamX, &TSrcVar::SetStepSize, x); }
void TSModul::SetStepSizeY(float x) { EditParameter(this, mpParamY, &TSrcVar::SetStepSize, x); }

int32_t TSModul::GetStepCount() const { return mpParamX ? mpParamX->GetStepCount() : 0; }
int32_t TSModul::GetStepCountY() const { return mpParamY ? mpParamY->GetStepCount() : 0; }
void TSModul::SetStepCount(int32_t n) { EditParameter(this, mpParamX, &TSrcVar::SetStepCount, n); }
void TSModul::SetStepCountY(int32_t n) { EditParameter(this, mpParamY, &TSrcVar::SetStepCount, n); }

int32_t TSModul::GetMouseResolution() const { return Read(mpParamX, &TSrcVar::resolution, 0); }
int32_t TSModul::GetMouseResolutionY() const { return Read(mpParamY, &TSrcVar::resolution, 0); }
void TSModul::SetMouseResolution(int32_t n) { EditParameter(this, mpParamX, SetResolution, n); }
void TSModul::SetMouseResolutionY(int32_t n) { EditParameter(this, mpParamY, SetResolution, n); }

int32_t TSModul::GetLowerLimit() const { return Read(mpParamX, &TSrcVar::positionMin, 0); }
// The upper limit sits in resolution, the field that SetMouseResolution writes too, so what the
// number means depends on the kind of module.
int32_t TSModul::GetUpperLimit() const { return Read(mpParamX, &TSrcVar::resolution, 127); }

void TSModul::SetLowerLimit(int32_t n) {
    if (!mpParamX) return;
    // The lower limit stops at 126 to leave room for an upper one of 127. It pushes the upper
    // limit ahead of it: limits 10 and 20 with a new lower limit of 50 become 50 and 51.
    mpParamX->positionMin = std::clamp(n, 0, 126);
    mpParamX->resolution = std::max(mpParamX->resolution, mpParamX->positionMin + 1);
    RescaleController(*this);
}

void TSModul::SetUpperLimit(int32_t n) {
    if (!mpParamX) return;
    // Here the lower limit stands firm: while it is 50, a new upper limit of 5 becomes 51.
    mpParamX->resolution = std::max(std::clamp(n, 1, 127), mpParamX->positionMin + 1);
    RescaleController(*this);
}

// ---- Defaults

float TSModul::GetDefaultValue() const { return mpParamX ? mpParamX->GetDefaultValue() : 0; }
float TSModul::GetDefaultValueY() const { return mpParamY ? mpParamY->GetDefaultValue() : 0; }

void TSModul::SetDefaultValue(float x) {
    if (mpParamX) mpParamX->SetDefault(x);
}

void TSModul::SetDefaultValueY(float x) {
    if (mpParamY) mpParamY->SetDefault(x);
}

int32_t TSModul::GetDefaultIndex() const {
    const int32_t position = mpParamX ? mpParamX->GetDefaultPosition() : 0;
    // Index 1 is the highest position, and 0 means none on both sides: with 5 entries position 5
    // gives index 1 and position 1 gives index 5. A position other than 0 implies that mpParamX
    // exists.
    return position ? mpParamX->GetEntryCount() - position + 1 : 0;
}

void TSModul::SetDefaultIndex(int32_t index) {
    if (!mpParamX) return;
    const int32_t count = mpParamX->GetEntryCount();
    // An index past the end falls on the last entry: 9 of 5 becomes 5, which is position 1. A
    // negative index ends as position 0.
    index = std::min(index, count);
    mpParamX->SetDefaultPosition(index > 0 ? count - index + 1 : 0);
}

bool TSModul::IsButtonOn() const { return mpParamX && mpParamX->defaultValue > 0; }

void TSModul::SetButtonValue(bool on) {
    if (!mpParamX) return;
    // Value and default are written directly, so nothing is sent and no view is refreshed here.
    mpParamX->value = mpParamX->defaultValue = on ? 1 : 0;
    mpParamX->isHeld = false;
}

void TSModul::TakeValuesAsDefault() {
    if (mType == ModuleType::kSnapValue || mType == ModuleType::kSnapValueArray) return;
    if (mpParamX) mpParamX->defaultValue = mpParamX->GetValueToKeep();
    // Other modules keep the default of their Y parameter as it is.
    if (mpParamY && mType == ModuleType::kXY) mpParamY->defaultValue = mpParamY->GetValueToKeep();
}

bool TSModul::StoreSnapshotFlags() {
    bool changed = false;
    if (!mpParamX || !mpParamX->snapStorage) return false;
    // The backup comes first, so that it holds the state from before the recall.
    mpInstr->StoreBackupSnapshot();
    mpParamX->snapStorage->RecallDefault(&changed, kGuiContext);
    if (mType == ModuleType::kXY && mpParamY && mpParamY->snapStorage)
        mpParamY->snapStorage->RecallDefault(&changed, kGuiContext);
    return changed;
}

bool TSModul::AnySnapshotFlagsInTree() {
    bool changed = mSelected && StoreSnapshotFlags();
    // The |= has no short circuit, so the remaining children still get their recall after one has
    // reported a change.
    for (int32_t i = 0; i < mNumChildren; ++i) changed |= mppChild[i]->AnySnapshotFlagsInTree();
    return changed;
}

// ---- Values

void TSModul::SetMode(int32_t mode) {
    // A button that is down comes up first: in another mode nobody would lift it.
    if (mType == ModuleType::kButton && mpParamX->value > 0) mpParamX->SetValue(kGuiContext, 0, TSrcVar::kToAll);
    // The new mode is stored only after the button has come up, so that the release still happens
    // under the old one.
    mMode = mode;
    RefreshPanelViews(kRefreshLayout);
    UpdateSnapshotFlags(mpParamX);
    UpdateSnapshotFlags(mpParamY);
}

// A toggle button answers to position 64 only: each press turns it over.
static bool ToggleValue(const TSModul* module, int32_t position, float& value) {
    constexpr int32_t kPressed = 64;
    // Controls that do not toggle pass with their value untouched.
    if (!module->mpParamX->IsToggle()) return true;
    // A toggle at 0 goes to 0.5 on a press and back to 0 on the next. At a position other than 64
    // the false result makes the caller drop the value written here.
    value = module->mpParamX->value >= 0.5f ? 0.0f : 0.5f;
    return position == kPressed;
}

static void StoreBackup(TSModul* module) {
    if (module->HasSnapshotValue() && !module->mpParamX->snapIsolate) module->mpInstr->StoreBackupSnapshot();
}

void TSModul::SetControlPosition(int32_t position, bool update, bool force) {
    const bool isSwitch = mType == ModuleType::kSwitch || mType == ModuleType::kReceive;
    // A Switch or Receive can be set while it has no mpMem; other modules ignore positions until
    // they have it.
    if (!mpParamX || (!mpMem && !isSwitch)) return;
    // Learning comes before the test for an unchanged position, so a touch that does not move the
    // control still connects it.
    if (mpEnsemble->mEnsCom && mpEnsemble->mEnsCom->learnMode == TEnsCom::kLearnTargets)
        mpEnsemble->mEnsCom->ConnectLearned(mpParamX);
    // With force the value is set again even if the position is the same, which
    // ShiftSwitchPosition needs when the entries behind the number have changed.
    if (mpParamX->IsAtPosition(position) && !force) return;
    // The backup has to be stored before SetValue, or it would hold the new value.
    StoreBackup(this);
    float value = mpParamX->PositionToValue(position);
    if (!ToggleValue(this, position, value)) return;
    const bool changed = mpParamX->SetValue(kGuiContext, value, TSrcVar::kToAll, force);
    // Only a real change of a Switch or Receive leads to the full update, and a caller can hold it
    // back with update.
    if (isSwitch && changed && update && mpEnsemble->mAudioEngine) mpEnsemble->UpdateModulesFull();
    if (mType == ModuleType::kReceive) mpEnsemble->mApp->RefreshProperties();
    // The value must be set by now, since the output gives the number of the snapshot to recall.
    if (mType == ModuleType::kSnapshot)
        mpInstr->RecallSnapshot(static_cast<int32_t>(mpParamX->GetCurrentOutputValue()), kGuiContext);
    if (mType != ModuleType::kMouseArea) RefreshPanelViews(kRefreshValue);  // a Mouse Area shows no value
}

void TSModul::SetControlPositionY(int32_t position) {
    if (!mpParamY || !mpMem) return;
    if (mpParamY->IsAtPosition(position) && mType != ModuleType::kMultiPicture) return;  // a Multi Picture sends again
    // StoreBackup may read mpParamX, so a module with only a Y parameter has to pass it by.
    if (mpParamX) StoreBackup(this);
    mpParamY->SetValue(kGuiContext, mpParamY->PositionToValue(position), TSrcVar::kToAll);
    if (mType != ModuleType::kMouseArea) RefreshPanelViews(kRefreshValue);
}

void TSModul::SetNormalizedX(float x) {
    // Unlike SetControlPosition, this stores no backup, connects nothing that is being learned and
    // asks for no redraw itself; it quantizes x and sets it.
    if (mpMem && mpParamX) mpParamX->SetNormalizedValue(mpParamX->QuantizeValue(x), TSrcVar::kToAll, kGuiContext);
}

void TSModul::SetNormalizedY(float x) {
    if (mpMem && mpParamY) mpParamY->SetNormalizedValue(mpParamY->QuantizeValue(x), TSrcVar::kToAll, kGuiContext);
}

int32_t TSModul::GetValuePosition() const { return mpParamX ? mpParamX->ValueToPosition(mpParamX->value) : 0; }
int32_t TSModul::GetValuePositionY() const { return mpParamY ? mpParamY->ValueToPosition(mpParamY->value) : 0; }
int32_t TSModul::StepPosition(int32_t delta) { return mpParamX ? mpParamX->OffsetPosition(delta) : 0; }
int32_t TSModul::StepPositionY(int32_t delta) { return mpParamY ? mpParamY->OffsetPosition(delta) : 0; }

float TSModul::GetDisplayValue() const {
    if (!mpMem || !mpParamX) return 0;
    switch (mType) {
        case ModuleType::kFader:
        case ModuleType::kButton:
        case ModuleType::kList:
        case ModuleType::kXY:
        case ModuleType::kMultiPicture:
        case ModuleType::kMouseArea: return mpParamX->GetCurrentOutputValue();
        case ModuleType::kMeter:
        // Meters keep what they show in state word 1, so there must be at least two words; without
        // them the answer is 0.
        case ModuleType::kLevelMeter: return mpMem->mpState && mpMem->mNumStateWords > 1 ? *mpMem->Word(1) : 0;
        default: return 0;
    }
}

float TSModul::GetValueY() const { return mpParamY ? mpParamY->GetCurrentOutputValue() : 0; }

void TSModul::SendPanelValue(int32_t output, int32_t stateWord, float value) {
    if (mpMem) mpMem->SetOutputAndSend(stateWord, value, output, kGuiContext);
}

// ---- Snapshots and automation

int32_t TSModul::GetSnapIsolate() const { return Read(mpParamX, &TSrcVar::snapIsolate, 0); }

void TSModul::SetSnapIsolate(int32_t on) {
    // The ! on both sides compares truth values, so a 2 over a stored 1 counts as no change.
    if (!mpParamX || !HasSnapshotValue() || !on == !mpParamX->snapIsolate) return;
    mpParamX->snapIsolate = on ? 1 : 0;
    UpdateSnapshotFlags(mpParamX);
    if (!mpParamY) return;
    mpParamY->snapIsolate = mpParamX->snapIsolate;
    UpdateSnapshotFlags(mpParamY);
}

int32_t TSModul::GetMorphIsolate() const { return Read(mpParamX, &TSrcVar::snapOption, 0); }

void TSModul::SetRandomIsolate(int32_t on) {
    if (!mpParamX) return;
    // GetMorphIsolate reads this same field, so both names speak of one setting. Only the X
    // parameter carries it.
    mpParamX->snapOption = on;
    UpdateSnapshotFlags(mpParamX);
}

int32_t TSModul::GetAutomationId(bool second) const {
    return Read(second ? mpParamY : mpParamX, &TSrcVar::automationId, -1);
}

void TSModul::SetAutomationId(int32_t id, bool second) {
    // An id of 0 or below is ignored, so the -1 that GetAutomationId gives for a missing parameter
    // can be passed back without effect.
    if (id > 0) mpInstr->SetAutomationId(this, id, second);
}

bool TSModul::IsAutomationDisabled() const { return Read(mpParamX, &TSrcVar::automationDisabled, 0); }

void TSModul::SetAutomationDisabled(bool on) {
    if (mpParamX) mpParamX->automationDisabled = on;
}

int32_t TSModul::GetSnapArraySize() const {
    return mpParamX && mpParamX->snapStorage ? mpParamX->snapStorage->entryCount : 0;
}

void TSModul::ResizeSnapArray(int32_t n) {
    if (mpParamX && mpParamX->snapStorage) ResizeSnapValueArray(mpParamX, n, true);
}

// ---- Single settings

int32_t TSModul::GetPerSecond() const { return Read(mpParamX, &TSrcVar::perSecondValue, 0); }

void TSModul::SetPerSecond(int32_t n) {
    if (!mpParamX) return;
    // The number is kept even while the limit is off. A running module gets it at once only if the
    // limit is on and its state has the word for it.
    mpParamX->perSecondValue = n;
    constexpr int32_t kLimitWord = 2;  // there only once the module was built with the limit on
    if (mpParamX->perSecondOn && mpMem && mpMem->mpState && mpMem->mNumStateWords > kLimitWord)
        *mpMem->Word(kLimitWord) = static_cast<float>(n);
}

bool TSModul::IsPerSecondOn() const { return Read(mpParamX, &TSrcVar::perSecondOn, 0); }

void TSModul::SetLimitSpeed(bool on) {
    if (!mpParamX) return;
    mpParamX->perSecondOn = on;
    // The flag has to be set first, so that the definition sees it when it assigns the input
    // handlers again.
    UpdateAllInPortTypes();
}

int32_t TSModul::GetSoftTakeover() const { return Read(mpParamX, &TSrcVar::softTakeover, 0); }
void TSModul::SetSoftTakeover(int32_t on) { Store(this, mpParamX, &TSrcVar::softTakeover, on); }
int32_t TSModul::GetNoteNumber() const { return Read(mpParamX, &TSrcVar::midiNumber, 0); }
int32_t TSModul::GetNoteNumberY() const { return Read(mpParamY, &TSrcVar::midiNumber, 0); }
void TSModul::SetNoteNumber(int32_t n) { Store(this, mpParamX, &TSrcVar::midiNumber, n); }
void TSModul::SetNoteNumberY(int32_t n) {
    if (mType == ModuleType::kXY) Store(this, mpParamY, &TSrcVar::midiNumber, n);
}
bool TSModul::IsSwitchOffEnabled() const { return Read(mpParamX, &TSrcVar::switchOffEnabled, 0); }
void TSModul::SetSwitchOffEnabled(bool on) { Store(this, mpParamX, &TSrcVar::switchOffEnabled, on); }
bool TSModul::IsContinuous() const { return Read(mpParamX, &TSrcVar::continuous, 0); }
void TSModul::SetContinuous(bool on) { Store(this, mpParamX, &TSrcVar::continuous, on); }
bool TSModul::GetMidiOutDisabled() const { return Read(mpParamX, &TSrcVar::disableMidiOut, 0); }
void TSModul::SetMidiOutDisabled(bool on) { Store(this, mpParamX, &TSrcVar::disableMidiOut, on); }
bool TSModul::GetUseInstrSendChannel() const { return Read(mpParamX, &TSrcVar::alwaysUseInstrumentSendChannel, 0); }
void TSModul::SetUseInstrSendChannel(bool on) { Store(this, mpParamX, &TSrcVar::alwaysUseInstrumentSendChannel, on); }
