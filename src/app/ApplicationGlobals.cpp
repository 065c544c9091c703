/*
 * Sets up and releases what the whole program shares, with one flag that turns a second call of
 * either function into nothing.
 */
#include "app/ApplicationGlobals.h"

#include "app/Folders.h"
#include "pvx/resources/ResourceManager.h"
#include "uia/display/dialogs/Dialogs.h"
#include "views/pictures/SharedFonts.h"

static bool sInitialised = false;

void InitApplicationGlobals(ZA::PVX::ResourceManager& resources) {
    if (sInitialised) return;
    constexpr uint32_t kEditorMap = 1100;
    resources.AddMaps(kEditorMap, kEditorMap);
    LoadSharedFonts(resources);
    LoadLibraryFolders();
    // Has to follow LoadLibraryFolders, which sets the folder that is registered here.
    platform::SetProgramPlace("Library", GetSystemLibraryFolder().GetFolder());
    sInitialised = true;
}

void ReleaseApplicationGlobals(ZA::PVX::ResourceManager& resources) {
    if (!sInitialised) return;
    SaveLibraryFolders();
    ReleaseSharedFonts(resources);
    sInitialised = false;
}
