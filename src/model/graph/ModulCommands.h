#pragma once

#include "model/instruments/BaseCommand.h"

// Puts a module into its parent's structure. While the module is out of the tree, the command owns it.
class ModulCreateCommand : public BaseCommand {
public:
    explicit ModulCreateCommand(TSModul* module);  // goes behind the present children
    void Do() override;
    void Undo() override { Remove(); }
    void Discard() override;
    void ClearIndex();  // for a module that is there already: its place is looked up when it leaves

protected:
    void Insert();
    void Remove();

    TSModul* mpModule;
    bool mOwnsModule = false;
    int32_t mIndex;

private:
    template <class Edit>
    void KeepShownMacro(int32_t& here, int32_t& there, const Edit& edit);
    int32_t mNumberWith = -1, mNumberWithout = -1;  // of the macro that the stack around it has shown
};

class ModulDeleteCommand : public ModulCreateCommand {
public:
    explicit ModulDeleteCommand(TSModul* module);
    void Do() override { Remove(); }
    void Undo() override { Insert(); }
    void Prepare() override;

    // The one way to delete a module, with all that is in it and all that hangs on it. Unrecorded it is gone at once.
    static void doDelete(TEnsemble* ensemble, TSModul* module, bool record);

private:
    void RemoveWithoutHistory();
};

// Takes a module out of the running engine when its insertion is undone.
class ModulAudioEnQueueCommand : public BaseCommand {
public:
    ModulAudioEnQueueCommand(TSModul* module);
    void Do() override {}
    void Undo() override { TakeOutOfAudio(); }

protected:
    void TakeOutOfAudio();

    TSModul* mpModule;
};

// The same when the module is deleted. Who deletes several keeps one EngineHold around them all.
class ModulAudioDeQueueCommand : public ModulAudioEnQueueCommand {
public:
    ModulAudioDeQueueCommand(TSModul* module);
    void Do() override { TakeOutOfAudio(); }
    void Undo() override {}
};
