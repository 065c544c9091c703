/*
 * Paints a background item and over it one sample per pixel column, as bars, as a joined line or
 * as both. Samples are heights above the bottom edge, so each drawing method turns them into
 * downward y coordinates and limits them to the control by itself. The background's resources are
 * held only while the control is attached to a form.
 */
#include "pvx/controls/ScopeControl.h"

#include <algorithm>

#include "pvx/base/Records.h"

namespace ZA::PVX {

void ScopeControl::AttachToForm(Form* form) {
    Control::AttachToForm(form);
    LoadItem(mBackground);
    // One sample per column of the present width, all at half height, so a flat line shows until
    // the owner writes its own.
    mSamples.assign(mRect.GetWidth(), mRect.GetHeight() / 2);
}

void ScopeControl::DetachFromForm() {
    ReleaseItem(mBackground);
    Control::DetachFromForm();
}

void ScopeControl::Draw(ZA::UIA::Picture& picture) {
    mBackground.Draw(picture, mRect, 0, mRect);
    // Bars come first so that the line lies on top of them.
    if (mMode != kLine) DrawBars(picture, mMode == kCentredBarsAndLine);
    if (mMode != kBars) DrawTrace(picture, mMode == kLine ? mTraceColour : mLineColour);
}

void ScopeControl::DrawBars(ZA::UIA::Picture& picture, bool centred) const {
    const int32_t height = mRect.GetHeight();
    const int32_t half = height / 2;
    int32_t x = mRect.left;
    for (int32_t sample : mSamples) {
        const int32_t level = std::min(sample, height - 1);
        if (centred) {
            // Bars grow from the middle. With a height of 100, sample 70 gives 20 and a bar of 21
            // pixels upwards; sample 30 gives -20 and a bar of 20 pixels downwards.
            const int32_t above = level - half;
            if (above > 0) picture.DrawVLine(x, mRect.bottom - level - 1, above + 1, mTraceColour);
            if (above < 0) picture.DrawVLine(x, mRect.top + half, -above, mTraceColour);
        } else if (level > 0) {
            // Sample 5 fills 6 pixels, as the bottom row counts too; 0 and kGap leave the column
            // empty.
            picture.DrawVLine(x, mRect.bottom - 1 - level, level + 1, mTraceColour);
        }
        ++x;
    }
}

void ScopeControl::DrawTrace(ZA::UIA::Picture& picture, uint32_t colour) const {
    const auto getY = [this](int32_t sample) {
        // The upper limit is kept from falling below the top, even at height 0, because std::clamp
        // needs ordered limits.
        return std::clamp(mRect.bottom - 1 - sample, mRect.top, std::max(mRect.bottom - 1, mRect.top));
    };
    for (size_t i = 1; i < mSamples.size(); ++i) {
        const int32_t x = mRect.left + static_cast<int32_t>(i);
        if (mSamples[i - 1] == kGap) continue;
        const int32_t from = getY(mSamples[i - 1]);
        if (mSamples[i] == kGap) {
            // No line leads into a gap, so the sample before it gets a single pixel; otherwise one
            // that stands between two gaps would vanish.
            picture.FillRect(x - 1, from, 1, 1, colour);
        } else {
            picture.DrawLine(x - 1, from, x, getY(mSamples[i]), colour);
        }
    }
}

bool ScopeControl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!Control::ReadResource(stream)) return false;
    const uint32_t version = READ_VERSION(stream, 4, "Scope control");
    if (version == 0) return false;
    mBackground.SetKind(DETAIL::PanelItem::kNone);
    if (version >= 2) mTraceColour = stream.ReadUInt32();
    // Records before version 4 hold one colour, which then serves for both.
    mLineColour = version == 4 ? stream.ReadUInt32() : mTraceColour;
    // Versions 1 and 2 say nothing about the mode and leave it as it is.
    if (version == 3) mMode = stream.ReadBool() ? kBars : kLine;
    if (version == 4) mMode = stream.ReadUInt32();
    if (version >= 3) mBackground.ReadResource(stream);
    return IsGood(stream);
}

bool ScopeControl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    for (uint32_t word : {4u, mTraceColour, mLineColour, mMode}) stream.WriteInt32(static_cast<int32_t>(word));
    mBackground.WriteResource(stream);
    return IsGood(stream);
}

}  // namespace ZA::PVX
