/*
 * Turns a level into a frame of a picture strip and asks for a repaint only when the frame
 * changes. How many frames there are is known only once the picture is loaded, so attaching to a
 * form and choosing another picture both count them again and fit the control to the size of one
 * frame. Changes of level, range or frame count all end in UpdateFrame, and Draw merely shows its
 * result.
 */
#include "pvx/controls/LevelMonitorControl.h"

#include <algorithm>

#include "pvx/base/Records.h"

namespace ZA::PVX {

void LevelMonitorControl::SetPictureId(uint32_t id) {
    // The same id goes on to the manager again as long as no picture is there.
    if (id == mPicture.GetId() && mPicture) return;
    if (!mPicture.SetId(id, GetPictureManager())) return;
    CountFrames();
    Invalidate();
}

void LevelMonitorControl::SetRange(uint32_t range) {
    // UpdateFrame divides by the range, so it must not be 0.
    mRange = std::max(range, 1u);
    UpdateFrame();
}

void LevelMonitorControl::SetLevel(uint32_t level) {
    mLevel = level;
    UpdateFrame();
}

void LevelMonitorControl::UpdateFrame() {
    // The product is taken in 64 bits so that it can't overflow. With 10 level frames and a range
    // of 255, level 128 gives 1280 / 255 = 5, and level 255 gives 10, which the next line cuts to
    // the last frame, 9.
    uint32_t frame = static_cast<uint32_t>(uint64_t{mLevel} * mLevelFrames / mRange);
    if (mLevelFrames > 0) frame = std::min(frame, mLevelFrames - 1);
    if (frame == mFrame) return;
    mFrame = frame;
    Invalidate();
}

void LevelMonitorControl::CountFrames() {
    const uint32_t frames = mPicture ? mPicture->frameCount : 0;
    mLevelFrames = frames > mOverlayFrames ? frames - mOverlayFrames : 0;
    UpdateFrame();
    if (!mPicture) return;
    TRect rect = mRect;
    rect.SetWidth(mPicture->GetFrameWidth());
    rect.SetHeight(mPicture->GetFrameHeight());
    SetRect(rect);
}

void LevelMonitorControl::AttachToForm(Form* form) {
    Control::AttachToForm(form);
    mPicture.Load(GetPictureManager());
    CountFrames();
}

void LevelMonitorControl::DetachFromForm() {
    // Comes before the base call because the picture manager is reached through the form.
    mPicture.Release(GetPictureManager());
    Control::DetachFromForm();
}

void LevelMonitorControl::Draw(ZA::UIA::Picture& picture) {
    if (!mPicture) return;
    if (mLevelFrames > 0) picture.DrawFrame(mRect.left, mRect.top, *mPicture.Get(), static_cast<int32_t>(mFrame));
    if (mOverlayFrames > 0) {
        // Frames count from 0, so the number of level frames is also the index of the first
        // overlay frame.
        picture.DrawFrame(mRect.left, mRect.top, *mPicture.Get(), static_cast<int32_t>(mLevelFrames));
    }
}

bool LevelMonitorControl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!Control::ReadResource(stream)) return false;
    const uint32_t version = READ_VERSION(stream, 3, "LevelMonitor control");
    if (version < 2) return false;
    stream.ReadUInt32();  // marks a reference
    mPicture.SetId(stream.ReadUInt32(), nullptr);
    if (version == 2) {
        // These words are read only to keep the stream in step; version 2 also has the overlay
        // frames before the range.
        for (int i = 0; i < 3; ++i) stream.ReadUInt32();
        mOverlayFrames = stream.ReadUInt32();
        mRange = stream.ReadUInt32();
        stream.ReadUInt32();
    } else {
        mRange = stream.ReadUInt32();
        mOverlayFrames = stream.ReadUInt32();
    }
    mRange = std::max(mRange, 1u);
    UpdateFrame();
    return IsGood(stream);
}

bool LevelMonitorControl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    for (uint32_t word : {3u, 1u, mPicture.GetId(), mRange, mOverlayFrames}) {
        stream.WriteInt32(static_cast<int32_t>(word));
    }
    return IsGood(stream);
}

}  // namespace ZA::PVX
