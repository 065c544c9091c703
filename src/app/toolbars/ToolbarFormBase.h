#pragma once

#include <initializer_list>
#include <map>
#include <optional>
#include <vector>

#include "pvx/base/ControlListener.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/LevelMonitorControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/forms/Form.h"
#include "pvx/menus/ButtonMenuControl.h"

class AudioEngine;
class TKalvoro;

// What the tool bars share: buttons that run commands of the main menu, displays that follow the engine, and groups
// that disappear as a whole when the bar becomes too narrow.
class ToolbarFormBase : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    explicit ToolbarFormBase(TKalvoro* app) : mpApp(app) {}

    virtual void Refresh();  // on every tick
    void UpdateSampleRateButton();
    int32_t GetFullWidth() const;  // with every group

    bool HandleEvent(int event, void* data) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    void Initialize() override;
    void Uninitialize() override;
    void ArrangeControls(Size oldSize) override;
    bool Paint(ZA::UIA::Picture& picture, const ZA::GP::Region& region) override;

    // The segment of a level meter: steps of 2 dB up to -2 dB, and one above full scale.
    static uint32_t GetMeterSegment(float level);

protected:
    struct Item {
        int32_t id;
        int32_t command = 0;  // of the main menu
        bool isListenedTo = false;
    };
    struct Group {
        int32_t left = 0, width = 0;
        int32_t minimumLeft = 0, rightMargin = 0;
        std::vector<ZA::PVX::Control*> controls;
    };

    virtual void BuildGroups() = 0;  // once, when the form is there
    void AddGroup(std::initializer_list<Item> items);
    void Bind(const Item& item);
    void SendCommand(int32_t command);
    void GreyUnavailable();
    AudioEngine* GetEngine() const;

    TKalvoro* mpApp;
    std::vector<Group> mGroups;
    std::map<int32_t, int32_t> mCommands;  // by control

    // What the bar has of these; the others are null.
    ZA::PVX::SwitchControl* mpAudioSwitch = nullptr;
    ZA::PVX::LabelControl* mpLoadLabel = nullptr;
    ZA::PVX::LevelMonitorControl* mpInputMeters[2] = {};
    ZA::PVX::LevelMonitorControl* mpOutputMeters[2] = {};
    ZA::PVX::ButtonMenuControl* mpSampleRateButton = nullptr;
    std::vector<int32_t> mListedRates;  // in its menu
    ZA::PVX::SwitchControl* mpClockStart = nullptr;
    ZA::PVX::SwitchControl* mpClockStop = nullptr;
    ZA::PVX::ValueEditControl* mpTempo = nullptr;
    ZA::PVX::SwitchControl* mpMidiLearn = nullptr;
    ZA::PVX::SwitchControl* mpHints = nullptr;

private:
    void RefreshLoad(AudioEngine& engine, bool isRunning);
    void DrawLoad(ZA::UIA::Picture& picture);
    void DrawProgress(ZA::UIA::Picture& picture);

    float mAverageLoad = 0, mShownPeak = 0, mHeldPeak = 0;  // percent
    uint32_t mHoldTicks = 0;
    uint32_t mPeakFade = 0, mOverloadFade = 0;  // alpha; 0: not shown
    std::optional<float> mProgress;             // 0..1, while core cells are compiled
};
