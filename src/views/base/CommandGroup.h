#pragma once

#include <new>

#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"

// Runs edits as one step of the history. When one can't be done, none is.
template <class Edits>
void RunCommandGroup(const TSModul* module, const char* name, const Edits& edits) {
    CommandManager& history = *module->mpEnsemble->mCommandManager;
    history.BeginGroup(name);
    try {
        edits(history);
    } catch (const BaseException&) {
        history.Rollback();
    } catch (const std::bad_alloc&) {
        history.Rollback();
    }
    history.EndGroup();
}
