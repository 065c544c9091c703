/*
 * Runs a real panel view against a display in memory, so that a test can click, drag, play sound
 * and read pixels. The constructor sets up toolkit, program and document, but the panel appears
 * only with Open. Input goes through Do, which lets the display settle and ticks once, so the
 * result can be read right after. Find gives points that Click and Drag take as they are.
 */
#pragma once

#include <memory>

#include "model/records/ICtrlData.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/forms/Window.h"
#include "support/TestWindow.h"
#include "support/sound/HeardDocument.h"
#include "uia/PopupWindow.h"
#include "views/EmptyViewHost.h"
#include "views/controls/CtrlView.h"
#include "views/panel/PanelView.h"
#include "views/panel/PanelViews.h"
#include "views/pictures/KalvoroResourceManager.h"
#include "views/pictures/SharedFonts.h"

// A document with its panel in a window on a screen in memory. Points are those of the panel.
struct PanelOnScreen : EmptyViewHost {
    // Added wherever a point of the panel meets the screen: a click at (5, 7) lands at (25, 27).
    static constexpr TPoint kWindow = {20, 20};

    PanelOnScreen() {
        ZA::PVX::Init();
        ZA::PVX::RegisterToolkitControls();
        resources.Init(1, 1);
        program = std::make_unique<TestProgram>();
        program->OpenMainWindow();
        LoadSharedFonts(resources);
        SetViewHost(this);
        doc = std::make_unique<HeardDocument>();
        views = std::make_unique<PanelViews>();
    }
    // Members would be destroyed only after this body, and so after Deinit. That is why those that
    // need the toolkit are reset here by hand.
    ~PanelOnScreen() override {
        Close();
        doc.reset();
        views.reset();
        SetViewHost(nullptr);
        ReleaseSharedFonts(resources);
        program.reset();
        resources.Deinit();
        ZA::PVX::Deinit();
    }
    ZA::PVX::ResourceManager* GetResourceManager() override { return &resources; }

    // The views and the window get plain pointers, while the member panel owns the view. Call
    // Close before opening again, or the old view would go while its window still refers to it.
    void Open(int32_t width = 900, int32_t height = 600) {
        panel = std::make_unique<PanelView>();
        views->SetEnsemblePanel(panel.get());
        window = std::make_unique<ZA::PVX::Window<ZA::UIA::PopupWindow>>();
        window->SetResourceManager(&resources);
        window->GetFormManager()->AddForm(panel.get(), {0, 0, width, height}, true);
        panel->Initialize();
        panel->SetModule(doc->Root());
        ZA::UIA::WindowParams params;
        params.flags |= ZA::UIA::WindowParams::kPosition | ZA::UIA::WindowParams::kClientPosition;
        params.options = ZA::UIA::WindowParams::kBorderless;
        params.rect = {kWindow.x, kWindow.y, kWindow.x, kWindow.y};
        window->Create(params);
        window->Show(true);
        Tick(2);
    }
    // The window goes before the panel that it shows. Also works when nothing is open, as the
    // destructor needs.
    void Close() {
        views->SetEnsemblePanel(nullptr);
        if (panel) panel->Clear();
        window.reset();
        panel.reset();
    }

    void Tick(int32_t count = 1) {
        while (count-- > 0) program->display.Tick();
        program->display.Settle();
    }
    template <class Action>
    void Do(Action action) {
        action(program->display);
        program->display.Settle();
        Tick();
    }
    void Drag(TPoint from, TPoint to) {
        Do([&](auto& display) { display.Drag(kWindow + from, kWindow + to); });
    }
    void Click(TPoint point) {
        Do([&](auto& display) { display.Click(kWindow + point); });
    }
    // A block of sound, and the tick that shows it.
    void Play() {
        doc->Play(256);
        Tick(2);
    }
    // The panel shows the old root module, so it is closed before the document is replaced. It
    // comes back at the default size of Open.
    void SaveAndOpenAgain() {
        const std::string bytes = doc->Save();
        Close();
        doc->Open(bytes);
        Open();
        Play();
    }
    // Without the top 8 bits, so that only the colour is compared.
    uint32_t GetPixel(TPoint point) { return program->display.GetPixel(kWindow + point) & 0xFFFFFF; }

    // The module must have control data; its mpView is used by Look, so the panel has to be open.
    static CtrlViewData& GetRecord(const TSModul* module) { return *module->mpCtrlData->GetViewData(1); }
    // All pixels of a module's control.
    std::vector<uint32_t> Look(const TSModul* module) {
        const CtrlView* view = GetRecord(module).mpView;
        const ZA::UIA::Picture& screen = program->display.GetScreen();
        const TPoint origin = kWindow + GetOrigin(view);
        std::vector<uint32_t> pixels;
        // Row by row, cut at the right and bottom edge of the screen: 20 columns from x = 790 on a
        // screen 800 wide give 10.
        for (int32_t y = origin.y; y < std::min(origin.y + view->GetRect().GetHeight(), screen.height); ++y)
            for (int32_t x = origin.x; x < std::min(origin.x + view->GetRect().GetWidth(), screen.width); ++x)
                pixels.push_back(screen.GetPixel(x, y) & 0xFFFFFF);
        return pixels;
    }

    // Where the middle of a module's control lies.
    TPoint Find(const TSModul* module) const {
        const CtrlView* view = module->mpCtrlData->GetViewData(1)->mpView;
        TPoint point = {view->GetRect().GetWidth() / 2, view->GetRect().GetHeight() / 2};
        return point + GetOrigin(view);
    }
    // Adds up the corners of all controls around it: one at (10, 5) inside another at (30, 40)
    // lies at (40, 45). Ends at a container that is no such control, or at none.
    static TPoint GetOrigin(const KalvoroViewControl* view) {
        const auto* outer = dynamic_cast<const KalvoroViewControl*>(view->GetContainer());
        return view->GetRect().GetTopLeft() + (outer ? GetOrigin(outer) : TPoint{});
    }

    KalvoroResourceManager resources;
    std::unique_ptr<TestProgram> program;
    std::unique_ptr<HeardDocument> doc;
    std::unique_ptr<PanelViews> views;
    std::unique_ptr<PanelView> panel;
    std::unique_ptr<ZA::PVX::Window<ZA::UIA::PopupWindow>> window;
};
