#pragma once
#include "pvx/controls/Control.h"
#include "pvx/resources/PictureManager.h"

namespace ZA::PVX {

// Shows a level as one frame of a picture strip.
class LevelMonitorControl : public Control {
public:
    static const char* GetKindName() { return "LevelMonitor"; }

    void SetPictureId(uint32_t id);
    void SetRange(uint32_t range);  // the level that reaches the last frame
    void SetLevel(uint32_t level);
    uint32_t GetLevel() const { return mLevel; }
    uint32_t GetFrame() const { return mFrame; }

    bool IsTransparent() const override { return !mPicture || mPicture->alpha; }
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    void Draw(ZA::UIA::Picture& picture) override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;

private:
    void UpdateFrame();
    void CountFrames();

    PictureRef mPicture;
    uint32_t mLevelFrames = 0;
    uint32_t mOverlayFrames = 0;  // the last frames of the strip: drawn over every level
    uint32_t mRange = 255;
    uint32_t mLevel = 0;
    uint32_t mFrame = 0;
};

}  // namespace ZA::PVX
