// The browser's pages, favourites and drives, and the ways through its tree.

#include <algorithm>
#include <sstream>

#include "app/Folders.h"
#include "app/browser/BrowserFileSearch.h"
#include "app/browser/BrowserForm.h"
#include "gp/Settings.h"
#include "platform/Drives.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "views/FileKinds.h"

using namespace ZA::PVX;
using ZA::GP::FileName;

namespace {

// Ties a page's button to its folder. The label, such as "User Macros", is also the key of the
// page's history and, for the user's pages, part of a setting's name, so changing it loses the
// stored place.
struct LibraryPage {
    BrowserForm::ControlId id;
    bool ofUser;
    LibraryKind folder;
    const char* name;

    std::string GetLabel() const { return (ofUser ? "User " : "Factory ") + std::string(name); }
};

constexpr LibraryPage kLibraryPages[] = {
    {BrowserForm::kFactoryEnsembles, false, kEnsembleFolder, "Ensembles"},
    {BrowserForm::kFactoryInstruments, false, kInstrumentFolder, "Instruments"},
    {BrowserForm::kFactoryMacros, false, kMacroFolder, "Macros"},
    {BrowserForm::kFactoryCoreMacros, false, kCoreMacroFolder, "Core Macros"},
    {BrowserForm::kFactoryCoreCells, false, kCoreCellFolder, "Core Cells"},
    {BrowserForm::kUserEnsembles, true, kEnsembleFolder, "Ensembles"},
    {BrowserForm::kUserInstruments, true, kInstrumentFolder, "Instruments"},
    {BrowserForm::kUserMacros, true, kMacroFolder, "Macros"},
    {BrowserForm::kUserCoreMacros, true, kCoreMacroFolder, "Core Macros"},
    {BrowserForm::kUserCoreCells, true, kCoreCellFolder, "Core Cells"},
};

// The history of a library page goes by its label, that of a favourite by its path.
constexpr const char* kDisks = "Disks";
// Holds the favourite's number, with 0 for the drives, and not its path.
constexpr const char* kLastFavouriteName = "BrowserLastFavorite";

// Empty elements are skipped, so a separator at the end does no harm: "C:\Music\" gives "C:" and
// "Music".
BrowserTreeControl::Path SplitItemPath(const std::string& text, char separator) {
    BrowserTreeControl::Path path;
    std::istringstream elements(text);
    for (std::string element; std::getline(elements, element, separator);)
        if (!element.empty()) path.push_back(element);
    return path;
}

// No kind means that the drive isn't listed.
std::optional<BrowserTreeItemData::Kind> GetDriveKind(const platform::Drive& drive) {
    if (drive.type == platform::DriveType::kCdRom && drive.root.empty()) return {};  // no disc
    switch (drive.type) {
        case platform::DriveType::kUnknown: return {};
        case platform::DriveType::kRemovable: return BrowserTreeItemData::kRemovableDrive;
        case platform::DriveType::kRemote: return BrowserTreeItemData::kNetworkDrive;
        case platform::DriveType::kCdRom: return BrowserTreeItemData::kCdDrive;
        default: return BrowserTreeItemData::kFixedDrive;
    }
}

// Turns a drive such as "D:" into the text shown for it. A slash at the end is dropped, but a path
// that is only "/" keeps it, as nothing would be left.
std::string GetMountPoint(const std::string& drive) {
    std::string text = FileName(drive + '\\').GetShownPath();
    if (text.size() > 1 && text.back() == '/') text.pop_back();
    return text;
}

}  // namespace

// ---- Pages

void BrowserForm::ListenToPages() {
    for (const LibraryPage& page : kLibraryPages) GetControl(page.id)->AddListener(this);
}

void BrowserForm::SelectPage(int32_t id) {
    // The current item lives in the tree, so it has to be let go before the tree is cleared.
    ShowItemContent(nullptr);
    mpTree->ClearTree();
    for (const LibraryPage& page : kLibraryPages) GetControlAs<SwitchControl>(page.id)->SetValue(page.id == id);
    // This has to come before ShowsDrives() is asked, because it clears the path of a favourite
    // that is gone.
    RebuildFavouritesMenu();

    const LibraryPage* const page = std::ranges::find(kLibraryPages, id, &LibraryPage::id);
    // An id without a library page counts as the favourites' page, so the page is used below only
    // where it was found.
    mPage = page == std::end(kLibraryPages) ? kFavourites : id;
    if (mPage != kFavourites) {
        mpTree->SetHistorySlot(page->GetLabel());
        // The condition picks one of two functions, which is then called with the page's folder.
        SetRoot(page->GetLabel(), (page->ofUser ? GetUserFolder : GetFactoryFolder)(page->folder).GetFolder());
    } else if (ShowsDrives()) {
        mpTree->SetHistorySlot(kDisks);
        UpdateDrives();
    } else {
        mpTree->SetHistorySlot(mFavouritePath);
        // The menu was just rebuilt and kept this path, so the favourite exists and has a number.
        SetRoot(mFavourites.Get(mFavourites.FindNumber(mFavouritePath))->label, mFavouritePath);
    }
    // A remembered place is shown without being recorded again. Only when nothing of it is left
    // does the first item become a new entry in the history. With an empty tree, nothing is
    // selected.
    if (Item* const item = mpTree->GoCurrent())
        GoTo(item);
    else if (!mpTree->GetRoot()->children.empty())
        Visit(mpTree->GetRoot()->children[0].get());
    UpdateButtons();
}

void BrowserForm::SetRoot(const std::string& label, const std::string& folder) {
    // A folder that is missing, or a path without its final backslash, leaves the tree empty.
    if (!folder.ends_with('\\') || !FileName(folder).IsFolder()) return;
    // The item stores its path without the last backslash, because GetFilePath adds one:
    // "D:\Sounds\" is kept as "D:\Sounds".
    PopulateFolder(mpTree->AddEntry(mpTree->GetRoot(), label, {folder.substr(0, folder.size() - 1)}, false));
}

// ---- Drives

void BrowserForm::OnVolumeEvent(int32_t /*event*/, const ZA::GP::DriveEntry& /*drive*/) {
    if (!ShowsDrives()) return;
    UpdateDrives();
    UpdateButtons();
}

// The items of the drives that stay are left as they are.
void BrowserForm::UpdateDrives() {
    // Starts with all drives that can be listed and loses those already in the tree, so the rest
    // are new. With C: and D: in the tree and C: and E: present, D: is deleted and E: added.
    std::map<std::string, BrowserTreeItemData::Kind> unlisted;
    for (const platform::Drive& drive : platform::GetDrives())
        if (const auto kind = GetDriveKind(drive)) unlisted[{drive.letter, ':'}] = *kind;

    const auto& items = mpTree->GetRoot()->children;
    // Goes backwards because DeleteEntry removes from this same vector, which would shift the
    // items still to come.
    for (size_t i = items.size(); i-- > 0;) {
        const std::string drive = mpTree->GetData(items[i].get()).name;
        if (unlisted.erase(drive)) continue;
        // The list may show something on the drive that goes. It has to let go first, or
        // mpCurrentItem would point to a deleted item.
        if (mpCurrentItem && mpTree->GetPath(mpCurrentItem)[0] == drive) ShowItemContent(nullptr);
        mpTree->DeleteEntry(items[i].get());
    }
    for (const auto& [drive, kind] : unlisted)
        mpTree->AddEntry(mpTree->GetRoot(), GetMountPoint(drive), {drive, kind}, true);
    mpTree->Invalidate();
}

// ---- The tree

void BrowserForm::PopulateFolder(Item* item) {
    // Set even when there is nothing to fill, so that FindItemByPath doesn't ask for the same item
    // again.
    item->isExpanded = true;
    // An item that has children is already filled, and filling it twice would double them.
    if (!mpTree->GetData(item).IsFolderLike() || !item->children.empty()) return;
    BrowserFileSearch search(mpTree->GetFilePath(item),
                             {GetStandardFileKind(ZA::GP::kDirectoryKind), GetProgramFileKind(kSnapshotKind)});
    for (FileName entry; search.Next(entry);) {  // they come in the order of their names
        const std::string name = BrowserFileSearch::GetEntryName(entry);
        // Snapshot files stand in the tree beside the folders, since their content is what the
        // list shows for them.
        const bool isFile = entry.GetType() == FileName::kFile;
        mpTree->AddEntry(item, name, {name, isFile ? BrowserTreeItemData::kSnapshotFile : BrowserTreeItemData::kFolder},
                         false);
    }
}

// Shows an item without touching the history, as going to a remembered place needs; Visit is the
// way that records.
void BrowserForm::GoTo(Item* item) {
    if (!item) return;
    mpTree->SelectItem(item);
    ShowItemContent(item);
    mpTree->EnsureVisible(item, false);
}

void BrowserForm::Visit(Item* item) {
    // Clicking the current item again must not add the same place to the history.
    if (item == mpCurrentItem) return;
    GoTo(item);
    mpTree->RecordItem(item);
    UpdateButtons();
}

bool BrowserForm::OnTreeEvent(int32_t event, void* data) {
    if (event != kItemSelected && event != kItemExpanded && event != kItemCollapsed) return false;
    const auto& record = *static_cast<const TreeEventData*>(data);
    Item* const item = record.item;
    // FindItemByPath asks for children with a record that has no mouse event. Such an item is only
    // filled, or the search would itself change the current item and the history.
    const bool byUser = record.event != 0;
    // Comes before the children are deleted: if the current item is among them, the collapsed one
    // takes its place first.
    if (byUser) Visit(item);
    if (event == kItemExpanded) PopulateFolder(item);
    if (event == kItemCollapsed) {
        item->isExpanded = false;
        // The folder is read anew when it is next expanded, so changes on the disk show up then.
        mpTree->DeleteChildren(item);
    }
    // Has to follow the filling, since the new children count towards what should be visible.
    if (byUser) mpTree->EnsureVisible(item, event == kItemExpanded);
    return true;
}

// Above the top of a library or a favourite the way goes on among the drives.
void BrowserForm::GoUp() {
    // Needs a current item.
    Item* const parent = mpCurrentItem->parent;
    if (!mpTree->IsRoot(parent)) {
        // The current item is one of the children deleted below, so the way up has to come first.
        Visit(parent);
        parent->isExpanded = false;
        mpTree->DeleteChildren(parent);
        return;
    }
    // A library at "C:\Lib\Macros" gives "C:", "Lib", "Macros", and the last is dropped to reach
    // "Lib". A drive alone stays as it is.
    BrowserTreeControl::Path path = SplitItemPath(mpTree->GetFilePath(mpCurrentItem), '\\');
    if (path.size() > 1) path.pop_back();
    // SelectPage goes to the newest place of the drives' history, so the target has to be there
    // beforehand.
    mpTree->PushHistory(kDisks, path);
    // An empty path is what makes the favourites' page show the drives.
    mFavouritePath.clear();
    SelectPage(kFavourites);
    if (mpCurrentItem) PopulateFolder(mpCurrentItem);
    mpTree->Invalidate();
}

// ---- Favourites

// An item's id is the favourite's number. When the chosen one is gone, the menu shows the drives.
void BrowserForm::RebuildFavouritesMenu() {
    mFavourites.Load();
    auto& button = *GetControlAs<ButtonMenuControl>(kFavourites);
    button.SetMenuItems(kDisks);
    // Index 0 is the entry for the drives.
    int32_t chosen = 0;
    for (int32_t number = 1; number <= mFavourites.GetCount(); ++number) {
        const BrowserFavorite& favourite = *mFavourites.Get(number);
        // A favourite whose folder can't be found is left out but keeps its number. With number 2
        // missing, number 3 stands at index 2, which is why the id and not the index leads back to
        // it.
        if (!FileName(favourite.path).IsFolder()) continue;
        const int32_t index = button.GetMenu().AppendItem(favourite.label, number);
        if (favourite.path == mFavouritePath) chosen = index;
    }
    button.SetSelectedIndex(chosen);
    if (!chosen) mFavouritePath.clear();
}

void BrowserForm::OnFavouritesMenuEvent(int32_t event) {
    if (event == kMenuOpens) {
        // Rebuilding can clear the chosen favourite. The page is then selected again, because the
        // tree still shows the folder that is gone.
        const bool showedDrives = ShowsDrives();
        RebuildFavouritesMenu();
        if (ShowsDrives() && !showedDrives) SelectPage(kFavourites);
    } else if (event == kChanged) {
        auto& button = *GetControlAs<ButtonMenuControl>(kFavourites);
        const auto number = static_cast<int32_t>(button.GetMenu().GetItem(button.GetSelectedIndex())->id);
        const BrowserFavorite* const favourite = mFavourites.Get(number);
        // The entry for the drives belongs to no favourite, and the empty path leads to them.
        mFavouritePath = favourite ? favourite->path : "";
        // A favourite chosen from the menu opens at the oldest place in its history, while the
        // drives come back where the user left them.
        if (favourite) mpTree->GoOldest(mFavouritePath);
        SelectPage(kFavourites);
    }
}

// Needs a current item, whose text becomes the label.
void BrowserForm::AddFavourite() { mFavourites.Add({mpTree->GetFilePath(mpCurrentItem), mpCurrentItem->text}); }

void BrowserForm::RemoveFavourite() {
    mFavourites.Remove(mFavouritePath);
    // The path is still needed as the key here. SelectPage then finds the favourite gone, clears
    // the path and shows the drives.
    mpTree->RemoveHistorySlot(mFavouritePath);
    SelectPage(kFavourites);
}

// ---- Where the user was, from one run to the next

std::vector<std::pair<std::string, std::string>> BrowserForm::GetPathSettings() const {
    const auto setting = [](const std::string& what) { return "Browser Current " + what + " Path"; };
    // Each pair holds the key of a history and the name of the setting that stores its current
    // place.
    std::vector<std::pair<std::string, std::string>> roots = {{kDisks, setting("Files")}};
    for (const LibraryPage& page : kLibraryPages)
        roots.emplace_back(page.GetLabel(), setting(page.ofUser ? page.GetLabel() : page.name));
    // These settings go by number, so a stored place belongs to whichever favourite has that
    // number when it is read.
    for (int32_t number = 1; number <= mFavourites.GetCount(); ++number)
        roots.emplace_back(mFavourites.Get(number)->path, setting("Favorite " + std::to_string(number)));
    return roots;
}

void BrowserForm::LoadPlaces() {
    mFavourites.Load();
    int32_t last = 0;
    GlobalSettings().ReadInt(kLastFavouriteName, 0, last);
    if (const BrowserFavorite* favourite = mFavourites.Get(last)) mFavouritePath = favourite->path;
    // The favourites have to be loaded by now, since their settings are listed from them.
    for (const auto& [root, setting] : GetPathSettings()) {
        std::string text;
        GlobalSettings().ReadString(setting.c_str(), "", text);
        // The place becomes the first entry of its history. Elements are separated by line breaks
        // because a top-level text may itself contain slashes.
        if (!text.empty()) mpTree->PushHistory(root, SplitItemPath(text, '\n'));
    }
}

void BrowserForm::SavePlaces() {
    mFavourites.Load();
    GlobalSettings().WriteInt(kLastFavouriteName, mFavourites.FindNumber(mFavouritePath));
    for (const auto& [root, setting] : GetPathSettings()) {
        std::string text;
        for (const std::string& element : mpTree->GetCurrentPath(root)) text += (text.empty() ? "" : "\n") + element;
        // A root without a history leaves its stored place untouched.
        if (!text.empty()) GlobalSettings().WriteString(setting.c_str(), text);
    }
}
