#pragma once
#include <functional>
#include <map>
#include <optional>
#include <set>

#include "core/model/RuntimeValueRecord.h"
#include "pvx/forms/ScrollableForm.h"
#include "sde/ConnectionEnds.h"
#include "uia/HMenu.h"

namespace ZA::SDE {

class ModuleControl_SDE;
class UndoManager;
class WireControl_SDE;

// The board on which one core structure is shown and edited, between the columns of its inputs and outputs.
//
// The model knows positions and selection; the widgets only show them. Its messages add and remove widgets and ask for
// a layout, which places everything anew after an event, never before: a press counts where it was aimed. "Board
// coordinates" are the model's; the form's lie at an origin that moves when the board grows to the left or upwards.
class StructureEditorForm : public PVX::ScrollableForm, public SDI::Subscriber {
public:
    StructureEditorForm();
    ~StructureEditorForm() override;

    void SetUndoManager(UndoManager* manager) { mpUndoManager = manager; }
    void SetStructure(const SDI::Instrument& instrument, const SDI::Structure& structure);
    void Detach();
    void DropSelection();  // since something elsewhere is selected
    const SDI::Structure& GetStructure() const { return mStructure; }
    ModuleControl_SDE* FindWidget(const SDI::Module& module) const;
    WireControl_SDE* FindWidget(const SDI::Connection& connection) const;
    WireControl_SDE* FindMeant(WireControl_SDE* touched, TPoint inForm) const;
    TRect GetAreaRect(SD::PinRole area) const;
    TPoint GetBoardOrigin() const { return mBoardOrigin; }

    // ---- What the window around it supplies
    virtual UIA::WindowBase* GetOwnerWindow();
    virtual void OpenStructure(const SDI::Structure& structure, bool inNewWindow) = 0;  // null: what holds the cell
    virtual void UpdateTitle() {}
    virtual void ShowProperties(const SDI::PropertySet& properties, bool focus) = 0;
    virtual bool HintsEnabled() const { return false; }
    virtual bool IsEditable() const { return mStructure && mpUndoManager && !mStructure.IsLocked(); }

    // ---- For the widgets
    // One step of the history. When the edit answers false, or the board can't be edited, nothing has happened.
    bool RunGesture(const std::string& name, const std::function<bool()>& edit);
    void RequestLayout() { mNeedsLayout = mNeedsFollowing = true; }
    void BeginModuleDrag(TPoint point);
    // It adds to what is selected. The wire on which it begins wasn't meant, and becomes again what it was.
    void BeginBand(TPoint point, const SDI::Connection& pressed = {}, bool wasSelected = false);
    std::string GetValueText(const SDI::OutputPin& pin) const { return mDebugRecord.GetValueText(pin); }
    // These wait until the click has been handled, since they may remove the widget.
    void RequestOpenStructure(const SDI::Structure& structure);
    void RequestSelectionMenu();
    void RequestPinMenu(const ConnectionEnds& pin);

    // ---- Commands
    bool IsCommandEnabled(int32_t command) const;
    bool IsInDebugMode() const { return mDebugRecord.IsStarted(); }
    bool Copy();
    void Cut();
    void Paste();
    bool CanPaste() const;
    void InsertModule(SD::PinRole area, int32_t type, TPoint position);  // positions in board coordinates
    void InsertMacroFiles(const std::vector<GP::FileName>& files, TPoint position);
    void LoadModule(TPoint position);
    void SaveModuleAs(const SDI::Module& module);
    void CompactBoard();

    bool HandleEvent(int event, void* data) override;
    bool Notify(const SDI::AnyHandle& sender, int32_t cookie, int32_t id, const SDI::Message& data) override;
    bool Paint(UIA::Picture& picture, const GP::Region& region) override;
    void InvalidateRegion(const GP::Region& region) override;
    Size GetContentSize() override { return mExtent; }

private:
    enum ControlId : int32_t { kInputColumn = 1, kBoard, kOutputColumn, kBeforeFirstWidget = 10 };
    enum Cookie : int32_t { kFromStructure, kFromOwner, kFromInstrument };
    enum Gesture { kIdle, kRubberBand, kModuleDrag, kConnectionDrag };

    static constexpr int32_t kGrid = 4;
    static constexpr Size kSmallestBoard = {200, 150};
    static TPoint Snap(TPoint point) { return {point.x / kGrid * kGrid, point.y / kGrid * kGrid}; }
    TPoint ToBoard(TPoint inForm) const { return Snap(inForm) - mBoardOrigin; }

    // Widgets
    void AddWidget(const SDI::Module& module);
    void AddWidget(const SDI::Connection& connection);
    bool FollowStructure(int32_t id, const SDI::Message& data);
    std::vector<SDI::Module> GetSelectedModules() const;
    int32_t CountSelectedWires() const;
    SDI::PropertySet GetSelectedProperties() const;
    void FollowSelection();

    // Layout
    void UpdateLayout();
    bool LayoutAreas(int32_t inputWidth, int32_t outputWidth);
    void PlaceWidgets();
    TPoint GetShownPosition(const SDI::Module& module) const;
    TRect GetWidgetBounds(SD::PinRole area) const;
    TRect FitAroundPins(TRect rect) const;
    void WritePositions();
    void SortPins();
    void WriteBoardRect();

    // Gestures
    bool DispatchEvent(int event, void* data);
    bool OnMouseButton(UIA::MouseButtonEventData& mouse);
    bool OnMouseMove(UIA::MouseEventData& mouse);
    void ClickBoard(TPoint point, const UIA::MouseButtonEventData& mouse);
    bool OnKey(uint32_t key);
    void BeginGesture(Gesture gesture, TPoint point);
    void EndGesture();
    void StretchBand();
    TRect GetBand() const;
    void MoveSelection(TPoint by);
    void DeleteSelection(const char* name);
    bool OnDragOver(UIA::DragEventData& drag);
    bool OnDrop(const UIA::DragEventData& drag);
    void SetInsertPosition(TPoint position);

    // Menus
    bool UpdateMenuItem(const UIA::MenuItemEventData& item) const;
    bool RunCommand(int32_t command);
    int32_t TrackMenu(UIA::HMenu& menu);
    void OpenSelectionMenu();
    void OpenBoardMenu(TPoint point);
    void OpenPinMenu(const ConnectionEnds& pin);

    UndoManager* mpUndoManager = nullptr;
    SDI::Instrument mInstrument;
    SDI::Structure mStructure;
    SDI::Subscription mSubscriptions[3];  // by cookie
    SDI::RuntimeValueRecord mDebugRecord;

    std::map<SDI::Module, ModuleControl_SDE*> mModules;  // the form owns the widgets
    std::map<SDI::Connection, WireControl_SDE*> mWires;
    int32_t mNextControlId = kBeforeFirstWidget;

    bool mNeedsLayout = false;
    bool mNeedsFollowing = false;
    SDI::PropertySet mFollowed;  // of what was selected when the properties window was last told
    bool mTerminalsChanged = false;
    TRect mBoardRect;  // the stored one, grown around what it holds
    TPoint mBoardOrigin;
    Size mExtent;

    Gesture mGesture = kIdle;
    TPoint mGestureStart, mGestureEnd;     // in the form: of the band, the drag or the wire
    TPoint mSelectionOffset;               // how far from its place the selection is shown
    std::set<SDI::Module> mKeptSelection;  // until the band has covered them
    SDI::Connection mPressedWire;
    bool mWasWireSelected = false;
    std::function<void()> mRequest;

    TPoint mInsertPos, mDropPos;  // board coordinates
    int32_t mInsertPosTicks = 0;  // for which the first still counts
};

}  // namespace ZA::SDE
