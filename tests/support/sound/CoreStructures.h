#pragma once

#include <string>
#include <vector>

#include "core/bridge/UndoManager.h"
#include "core/model/BuildStructure.h"
#include "core/model/Studio.h"

// Core structures in a line each, made as the editor makes them.
namespace TestCore {

using namespace ZA;

using SD::AddModule, SD::BuildFromText, SD::Connect, SD::SetNumber;

void Delete(const SDI::Module& module);

// All that a file keeps of it, as a text to compare.
std::string Describe(const SDI::Structure& structure);

template <class Edit>
void Gesture(SDE::UndoManager& manager, const Edit& edit, const std::string& name = "Edit") {
    manager.BeginTransaction();
    edit();
    manager.CommitTransaction(name);
}

// An instrument without an ensemble around it.
struct LoneCell {
    explicit LoneCell(bool isAudio = true);

    template <class Edit>
    void Do(const Edit& edit) {
        Gesture(history, edit);
    }
    void Compile();

    SD::Studio studio;
    SDI::Instrument instrument;
    SDI::Structure root;
    SDE::UndoManager history;
};

// One edit of any kind, somewhere in the structure or its macros, to be made inside a transaction.
void EditAtRandom(const SDI::Structure& structure, uint32_t& seed);

}  // namespace TestCore
