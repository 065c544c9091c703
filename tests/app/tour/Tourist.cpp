/*
 * Works through the application's menus as a user would and checks the document after the commands
 * it chooses. Work reads a menu through a callback, runs one entry not tried yet, and reads again
 * until none is left, because a command can change what the menu offers. Whatever opens meanwhile
 * is answered by OnWait, which KeepWatch keeps registered with the display; it also fills
 * mOpenedMenu, from which the readers return their entries. NoteDocument has to run before a
 * command, since CheckMark and CheckUndo compare against the bytes it stores.
 */
#include "app/tour/Tourist.h"

#include <algorithm>

#include "app/PanelWindow.h"
#include "media/files/TAudioFile.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/WindowLayouts.h"
#include "pvx/forms/FormManager.h"
#include "pvx/forms/ManagerContainer.h"
#include "sde/EditorCommand.h"
#include "support/sound/DocumentBytes.h"
#include "support/sound/MediaPatch.h"
#include "uia/WindowImpl.h"
#include "uia/display/MenuTracker.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

using platform::DialogRequest;
using platform::MenuTracker;

Tourist::Tourist() {
    using namespace std::string_literals;
    // The files must exist before the tour starts, because PickFile can only offer what lies in
    // this folder.
    TAudioFile::Save(files.Path("Tone.wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(441, 400)));
    // The s suffix makes a std::string of the literal's full length; as a plain char pointer it
    // would end at the first zero byte.
    files.Write("Song.mid",
                "MThd\0\0\0\6\0\0\0\1\0\x60MTrk\0\0\0\x0e\0\x90\x3c\x64\x8f\xff\x7f\x80\x3c\0\0\xff\x2f\0"s);
    // Comes before StartAnew, whose commands may already open something that has to be answered.
    KeepWatch();
    StartAnew();
}

// Entries are compared by family and command, so an entry that was shown but stayed disabled
// throughout fails here too, unless leavesOut removed it. Steps left in the queue mean that fewer
// dialogs waited than the test had prepared for.
Tourist::~Tourist() {
    for (const auto& [key, text] : mOffered)
        EXPECT_TRUE(mChosen.contains(key)) << key.first << ": \"" << text << "\" was never chosen.";
    EXPECT_TRUE(mSteps.empty()) << "A dialog didn't come.";
}

void Tourist::StartAnew() {
    MarkSaved();
    Choose(Command::kNew);
    // The command is a toggle: choosing it while audio runs would switch the sound off.
    if (!App().IsAudioRunning()) Choose(Command::kToggleAudio);
    Document().SetHistoryLimit(1000);
    instrument = StartEmptyInstrument();
    Add(ModuleType::kOut, {600, 20});
    Document().mAudioOutModule->mppInPort[0]->Connect(instrument->mppOutPort[0], true);
}

void Tourist::ShowPanel() {
    App().ApplyToolLayouts({});
    App().ShowEnsemblePanel();
    App().mPanelWindow->Maximize();
    Tick();
}

TSModul* Tourist::Add(int32_t type, TPoint place) {
    Show(instrument);
    return Insert(type, place);
}

int32_t Tourist::CountSteps() { return Document().mCommandManager->mGroupCount; }

// Does nothing when the count is already at or below the target. The assertion leaves the function
// when an undo can't be chosen, so a count that no longer falls for that reason doesn't keep the
// loop going.
void Tourist::UndoTo(int32_t steps) {
    while (CountSteps() > steps) ASSERT_TRUE(Choose(Command::kUndo));
}

// ---- Menus

static void CollectEntries(const platform::SystemMenu& menu, const std::string& way, Tourist::Entries& entries) {
    for (const platform::SystemMenu::Item& item : menu.items) {
        // Goes depth first and puts the path in front, so a command "Add" in the submenu "Math" is
        // listed as "Math > Add". Equal texts in different submenus thus stay apart in mTried.
        if (item.submenu) CollectEntries(*item.submenu, way + item.text + " > ", entries);
        if (item.IsCommand()) entries.push_back({item.id, way + item.text, !item.disabled, item.checked});
    }
}

// The click returns once the menu is closed. While it is open, OnWait copies its entries into
// mOpenedMenu and presses Escape, so nothing is chosen here.
Tourist::Entries Tourist::ReadContextMenu(TPoint point, int32_t button) {
    mOpenedMenu.clear();
    mNumWaits = 0;
    Click(point, button);
    return mOpenedMenu;
}

// From the bottom up: what unlocks a panel stands above what it offers then.
void Tourist::Work(const std::string& family, const std::function<Entries()>& read,
                   const std::function<void(int32_t)>& choose) {
    // An assertion that fails inside a callback returns only from that callback, so the loop has
    // to look for fatal failures itself.
    while (!testing::Test::HasFatalFailure()) {
        Entries entries = read();
        ASSERT_FALSE(entries.empty()) << family << " has no menu.";
        // Removed before they are noted as offered, or the destructor would ask for them.
        if (leavesOut) std::erase_if(entries, leavesOut);
        for (const Entry& entry : entries) mOffered[{family, entry.command}] = entry.text;
        const auto next = std::find_if(entries.rbegin(), entries.rend(), [&](const Entry& entry) {
            // The enabled test comes first, so a disabled entry isn't marked as tried and can
            // still be chosen later. The search stops at the first successful insertion, so each
            // pass marks one entry. A tick makes a new key: "Grid-" is tried first, and when the
            // entry comes back ticked, "Grid+" is tried as well.
            return entry.isEnabled && mTried.insert(family + entry.text + (entry.isChecked ? "+" : "-")).second;
        });
        if (next == entries.rend()) return;
        SCOPED_TRACE(family + ": " + next->text);
        mChosen.insert({family, next->command});
        choose(next->command);
        Tick();  // what would delete its own view waits for that
        EXPECT_TRUE(ShowsWhatIsSelected());
        LookAround();
    }
}

void Tourist::WorkContextMenu(const std::string& family, const Scene& scene, int32_t button) {
    // Shared by both callbacks: reading stores where the scene said to click, and choosing clicks
    // the same place again.
    TPoint point;
    const auto read = [&] { return ReadContextMenu(point = scene(), button); };
    Work(family, read, [&](int32_t command) {
        const int32_t steps = CountSteps();
        const DocumentSelection selected(*Root());  // by the click that has opened the menu
        // The answer is prepared before the click, because the click opens the menu and doesn't
        // come back until it is answered.
        display.Answer(DialogRequest::kMenu, command);
        NoteDocument();
        Click(point, button);
        Tick();
        // The first window of a core structure lays it out.
        if (command != Command::kBoxStructureWindow && command != ZA::SDE::EditorCommand::kStructureWindow) CheckMark();
        CheckUndo(steps, selected);
    });
}

void Tourist::WorkMainMenu(int32_t position, const std::function<void()>& scene) {
    platform::SystemWindow& window = *App().GetMainWindow()->GetHwnd();
    const auto read = [&] {
        // The scene is set up anew for every reading, since the command before may have changed
        // it.
        scene();
        mOpenedMenu.clear();
        mNumWaits = 0;
        MenuTracker::TrackBar(window, position, false);
        return mOpenedMenu;
    };
    Work("main menu", read, [&](int32_t command) {
        NoteDocument();
        window.Send(platform::MessageKind::kCommand, command);
        Tick();
        // These commands put another document in place of the noted one, so comparing its bytes
        // with mBytes would say nothing about the mark.
        const bool isOther = command == Command::kNew || command == Command::kOpen ||
                             (command >= Command::kFirstRecentFile && command <= Command::kLastRecentFile);
        if (!isOther) CheckMark();
    });
}

// ---- The document's mark

void Tourist::NoteDocument() {
    MarkSaved();
    mBytes = GetDocumentBytes(Document());
    mHasNewContent = false;
}

// A file may bring what is there already.
void Tourist::CheckMark() {
    const bool isChanged = GetDocumentBytes(Document()) != mBytes;
    EXPECT_FALSE(isChanged && Document().IsUnmodified()) << "not marked";
    // A picked file can leave equal bytes behind and still count as a change, which is why
    // mHasNewContent lifts this check.
    EXPECT_FALSE(!isChanged && !mHasNewContent && Document().mModifiedOutsideHistory) << "marked for nothing";
}

// Undo gives back what was there, and redo what came after it.
void Tourist::CheckUndo(int32_t steps, const DocumentSelection& selected) {
    // With 3 groups before and 5 after, made is 2: undo to 3, redo twice, then undo to 3 again,
    // which leaves the document as the next command expects it. A negative number means that the
    // command itself went back in the history; those groups are redone and nothing more is
    // compared.
    const int32_t made = CountSteps() - steps;
    for (int32_t i = made; i < 0; ++i) Choose(Command::kRedo);  // after "Table Undo"
    if (made <= 0) return;
    const std::string after = GetDocumentBytes(Document());
    const DocumentSelection selectedAfter(*Root());
    UndoTo(steps);
    EXPECT_TRUE(DocumentSelection(*Root()) == selected) << "undo selects something else";
    EXPECT_TRUE(GetDocumentBytes(Document()) == mBytes) << "undo";
    EXPECT_TRUE(Document().IsUnmodified()) << "still marked after undo";
    for (int32_t i = 0; i < made; ++i) Choose(Command::kRedo);
    EXPECT_TRUE(GetDocumentBytes(Document()) == after) << "redo";
    EXPECT_TRUE(DocumentSelection(*Root()) == selectedAfter) << "redo selects something else";
    UndoTo(steps);
}

// ---- Dialogs

void Tourist::PressInside(int32_t form, int32_t control) {
    // Captures by value, because the step runs in a later wait, after this call has returned.
    Inside([=, this] {
        display.Tick(600);
        display.Click(Find(FindControl(form, control)));
    });
}

void Tourist::KeepWatch() {
    display.Then([this] {
        // Counts the waits since a menu was last read. At the hundredth the assertion returns
        // before the watch is renewed, so a window that won't close can't hold the test forever.
        ASSERT_LT(++mNumWaits, 100) << "This doesn't close: "
                                    << platform::Desktop::Get().GetTopLevels().front()->GetTitle();
        // Renewed before OnWait, because a step run there may itself open something that waits.
        KeepWatch();
        OnWait();
    });
}

void Tourist::OnWait() {
    LookAround();
    // True when a request has come since the last wait: if asked has grown from 2 to 3, this
    // compares 2 < 3; at the next wait 3 < 3 is false, and the old request isn't answered twice.
    const bool isAsked = std::exchange(mNumAnswered, display.asked.size()) < display.asked.size();
    DialogRequest request;
    request.kind = DialogRequest::kMenu;  // also stands for the dialogs that are forms
    if (isAsked) request = display.asked.back();
    if (MenuTracker::IsTracking()) {
        if (const platform::SystemMenu* menu = MenuTracker::GetOpenMenu()) CollectEntries(*menu, "", mOpenedMenu);
    } else if (request.kind == DialogRequest::kMessage) {
        // A question is accepted with Enter. Any other message counts as a complaint and fails the
        // test.
        EXPECT_TRUE(request.text.ends_with('?')) << request.text;
        return display.Key(platform::kEnter);
    } else if (request.kind == DialogRequest::kOpenFile || request.kind == DialogRequest::kSaveFile) {
        if (const std::string file = PickFile(request); !file.empty()) {
            display.Type(file);
            return display.Key(platform::kEnter);
        }
    } else if (request.kind == DialogRequest::kMenu && !mSteps.empty()) {
        // Taken out of the queue before it runs, so a dialog opened by this step gets the next
        // one.
        const auto step = std::move(mSteps.front());
        mSteps.pop_front();
        return step();
    }
    // Closes whatever wasn't answered above: a menu that has been read, a form without a step, or
    // a file dialog for which no file fits.
    display.Key(platform::kEscape);
}

// What was saved on the way can be opened later. Empty when there is no file of the kind.
std::string Tourist::PickFile(const DialogRequest& request) {
    if (request.kind == DialogRequest::kSaveFile) return files.native + "/Saved " + std::to_string(mNumAnswered);
    // The set sorts the paths, since a directory iterator has no fixed order; the same files thus
    // lead to the same choice.
    std::set<std::filesystem::path> paths;
    for (const auto& file : std::filesystem::directory_iterator(files.native)) paths.insert(file.path());
    mHasNewContent = true;
    // The dialog's first filter with a matching file wins, then the first path in sorted order.
    // For "Tone.wav" the filter must contain "*.wav".
    for (const std::string& filter : request.choices)
        for (const std::filesystem::path& path : paths)
            if (filter.find('*' + path.extension().string()) != std::string::npos) return path;
    return "";
}

// ---- Forms

static void CollectForms(const ZA::PVX::FormContainer* container, std::set<int32_t>& ids) {
    // A null container ends the recursion here, so callers may pass the result of a failed cast.
    for (uint32_t i = 0; container && i < container->GetFormCount(); ++i) {
        ZA::PVX::Form* const form = container->GetForm(i);
        if (!form->IsActive()) continue;
        ids.insert(form->GetResourceId());
        CollectForms(dynamic_cast<ZA::PVX::FormContainer*>(form), ids);
        for (ZA::PVX::Control* control : form->GetControls())
            if (control->IsVisible()) CollectForms(control->GetFormContainer(), ids);
    }
}

static void CollectForms(const std::vector<platform::SystemWindow*>& windows, std::set<int32_t>& ids) {
    for (const platform::SystemWindow* window : windows) {
        if (!window->IsVisible() || window->IsDestroyed()) continue;
        const auto* const client = dynamic_cast<ZA::UIA::WindowImpl*>(window->GetClient());
        // A window without a form manager adds nothing itself, but its children are still searched
        // below.
        if (const auto* holder = client ? dynamic_cast<ZA::PVX::ManagerContainer*>(client->GetOwner()) : nullptr)
            CollectForms(holder->GetFormManager(), ids);
        CollectForms(window->GetChildren(), ids);
    }
}

// Only adds to seenForms, so forms that have closed since stay in it.
void Tourist::LookAround() { CollectForms(platform::Desktop::Get().GetTopLevels(), seenForms); }
