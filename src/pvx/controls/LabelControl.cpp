/*
 * Draws one panel item over the whole control, with a picture frame that is stored next to the
 * item in the resource and can be changed at run time.
 */
#include "pvx/controls/LabelControl.h"

namespace ZA::PVX {

LabelControl::LabelControl() {
    mItem.SetKind(DETAIL::PanelItem::kColour);
    mLayer = 0;
}

void LabelControl::SetPictureFrame(int32_t frame) {
    if (frame == mPictureFrame) return;
    mPictureFrame = frame;
    Invalidate();
}

void LabelControl::Draw(ZA::UIA::Picture& picture) { mItem.Draw(picture, mRect, mPictureFrame, mRect); }

bool LabelControl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!Control::ReadResource(stream)) return false;
    const uint32_t version = READ_VERSION(stream, 2, "Label control");
    mItem.ReadResource(stream);
    // A version 1 record ends after the item, so its label shows frame 0.
    mPictureFrame = version >= 2 ? stream.ReadInt32() : 0;
    return IsGood(stream);
}

bool LabelControl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    const bool isOld = gTargetFormat == kFormat30;
    stream.WriteInt32(isOld ? 1 : 2);
    mItem.WriteResource(stream);
    // A version 1 record has no room for the frame.
    if (!isOld) stream.WriteInt32(mPictureFrame);
    return IsGood(stream);
}

}  // namespace ZA::PVX
