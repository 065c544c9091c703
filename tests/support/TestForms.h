/*
 * Sets up the toolkit, a program on a display in memory and a popup window that holds one form of
 * 300 by 200. A test puts controls on the form with Add, calls Open, and then sends input through
 * methods that lead to Do, which settles the display after the action. Controls made by Add report
 * to the one listener heard, from which the test takes the events.
 */
#pragma once
#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "pvx/base/Init_PVX.h"
#include "pvx/base/Records.h"
#include "pvx/controls/Control.h"
#include "pvx/forms/Window.h"
#include "pvx/resources/ResourceManager.h"
#include "support/TestWindow.h"
#include "uia/PopupWindow.h"

// Keeps what controls say.
struct Heard : ZA::PVX::ControlListener {
    // The event is recorded before onEvent runs, so a callback that calls Take gets the current
    // one too.
    bool OnControlEvent(int32_t /*controlId*/, int32_t event, void* data) override {
        events.push_back(event);
        if (onEvent) onEvent(event, data);
        return answer;
    }
    // Leaves the list empty, so the next call returns only what came since this one.
    std::vector<int32_t> Take() { return std::exchange(events, {}); }

    std::vector<int32_t> events;
    std::function<void(int32_t event, void* data)> onEvent;
    bool answer = false;
};

// A window with one form on a screen in memory. Points are those of the form.
struct FormsTest : testing::Test {
    static constexpr TPoint kWindow = {100, 100};

    FormsTest() {
        ZA::PVX::Init();
        ZA::PVX::RegisterToolkitControls();
        resources.Init(1, 1);
        program = std::make_unique<TestProgram>();
        program->OpenMainWindow();
        window = std::make_unique<ZA::PVX::Window<ZA::UIA::PopupWindow>>();
        window->SetResourceManager(&resources);
        form.SetResourceManager(&resources);
        form.SetSize({300, 200});
        form.Initialize();
        window->GetFormManager()->AddForm(&form, {0, 0, 300, 200}, true);
    }
    // The form and the resources are members and outlive this body, so they are emptied by hand
    // before Deinit. The window goes first because its form manager refers to the form.
    ~FormsTest() override {
        window.reset();
        form.RemoveAllControls();
        program.reset();
        resources.Deinit();
        ZA::PVX::Deinit();
    }

    void Open() {
        ZA::UIA::WindowParams params;
        params.flags |= ZA::UIA::WindowParams::kPosition | ZA::UIA::WindowParams::kClientPosition;
        params.options = ZA::UIA::WindowParams::kBorderless;
        // Only position flags are added above, so the rectangle just carries the corner, and right
        // and bottom repeat it.
        params.rect = {kWindow.x, kWindow.y, kWindow.x, kWindow.y};
        window->Create(params);
        window->Show(true);
        Tick();
    }
    void Tick(int32_t count = 1) {
        while (count-- > 0) program->display.Tick();
        program->display.Settle();
    }

    template <class T>
    T& Add(int32_t id, const TRect& rect) {
        auto* control = new T;
        control->SetId(id);
        control->SetRect(rect);
        // Attached before AddControl, so events that come while the control is being added are
        // heard as well.
        control->AddListener(&heard);
        form.AddControl(control);
        return *control;
    }

    void Click(TPoint point) {
        // The point {10, 20} of the form reaches the display as {110, 120}.
        Do([&](auto& display) { display.Click(kWindow + point); });
    }
    void DoubleClick(TPoint point) {
        Do([&](auto& display) { display.DoubleClick(kWindow + point); });
    }
    void Press(TPoint point) {
        Do([&](auto& display) { display.Press(kWindow + point); });
    }
    void Release(TPoint point) {
        Do([&](auto& display) { display.Release(kWindow + point); });
    }
    void Move(TPoint point) {
        Do([&](auto& display) { display.Move(kWindow + point); });
    }
    void Turn(TPoint point, int32_t notches) {
        Do([&](auto& display) { display.Turn(kWindow + point, notches); });
    }
    void Type(std::string_view text) {
        Do([&](auto& display) { display.Type(text); });
    }
    void Key(int32_t virtualKey, uint32_t modifiers = 0) {
        Do([&](auto& display) { display.Key(virtualKey, modifiers); });
    }
    // Drops the top byte, so a test can compare with a plain 0xRRGGBB value.
    uint32_t GetPixel(TPoint point) { return program->display.GetPixel(kWindow + point) & 0xffffff; }

    template <class Action>
    void Do(Action action) {
        action(program->display);
        program->display.Settle();
    }

    // Declared first and so destroyed last: the controls hold its address as their listener.
    Heard heard;
    ZA::PVX::ResourceManager resources;
    std::unique_ptr<TestProgram> program;
    ZA::PVX::Form form;
    std::unique_ptr<ZA::PVX::Window<ZA::UIA::PopupWindow>> window;
};
