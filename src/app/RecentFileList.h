#pragma once

#include <deque>
#include <string>
#include <vector>

#include "gp/FileName.h"
#include "uia/HMenu.h"

// The ensembles opened last, newest first, in a submenu of the File menu. All programs that run
// share the list in the settings.
class RecentFileList {
public:
    static constexpr size_t kMaxEntries = 8;

    void Attach(const ZA::UIA::HMenu& mainMenu);
    void Load();
    void Add(const ZA::GP::FileName& file);
    void RefreshMenu();
    std::vector<std::string> GetShownNames() const;
    const ZA::UIA::HMenu& GetMenu() const { return mMenu; }

    std::deque<ZA::GP::FileName> mEntries;

private:
    void AddLibrary();
    void Save() const;

    ZA::UIA::HMenu mMenu;
};
