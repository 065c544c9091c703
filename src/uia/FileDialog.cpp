/*
 * Turns the added groups of file kinds into filters for the platform's file dialog, and its answer
 * into a path with a kind. Run clears the old result and hands over to RunFile or RunFolder.
 * RunFile has BuildFilterEntries fill mEntries and makes one filter for each entry in the same
 * order, so that the filter index of the answer finds its entry again. The kind chosen in a save
 * stays in mChosenKind for the next run.
 */
#include "uia/FileDialog.h"

#include <algorithm>

#include "gp/Settings.h"
#include "uia/WindowBase.h"
#include "uia/display/dialogs/Dialogs.h"

namespace ZA::UIA {

using GP::FileKind;
using GP::FileKindGroup;
using GP::FileName;

// Also forgets the kind chosen last, so nothing is preselected in the next run.
void FileDialog::Reset() { *this = FileDialog(); }

bool FileDialog::Run(int32_t mode, WindowBase* parent) {
    // Cleared before asking, so a cancelled run leaves no path from an earlier one.
    result.Clear();
    switch (mode) {
        case kOpen: return RunFile(false, parent);
        case kSave: return RunFile(true, parent);
        case kFolder: return RunFolder(parent);
        default: return false;
    }
}

// Opening: each group as a whole, then its single kinds where there are several, all files last. Saving: single kinds.
int32_t FileDialog::BuildFilterEntries(bool save) {
    int32_t preselected = -1;
    mEntries.clear();
    FileKindGroup* const allFiles = GetStandardFileKindGroup(GP::kAllFilesGroup);
    // The index is taken before the entry is appended, and a later match replaces an earlier one.
    // Opening with a group of kinds A and B gives the entries group, A, B; with A chosen before,
    // the group matches at 0 through its first kind, then A itself at 1, and 1 stays.
    const auto add = [&](FileKindGroup* group, FileKind* kind) {
        if (mChosenKind && kind == mChosenKind) preselected = int32_t(mEntries.size());
        mEntries.push_back({group, kind, save});
    };
    bool offersAll = false;
    for (FileKindGroup* given : mFilters) {
        FileKindGroup* const group = FileKindGroupOrDefault(given);
        offersAll |= group == allFiles;
        if (!save && group != allFiles && !group->mMembers.empty()) add(group, group->mMembers.front());
    }
    for (FileKindGroup* given : mFilters) {
        FileKindGroup* const group = FileKindGroupOrDefault(given);
        // When opening, a group with one kind is already covered by its group entry. A save needs
        // one definite kind, so all files are not offered there.
        if (group == allFiles || (!save && group->mMembers.size() < 2)) continue;
        for (FileKind* kind : group->mMembers) add(nullptr, kind);
    }
    if (!save && offersAll) mEntries.push_back({allFiles, nullptr, false});
    return preselected;
}

bool FileDialog::RunFile(bool save, WindowBase* parent) {
    platform::FileQuestion question;
    question.save = save;
    question.title = mTitle;
    // Without a match, -1 becomes 0 and the first filter is selected.
    question.filter = std::max(0, BuildFilterEntries(save));
    for (const Entry& entry : mEntries) {
        platform::FileFilter& filter = question.filters.emplace_back();
        const std::string& singular = entry.group ? entry.group->mSingular : entry.kind->mSingular;
        filter.name = entry.singular ? singular : entry.group ? entry.group->mPlural : entry.kind->mPlural;
        const std::vector<FileKind*> kinds = entry.group ? entry.group->mMembers : std::vector<FileKind*>{entry.kind};
        for (const FileKind* kind : kinds) {
            for (const std::string& extension : kind->mExtensions) filter.extensions.push_back(extension);
        }
    }
    // Without a path of its own the dialog starts where the last one for such files ended.
    const std::string memory = "Last Folder " + (mEntries.empty()        ? std::string()
                                                 : mEntries.front().kind ? mEntries.front().kind->mSingular
                                                                         : "");
    // A path that was set wins over the remembered folder. The first entry names the memory; its
    // kind is null only when all files are the sole entry, since they come last.
    if (initialPath.GetType() != FileName::kNone) {
        question.folder = initialPath.GetFolder();
    } else {
        GlobalSettings().ReadString(memory.c_str(), "", question.folder, GP::kUserScope);
    }
    if (initialPath.GetType() == FileName::kFile) question.name = initialPath.GetFileName();

    const bool confirmed = platform::AskFile(parent ? parent->GetHwnd() : nullptr, question);
    // Reset before the check, so cancelling or opening also drops the earlier choice.
    mChosenKind = nullptr;
    if (!confirmed) return false;
    result.SetPath(question.path);
    GlobalSettings().WriteString(memory.c_str(), result.GetFolder());
    if (!save) {
        result.DetectKind();
        return true;
    }
    // The index comes back from the dialog, so it is checked. Outside the list the kind stays
    // null.
    if (question.filter >= 0 && size_t(question.filter) < mEntries.size())
        mChosenKind = mEntries[size_t(question.filter)].kind;
    result.SetKind(mChosenKind);
    return true;
}

bool FileDialog::RunFolder(WindowBase* parent) {
    std::string folder = initialPath.GetFolder();
    // The string goes in as the starting folder and comes back as the chosen one.
    if (!platform::AskFolder(parent ? parent->GetHwnd() : nullptr, mTitle, folder)) return false;
    result.SetFolder(folder);
    result.SetKind(GetStandardFileKind(GP::kDirectoryKind));
    return true;
}

}  // namespace ZA::UIA
