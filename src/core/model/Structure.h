#pragma once
#include <optional>

#include "core/model/Module.h"
#include "tools/TRect.h"

namespace ZA::SD {

// The modules and wires of a cell's top, or of a macro.
class Structure : public Object {
public:
    static constexpr int32_t kMaxNesting = 64;  // of macros

    Structure(Instrument& instrument, Module* owner);
    ~Structure() override;

    PropertyOwner& GetOwner() const;
    bool IsLocked() const { return mIsLocked || (mpOwner && mpOwner->mStructure.IsLocked()); }
    int32_t GetDepth() const { return mpOwner ? mpOwner->mStructure.GetDepth() + 1 : 0; }
    void SetBoardRect(TRect rect);
    void CollectObjects(std::vector<Object*>& objects);

    // Modules
    bool Allows(const IM::ModuleType& type) const;
    bool HasRoomFor(const Module& module) const;
    Module* CreateModule(const IM::ModuleType& type);  // detached
    bool Attach(Module& module);
    void Destroy(Module& detached);
    void Remove(const std::vector<Module*>& modules);  // with their wires
    void RemoveUnusedHiddenModules();                  // in the macros too

    // Pins
    const std::vector<Module*>& GetPins(PinRole side) const { return mPins[side == kOutputPin]; }
    int32_t IndexOfPin(const Module& pin) const;
    void MovePin(Module& pin, int32_t index);
    void PublishPin(int32_t id, const Module& pin);  // through the owner

    // Wires
    bool CanConnect(const End& input, const End& output) const;
    void SetSource(const End& input, const End& output, int32_t terminalOffset = 0);  // null: no wire
    void SetTerminalOffset(const End& input, int32_t offset);
    void SetWireSelected(const End& input, bool on);
    std::vector<End> GetWiredInputs() const;
    static bool IsShownWire(const End& input);  // not between two hidden modules

    Instrument& mInstrument;
    Module* const mpOwner;  // null at the top
    int32_t mId;
    bool mIsLocked = false;
    TRect mBoardRect;
    std::vector<std::unique_ptr<Module>> mModules;  // the attached ones, oldest first

private:
    void MoveInOrOut(Module& module, std::unique_ptr<Module> detached);
    void Insert(std::unique_ptr<Module> module, int32_t pinIndex);
    std::unique_ptr<Module> Take(Module& module);
    void PublishWire(int32_t id, const End& input);

    std::vector<Module*> mPins[2];  // in the order of the ports
    std::vector<std::unique_ptr<Module>> mDetached;
};

}  // namespace ZA::SD
