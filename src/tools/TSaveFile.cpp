/*
 * Writes a new file next to the target and swaps it in at the end. The constructor clears old
 * leftovers and opens the temporary file, the caller writes, and Commit syncs, closes, copies the
 * backup and replaces the target, in that order. While mTemporary holds a path, the destructor
 * deletes that file.
 */
#include "tools/TSaveFile.h"

#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdio>

#include "platform/Files.h"
#include "resources/MessageIds.h"
#include "tools/TMessageText.h"

namespace {

// Of programs that were killed while they saved.
void RemoveLeftovers(const std::string& folder) {
    platform::FolderReader files(folder);
    for (platform::FolderReader::Entry file; files.Next(file);) {
        int process = 0, count = 0, length = 0;
        // %n is stored only when the whole pattern matched; else length stays 0 and the name is
        // passed over, as it is when more text follows.
        std::sscanf(file.name.c_str(), "~saving-%9d-%9d.tmp%n", &process, &count, &length);
        const bool isTemporary = length == static_cast<int>(file.name.size()) && process > 0;
        // Signal 0 merely asks whether the process exists. Any error but ESRCH leaves the file
        // alone, since the process may run under another user.
        if (isTemporary && kill(process, 0) != 0 && errno == ESRCH) platform::RemoveFile(folder + file.name);
    }
}

ZA::GP::FileName TemporaryBeside(ZA::GP::FileName name) {
    static std::atomic<int32_t> count = 0;
    // Follows links first, so that the file lands in the folder of the real target and not in that
    // of the link.
    name.SetFolder(ZA::GP::FileName(platform::FollowLinks(name.GetPath())).GetFolder());
    name.SetFileName(TStr::ConstructFormatted("~saving-%d-%d.tmp", getpid(), ++count).Text());
    return name;
}

}  // namespace

TSaveFile::TSaveFile(const ZA::GP::FileName& target) : mTarget(target), mTemporary(TemporaryBeside(target)) {
    RemoveLeftovers(mTemporary.GetFolder());
    if (platform::IsProtected(target.GetPath()) || !Open(mTemporary, kWrite)) {
        // The destructor of this class doesn't run when its constructor throws.
        Close();
        ThrowError("Can not open file '" + target.GetShownPath() + "' for writing!");
    }
}

TSaveFile::~TSaveFile() {
    Close();
    if (!mTemporary.GetPath().empty()) mTemporary.Delete();
}

bool TSaveFile::Commit(bool keepBackup) {
    // Data must be synced before the file is closed; a failure of either throws while the target
    // is still untouched.
    const bool synced = IsOpen() && Sync();
    if (!Close() || !synced) ThrowResourceError(MessageId::kNotEnoughSpace, mTarget.GetShownPath());
    bool hasBackup = true;
    if (keepBackup && mTarget.Exists()) {
        hasBackup = platform::CopyFile(mTarget.GetPath(), GetBackupName(mTarget).GetPath());
    }
    if (!platform::ReplaceFile(mTemporary.GetPath(), mTarget.GetPath())) {
        ThrowResourceError(MessageId::kNotEnoughSpace, mTarget.GetShownPath());
    }
    // Tells the destructor that there is nothing left to delete.
    mTemporary.Clear();
    return hasBackup;
}

ZA::GP::FileName TSaveFile::GetBackupName(const ZA::GP::FileName& target) {
    ZA::GP::FileName backup = target;
    backup.SetBaseName("Backup of " + target.GetBaseName());
    return backup;
}
