/*
 * Undoes and redoes table changes by exchange: Do swaps what the command holds with what the
 * document has, so running it again goes back. With mModule null, the state of mTable is exchanged
 * with mState; otherwise the module's table and its missing file name trade places with those in
 * the command.
 */
#include "media/tables/TableCommand.h"

#include <utility>

#include "media/tables/TArrayModParams.h"
#include "model/DocumentHost.h"
#include "model/RefreshFlags.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"

TableCommand::TableCommand(const char* name, std::shared_ptr<TRealArray> table, TableState before)
    : BaseCommand(name), mTable(std::move(table)), mState(std::move(before)) {}

TableCommand::TableCommand(const char* name, TSModul& module, std::shared_ptr<TRealArray> table)
    : BaseCommand(name), mTable(std::move(table)), mModule(&module) {}

// A module that is being read is no step of its own.
void TableCommand::GiveTable(const char* name, TSModul& module, std::shared_ptr<TRealArray> table) {
    TEnsemble& ensemble = *module.mpEnsemble;
    RunCommand(std::unique_ptr<TableCommand>(new TableCommand(name, module, std::move(table))),
               ensemble.mLoadState == TEnsemble::kLoading ? nullptr : ensemble.mCommandManager);
}

void TableCommand::Do() {
    if (!mModule) return mTable->Exchange(mState);
    mModule->mpArrayParams->SetSuspended(true);
    // SetTable gives back the table it replaces: if the module has A and the command B, afterwards
    // the module has B and the command A.
    mTable = mModule->mpArrayParams->SetTable(std::move(mTable));
    mMissingFile.swap(mModule->mpArrayParams->missingFile);
    mModule->RefreshPanelViews(kRefreshAllAndLayout);
    mModule->ApplyTableParams(false);
    mModule->SendDerivedOutputs(kGuiContext);
    mModule->mpArrayParams->SetSuspended(false);
    mModule->mpEnsemble->mApp->SelectModule(mModule, false);
}

// A table that a module has counts as nothing.
int64_t TableCommand::GetSize() const {
    // A module command counts its table only while that has no clients: 1000 cells make 4000
    // bytes.
    const bool isHeld = mModule && mTable && mTable->clients.empty();
    return std::ssize(isHeld ? mTable->data : mState.cells) * int64_t{sizeof(float)};
}

bool TableCommand::IsAbout(const TSModul& module) const {
    return mModule ? mModule == &module : mTable.get() == module.mpTable;
}
