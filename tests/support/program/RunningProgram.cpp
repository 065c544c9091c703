/*
 * Starts the whole application on a display in memory with a test sound card, and lets a test work
 * it by mouse, keys and menu commands. A thread of its own plays a block about every 5 ms so that
 * the audio runs on; Record keeps that thread out with mClockLock and takes the blocks itself. The
 * finders go from shown windows through active forms to visible controls, and Find turns a control
 * into the screen point to click. End takes things down in a fixed order: module, clock, display.
 */
#include "support/program/RunningProgram.h"

#include <cmath>
#include <stdexcept>

#include "app/KalvoroApp.h"
#include "engine/AudioEngine.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/WindowLayouts.h"
#include "model/records/ICtrlData.h"
#include "platform/Files.h"
#include "platform/SettingsFile.h"
#include "pvx/forms/FormManager.h"
#include "pvx/forms/ManagerContainer.h"
#include "uia/WindowImpl.h"
#include "views/controls/CtrlView.h"

using platform::SystemWindow;

RunningProgram::RunningProgram(Start start) : display(platform::MemoryDisplay::Install(1280, 800)) {
    if (start == kFirstStart) platform::RemoveFile(platform::UserSettingsPath());
    // The clock turns before the module starts, so an output opened during Initialize already has
    // its blocks played.
    mClock = std::thread([this] { TurnClock(); });
    if (!mModule.Initialize()) {
        // The destructor doesn't run when a constructor throws, and destroying a thread that
        // wasn't joined ends the process, so End is called here.
        End();
        throw std::runtime_error("The program doesn't start.");
    }
    // The card's clock is no real one: on a busy machine, or under a sanitizer, every block would seem an overload.
    int32_t usual = 95;
    // Replaces the limit only while it is still 95; another value stays as it is.
    Document().mAudioEngine->mMaxUsage.compare_exchange_strong(usual, INT32_MAX);
    Tick(3);
}

RunningProgram::~RunningProgram() { End(); }

void RunningProgram::End() {
    // The clock still turns while the module shuts down, so an output that waits for room goes on
    // being served.
    mModule.Terminate();
    {
        const std::lock_guard lock(mClockLock);
        // Set under the lock, so the notification can't fall between the clock's look at mEnds and
        // its going to sleep.
        mEnds = true;
    }
    mEnded.notify_all();
    mClock.join();
    platform::MemoryDisplay::Remove();
}

void RunningProgram::TurnClock() {
    // Held while a block is taken and let go only during the wait, so Record gets its turn between
    // two blocks.
    std::unique_lock lock(mClockLock);
    while (!mEnded.wait_for(lock, std::chrono::milliseconds(5), [this] { return mEnds; })) card.TakeBlock();
}

TKalvoro& RunningProgram::App() { return *static_cast<KalvoroApp*>(mModule.GetApplication())->GetController(); }
TSModul* RunningProgram::Root() { return Document().mRoot; }

void RunningProgram::MarkSaved() {
    // Changes in the command history and those outside it are tracked apart, so both have to be
    // reset.
    Document().mCommandManager->MarkSaved();
    Document().SetModifiedOutsideHistory(false, true);
}

// Goes depth first: a child's whole subtree comes before its next sibling, and of several modules
// with one name the first met is returned. The starting module itself isn't compared.
static TSModul* FindModuleIn(TSModul& structure, const std::string& name) {
    for (int32_t i = 0; i < structure.mNumChildren; ++i) {
        TSModul* const child = structure.mppChild[i];
        if (child->mName.Text() == name) return child;
        if (TSModul* const found = FindModuleIn(*child, name)) return found;
    }
    return nullptr;
}

TSModul* RunningProgram::FindModule(const std::string& name) { return FindModuleIn(*Root(), name); }

void RunningProgram::Tick(int32_t count) {
    while (count-- > 0) display.Tick();
}

// ---- Menus

const platform::SystemMenu::Item& RunningProgram::GetMenuItem(int32_t command) {
    const ZA::UIA::HMenu menu = mModule.GetApplication()->GetMainMenu().FindSubmenuOf(command);
    if (!menu.GetHandle()) throw std::runtime_error("The main menu has no command " + std::to_string(command) + ".");
    platform::Message opening;
    opening.kind = platform::MessageKind::kMenuOpening;
    opening.menu = menu.GetHandle();
    // The window is told that the menu opens before the entry is read, as when a user opens it, so
    // that its handler can update the entry first.
    App().GetMainWindow()->GetHwnd()->Send(opening);
    return *menu.GetHandle()->Find(command);
}

bool RunningProgram::Choose(int32_t command) {
    display.Settle();
    // A disabled command isn't sent, since a user couldn't choose it either; one that the menu
    // lacks throws in GetMenuItem.
    if (GetMenuItem(command).disabled) return false;
    App().GetMainWindow()->GetHwnd()->Send(platform::MessageKind::kCommand, command);
    Tick();
    return true;
}

void RunningProgram::ChooseAt(TPoint point, int32_t command) {
    // The answer has to be ready before the click, because the menu asks for it while the click is
    // handled.
    display.Answer(platform::DialogRequest::kMenu, command);
    Click(point, platform::kRightPointerButton);
}

// ---- Mouse and keys

// Long enough that the next click is no double click.
static constexpr int32_t kPauseAfterClick = 600;

void RunningProgram::Click(TPoint point, int32_t button) {
    display.Click(point, button);
    display.Tick(kPauseAfterClick);
}

void RunningProgram::DoubleClick(TPoint point) {
    display.DoubleClick(point);
    display.Tick(kPauseAfterClick);
}

void RunningProgram::Drag(TPoint from, TPoint to) {
    display.Press(from);
    Tick();
    // Passes the middle with the button down, so the program sees a move before the release: from
    // {0, 0} to {100, 40} it goes through {50, 20}.
    display.Move({(from.x + to.x) / 2, (from.y + to.y) / 2});
    Tick();
    display.Release(to);
    display.Tick(kPauseAfterClick);
}

void RunningProgram::Key(int32_t virtualKey, uint32_t modifiers) {
    display.Key(virtualKey, modifiers);
    Tick();
}

void RunningProgram::Type(std::string_view text) {
    display.Type(text);
    Tick();
}

// ---- What is on the screen

static void CollectShownWindows(const std::vector<SystemWindow*>& windows, std::vector<SystemWindow*>& shown) {
    for (SystemWindow* window : windows) {
        // A hidden window is left out together with its children, even if those are marked
        // visible.
        if (!window->IsVisible() || window->IsDestroyed()) continue;
        shown.push_back(window);
        CollectShownWindows(window->GetChildren(), shown);
    }
}

// The top one first.
static std::vector<SystemWindow*> GetShownWindows() {
    std::vector<SystemWindow*> shown;
    CollectShownWindows(platform::Desktop::Get().GetTopLevels(), shown);
    return shown;
}

// Looks for a part of the title, with upper and lower case distinct, and returns the first match.
// An empty part matches the first shown window.
SystemWindow* RunningProgram::FindWindow(const std::string& titlePart) {
    for (SystemWindow* window : GetShownWindows())
        if (window->GetTitle().find(titlePart) != std::string::npos) return window;
    return nullptr;
}

static ZA::PVX::Form* FindFormIn(const ZA::PVX::FormContainer* container, int32_t id) {
    // A null container gives null, which the recursive calls rely on: they pass the result of a
    // cast or of GetFormContainer unchecked.
    for (uint32_t i = 0; container && i < container->GetFormCount(); ++i) {
        ZA::PVX::Form* const form = container->GetForm(i);
        if (!form->IsActive()) continue;
        if (form->GetResourceId() == id) return form;
        // A form can itself hold pages, which are searched before the containers inside its
        // controls.
        if (auto* const page = FindFormIn(dynamic_cast<ZA::PVX::FormContainer*>(form), id)) return page;
        for (ZA::PVX::Control* control : form->GetControls()) {
            if (!control->IsVisible()) continue;
            if (auto* const inner = FindFormIn(control->GetFormContainer(), id)) return inner;
        }
    }
    return nullptr;
}

ZA::PVX::Form* RunningProgram::FindForm(int32_t formId) {
    for (const SystemWindow* window : GetShownWindows()) {
        // Windows whose client isn't a WindowImpl, or whose owner holds no form manager, are
        // passed over.
        const auto* const client = dynamic_cast<ZA::UIA::WindowImpl*>(window->GetClient());
        const auto* const holder = client ? dynamic_cast<ZA::PVX::ManagerContainer*>(client->GetOwner()) : nullptr;
        if (auto* const form = holder ? FindFormIn(holder->GetFormManager(), formId) : nullptr) return form;
    }
    return nullptr;
}

TPoint RunningProgram::Find(const ZA::PVX::Control* control) {
    if (!control) throw std::runtime_error("The control isn't on the screen.");
    const TRect& rect = control->GetRect();
    // Takes the middle: {10, 20, 110, 40} gives {60, 30}. PointToScreen then changes the point in
    // place.
    TPoint point = rect.GetTopLeft() + TPoint{rect.GetWidth() / 2, rect.GetHeight() / 2};
    control->PointToScreen(point);
    return point;
}

// A module whose view is null ends in the exception of the other Find.
TPoint RunningProgram::Find(const TSModul* module) { return Find(module->mpCtrlData->GetViewData(1)->mpView); }

std::vector<uint32_t> RunningProgram::Look(TPoint middle) {
    std::vector<uint32_t> pixels;
    // Reads 32 by 32 pixels row by row, from 16 before the middle to 15 after it. Two results of
    // 1024 values can be compared to see whether something changed there.
    for (int32_t y = -16; y < 16; ++y)
        for (int32_t x = -16; x < 16; ++x) pixels.push_back(display.GetPixel(middle + TPoint{x, y}));
    return pixels;
}

std::vector<std::string> RunningProgram::GetMessages() const {
    std::vector<std::string> texts;
    for (const platform::DialogRequest& request : display.asked)
        if (request.kind == platform::DialogRequest::kMessage) texts.push_back(request.text);
    return texts;
}

std::string RunningProgram::LastMessage() const {
    const std::vector<std::string> texts = GetMessages();
    return texts.empty() ? "" : texts.back();
}

testing::AssertionResult RunningProgram::ShowsWhatIsSelected() {
    const TSModul* const shown = Root()->FindById(App().GetToolLayouts().mProperties.mExtraWord, TSModul::kAnyKind);
    const TSModul* const selected = Root()->FindSelected();
    // Passes when nothing is selected or when the module shown is itself selected. With several
    // selected it may be a different one from the first that FindSelected returns.
    if (!selected || (shown && shown->mSelected)) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "The properties are those of " << (shown ? shown->mName.Text() : "nothing")
                                       << ", while " << selected->mName.Text() << " is selected.";
}

// ---- What is heard

std::vector<float> RunningProgram::Record(int32_t frames, int32_t channel, const std::function<void()>& begin) {
    // Pending input is dealt with while the clock still turns; after that the lock stops it.
    display.Settle();
    const std::lock_guard lock(mClockLock);
    // Runs with the clock held, so no block is played and lost between it and the first one
    // recorded.
    if (begin) begin();
    std::vector<float> samples;
    while (std::ssize(samples) < frames) {
        const std::vector<int16_t> block = card.TakeBlock();
        if (block.empty()) break;  // the card is closed: silence
        // Picks one channel from interleaved samples: of two, channel 1 takes values 1, 3, 5 and
        // so on. The division brings them into the range from -1 to just below 1.
        for (size_t i = channel; i < block.size(); i += card.format.channels) samples.push_back(block[i] / 32768.0f);
    }
    // Whole blocks were added: for 1000 frames in blocks of 256 there are 1024, and 24 are cut
    // off. When the card closed early, zeros fill the rest.
    samples.resize(frames);
    return samples;
}

double RunningProgram::Listen() {
    constexpr int32_t kWait = 4096, kLength = 1024;
    const std::vector<float> samples = Record(kWait + kLength);
    double power = 0;
    // Leaves out the first 4096 frames, so that sound from before the call has time to pass, and
    // takes the root mean square of the next 1024. A constant 0.5 gives 0.5, and silence gives 0.
    for (int32_t i = kWait; i < kWait + kLength; ++i) power += samples[i] * samples[i];
    return std::sqrt(power / kLength);
}
