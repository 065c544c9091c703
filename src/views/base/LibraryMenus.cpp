/*
 * Builds the entries that panel and structure menus have in common. The two insert functions share
 * one helper, which fills a popup of its own, and they hang the result into the caller's menu. The
 * save and protect entries are added to that menu directly.
 */
#include "views/base/LibraryMenus.h"

#include "model/DocumentHost.h"
#include "model/instruments/TEnsemble.h"
#include "uia/HMenu.h"
#include "views/Command.h"

using ZA::UIA::HMenu;

static HMenu MakeLibraryMenu(const TEnsemble& ensemble, DocumentHost::Library library, const char* text,
                             int32_t command) {
    HMenu menu;
    menu.CreatePopup();
    // The separator comes only after entries of the library, so that an empty one leaves the
    // command alone, without a line above it.
    if (ensemble.mApp->BuildLibraryMenu(library, menu)) menu.InsertSeparator(-1);
    menu.InsertItem(-1, text, command);
    return menu;
}

void AppendInsertInstrumentMenu(HMenu& menu, const TEnsemble& ensemble) {
    menu.InsertSubmenu(
        -1, "Insert Instrument",
        MakeLibraryMenu(ensemble, DocumentHost::kInstrumentLibrary, "Open...", Command::kOpenInstrument));
}

void AppendInsertMacroMenu(HMenu& menu, const TEnsemble& ensemble) {
    menu.InsertSubmenu(-1, "Insert Macro",
                       MakeLibraryMenu(ensemble, DocumentHost::kMacroLibrary, "Load...", Command::kOpenMacro));
}

void AppendSaveAndProtectItems(HMenu& menu, const TEnsemble& ensemble) {
    menu.InsertItem(-1, "Sav&e Ensemble As...", Command::kSaveOwnerAs);
    // Only the change that is possible from the present state is offered.
    if (ensemble.IsProtected())
        menu.InsertItem(-1, "Set Unprotected", Command::kUnlockEnsemble);
    else
        menu.InsertItem(-1, "Set Protected", Command::kLockEnsemble);
}
