/*
 * Shows an AudioSetup on three pages of controls and carries the user's choices back to it. On
 * each page Refresh rewrites the controls from the setup as it stands, and OnControlEvent makes a
 * change and then calls Refresh, so the page follows what the setup accepted and not what was
 * clicked. The two latency sliders are the exception: their values wait in the page until a timer
 * event finds no control in focus, and only then go to the setup. List rows serve directly as
 * indices into the setup's maps and port states.
 */
#include "app/audiosetup/AudioSetupPages.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "ab/DeviceProperties.h"
#include "app/ChoiceMenu.h"
#include "pvx/controls/LabelControl.h"
#include "uia/Events.h"
#include "views/lists/FixColumnListControl.h"

using namespace ZA::AB;
using namespace ZA::PVX;

static std::string InMilliseconds(int64_t time) { return std::to_string(time) + " ms"; }

// Rows beyond kNumSlots are cut off, so callers must loop up to GetRowCount() and not up to the
// count that they passed in.
FixColumnListControl& AudioSetupPage::PrepareList(int32_t id, int32_t rows, int32_t stretchColumn) {
    FixColumnListControl& list = *GetControlAs<FixColumnListControl>(id);
    list.SetColumnCount(2);
    list.SetStretchColumn(stretchColumn);
    list.SetSelectionMode(FixColumnListControl::kNoSelection);
    list.SetSortable(false);
    list.SetRowCount(std::min(rows, ImpBase::kNumSlots), true);
    return list;
}

// ---- Sound card

void SoundCardPage::ShowText(ControlId id, const std::string& text) { GetControlAs<LabelControl>(id)->SetText(text); }

void SoundCardPage::Enable(std::initializer_list<ControlId> ids, bool enabled) {
    for (const ControlId id : ids) GetControl(id)->SetEnabled(enabled);
}

void SoundCardPage::Refresh() {
    const AudioSetup::Setup& setup = mSetup.Get();
    const bool hasInputs = mSetup.GetClient().GetNumInputs() > 0;
    // Without a list of inputs to choose from, the device itself stands as the input: its own name
    // is shown and the input controls are disabled.
    const bool hasInputList = hasInputs && !GetInputDeviceList(setup.device).empty();
    ShowText(kInterfaceName, AudioSetup::GetDriverTypeName(mSetup.GetDriverType()));
    ShowText(kDeviceName, AudioSetup::GetShownName(setup.device));
    ShowText(kInputName, hasInputList ? WithoutDriverMark(setup.input.name) : AudioSetup::GetShownName(setup.device));
    ShowText(kRateText, setup.device < 0 ? "--" : std::to_string(setup.rate));
    Enable({kDevice}, setup.device >= 0);
    Enable({kInputLabel, kInput, kInputName}, hasInputList);
    // A single rate leaves nothing to choose.
    Enable({kRate}, mSetup.ListSampleRates().size() > 1);
    Enable({kControlPanel}, HasControlPanel(setup.device));
    GetControl(kControlPanel)->SetVisible(HasControlPanel(setup.device));
    RefreshLatencies();
    // Last, because RefreshLatencies sets the state of some of the same input controls.
    if (!hasInputs) LeaveOutInputs();
}

// The output's text has three sources: the setup's latency when it can be set, the device's own
// when it can only be told, and otherwise the buffer size. 512 frames at 44100 Hz give 512000 /
// 44100, shown as 11 ms since the division drops the fraction.
void SoundCardPage::RefreshLatencies() {
    const AudioSetup::Setup& setup = mSetup.Get();
    const int32_t device = setup.device;
    // From here on the sliders agree with the setup, so ApplyLatencies has nothing to do; a move
    // that was not yet applied is lost.
    mLatency = setup.latency;
    mInputLatency = setup.inputLatency;
    bool canSet = false, canSetInput = false;
    if (CanSetLatency(device, canSet))
        ShowText(kLatencyText, InMilliseconds(canSet ? mLatency : GetDeviceLatency(device)));
    else if (const int64_t frames = GetDeviceBufferSize(device); frames > 0 && setup.rate > 0)
        ShowText(kLatencyText, InMilliseconds(frames * 1000 / setup.rate));
    else
        ShowText(kLatencyText, "--");
    const bool hasInput = CanSetInputLatency(device, canSetInput) && setup.input.device >= 0;
    ShowText(kInputLatencyText, hasInput ? InMilliseconds(mInputLatency) : "--");

    constexpr int32_t kShortest = 1, kLongest = 400;
    int32_t minimum = kShortest, maximum = kLongest;
    GetLatencyRange(device, minimum, maximum);
    ShowLatency(kLatency, canSet ? mLatency : GetDeviceLatency(device), minimum, maximum);
    // The first range call may have changed both bounds, so they are set anew before the input's
    // range is asked for.
    minimum = kShortest, maximum = kLongest;
    GetInputLatencyRange(device, minimum, maximum);
    ShowLatency(kInputLatency, hasInput ? mInputLatency : minimum, minimum, maximum);
    Enable({kLatency}, canSet);
    // The bounds are the input's by now; a range of one value leaves its slider nothing to move
    // over.
    Enable({kInputLatencyLabel, kInputLatency, kInputLatencyText}, canSet && hasInput && minimum < maximum);
}

// One step is one millisecond: a range of 1 to 400 has 399 steps.
void SoundCardPage::ShowLatency(ControlId id, int32_t milliseconds, int32_t minimum, int32_t maximum) {
    SelectorControl& slider = *GetControlAs<SelectorControl>(id);
    // Keeps at least one step and the order that std::clamp requires; 10 to 10 becomes 10 to 11.
    maximum = std::max(maximum, minimum + 1);
    slider.SetMinimum(static_cast<float>(minimum));
    slider.SetMaximum(static_cast<float>(maximum));
    slider.SetSteps(maximum - minimum);
    slider.SetDoubleClickMode(SelectorControl::kNothing);
    slider.SetValue(static_cast<float>(std::clamp(milliseconds, minimum, maximum)));
}

// The output's latency takes the place of the input device.
void SoundCardPage::LeaveOutInputs() {
    for (const ControlId id : {kInputLabel, kInput, kInputName, kInputLatencyLabel, kInputLatency, kInputLatencyText}) {
        GetControl(id)->SetEnabled(false);
        GetControl(id)->SetVisible(false);
    }
    // Running this again does no harm: with the labels at 120 and 80 the rise is 40, and once the
    // latency label stands at 80 the rise is 0.
    const int32_t rise = GetControl(kLatencyLabel)->GetRect().top - GetControl(kInputLabel)->GetRect().top;
    for (const ControlId id : {kLatencyLabel, kLatency, kLatencyText}) {
        TRect rect = GetControl(id)->GetRect();
        rect.Offset(TPoint{0, -rise});
        GetControl(id)->SetRect(rect);
    }
}

// Opens a menu of the entries below the control's id and calls choose with the picked one, unless
// the menu gave a negative answer or the pick is the present entry. When present is not among the
// entries, checked equals their number, which is no row, so that every pick counts as a change.
template <class T, class GetText, class Choose>
void SoundCardPage::Offer(ControlId id, const std::vector<T>& entries, const T& present, GetText getText,
                          Choose choose) {
    std::vector<std::string> texts;
    for (const T& entry : entries) texts.push_back(getText(entry));
    const auto checked = static_cast<int32_t>(std::ranges::find(entries, present) - entries.begin());
    const int32_t chosen = AskWhich(*this, GetControl(id)->GetRect(), texts, checked);
    if (chosen >= 0 && chosen != checked) choose(entries[chosen]);
}

// Row numbers are offered in place of the entries, because Offer compares whole values while the
// present input is known only by its device number. If no input matches, present is one past the
// last row and nothing is checked.
void SoundCardPage::OfferInputDevices() {
    const std::vector<InputDeviceEntry> inputs = GetInputDeviceList(mSetup.Get().device);
    std::vector<size_t> rows(inputs.size());
    std::iota(rows.begin(), rows.end(), 0);
    const size_t present =
        std::ranges::find(inputs, mSetup.Get().input.device, &InputDeviceEntry::device) - inputs.begin();
    Offer(
        kInput, rows, present, [&](size_t row) { return WithoutDriverMark(inputs[row].name); },
        [&](size_t row) { mSetup.SelectInputDevice(inputs[row]); });
}

bool SoundCardPage::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != kChanged) return false;
    const int32_t type = mSetup.GetDriverType(), device = mSetup.Get().device;
    switch (controlId) {
        // A moved slider returns without the Refresh below, which would load the setup's old
        // latencies and put the slider back under the mouse.
        case kLatency:
        case kInputLatency: {
            const int32_t time = ControlValue::FromFloat(static_cast<SelectorEventData*>(data)->value).AsInt();
            (controlId == kLatency ? mLatency : mInputLatency) = time;
            ShowText(controlId == kLatency ? kLatencyText : kInputLatencyText, InMilliseconds(time));
            return true;
        }
        case kInterface:
            Offer(kInterface, mSetup.ListDriverTypes(), type, AudioSetup::GetDriverTypeName,
                  [this](int32_t chosen) { mSetup.SelectDriverType(chosen); });
            break;
        case kDevice:
            Offer(kDevice, mSetup.ListDevices(type), mSetup.IsStandIn() ? -1 : device, AudioSetup::GetShownName,
                  [this](int32_t chosen) { mSetup.SelectDevice(chosen); });
            break;
        case kInput: OfferInputDevices(); break;
        case kRate:
            Offer(
                kRate, mSetup.ListSampleRates(), mSetup.Get().rate, [](int32_t rate) { return std::to_string(rate); },
                [this](int32_t chosen) { mSetup.SetSampleRate(chosen); });
            break;
        case kControlPanel: OpenControlPanel(device); break;
        default: return false;
    }
    // Also after a menu that changed nothing, and after the control panel, where the device's own
    // settings may have been altered.
    Refresh();
    return true;
}

// Every latency starts the device anew, so a slider is left alone until the mouse lets go of it.
bool SoundCardPage::HandleEvent(int event, void* data) {
    if (event == ZA::UIA::kTimer && !GetFocusControl()) {
        ApplyLatencies();
        if (!GetControl(kLatency)->IsEnabled()) RefreshLatencies();  // a server tells its own a moment after the start
    }
    return Form::HandleEvent(event, data);
}

// With the slider at 20 and the setup at 50, SetLatencies receives 20 while mLatency is already 50
// again. A tick that arrives during the call therefore finds no difference and returns at once.
// The Refresh afterwards shows whichever latencies the setup ended up with.
void SoundCardPage::ApplyLatencies() {
    const AudioSetup::Setup& setup = mSetup.Get();
    if (mLatency == setup.latency && mInputLatency == setup.inputLatency) return;
    // Taken back first: ticks go on while a failure is told of.
    mSetup.SetLatencies(std::exchange(mLatency, setup.latency), std::exchange(mInputLatency, setup.inputLatency));
    Refresh();
}

// ---- Routing

std::string RoutingPage::GetPortText(int32_t port) const {
    // Ports count from 0 but are shown from 1, so port 0 reads "1: " and its name. A port that the
    // device can't name reads as not connected, just like a negative one.
    TStr name;
    if (port < 0 || !GetPortName(mSetup.Get().device, mShowsOutputs, port, name)) return "- not connected -";
    return std::to_string(port + 1) + ": " + WithoutDriverMark(name.Text());
}

void RoutingPage::Refresh() {
    // Both switches are set from the one flag, which makes them a pair: clicking the one that is
    // already on turns it on again.
    GetControlAs<SwitchControl>(kInputs)->SetValue(!mShowsOutputs);
    GetControlAs<SwitchControl>(kOutputs)->SetValue(mShowsOutputs);
    ImpBase& client = mSetup.GetClient();
    FixColumnListControl& list = PrepareList(kSlots, mShowsOutputs ? client.GetNumOutputs() : client.GetNumInputs(), 1);
    constexpr int32_t kChannelWidth = 90;
    list.SetColumn(0, "Channel", kChannelWidth);
    list.SetColumnTitle(1, "Device Port");
    for (int32_t slot = 0; slot < list.GetRowCount(); ++slot) {
        TStr name;
        mShowsOutputs ? client.GetOutputChannelName(slot, name) : client.GetInputChannelName(slot, name);
        list.SetCellText(slot, 0, name.Text());
        list.SetCellText(slot, 1, GetPortText(GetPort(slot)));
    }
}

// The menu begins with "not connected" for port -1, so entries lie one above their ports: port 2
// is entry 3, and choosing entry 3 routes port 2. A device without ports gets no menu at all.
void RoutingPage::OfferPorts(int32_t slot) {
    const int32_t count = std::min(CountPorts(mSetup.Get().device, mShowsOutputs), ImpBase::kNumSlots);
    if (count == 0) return;
    std::vector<std::string> texts;
    for (int32_t port = -1; port < count; ++port) texts.push_back(GetPortText(port));
    const FixColumnListControl& list = *GetControlAs<FixColumnListControl>(kSlots);
    TRect cell = list.GetCellRect(slot, 1);
    // The menu is placed in the page's coordinates, as with the control rectangles on the sound
    // card page, so the cell has to be moved out of the list's own.
    cell.Offset(list.GetRect().GetTopLeft() + list.GetScrollPosition());
    if (const int32_t chosen = AskWhich(*this, cell, texts, GetPort(slot) + 1); chosen >= 0)
        mSetup.Route(mShowsOutputs, slot, chosen - 1);
}

bool RoutingPage::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    // The list reports a clicked cell button with kListButton and the switches report kChanged;
    // other events are left to the caller.
    if (event != (controlId == kSlots ? kListButton : kChanged)) return false;
    if (controlId == kSlots)
        OfferPorts(static_cast<DETAIL::ListEventData*>(data)->row);
    else
        mShowsOutputs = controlId == kOutputs;
    Refresh();
    return true;
}

// ---- MIDI

void MidiPortsPage::Refresh() {
    constexpr int32_t kStateWidth = 44;
    const int32_t device = mSetup.GetClient().GetBridge()->GetMidiDevice();
    for (const bool output : {false, true}) {
        FixColumnListControl& list = PrepareList(output ? kOutputPorts : kInputPorts, CountPorts(device, output), 0);
        // An empty list tells so in its column title, since it has no row to say it in.
        list.SetColumnTitle(0, list.GetRowCount() ? "Port" : "There is no port");
        list.SetColumn(1, "Status", kStateWidth);
        for (int32_t port = 0; port < list.GetRowCount(); ++port) {
            TStr name;
            GetPortName(device, output, port, name);
            list.SetCellText(port, 0, name.Text());
            list.SetCellText(port, 1, mSetup.GetMidiPorts(output)[port] ? "on" : "");
        }
    }
}

bool MidiPortsPage::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != kListButton) return false;
    // A reference into the setup's own port states, so the flip below changes the setup directly.
    // The row is a valid index because the list was filled through PrepareList.
    int32_t& isOpen = mSetup.GetMidiPorts(controlId == kOutputPorts)[static_cast<DETAIL::ListEventData*>(data)->row];
    isOpen = !isOpen;
    Refresh();
    return true;
}
