#pragma once

#include "model/instruments/CommandManager.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/TInstr.h"
#include "views/properties/subpages/SharedSettings.h"

inline bool IsVoiceSlave(const TSModul& module) { return module.mpInstr->mVoicesSlave->mpMaster; }
inline bool LeadsItsVoices(TSModul& module) { return !IsVoiceSlave(module); }

// A setting that voice slaves follow. The Command takes the instrument, the old and the new value, which `limit` may
// lower.
template <class Command, class Getter>
Setting VoiceSetting(const char* name, Getter get, int32_t (*limit)(const TInstr&) = nullptr) {
    const auto read = [get](TSModul& module) -> int32_t { return std::invoke(get, *module.mpInstr); };
    return Rounded(CommandSetting(read, [=](TSModul* module, int32_t value) -> BaseCommand* {
        if (limit) value = std::min(value, limit(*module->mpInstr));
        if (value == read(*module) || IsVoiceSlave(*module)) return nullptr;
        auto* command = new Command(module->mpInstr, read(*module), value);
        command->SetName(name);
        return command;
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
