#pragma once

#include <deque>
#include <functional>
#include <map>
#include <set>

#include "model/records/DocumentSelection.h"
#include "support/program/StructureUser.h"

// A user who tries everything that a menu offers. Menus and dialogs really open: files are picked from a folder of the
// test's own, and what else comes up is looked at and closed. When the tour ends, every command that a menu has shown
// must have been chosen, and no dialog may have complained.
class Tourist : public StructureUser {
public:
    struct Entry {
        int32_t command;
        std::string text;  // with the submenus that lead to it
        bool isEnabled, isChecked;
    };
    using Entries = std::vector<Entry>;
    using Scene = std::function<TPoint()>;  // brings up what has the menu, and tells where to click

    Tourist();
    ~Tourist();

    void StartAnew();  // a new ensemble with `instrument` in it, whose Out is heard
    void ShowPanel();  // it fills the main window
    TSModul* Add(int32_t type, TPoint place = {200, 100});  // to the instrument, whose structure is shown then
    int32_t CountSteps();
    void UndoTo(int32_t steps);

    // These read a menu and choose from it until nothing is left that is enabled and untried, so one command may pave
    // the way for another. An entry counts as new when its text or its tick is. Menus of one `family` share their
    // commands. What a context menu edits is undone at once. Whatever changes the document's file marks the document,
    // and nothing else does.
    void WorkContextMenu(const std::string& family, const Scene& scene, int32_t button = platform::kRightPointerButton);
    void WorkMainMenu(int32_t position, const std::function<void()>& scene);
    Entries ReadContextMenu(TPoint point, int32_t button = platform::kRightPointerButton);
    std::function<bool(const Entry&)> leavesOut;  // what the test chooses by itself

    // What is done inside the next dialogs, a step each time that they wait.
    void Inside(std::function<void()> step) { mSteps.push_back(std::move(step)); }
    void PressInside(int32_t form, int32_t control);

    void LookAround();
    std::set<int32_t> seenForms;

    TSModul* instrument = nullptr;
    const TestFolder files;

private:
    void Work(const std::string& family, const std::function<Entries()>& read,
              const std::function<void(int32_t)>& choose);
    void NoteDocument();
    void CheckMark();
    void CheckUndo(int32_t steps, const DocumentSelection& selected);
    void KeepWatch();
    void OnWait();
    std::string PickFile(const platform::DialogRequest& request);

    std::deque<std::function<void()>> mSteps;
    std::string mBytes;  // the document's, before a command
    bool mHasNewContent = false;
    Entries mOpenedMenu;
    size_t mNumAnswered = 0;
    int32_t mNumWaits = 0;
    std::set<std::string> mTried;
    std::map<std::pair<std::string, int32_t>, std::string> mOffered;  // the texts, by family and command
    std::set<std::pair<std::string, int32_t>> mChosen;
};
