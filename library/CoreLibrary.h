#pragma once

#include <span>
#include <string>
#include <vector>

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
const CoreRecipe& FindCoreMacro(const std::string& path);
const CoreRecipe& GetStringCell();

// Fills the structure, names what it belongs to and tidies its board. Inside a transaction.
void BuildCoreRecipe(const CoreRecipe& recipe, const ZA::SDI::Structure& structure);

// ---- For recipes that build their structure from macros

struct CoreOutput {
    CoreOutput(ZA::SDI::Module module, int32_t index = 0) : module(module), index(index) {}
    CoreOutput operator[](int32_t other) const { return {module, other}; }

    ZA::SDI::Module module;
    int32_t index;
};

class CoreBoard {
public:
    explicit CoreBoard(const ZA::SDI::Structure& structure) : mStructure(structure) {}

    CoreOutput In(const char* name);
    CoreOutput EventIn(const char* name);  // of a cell
    void Out(const char* name, CoreOutput signal);
    CoreOutput Constant(double value);
    CoreOutput Rate();                                    // only at the top of a cell
    CoreOutput Bus(const char* name, CoreOutput signal);  // a wire that is named instead of drawn
    CoreOutput Add(int32_t type, std::initializer_list<CoreOutput> inputs);
    CoreOutput Add(const CoreRecipe& macro, std::initializer_list<CoreOutput> inputs);
    static void Wire(CoreOutput from, CoreOutput to, int32_t input);  // also backwards

private:
    static CoreOutput Feed(CoreOutput module, std::initializer_list<CoreOutput> inputs);

    ZA::SDI::Structure mStructure;
};

extern const CoreRecipe kPole;
