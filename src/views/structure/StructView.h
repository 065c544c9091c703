#pragma once

#include <vector>

#include "views/base/StructureWindowView.h"
#include "views/base/WindowViewImpl.h"

// The inside of an instrument or a macro: a box for each module, and the wires between them. What takes views away is
// only requested by them, and done when their event is over.
class StructView : public WindowViewImpl, public StructureWindowView {
public:
    explicit StructView(void* window);  // as ViewHost::OpenStructure names it
    ~StructView() override;

    void SetModule(TSModul* module) override;  // a structure holder only
    void Clear() override;

    void RequestOpenStructure(TSModul* module, bool inNewWindow);
    void RequestWireDeletion(Wire* wire);

    WindowView& GetWindowView() override { return *this; }
    ScrollableForm& GetScrollableForm() override { return *this; }
    void SetStructure(const StructureProxy& structure) override { SetModule(structure.mpModule); }
    void Detach() override { Clear(); }
    StructureProxy GetProxy() const override;
    std::string GetTitle() const override;

    bool HandleEvent(int event, void* data) override;
    void InvalidateRegion(const ZA::GP::Region& region) override;
    bool GetUpdateRegion(ZA::GP::Region& region, int32_t ignored = 0) override;
    void RemoveView(KalvoroViewControl* view, bool relayout) override;
    bool SelectByRect(const TRect& rect, std::vector<TSModul*>& kept) override;
    bool RecordsMoves() const override { return true; }

    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;  // StructViewCommands.cpp

protected:
    TPoint& GetContentShift() const override;
    void OnRightDown(const MouseButtonEventData& mouse) override;
    void OnLeftDown(const MouseButtonEventData& mouse) override;
    bool OnDoubleClick(const MouseButtonEventData& mouse) override;
    void OpenBackgroundMenu(TPoint point) override;
    void OpenSelectionMenu(TPoint point, const MenuCapabilities& capabilities) override;

private:
    bool IsEditable() const;
    void SetInsertPoint(TPoint point);
    void OpenParent(bool inNewWindow);
    void ServeRequests();
    bool Accepts(const ZA::UIA::DragEventData& drag) const;
    bool OnDragOver(ZA::UIA::DragEventData& drag);
    bool OnDrop(const ZA::UIA::DragEventData& drag);
    std::vector<ZA::GP::FileName> GetDroppedFiles(const ZA::UIA::DragEventData& drag) const;

    void RunStructureCommand(int32_t command);
    void Paste();

    void* const mWindow;
    std::vector<Wire*> mDoomedWires;  // each has its view here
    TSModul* mpStructureToOpen = nullptr;
    bool mOpensNewWindow = false;
    int32_t mNumMarks = 0;  // since the last repaint
};
