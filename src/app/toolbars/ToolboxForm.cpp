/*
 * Runs the program's tool bar as a form in a child window docked in the main MDI frame. OpenWindow
 * makes the window, loads the form or puts the kept one back, and hands the window to the frame;
 * CloseWindow undoes this and stores the state as hidden. BuildGroups lays out the controls and
 * keeps pointers to those that change later. Timer events refresh the MIDI lamps, and control
 * events become commands or a direct change of the rate factor.
 */
#include "app/toolbars/ToolboxForm.h"

#include <algorithm>

#include "app/ChoiceMenu.h"
#include "app/controller/TKalvoro.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/forms/Window.h"
#include "resources/FormIds.h"
#include "uia/ChildWindow.h"
#include "uia/Events.h"
#include "uia/MDIFrameWindow.h"
#include "views/Command.h"

using namespace ZA::PVX;
using namespace ZA::UIA;

namespace {

constexpr const char* kSettingsKey = "Toolbar";
constexpr uint32_t kMeterRange = 26;

}  // namespace

ToolboxForm::~ToolboxForm() {
    // Destroyed without CloseWindow, so the stored state isn't turned to hidden when the form
    // goes.
    if (mpWindow) mpWindow->Destroy();
}

bool ToolboxForm::OpenWindow(const WindowStateRecord& placement) {
    if (placement.state == WindowStateRecord::kHidden) {
        if (mpWindow) CloseWindow();
        return true;
    }
    auto* frame = dynamic_cast<MDIFrameWindow*>(mpApp->GetMainWindow());
    if (!frame) return false;
    if (mpWindow) return true;
    auto* window = new ZA::PVX::Window<ChildWindow>;
    mpWindow = window;
    window->SetResourceManager(mpApp->GetResourceManager());
    // Controls left from an earlier opening are kept: the form is then initialised by the base
    // Form alone and added, not loaded a second time.
    if (mControls.empty()) {
        window->GetFormManager()->LoadAndAddForm(this, FormId::kToolbar, true);
    } else {
        Form::Initialize();
        window->GetFormManager()->AddFormBelow(this, true);
    }
    WindowParams params;
    params.flags |= WindowParams::kParent | WindowParams::kPosition;
    params.parent = frame;
    window->Create(params);
    window->Show(true);
    frame->SetToolbar(window);
    Refresh();
    return true;
}

void ToolboxForm::CloseWindow() {
    if (!mpWindow) return;
    WindowStateRecord placement;
    GetPlacement(placement);
    placement.state = WindowStateRecord::kHidden;
    placement.SaveSettings(kSettingsKey);
    // The frame lets go of the window before it is destroyed, else it would hold a toolbar that no
    // longer exists.
    if (auto* frame = dynamic_cast<MDIFrameWindow*>(mpApp->GetMainWindow())) frame->RemoveToolbar();
    mpWindow->Destroy();
}

void ToolboxForm::Initialize() {
    ToolbarFormBase::Initialize();
    Refresh();
}

void ToolboxForm::BuildGroups() {
    AddGroup({{kAbout, Command::kShowAbout}, {kAboutSeam}});
    AddGroup({{kSave, 0, true}, {kOpen, Command::kOpen}, {kUndo, Command::kUndo}, {kFileSeam}});
    AddGroup({{kAudio, Command::kToggleAudio}, {kLoad}, {kLoadLabel}, {kLoadSeam}});
    AddGroup({{kSampleRateLabel}, {kSampleRateMenu, 0, true}, {kSampleRates, 0, true}, {kSampleRateSeam}});
    AddGroup({{kInLabel}, {kInSpace}, {kInLeft}, {kInRight}, {kInSeam}});
    AddGroup({{kOutLabel}, {kOutSpace}, {kOutLeft}, {kOutRight}, {kOutSeam}});
    AddGroup({{kMidiLabel}, {kMidiIn}, {kMidiInLabel}, {kMidiOut}, {kMidiOutLabel}, {kMidiSpace}});
    Bind({kTitle, Command::kShowAbout});
    const Control* title = GetControl(kTitle);
    for (Group& group : mGroups) {
        // With a form 800 wide and the title at 700, each group gets a right margin of 100, the
        // room from the title to the edge.
        group.minimumLeft = group.left;
        group.rightMargin = title ? mWidth - title->GetRect().left : 0;
    }
    // The indexes follow the AddGroup calls above: 4 is the inputs, 5 the outputs. A group put in
    // before them shifts both.
    mGroups[4].rightMargin += mGroups[5].width;  // inputs are only of use beside the outputs

    mpAudioSwitch = GetControlAs<SwitchControl>(kAudio);
    // The id is kLoad; kLoadLabel is another control of the same group.
    mpLoadLabel = GetControlAs<LabelControl>(kLoad);
    mpSampleRateButton = GetControlAs<ButtonMenuControl>(kSampleRateMenu);
    mpInputMeters[0] = GetControlAs<LevelMonitorControl>(kInLeft);
    mpInputMeters[1] = GetControlAs<LevelMonitorControl>(kInRight);
    mpOutputMeters[0] = GetControlAs<LevelMonitorControl>(kOutLeft);
    mpOutputMeters[1] = GetControlAs<LevelMonitorControl>(kOutRight);
    for (LevelMonitorControl* meter : {mpInputMeters[0], mpInputMeters[1], mpOutputMeters[0], mpOutputMeters[1]}) {
        if (meter) meter->SetRange(kMeterRange);
    }
    mpMidiInLamp = GetControlAs<SwitchControl>(kMidiIn);
    mpMidiOutLamp = GetControlAs<SwitchControl>(kMidiOut);
}

bool ToolboxForm::HandleEvent(int event, void* data) {
    if (event == kTimer && IsWindowOpen()) RefreshLamps();
    return HandleWindowEvent(event, data) || ToolbarFormBase::HandleEvent(event, data);
}

void ToolboxForm::RefreshLamps() {
    TEnsemble* ensemble = mpApp->GetEnsemble();
    if (!ensemble || !mpMidiInLamp || !mpMidiOutLamp) return;
    const auto refresh = [](bool isActive, int32_t& ticks, SwitchControl& lamp) {
        // The lamp is set before the count falls, so one activity keeps it lit for five timer
        // events (5, 4, 3, 2, 1) and the sixth, at 0, turns it off. New activity starts the count
        // again.
        if (isActive) ticks = kLampTicks;
        lamp.SetValue(ticks > 0);
        ticks = std::max(ticks - 1, 0);
    };
    refresh(ensemble->TakeMidiInActivity(), mMidiInTicks, *mpMidiInLamp);
    refresh(ensemble->TakeMidiOutActivity(), mMidiOutTicks, *mpMidiOutLamp);
}

bool ToolboxForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != kChanged) return ToolbarFormBase::OnControlEvent(controlId, event, data);
    // These three were bound with command 0 in BuildGroups, so their changes are turned into
    // actions here.
    switch (controlId) {
        case kSave: SendCommand(Command::kSave); return true;
        case kSampleRates: ShowSampleRates(); return true;
        case kSampleRateMenu: mpApp->SetRateFactor(static_cast<const SwitchEventData*>(data)->value); return true;
        default: return ToolbarFormBase::OnControlEvent(controlId, event, data);
    }
}

void ToolboxForm::ShowSampleRates() {
    const auto& rates = mpApp->mSampleRates;
    std::vector<std::string> texts;
    for (const auto rate : rates) texts.push_back(std::to_string(rate));
    // With rates of 44100, 48000 and 96000, an ensemble at 48000 gives 1. A rate that isn't in the
    // list gives the list's size.
    const auto present = std::ranges::find(rates, mpApp->GetEnsemble()->mSampleRate) - rates.begin();
    const int32_t chosen = AskWhich(*this, mpSampleRateButton->GetRect(), texts, static_cast<int32_t>(present));
    // A negative answer sends nothing. Else the index picks the command, so the rate commands must
    // be numbered in the list's order.
    if (chosen >= 0) SendCommand(Command::kFirstSampleRate + chosen);
}
