#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "platform/MessageBox.h"

// The dialogs that the layer draws itself. Each returns when the user has answered. Paths are the program's own.
namespace platform {

class SystemWindow;

struct FileFilter {
    std::string name;                     // "Audio Files"
    std::vector<std::string> extensions;  // "wav"; "*" for every file
};

struct FileQuestion {
    bool save = false;
    std::string title;
    std::vector<FileFilter> filters;
    int32_t filter = 0;  // the one to start with, and the one chosen
    std::string folder;  // where to start; empty: where the last dialog ended
    std::string name;    // proposed
    std::string path;    // the answer
};

// Opening: an existing file. Saving: the filter's extension is added to a name without one, and an existing file is
// replaced only when the user says so.
bool AskFile(SystemWindow* owner, FileQuestion& question);
void SetProgramPlace(const std::string& name, const std::string& folder);  // a folder shown above the user's places
bool AskFolder(SystemWindow* owner, const std::string& title, std::string& folder);
bool AskColour(SystemWindow* owner, uint32_t& colour, uint32_t (&custom)[16]);

int32_t AskMessage(const MessageBoxRequest& request);
void InstallMessageBoxes();  // as what ShowMessageBox shows
void RemoveMessageBoxes();
void ShowForeignMessages();  // those that other threads wait for; the loop calls it

}  // namespace platform
