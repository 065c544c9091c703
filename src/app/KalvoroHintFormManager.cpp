/*
 * Shows a hint as an overlay on a window's forms, fitted to its text and kept within their area.
 * One control serves for as long as the hint shows and only changes its text and place; hiding
 * throws it away, and the next hint gets a new one.
 */
#include "app/KalvoroHintFormManager.h"

#include <algorithm>

#include "resources/FontIds.h"
#include "resources/PictureIds.h"

using namespace ZA::PVX;

namespace {

constexpr int32_t kHintId = 102234;
constexpr int32_t kMargin = 4;
constexpr ZA::UIA::Size kSmallestHint = {50, 12};
constexpr ZA::UIA::Size kLargest = {220, 440};

}  // namespace

// Named with its class, since a destructor wouldn't reach an override in a derived class anyway.
KalvoroHintFormManager::~KalvoroHintFormManager() { KalvoroHintFormManager::HideHint(); }

void KalvoroHintFormManager::MakeHint() {
    mHint = std::make_unique<Hint>();
    mHint->SetId(kHintId);
    mHint->SetReadOnly(true);
    mHint->SetMultiLine(true);
    mHint->SetTrimWrappedSpaces(true);
    mHint->SetBackgroundKind(DETAIL::PanelItem::kScaledPicture);
    mHint->SetBackgroundPicture(PictureId::kHint);
    mHint->SetFont(FontId::kName);
    mHint->SetMarginLeft(kMargin);
    mHint->SetMarginRight(kMargin);
    mHint->SetMarginTop(kMargin);
    mHint->SetMarginBottom(kMargin);
}

void KalvoroHintFormManager::ShowHint(TPoint position, const std::string& text, bool first) {
    if (!mHint) MakeHint();
    mHint->SetText(text);
    if (!IsHintShown()) ShowOverlayControl(mHint.get());

    const Size extent = GetFormsExtent();
    // Both limits are cut to the area of the forms: where that is 150 wide, the hint may be 50 to
    // 150 wide instead of up to 220.
    Size size = mHint->GetPreferredSize(
        std::min(extent.width, kSmallestHint.width), std::min(extent.height, kSmallestHint.height),
        std::min(extent.width, kLargest.width), std::min(extent.height, kLargest.height));
    if (!first) {
        size.width = std::max(size.width, mHint->GetRect().GetWidth());
        size.height = std::max(size.height, mHint->GetRect().GetHeight());
    }
    // In an area 300 wide, a hint of 100 wanted at 250 moves to 200. The outer max keeps its left
    // edge in view if it is wider than the area.
    const int32_t left = std::max(std::min(position.x, extent.width - size.width), 0);
    const int32_t top = std::max(std::min(position.y, extent.height - size.height), 0);
    mHint->SetRect({left, top, left + size.width, top + size.height});
}

void KalvoroHintFormManager::HideHint() {
    // The overlay must be taken down before the control it shows is deleted.
    if (IsHintShown()) HideOverlay();
    mHint.reset();
}
