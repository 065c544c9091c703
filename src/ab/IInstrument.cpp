#include "ab/IInstrument.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace ZA::AB {

int32_t IInstrument::CanDo(const std::string& capability) {
    for (const char* known : {"sendVstEvents", "sendVstMidiEvent", "sendVstTimeInfo", "receiveVstEvents",
                              "receiveVstMidiEvent", "receiveVstTimeInfo", "conformsToWindowRules"})
        if (capability == known) return 1;
    return capability == "offline" || capability == "noRealTime" ? -1 : 0;
}

void IInstrument::GetInputPinName(int32_t /*pin*/, PinProperties& properties) {
    properties.name = "Kalvoro";
    properties.flags = PinProperties::kActive | PinProperties::kStereo;
}

void IInstrument::GetOutputPinName(int32_t pin, PinProperties& properties) {
    IInstrument::GetInputPinName(pin, properties);
}

std::string IInstrument::GetChannelName(int32_t channel) {
    char name[32];
    std::snprintf(name, sizeof name, "MIDI-Chan. %2d", channel);
    return name;
}

// ---- Parameters

std::string IInstrument::FormatNumber(const char* format, float number) {
    char text[64];
    std::snprintf(text, sizeof text, format, static_cast<double>(number));
    return text;
}

bool IInstrument::ReadNumber(const std::string& text, float& number) {
    char* end = nullptr;
    number = std::strtof(text.c_str(), &end);
    return end != text.c_str() && std::isfinite(number);
}

bool IInstrument::GetParameterProperties(int32_t number, ParameterProperties& properties) {
    const int32_t length = properties.maxNameLength;
    properties = {};
    properties.maxNameLength = length;
    if (length > 0) properties.name = GetParameterName(number, length);
    properties.index = number;
    return true;
}

bool IInstrument::SetParameterForChannel(int32_t frame, int32_t channel, int32_t number, float value) {
    SetParameterValue(number, value, channel, frame);
    return true;
}

std::string IInstrument::GetParameterValueText(int32_t number, int32_t channel) {
    return FormatNumber("%1.3f", GetParameterValue(number, channel));
}

std::string IInstrument::GetParameterDisplay(int32_t number, float value) {
    ParameterProperties range;
    GetParameterProperties(number, range);
    return FormatNumber("%1.3f", range.minimum + (range.maximum - range.minimum) * value);
}

bool IInstrument::ParseParameterText(int32_t number, const std::string& text, float& value) {
    float read = 0;
    if (!ReadNumber(text, read)) return false;
    ParameterProperties range;
    GetParameterProperties(number, range);
    value = range.maximum == range.minimum ? 0 : (read - range.minimum) / (range.maximum - range.minimum);
    return true;
}

// ---- The host's numbers

IInstrument::Place IInstrument::GetPlace(int32_t parameter) {
    ParameterProperties properties;
    GetParameterProperties(parameter, properties);
    const bool hasGroup = properties.group >= 0;
    return {hasGroup ? static_cast<size_t>(properties.group) : 0,
            (hasGroup ? properties.index : parameter) * GetNumChannels(),
            properties.isPerChannel ? GetNumChannels() : 1};
}

bool IInstrument::RebuildParameterTable() {
    if (!mUsesParameterTable) return true;
    mGroups.clear();
    mHostTable.clear();
    int32_t total = 0;
    for (int32_t channel = -1; channel < GetNumChannels(); ++channel) total += GetNumParameters(channel);
    for (int32_t parameter = 0; parameter < total; ++parameter) {
        const Place place = GetPlace(parameter);
        if (place.group >= mGroups.size()) mGroups.resize(place.group + 1);
        for (int32_t channel = 0; channel < place.count; ++channel) {
            mGroups[place.group][place.firstKey + channel] = static_cast<int32_t>(mHostTable.size());
            mHostTable.push_back(parameter * GetNumChannels() + channel);
        }
    }
    return true;
}

void IInstrument::SplitParameterNumber(int32_t hostNumber, int32_t& parameter, int32_t& channel) {
    parameter = mUsesParameterTable ? 0 : hostNumber;
    channel = 0;
    if (mHostTable.empty()) RebuildParameterTable();
    if (!mUsesParameterTable || hostNumber < 0 || hostNumber >= std::ssize(mHostTable)) return;
    parameter = mHostTable[hostNumber] / GetNumChannels();
    channel = mHostTable[hostNumber] % GetNumChannels();
}

int32_t IInstrument::JoinParameterNumber(int32_t parameter, int32_t channel) {
    if (!mUsesParameterTable) return parameter;
    if (mHostTable.empty()) RebuildParameterTable();
    const Place place = GetPlace(parameter);
    if (place.group >= mGroups.size() || mGroups[place.group].empty()) return 0;
    const std::map<int32_t, int32_t>& group = mGroups[place.group];
    const auto found = group.find(place.firstKey + (place.count > 1 ? channel : 0));
    return (found == group.end() ? group.begin() : found)->second;
}

}  // namespace ZA::AB
