/*
 * Shows one pin of a module as a connector picture with an optional name, and turns mouse and drag
 * events on it into wires. ShowPin stores the connection ends from which the frame, the hint, the
 * menu and the drag are then made. A press on the connector begins a drag that carries these ends;
 * the pin beneath it completes them with its own and, on a drop, edits the structure through the
 * board's RunGesture. The child controls are found in AttachToForm, so ShowPin, GetNaturalWidth
 * and Place must come after it.
 */
#include "sde/PinControl_SDE.h"

#include "gp/Messages.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/TextEditControl.h"
#include "resources/FormIds.h"
#include "sde/EditorTexts.h"
#include "sde/StructureEditorForm.h"
#include "uia/Cursors.h"

namespace ZA::SDE {

PinControl_SDE::PinControl_SDE(StructureEditorForm& board, SD::PinRole side)
    : mBoard(board), mIsInput(side == SD::kInputPin) {
    SetFormResourceId(mIsInput ? FormId::kCoreInput : FormId::kCoreOutput);
}

void PinControl_SDE::AttachToForm(PVX::Form* form) {
    SubFormControl::AttachToForm(form);
    mpConnector = mSubForm->GetControlAs<PVX::LabelControl>(kConnector);
    mpName = mSubForm->GetControlAs<PVX::TextEditControl>(kName);
    // Later methods use both pointers without a test, so a form resource that lacks either control
    // ends here.
    if (!mpConnector) FatalError(__FILE__, __LINE__, "SDE_PIN_CONNECTOR control not found!");
    if (!mpName) FatalError(__FILE__, __LINE__, "SDE_PIN_NAME control not found!");
}

// ---- Look

int32_t PinControl_SDE::GetConnectorFrame() const {
    enum Frame { kFloat, kInteger, kOther, kClosesLoop };
    // From frame 3 on the sides differ: an input has kClosesLoop there and its arrays at 5 and 6,
    // an output has its arrays at 3 and 4.
    const int32_t anyArray = mIsInput ? 5 : 3;  // one with a size comes next
    const int32_t marks = mEnds.input.GetCompileMarks();
    // Marks win over the signal type, and an input with both marks shows kOther.
    if (marks & SDI::InputPin::kClosesEventLoop) return kOther;
    if (marks & SDI::InputPin::kClosesLoop) return kClosesLoop;
    const SD::SignalType type = mEnds.GetSignalType();
    if (type.IsArray()) return anyArray + (type.size != SD::SignalType::kAnySize);
    return type.kind == SD::SignalType::kFloat ? kFloat : type.kind == SD::SignalType::kInteger ? kInteger : kOther;
}

void PinControl_SDE::ShowPin(const ConnectionEnds& pin, uint32_t nameFont) {
    mEnds = pin;
    // GetConnectorFrame reads mEnds, so they are stored first.
    mpConnector->SetPictureFrame(GetConnectorFrame());
    mpName->SetVisible(nameFont != 0);
    if (nameFont) mpName->SetFont(nameFont);
    mpName->SetText(pin.GetName());
}

int32_t PinControl_SDE::GetNaturalWidth() const {
    constexpr int32_t kNarrowestName = 5;
    if (!mpName->IsVisible()) return kConnectorWidth;
    const int32_t margins = mpName->GetItem().marginLeft + mpName->GetItem().marginRight;
    // The minimum holds for text and margins together: 30 + 4 gives 11 + 34 = 45, an empty name
    // without margins 11 + 5 = 16.
    return kConnectorWidth + std::max(mpName->GetFont()->GetTextWidth(mpName->GetText()) + margins, kNarrowestName);
}

// The connector lies at the box's edge, the name towards its middle.
void PinControl_SDE::Place(TPoint corner, int32_t width) {
    SetRect({corner.x, corner.y, corner.x + width, corner.y + kHeight});
    TRect connector = mpConnector->GetRect();
    // At a width of 60 an output's connector moves to 49 and its name gets 0 to 49; an input's
    // name gets 11 to 60.
    connector.OffsetHorizontal((mIsInput ? 0 : width - kConnectorWidth) - connector.left);
    mpConnector->SetRect(connector);
    mpName->SetRect(mIsInput ? TRect{kConnectorWidth, 0, width, kHeight} : TRect{0, 0, connector.left, kHeight});
}

// ---- Events

bool PinControl_SDE::HandleEvent(int event, void* data) {
    switch (event) {
        case UIA::kMouseButton: return OnMouseButton(*static_cast<const UIA::MouseButtonEventData*>(data));
        case PVX::kHintQuery: static_cast<PVX::HintQueryData*>(data)->text = GetHint(); return true;
        case UIA::kDragOver:
        case UIA::kDrop: {
            auto& drag = *static_cast<UIA::DragEventData*>(data);
            const ConnectionEnds* dragged = ConnectionDragData::From(drag);
            if (!dragged) return false;
            const ConnectionEnds ends = mEnds.CompletedBy(*dragged);
            // A refused pair is still handled, but without a target and without an edit.
            if (!mBoard.GetStructure().CanConnect(ends.input, ends.output)) return true;
            drag.target = this;
            if (event == UIA::kDrop) Drop(ends);
            return true;
        }
        default: return false;
    }
}

bool PinControl_SDE::OnMouseButton(const UIA::MouseButtonEventData& mouse) {
    if (mouse.action == UIA::kRelease || !mBoard.IsEditable()) return false;
    if (mouse.button == UIA::kRightButton) {
        mBoard.RequestPinMenu(mEnds);
        return true;
    }
    // Counted from the box's outer edge, so 0 to 10 is the connector; a left press on the name is
    // not handled here.
    const int32_t fromEdge = mIsInput ? mouse.x - mRect.left : mRect.right - 1 - mouse.x;
    if (mouse.button != UIA::kLeftButton || fromEdge >= kConnectorWidth) return false;
    UIA::DragDescription drag;
    drag.mode = UIA::DragDescription::kWindowTracked;
    drag.type = GetConnectionDragType();
    drag.sourceWindow = mBoard.GetOwnerWindow();
    drag.payload = new ConnectionDragData(mEnds);
    drag.ownsPayload = true;
    drag.acceptCursor = drag.refuseCursor = UIA::GetSystemCursor(UIA::SystemCursor::kHand);
    UIA::BeginDrag(drag);
    return true;
}

// A second wire between the same pins takes the first one away.
void PinControl_SDE::Drop(const ConnectionEnds& ends) {
    // The comma in the first edit makes it succeed whatever Remove returns, while Connect's own
    // answer decides whether the second is kept.
    const SDI::Connection present = ends.input.GetConnection();
    if (present && present.GetSourcePin() == ends.output)
        mBoard.RunGesture("Remove Connection", [&] { return present.Remove(), true; });
    else
        mBoard.RunGesture("Create Connection", [&] { return mBoard.GetStructure().Connect(ends.input, ends.output); });
}

std::string PinControl_SDE::GetHint() const {
    const std::string name = mEnds.GetName(), gap = name.empty() ? "" : " ";
    if (mIsInput) return MakeInfoHint("->" + gap + name, mEnds.input.GetInfoText());
    const std::string value = mBoard.GetValueText(mEnds.output);
    return value.empty() ? MakeInfoHint(name + gap + "->", mEnds.output.GetInfoText()) : value;
}

}  // namespace ZA::SDE
