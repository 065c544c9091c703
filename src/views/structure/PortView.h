#pragma once

#include "model/catalogue/ModuleDefinition.h"
#include "model/graph/Port.h"
#include "views/base/KalvoroViewControl.h"

// A port on a module's box: its marker and label, where wires start and are dropped. Without a port it is a
// placeholder: one that the module would grow for the wire that is dragged over it.
class PortView : public KalvoroViewControl {
public:
    ~PortView() override;

    bool IsInput() const { return mIsInput; }
    bool IsPlaceholder() const { return !mpInPort && !mpOutPort; }
    TInPort* GetInPort() const { return mpInPort; }
    TOutPort* GetOutPort() const { return mpOutPort; }
    ModView& GetBox() const { return mBox; }
    void ForgetPort();  // which has left its module, and may be gone

    TStr GetLabel() const;
    virtual bool Accepts(const PortView& dragged) const = 0;
    void PlaceAt(int32_t top, int32_t boxWidth);
    void FollowState();                 // repaints when it has changed
    TPoint GetConnectionPoint() const;  // in the structure

    void DropWire(const PortView& dragged);
    void Rename(const TStr& label);

    void Draw(ViewPainter& painter, const TRect& dirty) override;
    bool IsDraggedFrom(TPoint) const override { return !IsProtected(); }  // by its wire
    bool HitTest(int32_t part, TPoint point, bool isLocal) const override;
    bool IsMovable() const override { return false; }
    bool IsProtected() const override;
    void OnSelected() override {}
    bool OpensMenuOnRightUp() const override { return true; }
    bool OpenContextMenu(TPoint point) override;
    bool DoCommand(int32_t command, int32_t phase, int32_t& result) override;
    bool OnLeftDown(MouseButtonEventData& mouse) override;
    bool OnLeftDouble(MouseButtonEventData& mouse) override;
    bool OnDragOver(DragEventData& drag) override;
    bool OnDrop(DragEventData& drag) override;
    bool GetHintText(std::string& text) const override;
    void DetachFromForm() override;

protected:
    enum Signal : int32_t { kEventMarker, kAudioMarker, kUndecidedMarker };  // the first frames of both pictures

    template <class Definition>
    PortView(ModView& box, bool isInput, const Definition* definition) : PortView(box, isInput) {
        if (!definition) return;
        mpDefinition = definition;
        mTypeLabel = definition->GetEntry()->mLabel;
        mTypeInfo = definition->GetEntry()->mHelp;
        mIsOfEventType = definition->GetEntry()->mKind >= kMonoEvent;
    }

    virtual int32_t GetMarkerFrame() const = 0;
    Signal GetSignal() const;
    bool CanCarry(bool events) const;  // a placeholder

    TInPort* mpInPort = nullptr;
    TOutPort* mpOutPort = nullptr;

private:
    friend class DragDropWireData;

    PortView(ModView& box, bool isInput);
    Port* GetPort() const;  // null for a placeholder
    bool IsMuted() const { return GetPort()->mFlags & Port::kMuted; }
    bool IsRenamable() const;
    const char* GetDeckLabel() const;
    void RunPortCommand(int32_t command);

    ModView& mBox;
    const bool mIsInput;
    const PDefinition* mpDefinition = nullptr;  // null where the catalogue's row says all
    const char *mTypeLabel = "", *mTypeInfo = "";
    bool mIsOfEventType = false;
    ViewPictureHandle mMarker;
    int32_t mDrawnFrame = -1;
    const char* mDrawnDeckLabel = nullptr;
    bool mIsDragged = false;
};
