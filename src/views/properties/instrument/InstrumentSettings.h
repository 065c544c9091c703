#pragma once

#include "model/instruments/CommandManager.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/TInstr.h"
#include "views/properties/subpages/SharedSettings.h"

inline bool IsVoiceSlave(const TSModul& module) { return module.mpInstr->mVoicesSlave->mpMaster; }
inline bool LeadsItsVoices(TSModul& module) { return !IsVoiceSlave(module); }

// One step, in which the instrument's voice slaves take over what the operation has changed.
template <class Operation>
void RunVoiceGroup(TSModul& module, const std::string& name, const Operation& operation) {
    RunGroup(HistoryOf(module), name, [&] {
        operation(HistoryOf(module));
        module.mpInstr->mVoicesSlave->CopyVoiceSettings();
    });
}

// A setting that voice slaves follow. The Command takes the instrument, the old and the new value, which `limit` may
// lower.
template <class Command, class Getter>
Setting VoiceSetting(const char* name, Getter get, int32_t (*limit)(const TInstr&) = nullptr) {
    const auto read = [get](TSModul& module) -> int32_t { return std::invoke(get, *module.mpInstr); };
    return Rounded(CommandSetting(read, [=](TSModul* module, int32_t value) {
        if (limit) value = std::min(value, limit(*module->mpInstr));
        if (value == read(*module) || IsVoiceSlave(*module)) return nullptr;
        RunVoiceGroup(*module, name, [&](CommandManager& history) {
            history.Execute(new Command(module->mpInstr, read(*module), value));
        });
        return nullptr;
    }));
}

// A plain word of the instrument.
inline Setting InstrWordSetting(std::string name, int32_t TInstr::*word) {
    return InstrSetting(std::move(name), word, [word](TInstr& instrument, int32_t value) { instrument.*word = value; });
}

// With a setter that tells modules of the change.
template <class Getter, class T>
Setting InstrEventSetting(std::string name, Getter get, void (TInstr::*set)(T, EventContext)) {
    return InstrSetting(std::move(name), get, [set](TInstr& instrument, T x) { (instrument.*set)(x, kGuiContext); });
}
