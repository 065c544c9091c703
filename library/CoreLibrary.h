#pragma once

#include <span>

#include "core/model/Handles.h"

// A core cell or core macro in the compiler's text form. `pins` tells what each input and then each output is for.
struct CoreRecipe {
    const char* path;  // its last part is the name
    const char* info;
    const char* text;
    std::vector<const char*> pins = {};
    bool isAudio = true;
    void (*build)(const ZA::SDI::Structure&) = nullptr;  // in place of the text
};

std::span<const CoreRecipe> GetCoreCells();
std::span<const CoreRecipe> GetCoreMacros();

// Fills the structure, names what it belongs to and tidies its board. Inside a transaction.
void BuildCoreRecipe(const CoreRecipe& recipe, const ZA::SDI::Structure& structure);
