/*
 * Opens a file for typed reading or writing; on failure it closes the storage, then throws with
 * path and purpose.
 */
#include "tools/TFile.h"

#include "tools/TMessageText.h"

void TFile::OpenRead(const ZA::GP::FileName& name) { OpenOrThrow(name, kRead, "reading"); }
void TFile::OpenWrite(const ZA::GP::FileName& name) { OpenOrThrow(name, kWrite, "writing"); }

void TFile::OpenOrThrow(const ZA::GP::FileName& name, Mode mode, const char* purpose) {
    if (Open(name, mode)) return;
    Close();
    ThrowError("Can not open file '" + name.GetShownPath() + "' for " + purpose + "!");
}
