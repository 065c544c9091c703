#include "tools/TSaveFile.h"

#include <unistd.h>

#include <atomic>

#include "platform/Files.h"
#include "resources/MessageIds.h"
#include "tools/TMessageText.h"

namespace {

ZA::GP::FileName TemporaryBeside(ZA::GP::FileName name) {
    static std::atomic<int32_t> count = 0;
    name.SetFileName(TStr::ConstructFormatted("~saving-%d-%d.tmp", getpid(), ++count).Text());
    return name;
}

}  // namespace

TSaveFile::TSaveFile(const ZA::GP::FileName& target) : mTarget(target), mTemporary(TemporaryBeside(target)) {
    if (!Open(mTemporary, kWrite)) {
        Close();
        ThrowError("Can not open file '" + target.GetShownPath() + "' for writing!");
    }
}

TSaveFile::~TSaveFile() {
    Close();
    if (!mTemporary.GetPath().empty()) mTemporary.Delete();
}

bool TSaveFile::Commit(bool keepBackup) {
    const bool synced = IsOpen() && Sync();
    if (!Close() || !synced) ThrowResourceError(MessageId::kNotEnoughSpace, mTarget.GetShownPath());
    bool hasBackup = true;
    if (keepBackup && mTarget.Exists()) {
        hasBackup = platform::CopyFile(mTarget.GetPath(), GetBackupName(mTarget).GetPath());
    }
    if (!platform::ReplaceFile(mTemporary.GetPath(), mTarget.GetPath())) {
        ThrowResourceError(MessageId::kNotEnoughSpace, mTarget.GetShownPath());
    }
    mTemporary.Clear();
    return hasBackup;
}

ZA::GP::FileName TSaveFile::GetBackupName(const ZA::GP::FileName& target) {
    ZA::GP::FileName backup = target;
    backup.SetBaseName("Backup of " + target.GetBaseName());
    return backup;
}
