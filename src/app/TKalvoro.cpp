/*
 * Serves as the view host from construction to destruction and makes the ensemble, which is
 * deleted before the host is withdrawn.
 */
#include "app/TKalvoro.h"

#include "app/RecentFileList.h"
#include "model/instruments/TEnsemble.h"

TKalvoro::TKalvoro() { SetViewHost(this); }

TKalvoro::~TKalvoro() {
    delete mpEnsemble;
    SetViewHost(nullptr);
}

bool TKalvoro::CreateEnsemble() {
    mpEnsemble = new TEnsemble(this);
    return true;
}
