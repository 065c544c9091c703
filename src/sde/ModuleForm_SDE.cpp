/*
 * Builds the box of a module: body picture, name, icon and a column of pins on each side.
 * ShowModule reads the module, fills the controls and returns the size the box would like;
 * PlaceControls later spreads them over the size it was given. The two share the kind, the column
 * widths and the column tops, so ShowModule has to run first, and again after a change of content.
 * Mouse button, drag and hint events go to the pin under the pointer, or are left to the caller.
 */
#include "sde/ModuleForm_SDE.h"

#include <algorithm>
#include <utility>

#include "gp/Messages.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/TextEditControl.h"
#include "resources/FontIds.h"
#include "resources/PictureIds.h"
#include "sde/PinControl_SDE.h"
#include "uia/Picture.h"

namespace ZA::SDE {

using PVX::DETAIL::PanelItem;

constexpr int32_t kNameRowHeight = 12;

// The last pitch loses a pixel. No pins give -1, not a huge unsigned number, because of the cast;
// the maximum in ShowModule then passes over it.
static int32_t GetColumnHeight(size_t pins) { return int32_t(pins) * PinControl_SDE::kPitch - 1; }

template <class Text>
static int32_t MeasureText(const Text& control) {
    return control.GetFont()->GetTextWidth(control.GetText()) + control.GetItem().marginLeft +
           control.GetItem().marginRight;
}

void ModuleForm_SDE::FindControls() {
    mpName = GetControlAs<PVX::TextEditControl>(kName);
    mpIcon = GetControlAs<PVX::LabelControl>(kIcon);
    mpIconArea = GetControlAs<PVX::LabelControl>(kIconArea);
    if (!mpName) FatalError(__FILE__, __LINE__, "SDE_MODULE_NAME control not found!");
    if (!mpIcon) FatalError(__FILE__, __LINE__, "SDE_MODULE_ICON control not found!");
    if (!mpIconArea) FatalError(__FILE__, __LINE__, "SDE_MODULE_ICONAREA control not found!");
}

// ---- What it shows

uint32_t ModuleForm_SDE::ChooseBody() {
    // The role of a pin goes before the look, and mKind must be set before the icon, the pins and
    // the size, which all depend on it.
    const SD::PinRole role = mModule.GetPinRole();
    mKind = role == SD::kInputPin                 ? kInputPinModule
            : role == SD::kOutputPin              ? kOutputPinModule
            : mModule.GetLook() == SD::kSmallLook ? kSmall
                                                  : kLarge;
    if (mKind != kSmall) return mKind == kLarge ? PictureId::kCoreMacroLarge : PictureId::kCorePin;
    const bool hasInputs = mModule.GetInputCount() > 0, isMacro = mModule.IsMacro();
    // Equal when the module has both sides or neither. Two inputs and no output give a sink, the
    // reverse a source.
    if (hasInputs == (mModule.GetOutputCount() > 0)) return isMacro ? PictureId::kCoreMacro : PictureId::kCoreModule;
    if (hasInputs) return isMacro ? PictureId::kCoreMacroSink : PictureId::kCoreSink;
    return isMacro ? PictureId::kCoreMacroSource : PictureId::kCoreSource;
}

// The room that the icon, or the text in its place, needs between the columns.
ModuleForm_SDE::Size ModuleForm_SDE::ShowIcon() {
    static constexpr uint32_t kPictures[] = {// by SD::IM::Icon
                                             0,
                                             PictureId::kCoreIconSelect,
                                             PictureId::kCoreIconRouter,
                                             PictureId::kCoreIconMerge,
                                             PictureId::kCoreIconLatch,
                                             PictureId::kCoreIconUnitDelay,
                                             PictureId::kCoreIconArray,
                                             PictureId::kCoreIconRead,
                                             PictureId::kCoreIconWrite,
                                             PictureId::kCoreIconIn,
                                             PictureId::kCoreIconOut,
                                             PictureId::kCoreIconArrayIn,
                                             PictureId::kCoreIconArrayOut};
    // The label gets a bare pointer, so the old picture is held until the end of the method, past
    // the moment the label is given the new one.
    const std::shared_ptr<const UIA::Picture> previous = std::exchange(mpOwnIcon, mModule.GetIconPicture());
    if (mpOwnIcon != previous) mpIcon->SetLoadedPicture(const_cast<UIA::Picture*>(mpOwnIcon.get()));
    if (mModule.GetIcon()) mpIcon->SetBackgroundPicture(kPictures[mModule.GetIcon()]);
    const UIA::Picture* picture = mpIcon->GetItem().GetPicture();
    mpIcon->SetBackgroundKind(picture ? PanelItem::kPicture : PanelItem::kNone);
    mpIcon->SetText(!picture && mKind == kSmall ? mModule.GetShortText() : "");
    // Two characters such as ">=" still count as a sign; "Mix" does not. The font has to be set
    // before the text is measured below.
    const bool isSign = mModule.GetInputCount() > 0 && !mModule.IsMacro() && mpIcon->GetText().size() <= 2;
    mpIcon->SetFont(isSign ? FontId::kSection : FontId::kCoreName);  // a lone "-" is easily overlooked
    mpIcon->SetVisible(picture || !mpIcon->GetText().empty());
    mpIconArea->SetVisible(mpIcon->IsVisible() && mKind == kLarge);
    if (!mpIcon->IsVisible()) return {0, PinControl_SDE::kHeight};

    const Size size = picture ? Size{picture->GetFrameWidth(), picture->GetFrameHeight()}
                              : Size{MeasureText(*mpIcon), mpIcon->GetFont()->GetHeight()};
    mpIcon->SetRect({0, 0, size.width, size.height});
    // Setting the two low bits rounds up to one less than a multiple of 4: text 13 high needs 17
    // and gets 19, if a pin is no higher. Centred pins set a third bit, which makes 23 of 19.
    int32_t height = std::max(size.height + (picture && mKind == kSmall ? 6 : 4), PinControl_SDE::kHeight) | 3;
    if (mModule.GetPinAlignment() == SD::kPinsAtCentre) height |= 7;  // centred pins stay on the grid
    return {size.width + 2, height};
}

// The controls are used again, since one of them may be in the middle of an event.
void ModuleForm_SDE::ShowPins(SD::PinRole side, Column& column) {
    const bool isInput = side == SD::kInputPin;
    const int32_t count = isInput ? mModule.GetInputCount() : mModule.GetOutputCount();
    // Taken from the end, so the remaining ids still equal the first id plus the position.
    for (; std::ssize(column.pins) > count; column.pins.pop_back()) DeleteControl(column.pins.back()->GetId());
    while (std::ssize(column.pins) < count) {
        auto* pin = new PinControl_SDE(mBoard, side);
        pin->SetId((isInput ? kFirstInput : kFirstOutput) + int32_t(column.pins.size()));
        AddControl(column.pins.emplace_back(pin));
    }
    const uint32_t font = mKind == kSmall ? 0 : uint32_t(mKind == kLarge ? FontId::kCorePin : FontId::kCoreName);
    const UIA::Picture& body = *mBackground.GetPicture();
    // The border of the body is the least width: a border of 6 with pins of 4 and 18 gives 18.
    column.width = isInput ? body.borderLeft : body.borderRight;
    for (int32_t i = 0; i < count; ++i) {
        column.pins[i]->ShowPin(
            isInput ? ConnectionEnds{mModule.GetInputPin(i), {}} : ConnectionEnds{{}, mModule.GetOutputPin(i)}, font);
        column.width = std::max(column.width, column.pins[i]->GetNaturalWidth());
    }
}

ModuleForm_SDE::Size ModuleForm_SDE::ShowModule() {
    constexpr int32_t kRoomBetweenNames = 6;
    FindControls();
    SetBackgroundPicture(ChooseBody());
    mpName->SetVisible(mKind == kLarge);
    mpName->SetText(mModule.GetName());
    const Size icon = ShowIcon();
    ShowPins(SD::kInputPin, mInputs);
    ShowPins(SD::kOutputPin, mOutputs);

    int32_t width = mInputs.width + mOutputs.width;  // the icon of a pin lies on the side that has no column
    if (mKind == kSmall) width += icon.width;
    const UIA::Picture& body = *mBackground.GetPicture();
    // With columns of 20 and 24 and an icon of 18 the content needs 68; a name of 60 between
    // borders of 5 needs 70 and wins. The return then makes 71 of it, if the body's frame is no
    // wider.
    if (mKind == kLarge)
        width =
            std::max(width + icon.width + kRoomBetweenNames, body.borderLeft + MeasureText(*mpName) + body.borderRight);
    const int32_t height =
        std::max({icon.height, GetColumnHeight(mInputs.pins.size()), GetColumnHeight(mOutputs.pins.size())});
    for (Column* column : {&mInputs, &mOutputs}) {
        const int32_t spare = height - GetColumnHeight(column->pins.size());
        const SD::PinAlignment alignment = mModule.GetPinAlignment();
        // For a spare height of 16 the column starts at 0, 8 or 16.
        column->top = alignment == SD::kPinsAtTop ? 0 : alignment == SD::kPinsAtCentre ? spare / 2 : spare;
    }
    return {std::max(width, body.GetFrameWidth()) | 3, height + (mKind == kLarge ? kNameRowHeight : 0)};
}

// ---- Where it is

void ModuleForm_SDE::PlaceControls() {
    for (const bool isInput : {true, false}) {
        const Column& column = isInput ? mInputs : mOutputs;
        int32_t top = column.top;
        for (PinControl_SDE* pin : column.pins) {
            const int32_t width = pin->GetNaturalWidth();
            // Output pins end at the right edge: in a box 71 wide a pin of 18 starts at 53.
            pin->Place({isInput ? 0 : mWidth - width, top}, width);
            top += PinControl_SDE::kPitch;
        }
    }
    const int32_t height = mHeight - (mKind == kLarge ? kNameRowHeight : 0);
    TRect room = {mInputs.width, 0, mWidth - mOutputs.width, height};
    if (mKind == kInputPinModule) room = {0, 0, mInputs.width, height};
    if (mKind == kOutputPinModule) room = {room.right - 1, 0, mWidth, height};
    TRect icon = mpIcon->GetRect();
    // Only the position changes; the size is from ShowIcon. In a room from 20 to 51 an icon 18
    // wide starts at 26, since half of 13 is cut to 6.
    icon.Offset(TPoint{room.left + (room.GetWidth() - icon.GetWidth()) / 2, (height - icon.GetHeight()) / 2} -
                icon.GetTopLeft());
    mpIcon->SetRect(icon);
    mpIconArea->SetRect(room);
    // One name row high in the large look and two pixels up from the bottom; in the other kinds
    // the height is zero.
    mpName->SetRect({0, height - 2, mWidth, mHeight - 2});
}

TPoint ModuleForm_SDE::GetAnchor(const ConnectionEnds& pin) const {
    // Worked out from the index with the same pitch as in PlaceControls, so the two have to change
    // together. The point is in box coordinates, on the outer edge.
    const int32_t y = pin.GetIndex() * PinControl_SDE::kPitch + PinControl_SDE::kHeight / 2;
    return pin.input ? TPoint{0, mInputs.top + y} : TPoint{mWidth, mOutputs.top + y};
}

// A hidden icon may still have the rectangle of an earlier picture, so visibility is tested too.
bool ModuleForm_SDE::IsOnIcon(TPoint point) const { return mpIcon->IsVisible() && mpIcon->GetRect().Contains(point); }

void ModuleForm_SDE::DrawBackgroundRect(UIA::Picture& picture, const TRect& formRect, const TRect& clipRect) {
    // The selection is asked for at drawing time, so a change of it needs no new measuring.
    mBackground.Draw(picture, formRect, mModule.IsSelected(), clipRect);
}

// ---- Events: only the pins take any.

PinControl_SDE* ModuleForm_SDE::FindPinAt(TPoint point) const {
    for (const Column* column : {&mInputs, &mOutputs})
        for (PinControl_SDE* pin : column->pins)
            if (pin->GetRect().Contains(point)) return pin;
    return nullptr;
}

bool ModuleForm_SDE::HandleEvent(int event, void* data) {
    const auto offer = [&](const auto* where) {
        PinControl_SDE* pin = FindPinAt({where->x, where->y});
        // False, for no pin or one that declines, lets the ModuleControl_SDE around the box act on
        // a press or fill in a hint itself.
        return pin && pin->SendEvent(event, data);
    };
    switch (event) {
        case UIA::kMouseButton: return offer(static_cast<UIA::MouseEventData*>(data));
        case UIA::kDragOver: return offer(static_cast<UIA::DragEventData*>(data));
        case PVX::kHintQuery: return offer(static_cast<PVX::HintQueryData*>(data));
        default: return false;
    }
}

}  // namespace ZA::SDE
