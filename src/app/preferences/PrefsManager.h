#pragma once

#include "app/PagedDialog.h"
#include "app/preferences/PrefPages.h"

// The preferences window.
class PrefsManager : public PagedDialog {
public:
    enum ControlId : int32_t { kOptions = 23, kCpuUsage = 24, kDirectories = 26, kClose = 15 };

    explicit PrefsManager(TKalvoro& app);

    void Show();  // returns when it has been closed, in whichever way
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    void OnPageShown() override;

    TKalvoro& mApp;
    PrefDirectoriesForm mDirectories;
    PrefCpuForm mCpu;
    PrefOptionsForm mOptions;
};
