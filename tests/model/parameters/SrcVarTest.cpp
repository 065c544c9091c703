/*
 * Sets parameters of different modules and checks the value they keep, the output it stands for
 * and how the two are tied to range, step size and number of positions. Further tests link
 * parameters so that setting one moves others, and undo such links. The last one writes a
 * parameter's record and reads it back, whole and cut short.
 */
#include "model/parameters/TSrcVar.h"

#include <gtest/gtest.h>

#include "model/instruments/TEnsCom.h"
#include "model/parameters/SrcVarConnection.h"
#include "support/MessageBoxes.h"
#include "support/sound/TestDocument.h"
#include "tools/MemoryFile.h"

namespace {

struct Parameters : testing::Test {
    TestDocument doc;
    TSrcVar* Param(const char* type) { return doc.Add(type)->mpParamX; }
    static void Set(TSrcVar* parameter, float value) {
        parameter->SetNormalizedValue(value, TSrcVar::kToAll, kGuiContext);
    }
};

}  // namespace

TEST_F(Parameters, KeepValuesOnTheirPositions) {
    TSrcVar* fader = Param("Fader");
    Set(fader, 0.5f);
    // Positions run from 0 to 127: 0.5 * 127 is 63.5, which goes to position 64.
    EXPECT_FLOAT_EQ(fader->value, 64 / 127.0f);
    Set(fader, 7);
    EXPECT_FLOAT_EQ(fader->value, 1);
    TSrcVar* button = Param("Button");
    Set(button, 1);
    // A pressed button keeps 0.5, although its output is 1, so the two must not be compared with
    // each other.
    EXPECT_FLOAT_EQ(button->value, 0.5f);
    EXPECT_FLOAT_EQ(button->GetCurrentOutputValue(), 1);
    TSrcVar* plain = Param("Snap Value");
    // This parameter has no positions to snap to and no limits at 0 and 1, so the number stays as
    // given.
    plain->SetNormalizedValue(-1000, TSrcVar::kToAll, kGuiContext);
    EXPECT_FLOAT_EQ(plain->value, -1000);
}

TEST_F(Parameters, RangesHoldWholeSteps) {
    TSrcVar* fader = Param("Fader");
    fader->SetRangeMin(1);  // meets the upper end: turned round, one step wide
    // The fader starts with a step of 0.001, hence 1 + 0.001.
    EXPECT_FLOAT_EQ(fader->rangeMin, 1.001f);
    EXPECT_EQ(fader->GetStepCount(), 1);
    fader->SetRangeMax(-24);
    fader->SetRangeMin(24);
    fader->SetStepSize(5);
    // The range runs downwards from 24 to -24. 48 / 5 is 9.6, rounded up to 10 steps, and so a
    // step is really 4.8 wide.
    EXPECT_EQ(fader->GetStepCount(), 10);
    // 128 positions, 11 values: every step reaches the next value, either way.
    fader->value = 0;
    for (int32_t i = 1; i <= 10; ++i) {
        fader->value = fader->PositionToValue(fader->StepPosition(1));
        EXPECT_NEAR(fader->GetCurrentOutputValue(), 24 - 4.8f * i, 1e-4f);
    }
    fader->SetDefault(-24);
    EXPECT_FLOAT_EQ(fader->GetDefaultValue(), -24);
    fader->SetDefault(0);
    EXPECT_EQ(fader->GetDefaultValue(), 0);
    fader->value = 0.5f;
    for (const float end : {-24.0f, 24.0f}) {  // however far beyond it the typed number lies
        // 2.4e31 still fits a float, so this tests the limiting and not an infinite number.
        fader->SetDefault(end * 1e30f);
        EXPECT_FLOAT_EQ(fader->GetDefaultValue(), end);
    }

    // As many positions as steps: none is left out.
    fader->SetRangeMin(0);
    fader->SetRangeMax(97);
    fader->SetStepSize(1);
    // The highest position, not their count: 0 to 97 makes 98 positions for 98 values.
    fader->resolution = 97;
    for (int32_t i = 0; i <= 97; ++i)
        EXPECT_FLOAT_EQ(fader->GetOutputValue(fader->PositionToValue(i)), static_cast<float>(i));
}

TEST_F(Parameters, BothAxesAreLimitedAlike) {
    TSModul* display = doc.Add("Multi Display");  // from 1 to 2: its upper limit is the width
    display->SetRangeMin(1);
    display->SetRangeMinY(1);
    EXPECT_EQ(display->GetRangeMin(), 1);
    EXPECT_EQ(display->GetRangeMinY(), 1);
    TSModul* area = doc.Add("Mouse Area");
    area->SetRangeMax(0.002f);
    area->SetRangeMaxY(0.002f);
    for (TSrcVar* parameter : {area->mpParamX, area->mpParamY})
        EXPECT_FLOAT_EQ(parameter->GetOutputValue(1), 0.002f);  // however wide a step was before
}

TEST_F(Parameters, ConnectionsPassValuesOnAndCanBeUndone) {
    TSrcVar *a = Param("Fader"), *b = Param("Fader"), *c = Param("Fader");
    TEnsCom& links = *doc.ensemble.mEnsCom;
    CommandManager& manager = *doc.ensemble.mCommandManager;
    RunGroup(manager, "Learn", [&] {
        links.StartLearning(a, true, true);
        links.StartLearning(b, true, true);
    });
    ASSERT_TRUE(links.ConnectLearned(c));
    EXPECT_EQ(links.learnMode, TEnsCom::kNotLearning);
    Set(a, 1);
    EXPECT_FLOAT_EQ(c->value, 1);
    // Takes back the connecting but not the learning, which was a step of its own, so a and b are
    // waiting for a target again.
    doc.Undo();
    EXPECT_TRUE(links.IsLearnSource(a) && links.IsLearnSource(b));
    Set(b, 0.25f);
    // The links are gone, so b no longer reaches c. The 1 that had already been passed on stays.
    EXPECT_FLOAT_EQ(c->value, 1);
    MessageBoxes boxes;
    // Refused because a is itself one of the sources being learned.
    EXPECT_FALSE(links.ConnectLearned(a));
    EXPECT_EQ(boxes.LastText(), "illegal Connection");
    ConnectParams(a, b, false);
    ConnectParams(b, a, false);  // a circle comes to rest
    Set(a, 0.75f);
    EXPECT_FLOAT_EQ(b->value, a->value);
}

TEST_F(Parameters, TriggersComeUpWithTheOneThatPressedThem) {
    TSrcVar *a = Param("Button"), *b = Param("Button"), *c = Param("Button"), *fader = Param("Fader");
    for (const TSrcVar* button : {a, b, c}) button->module->SetMode(1);
    ConnectParams(a, b, false);
    ConnectParams(b, c, false);
    ConnectParams(a, fader, false);
    // The second round would fail if a press from the first had left any button of the chain down.
    for (const char* time : {"first", "second"}) {
        Set(a, 1);
        EXPECT_FLOAT_EQ(c->value, 0.5f) << time;
        Set(a, 0);
        EXPECT_FLOAT_EQ(c->value, 0) << time;
        EXPECT_GT(fader->value, 0) << "which hears only the press";
    }
}

TEST_F(Parameters, RecordsComeBackEqual) {
    TSrcVar *from = Param("XY"), *to = Param("XY");
    from->SetRangeMax(440);
    from->midiNumber = 74;
    from->softTakeover = 1;
    Set(from, 0.3f);
    const auto write = [](TSrcVar* parameter) {
        MemoryFile file;
        file.Create(MemoryFile::kReadWrite, 64, 1);
        parameter->Write(file);
        // The length is given, since a record may contain zero bytes that would end a plain C
        // string.
        return std::string(reinterpret_cast<const char*>(file.GetBuffer()), file.Tell());
    };
    const std::string record = write(from);
    MemoryFile file;
    file.Attach(MemoryFile::kRead, const_cast<char*>(record.data()), record.size());
    to->Read(file);
    // Reading must use up exactly what was written, or whatever follows in a file would be read
    // from the wrong place.
    EXPECT_EQ(file.Tell(), int64_t(record.size()));
    // 0.3 * 127 is 38.1, so position 38.
    EXPECT_EQ(to->ValueToPosition(to->value), 38);
    EXPECT_EQ(to->midiNumber, 74);
    EXPECT_FLOAT_EQ(to->rangeMax, 440);
    // The same parameter takes one cut record after the other. Reading may throw or not, but it
    // must leave a resolution and a step that can be divided by.
    for (size_t length = 0; length < record.size(); length += 3) {  // a file that was cut off
        MemoryFile cut;
        cut.Attach(MemoryFile::kRead, const_cast<char*>(record.data()), length);
        try {
            to->Read(cut);
        } catch (const std::logic_error&) {
        }
        EXPECT_GE(to->resolution, 1);
        EXPECT_GT(to->step, 0);
    }
}
