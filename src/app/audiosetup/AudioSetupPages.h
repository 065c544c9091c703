/*
 * Declares the pages through which the user sees and changes one shared AudioSetup. A page keeps
 * only what the setup doesn't hold, such as slider positions or the direction on view, and reads
 * the rest afresh in Refresh. Because the constructors fill in nothing, Refresh has to be called
 * before a page shows the setup, and again after a change made elsewhere.
 */
#pragma once

#include <string>
#include <vector>

#include "app/audiosetup/AudioSetup.h"
#include "pvx/base/ControlListener.h"
#include "pvx/forms/Form.h"

class FixColumnListControl;

// The three pages of the audio settings.
class AudioSetupPage : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    explicit AudioSetupPage(AudioSetup& setup) : mSetup(setup) {}
    virtual void Refresh() = 0;

protected:
    FixColumnListControl& PrepareList(int32_t id, int32_t rows, int32_t stretchColumn);  // of two columns

    // Not owned; it has to outlive the page.
    AudioSetup& mSetup;
};

class SoundCardPage : public AudioSetupPage {
public:
    enum ControlId : int32_t {
        kInterface = 24,
        kInterfaceName = 8,
        kDevice = 14,
        kDeviceName = 6,
        kInputLabel = 9,
        kInput = 15,
        kInputName = 10,
        kRate = 23,
        kRateText = 22,
        kLatencyLabel = 18,
        kLatency = 2,
        kLatencyText = 19,
        kInputLatencyLabel = 20,
        kInputLatency = 3,
        kInputLatencyText = 25,
        kControlPanel = 103,
    };

    using AudioSetupPage::AudioSetupPage;

    void Refresh() override;
    bool HandleEvent(int event, void* data) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    void ApplyLatencies();  // when their sliders were moved

private:
    // Defined in the .cpp file, so it can only be used there.
    template <class T, class GetText, class Choose>
    void Offer(ControlId id, const std::vector<T>& entries, const T& present, GetText getText, Choose choose);
    void OfferInputDevices();
    void ShowText(ControlId id, const std::string& text);
    void Enable(std::initializer_list<ControlId> ids, bool enabled);
    void RefreshLatencies();
    void ShowLatency(ControlId id, int32_t milliseconds, int32_t minimum, int32_t maximum);
    void LeaveOutInputs();

    // They differ from the setup's values only between a slider's move and the next ApplyLatencies
    // or refresh.
    int32_t mLatency = 0, mInputLatency = 0;  // where the sliders stand
};

class RoutingPage : public AudioSetupPage {
public:
    enum ControlId : int32_t { kInputs = 116, kOutputs = 117, kSlots = 1 };

    using AudioSetupPage::AudioSetupPage;

    void Refresh() override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    std::string GetPortText(int32_t port) const;
    // The slot is not checked: it must be a row of the list that Refresh filled. A negative result
    // means not connected.
    int32_t GetPort(int32_t slot) const {
        return (mShowsOutputs ? mSetup.Get().outputMap : mSetup.Get().inputMap)[slot];
    }
    void OfferPorts(int32_t slot);

    // Picks the direction for the map, the channel names and the device ports alike, so these
    // always belong together.
    bool mShowsOutputs = true;
};

class MidiPortsPage : public AudioSetupPage {
public:
    enum ControlId : int32_t { kInputPorts = 1, kOutputPorts = 2 };

    using AudioSetupPage::AudioSetupPage;

    void Refresh() override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
};
