#pragma once

#include <memory>

#include "app/KalvoroWindow.h"
#include "app/toolbars/ToolbarStructureForm.h"
#include "model/instruments/WindowLayouts.h"
#include "views/base/StructureWindowView.h"

// A document window that shows one structure after another. Once it is open it deletes itself when it is closed.
class StructureWindow : public KalvoroWindow {
public:
    explicit StructureWindow(TKalvoro* app);
    ~StructureWindow() override;

    bool ShowStructure(const StructureProxy& structure);  // false when there is no view for its kind
    void Open(const StructureWindowStateRecord& record);
    void UpdateTitle();

    StructureWindowView* GetView() const { return mpShown; }
    StructureProxy GetProxy() const { return mpShown ? mpShown->GetProxy() : StructureProxy(); }
    StructureWindowStateRecord GetRecord() const;  // names its structure by id: it may outlive it

    // The ensemble keeps two marks. A jump leads to the newer one, and from there back.
    void Mark();
    void JumpToMark();

    bool HandleEvent(int event, void* data) override;

protected:
    WindowView* GetShownView() override { return mpShown ? &mpShown->GetWindowView() : nullptr; }
    Size GetPreferredSize() override;
    void OnDestroy() override;

private:
    std::unique_ptr<StructureWindowView> MakeView(bool ofCoreCell);

    ToolbarStructureForm mToolbar;
    std::unique_ptr<StructureWindowView> mViews[2];  // of primary and of core structures, made when they are needed
    StructureWindowView* mpShown = nullptr;
};
