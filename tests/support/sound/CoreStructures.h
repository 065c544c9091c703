#pragma once

#include <string>
#include <vector>

#include "core/bridge/UndoManager.h"
#include "core/model/Handles.h"
#include "core/model/Studio.h"

// Core structures in a line each, made as the editor makes them.
namespace TestCore {

using namespace ZA;

SDI::Module Add(const SDI::Structure& structure, int32_t type, const std::string& name = "");
bool Connect(const SDI::Module& from, int32_t output, const SDI::Module& to, int32_t input);
void Delete(const SDI::Module& module);
void Set(const SDI::Module& module, SD::PropertyId property, double value);

// The modules of the compiler's text form. Constants become quick constants.
std::vector<SDI::Module> Build(const SDI::Structure& structure, const std::string& text, bool isAudio = true);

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
