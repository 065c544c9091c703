/*
 * Shows a port at the edge of its box and turns mouse actions on it into wires, label edits and
 * commands. A press starts a drag whose payload points back to this view; the view under the
 * pointer reads the source from it, asks Accepts, and DropWire then connects or removes.
 * FollowState compares what was last drawn with the present state and repaints on a difference. A
 * view without a port is a placeholder, so code that reaches for the port has to rule that out
 * first.
 */
#include "views/structure/PortView.h"

#include <utility>

#include "engine/AudioEngine.h"
#include "engine/decks/EngineDecks.h"
#include "model/graph/MuteCommands.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/BoxLayout.h"
#include "pvx/fonts/Font.h"
#include "pvx/forms/ManagerContainer.h"
#include "resources/FontIds.h"
#include "resources/PictureIds.h"
#include "uia/Cursors.h"
#include "views/Command.h"
#include "views/FileKinds.h"
#include "views/base/PortLabelCmd.h"
#include "views/pictures/SharedFonts.h"
#include "views/structure/DragDropWireData.h"
#include "views/structure/ModView.h"
#include "views/structure/StructView.h"

using namespace ZA::UIA;

// The derived constructors set the port pointer only after this has run, so nothing here may ask
// for the port.
PortView::PortView(ModView& box, bool isInput) : KalvoroViewControl(box.GetModule()), mBox(box), mIsInput(isInput) {
    constexpr uint32_t kPortLayer = 4;
    mHasInnerForm = false;
    SetLayer(kPortLayer);
    mMarker.SetBuiltIn(isInput ? PictureId::kPort : PictureId::kPortOut, GetPictures());
}

// A running drag has to end first: its payload refers to this view and writes to mIsDragged when
// it is destroyed.
PortView::~PortView() {
    if (mIsDragged) EndDrag();
    mMarker.Release(GetPictures());
}

// Doesn't touch the ports themselves, since they may no longer exist. DetachFromForm clears their
// pointers to this view first, while they can still be reached.
void PortView::ForgetPort() {
    mpInPort = nullptr;
    mpOutPort = nullptr;
}

void PortView::DetachFromForm() {
    if (mpInPort) mpInPort->mpView = nullptr;
    if (mpOutPort) mpOutPort->mpView = nullptr;
    ForgetPort();
    KalvoroViewControl::DetachFromForm();
}

bool PortView::IsProtected() const { return mBox.IsProtected(); }

Port* PortView::GetPort() const {
    if (mpInPort) return mpInPort;
    return mpOutPort;
}

// While the player or the recorder plays at the first two channels, these say so; else null.
const char* PortView::GetDeckLabel() const {
    static constexpr const char *kPlayer[] = {"Pl L", "Pl R"}, *kRecorder[] = {"1+R", "2+R"};
    if (IsPlaceholder() || mpModule->mType != (mIsInput ? ModuleType::kAudioOut : ModuleType::kAudioIn)) return nullptr;
    const EngineDecks& decks = *mpModule->mpEnsemble->mAudioEngine->mpDecks;
    const int32_t channel = mIsInput ? mpInPort->GetIndex() : mpOutPort->GetIndex();
    // Channels above 1 leave here, so the two-entry arrays aren't read past their end. The texts
    // are static, which lets FollowState compare them by address.
    if (channel > 1 || !(mIsInput ? decks.recorder : decks.player).IsActive()) return nullptr;
    return (mIsInput ? kRecorder : kPlayer)[channel];
}

// A deck's text goes before the port's own label; a placeholder falls back on the label of its
// catalogue entry.
TStr PortView::GetLabel() const {
    if (const char* label = GetDeckLabel()) return label;
    return GetPort() ? GetPort()->mLabel : TStr(mTypeLabel);
}

// ---- Place and look

void PortView::PlaceAt(int32_t top, int32_t boxWidth) {
    constexpr int32_t kBareWidth = 10, kLabelledWidth = 26;
    // A port whose type has a label keeps the wide form even when its own label is empty. In a box
    // 60 wide, a labelled output starts at 34 and a bare one at 50.
    const int32_t width = !GetLabel().IsEmpty() || *mTypeLabel ? kLabelledWidth : kBareWidth;
    const int32_t left = mIsInput ? 0 : boxWidth - width;
    SetRect({left, top, left + width, top + BoxLayout::kPortHeight});
}

// One pixel outside the port, on the side away from the box, at half its height. The box's corner
// is added because port places are relative to the box.
TPoint PortView::GetConnectionPoint() const {
    return mBox.GetRect().GetTopLeft() +
           TPoint{mIsInput ? mRect.left - 1 : mRect.right, mRect.top + BoxLayout::kPortHeight / 2};
}

// For an adaptive port this goes in two steps. Where the module leads, any state but audio first
// counts as event; then only a leader that has settled on events gives the event marker, and the
// rest are undecided. Elsewhere the port's inner terminal is the leader, and a port without one
// stays undecided unless it is audio.
PortView::Signal PortView::GetSignal() const {
    const Port* const port = GetPort();
    bool isEvent = port ? port->IsEvent() : mIsOfEventType;
    if (!mpDefinition || !mpDefinition->IsAdaptive()) return isEvent ? kEventMarker : kAudioMarker;
    if (mpDefinition->IsModuleLed()) isEvent = mpModule->mAdaptState != TSModul::kAudio;
    if (!isEvent) return kAudioMarker;
    const TSModul* leader = mpDefinition->IsModuleLed() ? mpModule : port ? port->mpInnerTerminal : nullptr;
    return leader && leader->mAdaptState == TSModul::kEvent ? kEventMarker : kUndecidedMarker;
}

// An adaptive port led by its module refuses only when the module has settled on the other kind;
// while undecided it carries both.
bool PortView::CanCarry(bool events) const {
    if (!mpDefinition->IsAdaptive()) return events == mIsOfEventType;
    return !mpDefinition->IsModuleLed() || mpModule->mAdaptState != (events ? TSModul::kAudio : TSModul::kEvent);
}

void PortView::FollowState() {
    const int32_t frame = GetMarkerFrame();
    const char* const label = GetDeckLabel();
    // The drawn frame starts at -1, which is no frame, so the first call repaints.
    if (frame == mDrawnFrame && label == mDrawnDeckLabel) return;
    mDrawnFrame = frame;
    mDrawnDeckLabel = label;
    Invalidate();
}

void PortView::Draw(ViewPainter& painter, const TRect& /*dirty*/) {
    constexpr int32_t kMarkerWidth = 6, kLabelWidth = 18;
    // In an output 26 wide the marker starts at 26 - 6 = 20 and the label ends at 18, which leaves
    // a gap of 2, as on the input side.
    if (mMarker)
        painter.DrawPicture({mIsInput ? 0 : mRect.GetWidth() - kMarkerWidth, 5}, *mMarker.Get(), GetMarkerFrame());
    const TStr label = GetLabel();
    ZA::PVX::Font* font = GetSharedFont(FontId::kInverse);
    if (label.IsEmpty() || !font) return;
    // A label wider than 18 pixels gets the tiny font first, and is shortened only if it is still
    // too wide. No dots are added, as they would cost letters.
    const bool isLong = font->GetTextWidth(label.Text()) > kLabelWidth;
    if (isLong) font = GetSharedFont(FontId::kTiny);
    const TStr shown = ShortenText(label, font, kLabelWidth, "");
    const int32_t top = isLong ? 5 : 4;  // on the same base line
    if (mIsInput)
        painter.DrawTextLeft({8, top}, {}, font, {}, shown);
    else
        painter.DrawTextRight({kLabelWidth, top}, {}, font, {}, shown);
}

// The select part counts as hit at any point; other parts get the usual test.
bool PortView::HitTest(int32_t part, TPoint point, bool isLocal) const {
    return part == kSelectPart || KalvoroViewControl::HitTest(part, point, isLocal);
}

// A real port without a text of its own shows its label and "<no info>". A placeholder may leave
// the text empty.
bool PortView::GetHintText(std::string& text) const {
    text = GetPort() ? GetPort()->mInfo.Text() : mTypeInfo;
    if (text.empty() && !IsPlaceholder()) text = GetLabel().Text() + ":\n<no info>";
    return true;
}

// ---- Wires

DragDropWireData::DragDropWireData(PortView& source) : mSource(source) { mSource.mIsDragged = true; }
// The drag owns this payload, so the mark on the source goes when the payload does, whether or not
// the wire was dropped.
DragDropWireData::~DragDropWireData() { mSource.mIsDragged = false; }

PortView* DragDropWireData::GetSource(const DragEventData& drag) {
    // The type is checked before the cast, since other drags carry other payloads. Callers take
    // null as not a wire.
    return drag.type == GetWireDragType() ? &static_cast<DragDropWireData*>(drag.payload)->mSource : nullptr;
}

// Returns true even when no drag can start, so the press counts as handled on a protected port
// too.
bool PortView::OnLeftDown(MouseButtonEventData& /*mouse*/) {
    ZA::PVX::ManagerContainer* window = mForm->GetHost() ? mForm->GetHost()->GetManagerContainer() : nullptr;
    if (IsProtected() || !window) return true;
    DragDescription drag;
    drag.mode = DragDescription::kWindowTracked;
    drag.type = GetWireDragType();
    drag.sourceWindow = window->GetWindow();
    drag.payload = new DragDropWireData(*this);
    drag.ownsPayload = true;
    drag.acceptCursor = drag.refuseCursor = GetSystemCursor(SystemCursor::kHand);
    BeginDrag(drag);
    return true;
}

bool PortView::OnDragOver(DragEventData& drag) {
    const PortView* dragged = DragDropWireData::GetSource(drag);
    if (!dragged || IsPlaceholder() || !Accepts(*dragged)) return false;
    // Declines here so that the box can take the drag and offer a new port. The pointer is
    // relative to this port, hence the added top.
    if ((drag.modifiers & kCtrl) && mBox.IsAtGrowthMarks(mIsInput, mRect.top + drag.y)) return false;
    drag.target = this;
    mBox.GetStructView().ShowWireLine(dragged->GetConnectionPoint(), GetConnectionPoint());
    return true;
}

bool PortView::OnDrop(DragEventData& drag) {
    const PortView* dragged = DragDropWireData::GetSource(drag);
    if (dragged) DropWire(*dragged);
    return dragged;
}

// A second wire between the same ports takes the first one away.
void PortView::DropWire(const PortView& dragged) {
    // Tested again because ModView::OnDrop comes here without passing this port's OnDragOver.
    // Accepts also makes sure that the dragged port is of the opposite side.
    if (IsProtected() || IsPlaceholder() || !Accepts(dragged)) return;
    // The source and the wire are kept at the input, so both drag directions are first brought
    // down to an input and an output.
    TInPort& input = *(mIsInput ? mpInPort : dragged.mpInPort);
    TOutPort* output = mIsInput ? dragged.mpOutPort : mpOutPort;
    if (input.mpSource == output)
        mBox.GetStructView().RequestWireDeletion(input.mpWire);
    else
        input.Connect(output, true);
}

// ---- The menu

bool PortView::IsRenamable() const {
    // The placeholder test must come first, since the lines below read the port unchecked.
    if (IsPlaceholder() || IsProtected() || mpModule->IsCoreCell()) return false;
    return mIsInput ? mpInPort->GetTraits().mRenamable : mpOutPort->GetTraits().mRenamable;
}

bool PortView::OnLeftDouble(MouseButtonEventData& /*mouse*/) {
    if (IsRenamable()) mBox.EditPortLabel(*this);
    return true;
}

void PortView::Rename(const TStr& label) {
    // An unchanged label runs no command.
    if (IsPlaceholder() || label.Text() == GetLabel().Text()) return;
    mpModule->mpEnsemble->mCommandManager->Execute(mIsInput ? new PortLabelCmd(mpInPort, label)
                                                            : new PortLabelCmd(mpOutPort, label));
}

bool PortView::OpenContextMenu(TPoint point) {
    // False leaves the click to others, while a protected port answers true without a menu.
    if (IsPlaceholder()) return false;
    if (IsProtected()) return true;
    HPopupMenu menu;
    menu.CreatePopup();
    // Both entries create a source for an input, so outputs don't get them, nor do inputs of
    // modules that lie directly in the ensemble.
    if (mIsInput && !mpModule->mpParent->IsEnsembleRoot()) {
        menu.InsertItem(-1, "Create Control", Command::kCreateControl);
        menu.InsertItem(-1, "Create Constant", Command::kCreateConstant);
        menu.InsertSeparator(-1);
    }
    menu.InsertItem(-1, "Mute Port", Command::kMutePort);
    if (IsRenamable()) menu.InsertItem(-1, "Rename Port", Command::kRenamePort);
    if (mpModule->IsStructureHolder()) {
        menu.InsertSeparator(-1);
        menu.InsertItem(-1, "Port Properties", Command::kPortProperties);
    }
    return TrackMenu(menu, point);
}

void PortView::RunPortCommand(int32_t command) {
    switch (command) {
        case Command::kCreateControl: return CreateControlFor(*mpInPort);
        case Command::kCreateConstant: return CreateConstantFor(*mpInPort);
        case Command::kMutePort:
            return mpModule->mpEnsemble->mCommandManager->Execute(
                new MutePortCmd(GetPort(), !IsMuted(), mIsInput ? "Mute Inport" : "Mute Outport"));
        case Command::kRenamePort: return mBox.EditPortLabel(*this);
        case Command::kPortProperties:
            // Only ports with a terminal inside their module have properties to open.
            if (GetPort()->mpInnerTerminal) GetPort()->mpInnerTerminal->OpenProperties();
    }
}

bool PortView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    result = 0;
    // The test below needs the port commands to be numbered in a row, from kCreateControl to
    // kPortProperties. Starting outputs at kMutePort keeps the two create commands, which read
    // mpInPort, away from them.
    const int32_t first = mIsInput ? Command::kCreateControl : Command::kMutePort;
    if (command < first || command > Command::kPortProperties || IsPlaceholder()) return false;
    if (phase == kExecute) RunPortCommand(command);
    // Creating a control is the only command here that can be greyed out; the others are enabled.
    if (phase == kIsEnabled) result = command != Command::kCreateControl || CanCreateControlFor(*mpInPort);
    if (phase == kIsChecked) result = command == Command::kMutePort && IsMuted();
    return true;
}
