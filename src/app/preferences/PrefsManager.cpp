/*
 * Puts the preference pages into a paged dialog, refreshes them when a page is shown, and after
 * closing does the work that had to wait.
 */
#include "app/preferences/PrefsManager.h"

#include "app/Folders.h"
#include "app/controller/TKalvoro.h"
#include "gp/Settings.h"
#include "pvx/base/ControlEvents.h"
#include "resources/FormIds.h"

PrefsManager::PrefsManager(TKalvoro& app) : mApp(app), mDirectories(app), mCpu(app), mOptions(app) {
    CreatePages(app.GetResourceManager(), FormId::kPreferencesHeader,
                {{kDirectories, &mDirectories, FormId::kPreferencesDirectories},
                 {kCpuUsage, &mCpu, FormId::kPreferencesCpu},
                 {kOptions, &mOptions, FormId::kPreferencesOptions}});
}

void PrefsManager::OnPageShown() {
    for (PrefPage* page : std::initializer_list<PrefPage*>{&mDirectories, &mCpu, &mOptions}) page->Refresh();
}

void PrefsManager::Show() {
    Run("Preferences", mApp.GetMainWindow(), false);
    // Saved before the flush, so that whatever this puts into the settings is written out with
    // them.
    SaveLibraryFolders();
    GlobalSettings().Flush();
    // One rescan after closing covers any number of library moves made in the dialog.
    if (mDirectories.HasLibraryChanged()) mApp.RescanLibraries();
    mApp.SetBrowserSnapOnTop(mOptions.WantsOnTop());
}

bool PrefsManager::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    // Everything but a click on the close button is left to the base class.
    if (controlId != kClose || event != ZA::PVX::kChanged) return PagedDialog::OnControlEvent(controlId, event, data);
    CloseOk();
    return true;
}
