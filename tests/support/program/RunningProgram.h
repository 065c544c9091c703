#pragma once

#include <gtest/gtest.h>

#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "app/MainModule.h"
#include "app/controller/TKalvoro.h"
#include "pvx/forms/Form.h"
#include "support/TestWaves.h"
#include "uia/display/memory/MemoryDisplay.h"

// The whole program, with a screen in memory and a sound card whose clock keeps turning, since edits wait for a block.
// It uses threads: name the suite "...Threads".
//
//     RunningProgram program;
//     program.Choose(command);
//     program.Click(program.FindControl(form, control));
//     program.display.KeyDown('Q');
//     EXPECT_GT(program.Listen(), 0.01);
//     EXPECT_EQ(program.LastMessage(), "");
//
// What the user does here has arrived, and is painted, when the call returns. What is scripted on `display` waits for
// the next of these calls; so do the answers to dialogs (`Answer`) and the steps inside them (`Then`), which come
// first.
class RunningProgram {
public:
    enum Start { kFirstStart, kWithLastSettings };
    explicit RunningProgram(Start start = kFirstStart);
    ~RunningProgram();

    TKalvoro& App();
    TEnsemble& Document() { return *App().GetEnsemble(); }
    TSModul* Root();
    void MarkSaved();                              // what there is counts as saved, without a file
    TSModul* FindModule(const std::string& name);  // the first of that name, however deep; null when there is none
    void Tick(int32_t count = 1);

    // ---- Menus
    bool Choose(int32_t command);                                    // of the main menu; false when it is grey
    const platform::SystemMenu::Item& GetMenuItem(int32_t command);  // as the opened menu shows it
    void ChooseAt(TPoint point, int32_t command);                    // of the system's menu that a right click opens

    // ---- Mouse and keys. Points are the screen's.
    void Click(TPoint point, int32_t button = platform::kLeftPointerButton);
    void Click(const ZA::PVX::Control* control) { Click(Find(control)); }
    void DoubleClick(TPoint point);
    void Drag(TPoint from, TPoint to);
    void Key(int32_t virtualKey, uint32_t modifiers = 0);
    void Type(std::string_view text);

    // ---- What is on the screen. Null for what isn't shown.
    platform::SystemWindow* FindWindow(const std::string& titlePart);
    ZA::PVX::Form* FindForm(int32_t formId);
    template <class T = ZA::PVX::Control>
    T* FindControl(int32_t formId, int32_t controlId) {
        const ZA::PVX::Form* const form = FindForm(formId);
        return form ? dynamic_cast<T*>(form->GetControl(controlId)) : nullptr;
    }
    TPoint Find(const ZA::PVX::Control* control);    // its middle; throws for null
    TPoint Find(const TSModul* module);              // that of its control on panel A
    std::vector<uint32_t> Look(TPoint middle);       // the 32 x 32 pixels around it
    testing::AssertionResult ShowsWhatIsSelected();  // the properties window, open or not
    std::vector<std::string> GetMessages() const;    // the texts of all message boxes so far
    std::string LastMessage() const;                 // empty when there was none

    // ---- What is heard from now on. Between what begins it and the first frame nothing is played.
    std::vector<float> Record(int32_t frames, int32_t channel = 0, const std::function<void()>& begin = {});
    double Listen();  // the level a few blocks later, as the root of the mean square

    TestWaves card;
    platform::MemoryDisplay& display;

private:
    void TurnClock();
    void End();

    MainModule mModule;
    std::mutex mClockLock;
    std::condition_variable mEnded;
    bool mEnds = false;
    std::thread mClock;
};
