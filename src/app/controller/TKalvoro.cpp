/*
 * Registers the controller as the view host for as long as it lives, and at its end takes down the
 * tool windows, then the ensemble, then the registration.
 */
#include "app/controller/TKalvoro.h"

#include "app/PanelWindow.h"
#include "app/RecentFileList.h"
#include "app/toolbars/ToolboxForm.h"
#include "model/instruments/TEnsemble.h"
#include "views/base/InstrumentMenuNode.h"
#include "views/panel/PanelViews.h"

TKalvoro::TKalvoro() { SetViewHost(this); }

TKalvoro::~TKalvoro() {
    DeleteToolWindows();
    delete mpEnsemble;
    SetViewHost(nullptr);
}

bool TKalvoro::CreateEnsemble() {
    mpEnsemble = new TEnsemble(this);
    return true;
}
