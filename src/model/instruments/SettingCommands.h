#pragma once

#include <functional>
#include <string>
#include <utility>

#include "model/graph/TSModul.h"
#include "model/instruments/BaseCommand.h"

// Changes any setting that has a getter and a setter. These are member functions of the target, or take it first:
//
//     new Cmd<float>("Max", module, &TSModul::GetRangeMax, &TSModul::SetRangeMax, 127)
//
// Undo brings back what the setting held just before the last Do.
template <class T>
class Cmd : public BaseCommand {
public:
    template <class Target, class Getter, class Setter>
    Cmd(std::string name, Target* target, Getter get, Setter set, T value, uint32_t moreUpdates = 0)
        : BaseCommand(std::move(name), kUpdateProperties | moreUpdates),
          mGet([target, get] { return static_cast<T>(std::invoke(get, *target)); }),
          mSet([target, set](T x) { std::invoke(set, *target, x); }),
          mNew(value) {}

    void Do() override {
        mOld = mGet();
        mSet(mNew);
    }
    void Undo() override { mSet(mOld); }

private:
    std::function<T()> mGet;
    std::function<void(T)> mSet;
    T mOld{}, mNew;
};

// The same for a setting of the module's instrument.
template <class T>
class InstrCmd : public Cmd<T> {
public:
    template <class Getter, class Setter>
    InstrCmd(std::string name, TSModul* module, Getter get, Setter set, T value, uint32_t moreUpdates = 0)
        : Cmd<T>(std::move(name), module->mpInstr, get, set, value, moreUpdates) {}
};

class SetInfoCmd : public Cmd<TStr> {
public:
    SetInfoCmd(TSModul* module, const TStr& text) : Cmd("Set Info", module, &TSModul::mInfo, &TSModul::SetInfo, text) {}
};
