#pragma once

#include "tools/TFile.h"

// The one way to save a document. What is written goes to a temporary file beside the target; Commit puts it in the
// target's place once it is whole and on the disk. Until then, and whatever fails, the target stays as it was.
//
//   TSaveFile file(name);
//   WriteDocument(file);
//   file.Commit();
class TSaveFile : public TFile {
public:
    // Throws std::logic_error when no file can be made there, or the target is protected.
    explicit TSaveFile(const ZA::GP::FileName& target);
    // Without Commit the new file is thrown away.
    ~TSaveFile() override;

    // Throws std::logic_error, with a text for the user, when not everything could be written. With keepBackup the
    // old file stays as GetBackupName; returns false when that didn't work (the new file is saved all the same).
    bool Commit(bool keepBackup = false);

    static ZA::GP::FileName GetBackupName(const ZA::GP::FileName& target);

private:
    ZA::GP::FileName mTarget;
    ZA::GP::FileName mTemporary;  // empty once it is in place
};
