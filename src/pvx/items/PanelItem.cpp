/*
 * Stores, measures and draws a background that is empty, a colour or a picture. Reading a resource
 * yields only the picture's id, so the picture has to be loaded before FitRect or Draw can use it.
 * A picture kind without a loaded picture draws nothing and counts as transparent, as does a kind
 * outside the enum.
 */
#include "pvx/items/PanelItem.h"

namespace ZA::PVX::DETAIL {

using ZA::UIA::Picture;

bool PanelItem::ReadResource(ZA::GP::BinaryStream& stream) {
    READ_VERSION(stream, 1, "Panel Item");
    mKind = stream.ReadUInt32();
    mColour = stream.ReadUInt32();
    stream.ReadUInt32();  // marks a reference
    // Without a manager here, the picture itself is left to LoadPicture.
    mPicture.SetId(stream.ReadUInt32(), nullptr);
    return IsGood(stream);
}

bool PanelItem::WriteResource(ZA::GP::BinaryStream& stream) const {
    stream.WriteInt32(1);
    stream.WriteInt32(static_cast<int32_t>(mKind));
    stream.WriteInt32(static_cast<int32_t>(mColour));
    stream.WriteInt32(1);
    stream.WriteInt32(static_cast<int32_t>(mPicture.GetId()));
    return IsGood(stream);
}

bool PanelItem::SetKind(uint32_t kind) {
    if (kind == mKind) return false;
    mKind = kind;
    return true;
}

bool PanelItem::SetColour(uint32_t argb) {
    if (argb == mColour) return false;
    mColour = argb;
    return true;
}

bool PanelItem::IsTransparent() const {
    switch (mKind) {
        // The top byte is alpha: 0xffb0b0b0 gives 0xff and is opaque, 0x80ff0000 gives 0x80 and is
        // not.
        case kColour: return mColour >> 24 != 0xff;
        case kPicture:
        case kScaledPicture: return !mPicture || mPicture->alpha;
        default: return true;
    }
}

void PanelItem::FitRect(TRect& rect) const {
    if (!mPicture || (mKind != kPicture && mKind != kScaledPicture)) return;
    // Plain pictures get no resize options, so both sides shrink or grow to the frame. A scaled
    // picture that resizes only horizontally, with a 32 by 20 frame, turns a 200 by 50 rect into
    // 200 by 20.
    const uint32_t options = mKind == kScaledPicture ? mPicture->options : 0;
    if (!(options & Picture::kResizeHorizontally)) rect.SetWidth(mPicture->GetFrameWidth());
    if (!(options & Picture::kResizeVertically)) rect.SetHeight(mPicture->GetFrameHeight());
}

void PanelItem::Draw(Picture& picture, const TRect& itemRect, int32_t frame, const TRect& clipRect) const {
    if (mKind == kColour) {
        // The colour fills clipRect and not itemRect, so a clip larger than the item paints
        // outside it.
        picture.FillRect(clipRect.left, clipRect.top, clipRect.GetWidth(), clipRect.GetHeight(), mColour);
    } else if (mKind == kPicture && mPicture) {
        if (clipRect == itemRect) {
            picture.DrawFrame(itemRect.left, itemRect.top, *mPicture.Get(), frame);
        } else {
            TRect source = clipRect;
            // Moves the clip into frame coordinates: an item at left 10 with a clip from 15 to 40
            // takes columns 5 to 30 of the frame.
            source.Offset(TPoint() - itemRect.GetTopLeft());
            picture.DrawFrame(clipRect.left, clipRect.top, *mPicture.Get(), frame, &source);
        }
    } else if (mKind == kScaledPicture && mPicture) {
        picture.DrawFrameInRect(itemRect, *mPicture.Get(), frame, &clipRect);
    }
}

}  // namespace ZA::PVX::DETAIL
