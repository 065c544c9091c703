// What a host that embeds the program sees of it.

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "app/controller/TKalvoro.h"
#include "engine/EngineHold.h"
#include "model/instruments/AutomationInfo.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/InstrSnapBank.h"
#include "model/snapshots/SnapshotSlots.h"

// In stereo pairs.
void TKalvoro::GetInputPinName(int32_t pin, PinProperties& properties) {
    properties.flags = PinProperties::kActive | PinProperties::kStereo;
    // Pins count from 0 and the names from 1, and both pins of a pair get one name: pins 2 and 3
    // each give left = 3, so "3+4".
    const int32_t room = properties.maxNameLength, left = pin / 2 * 2 + 1;
    // The limits are the lengths of the names for one-digit pairs: "Kalvoro 1+2" takes 11
    // characters, "Kalvo1+2" 8 and "K1+2" 4. With less room than that only the flags are set and
    // the name stays as it came.
    if (room < 4) return;
    const char* prefix = room >= 11 ? "Kalvoro " : room >= 8 ? "Kalvo" : "K";
    properties.name = prefix + std::to_string(left) + "+" + std::to_string(left + 1);
}

// ---- Programs

int32_t TKalvoro::GetProgram(int32_t /*channel*/) {
    const TInstr* instrument = GetTargetInstrument();
    return instrument ? instrument->GetSelectedSnapshot() : -1;
}

// Repeating the current number recalls nothing. The answer is the program selected afterwards,
// read back from the instrument, so a recall that didn't take shows up in it; without an
// instrument it is 0, while GetProgram answers -1.
int32_t TKalvoro::SetProgram(int32_t channel, int32_t program) {
    TInstr* instrument = GetTargetInstrument();
    if (!instrument) return 0;
    if (program != GetProgram(channel)) instrument->RecallSnapshot(program, kGuiContext);
    return GetProgram(channel);
}

// A program of -1 means the current one. The size includes room for a terminator, so 8 lets 7
// characters through, and 1, 0 or a negative size gives an empty string.
std::string TKalvoro::GetProgramName(int32_t channel, int32_t program, int32_t size) {
    if (program == -1) program = GetProgram(channel);
    const TInstr* instrument = GetTargetInstrument();
    const std::string name =
        instrument && IsUserSlot(program) ? instrument->GetSnapshotName(program).Text() : "<empty>";
    return name.substr(0, std::max(size, 1) - 1);
}

void TKalvoro::SetProgramName(int32_t channel, int32_t program, const std::string& name) {
    if (program == -1) program = GetProgram(channel);
    TInstr* instrument = GetTargetInstrument();
    // The slot test has to come before mUsed, because the program number is its index. A slot that
    // holds no snapshot isn't renamed.
    if (instrument && IsUserSlot(program) && instrument->mCurrentBank->mUsed[program])
        instrument->RenameSnapshot(program, name);
}

// ---- Parameters

int32_t TKalvoro::GetNumParameters(int32_t channel) { return channel ? 0 : mpEnsemble->GetAutomationIdCount(); }

bool TKalvoro::GetParameterProperties(int32_t number, ParameterProperties& properties) {
    AutomationInfo info;
    // The length limit goes in before the call, since the info is both the request and the answer.
    info.maxNameLength = properties.maxNameLength;
    mpEnsemble->GetAutomationInfo(number, info);
    properties.name = info.name;
    properties.isEnabled = info.enabled;
    properties.index = number;
    properties.minimum = info.min;
    properties.maximum = info.max;
    properties.value = info.value;
    return true;
}

std::string TKalvoro::GetParameterValueText(int32_t number, int32_t /*channel*/) {
    const TSrcVar* parameter = mpEnsemble->FindAutomationParam(number);
    // A missing parameter may pass 0 here, because GetParameterDisplay looks it up again and
    // answers "0.0" itself.
    return GetParameterDisplay(number, parameter ? parameter->value : 0);
}

std::string TKalvoro::GetParameterDisplay(int32_t number, float value) {
    const TSrcVar* parameter = mpEnsemble->FindAutomationParam(number);
    // NaN has to be caught before the clamp, which would let it through, as each comparison with
    // it is false. Other values are brought into range, so 1.7 is shown as 1.0 would be.
    if (!parameter || std::isnan(value)) return "0.0";
    return FormatNumber("%G", parameter->GetOutputValue(std::clamp(value, 0.0f, 1.0f)));
}

// On a false return the caller's value is untouched. Otherwise the number read from the text
// passes through the parameter's own quantizing before it is handed back.
bool TKalvoro::ParseParameterText(int32_t number, const std::string& text, float& value) {
    const TSrcVar* parameter = mpEnsemble->FindAutomationParam(number);
    float units = 0;
    if (!parameter || !ReadNumber(text, units)) return false;
    value = parameter->QuantizeValue(units);
    return true;
}

float TKalvoro::GetParameterValue(int32_t number, int32_t channel) {
    // Channels 0 and -1 both reach the ensemble; the -1 is what SplitParameterNumber hands out.
    return channel > 0 ? 0 : mpEnsemble->GetAutomationValue(number);
}

void TKalvoro::SetParameterValue(int32_t number, float value, int32_t channel, int32_t /*frame*/) {
    if (channel > 0 || std::isnan(value)) return;
    // The hold lasts until the function returns, so it has to be declared before the value is
    // written.
    const EngineHold hold(*mpEnsemble);
    mpEnsemble->SetAutomationValue(number, std::clamp(value, 0.0f, 1.0f));
}

std::string TKalvoro::GetParameterName(int32_t number, int32_t maxLength) {
    if (mAutomationNaming) {
        ParameterProperties properties;
        properties.maxNameLength = maxLength;
        GetParameterProperties(number, properties);
        return properties.name;
    }
    char name[24];
    // Number 0 becomes "P0001". Adding 1LL makes the sum 64 bits wide, so the largest int32_t
    // doesn't overflow.
    const int32_t length = std::snprintf(name, sizeof name, "P%04lld", number + 1LL);
    // A short limit cuts from the front and keeps the digits that differ: with maxLength 4,
    // "P0001" becomes "0001". A limit above the length returns the whole name, and 0 or less an
    // empty one.
    return name + length - std::clamp(maxLength, 0, length);
}

void TKalvoro::SplitParameterNumber(int32_t hostNumber, int32_t& parameter, int32_t& channel) {
    parameter = hostNumber;
    channel = -1;
}

// ---- What the host is told

TKalvoro::Host* TKalvoro::GetListeningHost() const {
    // The notify methods send only to what this returns, so a change made while the ensemble is
    // being cleared or the program is busy is dropped and not sent later.
    return mpHost && mpEnsemble && !mpEnsemble->mClearing && !IsBusy() ? mpHost : nullptr;
}

void TKalvoro::NotifyHostParameterValue(int32_t id, float value) {
    if (Host* host = GetListeningHost()) host->OnParameterValueChanged(id, value);
}

void TKalvoro::NotifyHostParametersChanged() {
    if (Host* host = GetListeningHost()) host->OnParametersChanged();
}

void TKalvoro::NotifyHostProgramChanged() {
    if (Host* host = GetListeningHost()) host->OnProgramChanged();
}

void TKalvoro::NotifyHostProgramsChanged() {
    if (Host* host = GetListeningHost()) host->OnProgramsChanged();
}

void TKalvoro::NotifyHostAllChanged() {
    NotifyHostParametersChanged();
    NotifyHostProgramChanged();
    NotifyHostProgramsChanged();
}
