/*
 * Feeds a scope from two constants, one to trigger it and one as the signal, and reads what it
 * draws as pixels. A trace needs more than 30 frames, and 100 complete it. The picture changes
 * only when a trace is complete, and while the scope is shown no new trace begins until the last
 * was drawn.
 */
#include "engine/ModuleRuntimeRecord.h"
#include "support/TestPanel.h"

TEST_F(PanelTest, AScopeShowsOneTraceAfterTheOther) {
    TSModul* instrument = doc->Add(ModuleType::kInstrument);
    TSModul* scope = doc->Add(ModuleType::kScope, instrument);
    TSModul* trigger = doc->Add(ModuleType::kConstant, instrument);
    TSModul* signal = doc->Add(ModuleType::kConstant, instrument);
    doc->Wire(trigger, 0, scope, 0);
    doc->Wire(signal, 0, scope, scope->mNumInPorts - 1);
    doc->Wire(signal, 0, doc->Add(ModuleType::kOut, instrument), 0);
    doc->Wire(instrument, 0, doc->Add(ModuleType::kAudioOut), 0);
    Open();
    const TPoint middle = Find(scope);
    const auto start = [&](float level, int32_t frames) {
        // The level goes first, so the trace that the trigger begins has the new level from its
        // start.
        signal->mpMem->SetOutputAndSend(0, level, 0, kGuiContext);
        trigger->mpMem->SetOutputAndSend(0, 1, 0, kGuiContext);
        doc->Play(frames);
    };
    const auto look = [&] {
        Tick(3);
        std::vector<uint32_t> pixels;
        for (int32_t y = -30; y < 30; ++y)
            for (int32_t x = 0; x < 4; ++x) pixels.push_back(GetPixel(middle + TPoint{x, y}));
        return pixels;
    };
    const auto trace = [&](float level) {
        start(level, 100);
        return look();
    };
    const std::vector<uint32_t> high = trace(0.5f);
    EXPECT_EQ(std::count(high.begin(), high.end(), 0xC0C0C0u), 1) << "a dot of the zero line";
    const std::vector<uint32_t> low = trace(-0.5f);
    EXPECT_NE(low, high);
    EXPECT_EQ(trace(0.5f), high);

    start(0.5f, 100);
    // The first trace is complete but not yet drawn, so this trigger is ignored; after look() the
    // same call does begin one.
    start(-0.5f, 30);
    EXPECT_EQ(look(), high) << "nothing begins before this one was seen";
    start(-0.5f, 30);
    GetRecord(scope).Update(CtrlViewData::kLayout);
    EXPECT_EQ(look(), high) << "one that has only begun isn't shown";
    doc->Play(100);
    EXPECT_EQ(look(), low);

    GetRecord(scope).SetVisible(false);
    for (const float level : {-0.5f, 0.5f}) start(level, 100);
    GetRecord(scope).SetVisible(true);
    EXPECT_EQ(look(), high) << "the last one, though nobody saw the first";
}
