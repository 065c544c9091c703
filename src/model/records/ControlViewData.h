/*
 * Declares what faders, buttons and list controls add to the skinable record, mostly defaults for
 * size, style and flags. Switches, lists, snapshots and receive terminals share one class and
 * differ in what they pass to its protected constructor.
 */
#pragma once

#include "model/records/PanelStyles.h"
#include "model/records/SkinableViewData.h"

// The records of the controls that are played: faders, buttons, and everything that chooses from a list.

class FaderViewData : public SkinableViewData {
public:
    // 91 is 15 steps of 6 plus 1, so the rounding leaves it as it is.
    FaderViewData() { FaderViewData::SetCtrlSize(91, 0); }
    void SetCtrlSize(int32_t width, int32_t height) override;  // the length goes in steps of 6
    void SetOwner(TSModul* module, int32_t panel) override;
    void Read(TInOut& stream, int32_t fileVersion) override;
    void Write(TInOut& stream) override;
    void SetHideScale(bool on) { Set(mHideScale, on); }
    void SetHideGroove(bool on) { Set(mHideGroove, on); }
    void SetHeadSize(int32_t size) { Set(mHeadSize, size); }

    bool mHideScale = false;
    bool mHideGroove = false;
    int32_t mHeadSize = 0;

private:
    template <class T>
    void Set(T& field, T value) {
        // An unchanged value asks for no new layout. Read fills the fields directly and so causes
        // no update from here.
        if (field == value) return;
        field = value;
        Update(kLayout);
    }
};

class ButtonViewData : public SkinableViewData {
public:
    // Adds to the flags of the base, whereas the switch constructor replaces them.
    ButtonViewData() { mFlags |= kValueHidden; }
};

struct ControlSize {
    int32_t width, height;
};

class SwitchViewData : public SkinableViewData {
public:
    SwitchViewData();
    int32_t GetSizeStyle() const override;
    void SetSizeStyle(int32_t style) override;
    void Read(TInOut& stream, int32_t fileVersion) override;

protected:
    SwitchViewData(int32_t width, int32_t height, int32_t style);
};
class ListViewData : public SwitchViewData {
public:
    // 50 by 50 is no preset, so GetSizeStyle gives 6 until the size changes.
    ListViewData() : SwitchViewData(50, 50, SwitchStyle::kList) {}
};
class SnapViewData : public SwitchViewData {
public:
    SnapViewData() : SwitchViewData(50, 50, SwitchStyle::kMenu) {}
};
class ReceiveTerminalViewData : public SwitchViewData {
public:
    ReceiveTerminalViewData() : SwitchViewData(50, 50, SwitchStyle::kList) {}
};
