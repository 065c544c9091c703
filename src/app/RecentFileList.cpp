#include "app/RecentFileList.h"

#include <algorithm>

#include "app/Folders.h"
#include "gp/DirectoryIterator.h"
#include "gp/Settings.h"
#include "views/Command.h"
#include "views/FileKinds.h"

using ZA::GP::FileName;

static std::string SettingName(size_t entry) { return "File" + std::to_string(entry + 1); }

void RecentFileList::Attach(const ZA::UIA::HMenu& mainMenu) {
    if (mAttached) return;
    mMenu = mainMenu.FindSubmenuOf(Command::kFirstRecentFile);
    Load();
    mAttached = true;
}

void RecentFileList::Detach() {
    if (!mAttached) return;
    mMenu = {};
    Save();
    mAttached = false;
}

void RecentFileList::Load() {
    for (size_t i = 0; i < kMaxEntries; ++i) {
        std::string path;
        if (GlobalSettings().ReadString(SettingName(i).c_str(), "", path) && !path.empty()) mEntries.emplace_back(path);
    }
    if (mEntries.empty()) AddLibrary();
}

// A first start offers what comes with the program.
void RecentFileList::AddLibrary() {
    if (GetTemplateEnsemble().Exists()) mEntries.push_back(GetTemplateEnsemble());
    ZA::GP::DirectoryIterator ensembles(GetProgramFileKind(kEnsembleKind), GetFactoryFolder(kEnsembleFolder), false);
    FileName file;
    while (mEntries.size() < kMaxEntries && ensembles.Next(file)) mEntries.push_back(file);
}

void RecentFileList::Save() const {
    for (size_t i = 0; i < kMaxEntries; ++i) {
        if (i < mEntries.size())
            GlobalSettings().WriteString(SettingName(i).c_str(), mEntries[i].GetPath());
        else
            GlobalSettings().DeleteValue(SettingName(i).c_str());
    }
}

void RecentFileList::Add(const FileName& file) {
    const auto same = std::find(mEntries.begin(), mEntries.end(), file);
    if (same != mEntries.end()) mEntries.erase(same);
    mEntries.push_front(file);
    if (mEntries.size() > kMaxEntries) mEntries.pop_back();
}

// "/.../Kit.ens": the folders between are left out where that saves more than it takes.
static std::string ShownPath(const FileName& file) {
    std::string path = file.GetShownPath();
    const size_t first = path.find('/'), last = path.rfind('/');
    if (first != std::string::npos && first + 5 < last) path.replace(first + 1, last - first - 1, "...");
    return path;
}

void RecentFileList::RefreshMenu() {
    for (size_t i = 0; i < mEntries.size(); ++i) {
        const int32_t command = Command::kFirstRecentFile + static_cast<int32_t>(i);
        const std::string text = ShownPath(mEntries[i]);
        if (mMenu.FindItemPosition(command) < 0)
            mMenu.InsertItem(-1, text.c_str(), command);
        else
            mMenu.SetItemText(command, text.c_str());
    }
    for (size_t i = mEntries.size(); i < kMaxEntries; ++i) {
        const int32_t position = mMenu.FindItemPosition(Command::kFirstRecentFile + static_cast<int32_t>(i));
        if (position < 0) break;
        mMenu.DeleteItem(position);
    }
}
