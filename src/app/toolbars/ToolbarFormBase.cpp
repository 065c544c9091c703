/*
 * Runs the shared part of a tool bar, from layout to load display. BuildGroups, called once by
 * Initialize, registers controls in mGroups for the layout and in mCommands for clicks and
 * greying. A timer event leads to Refresh, which copies the engine's state into whichever displays
 * the bar has. RefreshLoad keeps the peak, hold and fade values that Paint later draws over the
 * load label.
 */
#include "app/toolbars/ToolbarFormBase.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/base/Clipping.h"
#include "uia/Events.h"

using namespace ZA::PVX;
using namespace ZA::UIA;

namespace {

constexpr float kOverload = 95, kPeakAboveAverage = 10;  // percent
constexpr uint32_t kHoldTicks = 100;
constexpr uint32_t kFadedOut = 20;

// Integer steps: 250 becomes 225, 202, 181 and so on down to 18, which is below kFadedOut and goes
// to 0 on the 24th refresh.
uint32_t Fade(uint32_t alpha) { return alpha * 9 / 10; }
// Gives 0 to 10, rounding to the nearest ten: 94 gives 9, 95 gives 10.
int32_t CountTens(float percent) { return static_cast<int32_t>(std::lround(std::clamp(percent, 0.0f, 100.0f) / 10)); }

}  // namespace

AudioEngine* ToolbarFormBase::GetEngine() const {
    const TEnsemble* ensemble = mpApp->GetEnsemble();
    return ensemble ? ensemble->mAudioEngine : nullptr;
}

uint32_t ToolbarFormBase::GetMeterSegment(float level) {
    constexpr float kLevels[] = {0.00251f, 0.00316f, 0.00398f, 0.00501f, 0.00631f, 0.00794f, 0.01f,   0.0126f, 0.0158f,
                                 0.02f,    0.0251f,  0.0316f,  0.0398f,  0.0501f,  0.0631f,  0.0794f, 0.1f,    0.126f,
                                 0.158f,   0.2f,     0.251f,   0.316f,   0.398f,   0.501f,   0.631f,  0.794f};
    if (level > 1) return std::size(kLevels) + 1;
    return static_cast<uint32_t>(std::upper_bound(std::begin(kLevels), std::end(kLevels), level) - std::begin(kLevels));
}

// Groups.

void ToolbarFormBase::Initialize() {
    // Read before the base class runs, so that groups aren't appended and listeners added a second
    // time.
    const bool wasInitialised = mInitialised;
    Form::Initialize();
    if (!wasInitialised && !mControls.empty()) BuildGroups();
    // A layout pass made before the groups exist returns early, so one is needed here.
    ArrangeControls({mWidth, mHeight});
}

void ToolbarFormBase::Uninitialize() {
    // The groups hold plain pointers to the form's controls, so they go before the base class
    // takes the form down.
    mGroups.clear();
    mCommands.clear();
    Form::Uninitialize();
}

// An item with a command is listened to in any case. One with neither command nor flag is only
// moved and hidden with its group.
void ToolbarFormBase::Bind(const Item& item) {
    Control* control = GetControl(item.id);
    if (!control) return;
    if (item.command) mCommands[item.id] = item.command;
    if (item.command || item.isListenedTo) control->AddListener(this);
}

// Groups must be added from left to right, as each begins where the one before ends. With that
// edge at 100 and controls ending at 130 and 160, the width is 60, gaps included.
void ToolbarFormBase::AddGroup(std::initializer_list<Item> items) {
    Group group;
    if (!mGroups.empty()) group.left = mGroups.back().left + mGroups.back().width;
    for (const Item& item : items) {
        Bind(item);
        Control* control = GetControl(item.id);
        if (!control) continue;
        group.controls.push_back(control);
        group.width = std::max(group.width, control->GetRect().right - group.left);
    }
    mGroups.push_back(std::move(group));
}

int32_t ToolbarFormBase::GetFullWidth() const {
    int32_t width = mGroups.empty() ? 0 : mGroups.front().left;
    for (const Group& group : mGroups) width += group.width;
    return width;
}

// A group that doesn't fit takes no room, so a later, narrower one may still appear: with widths
// 100, 120 and 60 in a bar of 200, and no margins, the second is hidden and the third moves to
// 100.
void ToolbarFormBase::ArrangeControls(Size oldSize) {
    Form::ArrangeControls(oldSize);
    if (!mInitialised || mGroups.empty()) return;
    int32_t x = mGroups.front().left;
    for (Group& group : mGroups) {
        const bool fits = x + group.width + group.rightMargin <= mWidth && x >= group.minimumLeft;
        for (Control* control : group.controls) {
            if (fits) {
                TRect rect = control->GetRect();
                rect.OffsetHorizontal(x - group.left);
                control->SetRect(rect);
            }
            control->SetVisible(fits);
            control->SetEnabled(fits);
        }
        if (!fits) continue;
        // Must match where the controls now are, because the next shift is counted from it. A
        // hidden group keeps both its old place and its old left.
        group.left = x;
        x += group.width;
    }
}

// A command that isn't known counts as unavailable. Hidden controls are skipped, so that they stay
// disabled as ArrangeControls left them.
void ToolbarFormBase::GreyUnavailable() {
    for (const auto& [id, command] : mCommands) {
        Control* control = GetControl(id);
        int32_t enabled = 0;
        const bool isKnown = mpApp->DoCommand(command, KalvoroCmdHandler::kIsEnabled, enabled);
        if (control && control->IsVisible()) control->SetEnabled(isKnown && enabled);
    }
}

// Input.

void ToolbarFormBase::SendCommand(int32_t command) {
    CommandEventData data = {command};
    mpApp->SendEvent(kCommand, &data);
}

bool ToolbarFormBase::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != kChanged) return false;
    const auto command = mCommands.find(controlId);
    if (command != mCommands.end()) {
        SendCommand(command->second);
        // Shows at once what the command really did, rather than what the click did to the button.
        Refresh();
        return true;
    }
    if (!mpTempo || controlId != mpTempo->GetId()) return false;
    mpApp->SetTempo(static_cast<const ValueEventData*>(data)->value.AsFloat());
    return true;
}

bool ToolbarFormBase::HandleEvent(int event, void* data) {
    const bool handled = Form::HandleEvent(event, data);
    if (event == kTimer) Refresh();
    return handled;
}

void ToolbarFormBase::UpdateSampleRateButton() {
    if (!mInitialised || !mpSampleRateButton || !mpApp->GetEnsemble()) return;
    mpSampleRateButton->SetText(std::to_string(mpApp->GetEnsemble()->mSampleRate));
    PopupMenu& menu = mpSampleRateButton->GetMenu();
    // The menu is refilled only when the rates have changed. Its ids are positions in
    // mSampleRates, not the rates themselves.
    if (mListedRates == mpApp->mSampleRates) return;
    mListedRates = mpApp->mSampleRates;
    menu.RemoveAllItems();
    for (size_t i = 0; i < mpApp->mSampleRates.size(); ++i) {
        menu.AppendItem(std::to_string(mpApp->mSampleRates[i]), static_cast<intptr_t>(i));
    }
}

// Displays.

void ToolbarFormBase::Refresh() {
    AudioEngine* engine = GetEngine();
    // An engine implies an ensemble, which the lines below dereference without a further test.
    if (!mInitialised || !engine) return;
    const bool isRunning = mpApp->IsAudioRunning();
    const auto show = [isRunning](LevelMonitorControl* meter, float level) {
        if (meter) meter->SetLevel(isRunning ? GetMeterSegment(level) : 0);
    };
    show(mpInputMeters[0], engine->GetInputPeakEven());
    show(mpInputMeters[1], engine->GetInputPeakOdd());
    show(mpOutputMeters[0], engine->GetOutputPeakEven());
    show(mpOutputMeters[1], engine->GetOutputPeakOdd());
    if (mpAudioSwitch) mpAudioSwitch->SetValue(isRunning);
    UpdateSampleRateButton();
    if (mpLoadLabel) RefreshLoad(*engine, isRunning);
    if (mpClockStart) mpClockStart->SetValue(engine->mClockRunning != 0);
    // With the clock halted and mClockAtStart zero, neither clock button is lit.
    if (mpClockStop) mpClockStop->SetValue(engine->mClockRunning == 0 && engine->mClockAtStart != 0);
    if (mpTempo && !mpTempo->IsEditing() && !mpTempo->HasFocus())
        mpTempo->SetValue(ControlValue::FromFloat(engine->mTempo));
    if (mpMidiLearn) mpMidiLearn->SetValue(mpApp->GetEnsemble()->IsMidiLearnOn());
    if (mpHints) mpHints->SetValue(mpApp->AreHintsShown());
}

void ToolbarFormBase::RefreshLoad(AudioEngine& engine, bool isRunning) {
    // Noted before anything changes: when the last mark has just vanished, one more repaint is
    // needed to remove it.
    const bool wasDrawn = mHoldTicks || mPeakFade || mOverloadFade || mProgress;
    const TEnsemble& ensemble = *mpApp->GetEnsemble();
    mProgress.reset();
    if (ensemble.mLastCompiling) mProgress = std::clamp(ensemble.mCompileProgress, 0.0f, 1.0f);
    mAverageLoad = 0;
    std::string text;
    if (isRunning) {
        // Taking the peak also resets it, so a peak is handled by one refresh only.
        const float peak = engine.mPeakLoad.exchange(0);
        mAverageLoad = engine.mAverageLoad;
        // With an average of 40, a peak of 60 counts as a peak but leaves the number at the
        // average; a peak of 97 is also an overload and is shown itself.
        const bool overloads = peak > kOverload && peak > mAverageLoad;
        const bool peaks = peak > mAverageLoad + kPeakAboveAverage;
        if (overloads) mOverloadFade = 255;
        if (peaks) mPeakFade = 250;
        if (overloads || peaks) {
            mShownPeak = peak;
            // Only a higher peak replaces the held one and restarts its time.
            if (peak > mHeldPeak) {
                mHeldPeak = peak;
                mHoldTicks = kHoldTicks;
            }
        }
        const float shown = overloads ? peak : mAverageLoad;
        char number[32];
        std::snprintf(number, sizeof number, "%3.1f %%", static_cast<double>(shown));
        text = shown > 99 ? "Over" : number;
    }
    if (mProgress && mpApp->IsMutedDuringCompilation()) text.clear();
    mpLoadLabel->SetText(text);
    if (mHoldTicks > 0) {
        --mHoldTicks;
    } else {
        mHeldPeak = 0;
    }
    // Fading comes before painting, so a new peak is first seen at 225 and an overload at 229.
    for (uint32_t* fade : {&mPeakFade, &mOverloadFade}) {
        *fade = *fade < kFadedOut ? 0 : Fade(*fade);
    }
    if (wasDrawn || mHoldTicks || mPeakFade || mOverloadFade || mProgress) mpLoadLabel->Invalidate();
}

bool ToolbarFormBase::Paint(Picture& picture, const ZA::GP::Region& region) {
    const bool painted = Form::Paint(picture, region);
    if (!mpLoadLabel || !mpLoadLabel->IsVisible()) return painted;
    region.ForEachRect([&](const TRect& rect) {
        const PictureDrawState state(picture);
        NarrowClip(picture, GetIntersection(rect, mpLoadLabel->GetRect()));
        if (picture.clipRect.IsEmpty()) return;
        DrawLoad(picture);
        if (mProgress) DrawProgress(picture);
    });
    return painted;
}

// Ten short bars under the number, one for every ten percent, and a line above it for an overload.
void ToolbarFormBase::DrawLoad(Picture& picture) {
    const TRect& label = mpLoadLabel->GetRect();
    const auto drawBar = [&](int32_t index, uint32_t colour) {
        picture.DrawHLine(label.left + 4 * index + 2, label.bottom - 3, 3, colour);
    };
    // The held peak is a single bar: 87 percent rounds to 9 tens and lights index 8.
    if (mHoldTicks > 0) drawBar(std::max(CountTens(mHeldPeak), 1) - 1, 0xfaffea00);
    if (mPeakFade > 0) {
        // At least two bars, so that the average and the part above it both get one; it also keeps
        // the clamp's bounds in order. A peak of 63 over an average of 31 gives three bars of the
        // first colour and three of the second.
        const int32_t count = std::max(CountTens(mShownPeak), 2);
        const int32_t average = std::clamp(CountTens(mAverageLoad), 1, count - 1);
        for (int32_t i = 0; i < count; ++i) drawBar(i, mPeakFade << 24 | (i < average ? 0xeaeaeau : 0xffea00u));
    }
    if (mOverloadFade > 0) {
        picture.DrawHLine(label.left + 2, label.top + 2, label.GetWidth() - 4, mOverloadFade << 24 | 0xff0000u);
    }
}

// A glow that fades from the point reached towards the right.
void ToolbarFormBase::DrawProgress(Picture& picture) {
    const TRect& label = mpLoadLabel->GetRect();
    // Needs mProgress to be set, which Paint checks. At 1 the start equals the end, so the loop
    // and its division don't run.
    const int32_t start = label.left + 1 + static_cast<int32_t>(static_cast<float>(label.GetWidth() - 2) * *mProgress);
    const int32_t end = label.right - 1;
    for (int32_t x = start; x < end; ++x) {
        const float strength = 1 - static_cast<float>(x - start) / static_cast<float>(end - start);
        // Squared, so the glow drops quickly: 180 at the start, 45 halfway.
        const auto alpha = static_cast<uint32_t>(180 * strength * strength);
        picture.DrawVLine(x, label.top + 2, label.GetHeight() - 4, alpha << 24 | 0xffa346u);
    }
}
