/*
 * Wires modules that mix, select and distribute into a small document and reads what stands at
 * their outputs. Build makes such a patch from constants, Results reads it once, and Choose
 * changes its options by a command that can be undone. The same tables run on events and, where a
 * module takes it, on audio. The last test compares a patch whose options change while it runs
 * with one built with the new options from the start.
 */
#include <gtest/gtest.h>

#include "engine/ModuleRuntimeRecord.h"
#include "model/graph/PortBlockCommands.h"
#include "model/instruments/SettingCommands.h"
#include "support/sound/TestDocument.h"

// The two low bits hold the curve and kWrap is a bit of its own. So kNone, with both low bits set,
// also serves as the mask that cuts the curve out of the options.
constexpr uint8_t kLinear = 0, kSine = 1, kNone = 3, kWrap = 4;

static std::vector<float> ReadOutputs(const TSModul& module) {
    std::vector<float> values;
    for (int32_t i = 0; i < module.mNumOutPorts; ++i) values.push_back(module.GetOutputValue(0, i));
    return values;
}

// A module with these constants at its inputs, as events or as audio.
static TSModul* Build(TestDocument& doc, const char* type, uint8_t options, const std::vector<float>& inputs,
                      int outputs = 1, bool isAudio = false) {
    TSModul* module = doc.Add(type);
    module->mOptionBits = options;
    // Modules with a variable number of ports get the ones that the case needs beyond those they
    // come with. A negative difference means that there are enough already and adds none.
    const int32_t moreIn = static_cast<int32_t>(inputs.size()) - module->mNumInPorts;
    const int32_t moreOut = outputs - module->mNumOutPorts;
    if (moreIn > 0 || moreOut > 0)
        doc.ensemble.mCommandManager->Execute(new PortBlockCreateCommand(
            module, module->mNumInPorts, std::max(moreIn, 0), module->mNumOutPorts, std::max(moreOut, 0)));
    for (size_t i = 0; i < inputs.size(); ++i) {
        TSModul* constant = doc.Add(ModuleType::kConstant);
        constant->SetRangeMin(inputs[i]);
        // For audio, a further module stands between the constant and the input.
        TSModul* source = isAudio ? doc.Add("T") : constant;
        if (isAudio) doc.Wire(constant, 0, source, 0);
        doc.Wire(source, 0, module, static_cast<int32_t>(i));
    }
    TSModul* out = doc.Add("Audio Out");
    // Wires up to two outputs, one to each side of the audio output; further ones are read from
    // the module directly.
    for (int i = 0; i < std::min(outputs, 2); ++i) {
        TSModul* listener = doc.Add("+");
        doc.Wire(module, i, listener, 0);
        doc.Wire(listener, 0, out, i);
    }
    doc.ensemble.UpdateModulesFull();
    // Events have arrived once the modules are updated, but audio has to be played before the
    // outputs hold its values.
    if (isAudio) doc.Play(4);
    return module;
}

// What its outputs hold after the start.
static std::vector<float> Results(const char* type, uint8_t options, const std::vector<float>& inputs, int outputs = 1,
                                  bool isAudio = false) {
    TestDocument doc;
    return ReadOutputs(*Build(doc, type, options, inputs, outputs, isAudio));
}

TEST(Routing, SendsEventsAndAudioOnTheirWay) {
    // Positions count from 0 and are cut or held at the ends: 1.9 without a curve selects the
    // second signal, 20, and -1 the first. With wrap, -1 is the last one, and 2.5 lies halfway
    // between the last and the first: (30 + 10) / 2 = 20. The distributor shares 8 at 1.25 as 6
    // and 2. The linear pan weighs its sides with 1 - p and 1 + p, so 2 at 0.5 becomes 1 and 3.
    const struct {
        const char* type;
        uint8_t options;
        std::vector<float> inputs, outputs;
        bool takesAudio = true;
    } cases[] = {
        {"+", 0, {2, 3}, {5}},
        {"+", 0, {2, 3, 4, 5}, {14}},
        {"X", 0, {2, 3, 4}, {24}},
        {"M", 0, {2, 3}, {3}, false},
        {"Selector", kNone, {1.9f, 10, 20, 30}, {20}},
        {"Selector", kNone, {-1, 10, 20, 30}, {10}},
        {"Selector", kNone | kWrap, {-1, 10, 20, 30}, {30}},
        {"Selector", kLinear, {0.5f, 10, 20, 30}, {15}},
        {"Selector", kLinear, {9, 10, 20, 30}, {30}},
        {"Selector", kLinear | kWrap, {2.5f, 10, 20, 30}, {20}},
        {"Selector", kSine, {1, 10, 20, 30}, {20}},
        {"Distributor", kNone, {1, 7}, {0, 7, 0}},
        {"Distributor", kLinear, {1.25f, 8}, {0, 6, 2}},
        {"Distributor", kLinear | kWrap, {2.25f, 8}, {2, 0, 6}},
        {"Relay", 0, {1, 5, 6}, {5}, false},
        {"Relay", 0, {0, 5, 6}, {6}, false},
        {"Relay", 0, {0, 5}, {0}, false},
        {"Crossfade", kLinear, {0.25f, 4, 8}, {5}},
        {"Crossfade", kSine, {1, 4, 8}, {8}},
        {"Stereo Pan", kLinear, {0.5f, 2}, {1, 3}},
        {"Stereo Pan", kLinear, {0.5f, 2, 4}, {1, 3, 2, 6}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.type) + " " + std::to_string(c.options) + " at " + std::to_string(c.inputs[0]));
        const int32_t outputs = static_cast<int32_t>(c.outputs.size());
        EXPECT_EQ(Results(c.type, c.options, c.inputs, outputs), c.outputs);
        // M and Relay are run with events only.
        if (!c.takesAudio) continue;
        EXPECT_EQ(Results(c.type, c.options, c.inputs, outputs, true), c.outputs) << "on audio";
    }
}

// Constants tell the position first, so the routers know the way of the events that follow.
TEST(Routing, RoutersPassWhatThePositionMeans) {
    // Position 1 lets the second of the three signals through. In the other direction, position 2
    // leads to the third output, and the others keep 0.
    EXPECT_EQ(Results("Router M->1", 0, {1, 10, 20, 30}), (std::vector<float>{20}));
    EXPECT_EQ(Results("Router 1->M", 0, {2, 7}, 3), (std::vector<float>{0, 0, 7}));
}

static void Choose(TestDocument& doc, TSModul* module, uint8_t options) {
    // Takes the option bits apart for the two setters, so the command can carry curve and wrap as
    // a single value and Undo brings both back together.
    const auto set = [](TSModul& target, uint8_t bits) {
        target.SetXFadeCurve(bits & kNone, true);
        target.SetWrapMode(bits & kWrap);
    };
    doc.ensemble.mCommandManager->Execute(
        new Cmd<uint8_t>("Options", module, &TSModul::mOptionBits, set, options, BaseCommand::kUpdateModules));
}

TEST(Routing, WrapAndCurveAreHeardAtOnceAndUntilUndo) {
    const struct {
        const char* type;
        uint8_t before, after;
        std::vector<float> inputs;
    } cases[] = {
        {"Selector", kNone, kNone | kWrap, {3, 10, 20, 30}}, {"Selector", kLinear, kSine, {0.5f, 10, 20}},
        {"Selector", kLinear, kNone, {0.5f, 10, 20}},        {"Distributor", kNone, kNone | kWrap, {2, 7}},
        {"Distributor", kLinear, kSine, {0.5f, 7}},          {"Distributor", kLinear, kNone, {0.5f, 7}},
        {"Crossfade", kSine, kLinear, {0.5f, 4, 8}},         {"Stereo Pan", kSine, kLinear, {0.5f, 2}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.type) + " " + std::to_string(c.before) + " to " + std::to_string(c.after));
        TestDocument doc, wanted;
        // Takes the last of four samples from each side. A distributor or a pan may change on one
        // side only.
        const auto hear = [](TestDocument& from) { return std::pair(from.Play(4).back(), from.Play(4, 1).back()); };
        const int outputs = c.inputs.size() == 2 ? 2 : 1;
        TSModul* const module = Build(doc, c.type, c.before, c.inputs, outputs);
        const auto before = hear(doc);
        Choose(doc, module, c.after);
        Build(wanted, c.type, c.after, c.inputs, outputs);
        // A change on the fly must sound like a patch that had these options from the beginning.
        EXPECT_EQ(hear(doc), hear(wanted));
        EXPECT_NE(hear(doc), before);
        doc.Undo();
        EXPECT_EQ(hear(doc), before);
    }
    TestDocument doc;
    // Position 2 is beyond two outputs, so the 7 goes to the last one. With wrap, 2 means the
    // first output, yet the 7 stays where it is until the constant sends its 9.
    TSModul* const router = Build(doc, "Router 1->M", 0, {2, 7}, 2);
    Choose(doc, router, kWrap);
    router->mppInPort[1]->mpSource->mpModule->SetRangeMin(9);
    EXPECT_EQ(ReadOutputs(*router), (std::vector<float>{9, 7})) << "the next event goes the new way";
}
