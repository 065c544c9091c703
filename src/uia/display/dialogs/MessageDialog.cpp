/*
 * Shows message boxes with a fixed choice of buttons and returns the code of the one chosen. The
 * installed handler asks directly on the GUI thread; a call from another thread leaves a pointer
 * to its request in a shared slot and sleeps until the GUI thread, coming through
 * ShowForeignMessages, has asked and written the answer back. AskMessage first offers the question
 * to the current display, which may answer it without a box, and otherwise sizes a dialog to the
 * wrapped text and runs it.
 */
#include <algorithm>
#include <condition_variable>
#include <cstdio>
#include <mutex>
#include <thread>

#include "platform/Text.h"
#include "uia/display/Look.h"
#include "uia/display/dialogs/DialogControls.h"
#include "uia/display/dialogs/Dialogs.h"

namespace platform {

namespace {

struct Button {
    const char* text;
    // Codes are 0 or greater, which leaves -1 free to mean that an answer is still to come.
    int32_t code;
};
constexpr Button kOk{"OK", 0}, kCancel{"Cancel", 1}, kYes{"Yes", 2}, kNo{"No", 3}, kAbort{"Abort", 4},
    kRetry{"Retry", 5}, kIgnore{"Ignore", 6};
// Indexed by the request's buttonSet, so the order matters. Where a set has Cancel it stands last,
// because AskMessage looks only at the last button to find it.
const std::vector<Button> kButtonSets[] = {
    {kOk}, {kOk, kCancel}, {kYes, kNo}, {kYes, kNo, kCancel}, {kRetry, kCancel}, {kAbort, kRetry, kIgnore}};

std::vector<std::string> Wrap(const std::string& text, int32_t width) {
    std::vector<std::string> lines;
    std::string line;
    const auto flush = [&] {
        lines.push_back(line);
        line.clear();
    };
    // The bound is inclusive so that empty text still makes one pass; there end equals
    // text.size(), and the next start leaves the loop.
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find_first_of(" \n", start), text.size());
        std::string word = text.substr(start, end - start);
        const std::string longer = line.empty() ? word : line + " " + word;
        if (look::GetTextWidth(longer) > width && !line.empty()) {
            flush();
            line = word;
        } else {
            line = longer;
        }
        // A path without a space may be wider than the box.
        while (look::GetTextWidth(line) > width) {
            // The search stops at 1, so each pass removes something and the outer loop ends even
            // if a single character is wider than the box.
            size_t fits = line.size();
            while (fits > 1 && look::GetTextWidth(std::string_view(line).substr(0, fits)) > width) --fits;
            lines.push_back(line.substr(0, fits));
            line.erase(0, fits);
        }
        if (end < text.size() && text[end] == '\n') flush();
        start = end + 1;
    }
    flush();
    while (lines.size() > 1 && lines.back().empty()) lines.pop_back();
    return lines;
}

// Boxes of other threads wait here until the GUI thread comes by.
struct Foreign {
    std::mutex lock;
    std::condition_variable answered;
    // Belongs to the waiting caller. Null means that no question is waiting to be taken.
    const MessageBoxRequest* request = nullptr;
    int32_t answer = 0;
};
Foreign foreign;
std::thread::id guiThread;

int32_t AskFromAnyThread(const MessageBoxRequest& request) {
    if (std::this_thread::get_id() == guiThread) return AskMessage(request);
    // There is only one slot, so further callers queue here until the present one has its answer.
    static std::mutex oneAtATime;
    const std::lock_guard turn(oneAtATime);
    std::unique_lock guard(foreign.lock);
    foreign.request = &request;
    // When the GUI thread itself waits for this one, the text must not be lost.
    constexpr auto kPatience = std::chrono::seconds(5);
    const auto taken = [] { return foreign.request == nullptr; };
    if (!foreign.answered.wait_for(guard, kPatience, taken)) {
        // Nobody took the question in time. The pointer is withdrawn under the lock, before the
        // caller's request can go away, and 0 is the code of OK.
        foreign.request = nullptr;
        std::fprintf(stderr, "%s: %s\n", ToUtf8(request.caption).c_str(), ToUtf8(request.text).c_str());
        return 0;
    }
    // Once the question is taken, the wait has no limit, as the user may read for as long as they
    // like.
    foreign.answered.wait(guard, [] { return foreign.answer >= 0; });
    return foreign.answer;
}

}  // namespace

int32_t AskMessage(const MessageBoxRequest& request) {
    // An unknown set falls back to the single OK and an unknown default to the first button. Set 3
    // with default 1 shows Yes, No and Cancel with No preselected.
    const size_t set =
        request.buttonSet >= 0 && size_t(request.buttonSet) < std::size(kButtonSets) ? size_t(request.buttonSet) : 0;
    const std::vector<Button>& buttons = kButtonSets[set];
    const size_t preselected =
        request.defaultButton > 0 && size_t(request.defaultButton) < buttons.size() ? size_t(request.defaultButton) : 0;

    DialogRequest scripted;
    scripted.kind = DialogRequest::kMessage;
    scripted.title = request.caption;
    scripted.text = request.text;
    // Filled in beforehand, so a display that answers without choosing gives the preselected
    // button.
    scripted.number = buttons[preselected].code;
    if (Desktop::Get().GetDisplay().AnswerDialog(scripted)) return scripted.number;

    constexpr int32_t kMargin = 20, kGap = 8, kMaxText = 440;
    const std::vector<std::string> lines = Wrap(request.text, kMaxText);
    int32_t buttonWidth = 0;
    for (const Button& button : buttons) buttonWidth += PushButton::GetWidthFor(button.text) + kGap;
    // Each button added a gap, one more than there are spaces between them.
    int32_t width = buttonWidth - kGap;
    for (const std::string& line : lines) width = std::max(width, look::GetTextWidth(line));
    // A line of the full 440 makes the box 480 wide, unless the caption or the buttons need more.
    width = std::max(width, look::GetTextWidth(request.caption, look::Font::kBold) + 20) + 2 * kMargin;
    const int32_t textHeight = int32_t(lines.size()) * look::kLineHeight;

    DialogBox box(request.caption, std::max(width, 240), kMargin + textHeight + kMargin + PushButton::kHeight + 16);
    box.onDraw = [&](ZA::UIA::Picture& picture) {
        int32_t y = kMargin;
        for (const std::string& line : lines) {
            look::DrawText(picture, kMargin, y, line, look::kCream);
            y += look::kLineHeight;
        }
    };
    int32_t x = box.GetWidth() - 16 - (buttonWidth - kGap);
    for (size_t i = 0; i < buttons.size(); ++i) {
        const Button& button = buttons[i];
        // button refers to an entry of the static table, so the captured reference outlives this
        // pass of the loop.
        PushButton& added = box.Add<PushButton>(button.text, [&box, &button] { box.End(button.code); });
        const int32_t top = box.GetHeight() - 16 - PushButton::kHeight;
        added.rect = {x, top, x + PushButton::GetWidthFor(button.text), top + PushButton::kHeight};
        x = added.rect.right + kGap;
        if (i == preselected) box.SetFocus(&added);
    }
    // Escape says Cancel, or No where that is preselected because something could be lost. Others need their answer.
    const bool hasCancel = buttons.back().code == kCancel.code;
    box.mayCancel = hasCancel || buttons.size() == 1 || buttons[preselected].code == kNo.code;
    const int32_t answer = box.Run(nullptr);
    // Escape gives 1 with Yes, No and Cancel, whatever is preselected, but 3 with Yes and No when
    // No is preselected.
    return answer != DialogBox::kCancelled ? answer : hasCancel ? kCancel.code : buttons[preselected].code;
}

void InstallMessageBoxes() {
    // Must run on the GUI thread, since whichever thread calls this is taken for it.
    guiThread = std::this_thread::get_id();
    SetMessageBoxHandler(AskFromAnyThread);
}

void RemoveMessageBoxes() { SetMessageBoxHandler({}); }

void ShowForeignMessages() {
    // The GUI thread does not wait for the lock; if another thread holds it, the question stays
    // for the next call.
    std::unique_lock guard(foreign.lock, std::try_to_lock);
    if (!guard || !foreign.request) return;
    const MessageBoxRequest request = *foreign.request;
    // Null tells the waiting thread that its question is taken, -1 that the answer is pending.
    // Both change under one lock, so it cannot mistake an older answer for its own.
    foreign.request = nullptr;
    foreign.answer = -1;
    foreign.answered.notify_all();
    // The box runs unlocked, so a call made meanwhile on this thread can try the lock and finds
    // nothing to take.
    guard.unlock();
    const int32_t answer = AskMessage(request);
    guard.lock();
    foreign.answer = answer;
    foreign.answered.notify_all();
}

}  // namespace platform
