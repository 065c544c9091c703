#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "gp/FileName.h"

namespace ZA::UIA {

class WindowBase;

// Asks for a file to open, a file to save to, or a folder. Set it up, run it, read the result.
class FileDialog {
public:
    enum Mode : int32_t { kOpen, kSave, kFolder };

    void Reset();
    void SetTitle(const char* text) { mTitle = text ? text : ""; }
    void SetPath(const ZA::GP::FileName& path) { initialPath = path; }  // a file's name is filled in
    void AddFilter(ZA::GP::FileKindGroup* group) { mFilters.push_back(group); }

    // True when the user confirmed: result holds the path and its kind. A save asks before it overwrites, and runs
    // again with the kind that was chosen last.
    bool Run(int32_t mode, WindowBase* parent);

    ZA::GP::FileName result;
    ZA::GP::FileName initialPath;

private:
    struct Entry {
        ZA::GP::FileKindGroup* group;  // null: a single kind
        ZA::GP::FileKind* kind;
        bool singular;
    };

    bool RunFile(bool save, WindowBase* parent);
    bool RunFolder(WindowBase* parent);
    int32_t BuildFilterEntries(bool save);  // index of the preselected one, -1 without

    std::string mTitle;
    std::vector<ZA::GP::FileKindGroup*> mFilters;
    std::vector<Entry> mEntries;
    ZA::GP::FileKind* mChosenKind = nullptr;
};

}  // namespace ZA::UIA
