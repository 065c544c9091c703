/*
 * Fills a recipe with starting points: an instrument with two outputs, an instrument holding one
 * macro, an instrument with three effect sections, and a mixer for four stereo pairs. Each
 * function adds its own instrument to the recipe it is given and builds on the part that comes
 * back. They share no state in this code.
 */
#include <string>

#include "Blocks.h"
#include "Recipes.h"
#include "model/graph/TSModul.h"

// What a builder starts from.

void MakeEmptyInstrument(Recipe& recipe) {
    Part empty = recipe.AddInstrument("Instrument", 4, "Four voices to build in. Add them up with } before L and R.");
    empty.AddOutput("L", "The left side. It takes one voice only.");
    empty.AddOutput("R", "The right side. It takes one voice only.");
}

void MakeEmptyMacro(Recipe& recipe) {
    TSModul* macro = recipe.AddInstrument("Instrument", 4, "").Add(ModuleType::kMacro).module;
    macro->SetInfo("Keeps modules together, in the structure and on the panel.");
}

void MakeEffectMacros(Recipe& recipe) {
    Part instrument = recipe.AddInstrument("Instrument", 1, "");
    // The three effects differ only in the function, its two numbers and the texts, so the wiring
    // stands here once. Wires run from the inputs through the effect to the outputs, so the
    // outputs come last.
    const auto add = [&](const char* name, const char* info, auto effect, double level, double time) {
        Part part = instrument.AddSection(name, {0, 0}, info, Part::kOneVoice);
        const Stereo in{part.AddInput("L", "The left side."), part.AddInput("R", "The right side.")};
        const Stereo out = effect(part, in, 0, level, time);
        part.AddOutput("L", "The left side.", out.left);
        part.AddOutput("R", "The right side.", out.right);
    };
    add("Chorus", "Makes a sound wide and alive. Put it behind the voice combiners.", AddChorus, 0.5, 0.6);
    add("Echo", "Repeats that change sides. Put it behind the voice combiners.", AddEcho, 0.3, 375);
    add("Reverb", "A room. Put it behind the voice combiners.", AddReverb, 0.3, 0.7);
}

// An input takes one wire, so several instruments need this to be heard together.
void MakeMixer(Recipe& recipe) {
    Part mixer = recipe.AddInstrument("Mixer", 1, "Adds four instruments into one pair of outputs.");
    const auto addChannel = [&](int32_t index) {
        // The index counts from 0 and the names from 1: index 0 gives L1, R1 and "In 1".
        const std::string number = std::to_string(index + 1);
        const Stereo in{mixer.AddInput(("L" + number).c_str(), "The left side of an instrument."),
                        mixer.AddInput(("R" + number).c_str(), "Its right side.")};
        Part part = mixer.AddSection(("In " + number).c_str(), {index * 68, 0}, "Sets the level of one instrument.");
        const Signal level = part.Knob("Level", {0, 0}, {-60, 6, 0.5, 0}, "Level of this instrument, in decibels.");
        // Both sides are multiplied by this one gain, so the knob leaves the balance between left
        // and right alone.
        const Signal gain = part.Smooth(part.Add(ModuleType::kLevelToAmplitude, {level}), 20);
        return Stereo{part.Product({in.left, gain}), part.Product({in.right, gain})};
    };
    // A braced list is evaluated from left to right, so the inputs are added as L1, R1, L2, R2 and
    // so on.
    const Stereo in[] = {addChannel(0), addChannel(1), addChannel(2), addChannel(3)};
    mixer.AddOutput("L", "The left side.", mixer.Sum({in[0].left, in[1].left, in[2].left, in[3].left}));
    mixer.AddOutput("R", "The right side.", mixer.Sum({in[0].right, in[1].right, in[2].right, in[3].right}));
}
