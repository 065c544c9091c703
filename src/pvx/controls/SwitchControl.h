#pragma once
#include <string>

#include "pvx/controls/TextPanelControl.h"

namespace ZA::PVX {

// A button: pushed, toggled or repeating, by the left mouse button. Its value chooses the frame of its picture.
class SwitchControl : public TextPanelControl<Control> {
public:
    enum Mode : uint32_t {
        kOnPress,  // tells its listeners on the press
        kOnPressAndRelease,
        kRepeating,         // on the press, and again while it is held
        kEveryButtonEvent,  // also of the other mouse buttons
        kOnRelease,
        kWebLink  // opens its link unless a listener handled the release
    };

    static const char* GetKindName() { return "Switch"; }

    SwitchControl();

    int32_t GetValue() const { return mValue; }
    void SetValue(int32_t value);  // listeners aren't told
    void SetMode(uint32_t mode) { mMode = mode; }
    uint32_t GetMode() const { return mMode; }
    void SetToggle(bool toggle) { mToggle = toggle; }
    void SetDoubleClickAsPress(bool on) { mDoubleClickAsPress = on; }  // quick clicks all count
    void SetRepeatPeriod(uint32_t ticks) { mRepeatPeriod = ticks; }
    void SetRepeatDelay(uint32_t repeats) { mRepeatDelay = repeats; }  // left out at the start
    void SetLink(const std::string& link) { mLink = link; }
    void SetPressedFrames(bool hasPressedFrames);
    void SetPressed(bool pressed);  // only the look; counted

    bool HandleEvent(int event, void* data) override;
    void AttachToForm(Form* form) override;
    void DetachFromForm() override;
    void Draw(ZA::UIA::Picture& picture) override;
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) override;

protected:
    // Asked when a press didn't get the focus: true ends it at once.
    virtual bool OnPressWithoutFocus() { return true; }
    void OnLookChanged() override;
    bool Press(int event, void* data);
    bool Release(int event, void* data);

    bool mHoverFrames = false;
    bool mPressedFrames = false;
    bool mDisabledFrame = false;
    bool mToggle = true;
    bool mDoubleClickAsPress = false;
    bool mSilent = false;  // tells its listeners nothing
    std::string mLink;
    uint32_t mMode = kOnPress;
    uint32_t mRepeatDelay = 1;
    uint32_t mRepeatPeriod = 0;
    int32_t mValue = 0;

private:
    static constexpr int32_t kPressedTextShift = 1;

    void CountFrames();
    int32_t GetFrame() const;
    bool Tell(int event, void* data);
    void OpenLink();

    int32_t mFramesPerState = 1;
    uint32_t mPressedCount = 0;
    uint32_t mHoverCount = 0;
    uint32_t mRepeatCountdown = 0;
    bool mArmed = false;  // pressed, and waits for the release
};

}  // namespace ZA::PVX
