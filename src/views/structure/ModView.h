#pragma once

#include <array>
#include <vector>

#include "model/records/BoxLayout.h"
#include "views/base/KalvoroViewContainerControl.h"

class GIOPModuleDefinition;
class PortView;
namespace ZA::PVX {
class TextEditControl;
}

// A module's box in a structure window. It holds the views of the module's ports and keeps the wires at them in place.
class ModView : public KalvoroViewContainerControl<KalvoroViewControl>, public ZA::PVX::ControlListener {
public:
    // What the box's menu offers.
    enum Offer : uint32_t {
        kOffersMidiLearn = 1,
        kOffersMute = 2,
        kOffersMono = 4,
        kOffersSolo = 8,
        kOffersSave = 0x10,
        kOffersStructure = 0x20,
        kOffersRenumbering = 0x40,
        kOffersEditing = 0x80,  // cut, copy, duplicate, delete
    };

    // ---- Ports and place (ModView.cpp)
    explicit ModView(TSModul* module);
    ~ModView() override;

    StructView& GetStructView() const;                                                        // that shows the box
    const std::vector<PortView*>& GetPortViews(bool inputs) const { return mPorts[inputs]; }  // from the top
    void SyncPortViews();  // makes the box what its module's ports ask for; any time
    void UpdateBox(uint32_t flags);
    void EditPortLabel(PortView& port);

    bool HandleEvent(int event, void* data) override;
    void DetachFromForm() override;
    void OnGeometryChanged() override;
    void BringContainerToFront() override;
    bool HitTest(int32_t part, TPoint point, bool isLocal) const override;
    bool IsProtected() const override;
    void OnSelected() override;
    void OnUserPictureChanged(uint32_t id) override;
    bool OnLeftDouble(MouseButtonEventData& mouse) override;
    bool OnKeyDown(const ZA::UIA::KeyEventData& key) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

    // ---- The look (ModViewDrawing.cpp)
    void Draw(ViewPainter& painter, const TRect& dirty) override;
    std::string GetFigure() const { return mFigure.left; }  // that stands in place of the name; mostly none

    // ---- The menu (ModViewCommands.cpp)
    uint32_t GetCommandMask() const;
    bool OpenContextMenu(TPoint point) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;

    // ---- Wires dropped on the box with Ctrl held (ModViewDrops.cpp)
    bool OnDragOver(DragEventData& drag) override;
    bool OnDrop(DragEventData& drag) override;
    void OnDragLeave() override;
    bool IsAtGrowthMarks(bool inputs, int32_t y) const;  // of the box

private:
    struct Figure {
        enum Kind { kNone, kLoad, kSorting, kStartOrder } kind = kNone;
        std::string left = {}, right = {};

        bool operator==(const Figure&) const = default;
    };

    std::vector<PortView*> CollectPortViews(bool inputs);
    void RefreshWireViews() const;
    void OnTick();

    void UpdatePicture();
    Figure FindFigure() const;
    uint32_t FindStateMarker() const;
    void FollowState();
    void DrawGrowthMarks(ViewPainter& painter) const;
    void DrawLabel(ViewPainter& painter) const;
    void DrawIcon(ViewPainter& painter) const;

    bool CanOpenStructure() const;
    void RunBoxCommand(int32_t command);
    void RenumberPortLabels();

    const GIOPModuleDefinition* GetGrowingDefinition() const;  // null when the module's ports are fixed
    bool CanGrowFor(const PortView& dragged) const;
    int32_t GetGroupAt(bool inputs, int32_t index) const;
    int32_t GetPendingFirst(bool inputs) const;
    int32_t GetPlaceForPort(bool inputs, int32_t y) const;
    int32_t FindNearestPort(const PortView& dragged, int32_t y, bool (*admits)(const PortView&)) const;
    int32_t ChooseDropTarget(const PortView& dragged, int32_t y);
    void OpenPendingGroup(bool inputs, int32_t group);
    void CancelPendingGroup();
    void GrowAndConnect(const PortView& dragged, int32_t index);

    // Outputs first, then inputs.
    std::array<std::vector<PortView*>, 2> mPorts;         // with the placeholders among them
    std::array<std::vector<PortView*>, 2> mPlaceholders;  // the ports of the pending group
    int32_t mPendingGroup = -1;
    int32_t mDropTarget = -1;  // among the ports of the side that the dragged wire needs

    BoxLayout mLayout;
    ViewPictureHandle mPicture, mMarker;
    TPoint mPictureOffset;
    Figure mFigure;
    ZA::PVX::TextEditControl* mLabelEditor = nullptr;
    PortView* mpRenamedPort = nullptr;
};
