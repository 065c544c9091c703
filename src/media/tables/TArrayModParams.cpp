/*
 * Ties a module to the table that it plays: exchanging it, writing it into a document and reading
 * it back, and finding the table's last step in the history. Modules share a table through
 * SetTable, which keeps the owning pointer, the module's plain pointer and the table's client list
 * in step. Write and Read must handle the same fields in the same order, and they rely on state
 * shared across one document: the tables' written flags and the ensemble's map of streamed tables.
 */
#include "media/tables/TArrayModParams.h"

#include <algorithm>
#include <utility>

#include "engine/AudioEngine.h"
#include "media/tables/TRealArray.h"
#include "media/tables/TableCommand.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TInOut.h"

TArrayModParams::TArrayModParams(TSModul* owner) : mOwner(owner) {}
TArrayModParams::~TArrayModParams() = default;

void TArrayModParams::CopyFrom(const TArrayModParams& other) {
    backupData = other.backupData;
    interpolType = other.interpolType;
    clip = other.clip;
    mReserved = other.mReserved;
}

// The flag changes under the lock, so no block is computed while it does. The kernel is updated
// after that, and only for a module that has its memory.
void TArrayModParams::SetSuspended(bool on) {
    if (on == mSuspended) return;
    {
        const EnsembleLock lock(*mOwner->mpEnsemble, kGuiContext);
        mSuspended = on;
    }
    if (mOwner->mpMem) mOwner->mpEnsemble->mAudioEngine->UpdateModuleKernel(mOwner, true);
}

bool TArrayModParams::IsSuspended() const { return mSuspended || !mOwner->mpTable; }

// What a document says of the cells. Those that no file has are stored also when the user doesn't want that.
enum StoredCells : int32_t { kInFile, kStored, kNowhereElse };

// The cells of a table that several modules share go with the first of them.
void TArrayModParams::Write(TInOut& out) const {
    TRealArray* table = mOwner->mpTable;
    const bool isInFile = !table || (!table->isStored && !table->unsaved && !table->changed && table->HasItsFile());
    // A table with unsaved cells and backupData off gives kNowhereElse: the cells are written all
    // the same, and Read still restores backupData as false.
    const StoredCells cells = backupData ? kStored : isInFile ? kInFile : kNowhereElse;
    out.WriteStr(table ? table->fileName.GetPath() : missingFile).WriteInt32(cells).WriteInt32(mReserved);
    out.WriteInt32(interpolType).WriteInt32(clip);
    if (cells == kInFile) return;
    // A second module with the same table writes 0 here and no cells. When read, it finds the
    // table that the first one brought in.
    const bool hasData = table && !table->writtenToStream;
    out.WriteInt32(hasData);
    if (!hasData) return;
    table->WriteStream(out);
    table->writtenToStream = true;
}

void TArrayModParams::Read(TInOut& in) {
    TStr path;
    int32_t cells, clipping, hasData = 0;
    in.ReadStr(path).ReadInt32(cells).ReadInt32(mReserved).ReadInt32(interpolType).ReadInt32(clipping);
    interpolType = std::clamp<int32_t>(interpolType, kNoInterpolation, kAlongBoth);
    // A value other than kInFile and kNowhereElse counts as stored, and Read then expects the data
    // flag to follow.
    backupData = cells != kInFile && cells != kNowhereElse;
    clip = clipping;
    if (cells != kInFile) in.ReadInt32(hasData);

    // A table may get another name on its way in, so the map leads from the path in the document
    // to the name it has now. This is a reference: what is assigned below is what later modules of
    // the stream find.
    StreamedFile& known = mOwner->mpEnsemble->mStreamedTables[path.Text()];
    TRealArray* table = hasData ? ReadImage(in, path, known) : nullptr;
    if (!hasData) table = TRealArray::FindByPath(known.name.GetPath(), *mOwner->mpEnsemble);
    if (!hasData && !table) table = TRealArray::FindByPath(path, *mOwner->mpEnsemble);
    if (table) {
        SetTable(table->Share());
        // Once cells came from the stream the mark for a file is dropped, so a later image under
        // this path doesn't take over the table.
        known = {table->fileName, known.isFromFile && !hasData};
    } else if (!path.IsEmpty()) {
        ZA::GP::FileName name(path.Text());
        name.SetKindFromExtension();
        known.isFromFile = TRealArray::LoadForModule(name, mOwner) != nullptr;
        if (!known.isFromFile) missingFile = path.Text();
    }
}

// Stored cells are newer than the file that an earlier module of the same stream was read from.
TRealArray* TArrayModParams::ReadImage(TInOut& in, const TStr& path, const StreamedFile& known) {
    auto stored = std::make_unique<TRealArray>(mOwner->mpEnsemble);
    stored->ReadStream(in);
    stored->fileName.SetPath(path.Text());
    stored->fileName.SetKindFromExtension();
    stored->changed = false;
    stored->unsaved = !path.IsEmpty();  // nobody knows whether the table's own file has them too
    // Taking the cells over into the table that is there already lets the modules that share it
    // follow. Entering a second table would part them.
    TRealArray* const table = known.isFromFile ? TRealArray::FindByPath(path, *mOwner->mpEnsemble) : nullptr;
    if (!table) return TRealArray::Enter(std::move(stored));
    table->TakeOver(*stored);
    return table;
}

// ---- Another table

// Whoever took the name meanwhile, by saving a table under it, keeps it.
std::shared_ptr<TRealArray> TArrayModParams::SetTable(std::shared_ptr<TRealArray> table) {
    // The module leaves its old table first: FindByPath passes over tables without clients, so a
    // table that only this module used no longer holds the name. The new one isn't a client's yet
    // either and can't find itself.
    if (mTable) std::erase(mTable->clients, mOwner);
    if (table && table->clients.empty() && TRealArray::FindByPath(table->fileName.GetPath(), *mOwner->mpEnsemble))
        table->TakeFreeName();
    if (table) table->clients.push_back(mOwner);
    const EnsembleLock lock(*mOwner->mpEnsemble, kGuiContext);  // an Event Table has no kernel to wait for
    mOwner->mpTable = table.get();
    // After the swap the parameter holds the old table. It goes back to the caller, so it isn't
    // destroyed under the lock.
    mTable.swap(table);
    return table;
}

void TArrayModParams::ReleaseTable() {
    if (mTable || !missingFile.empty()) TableCommand::GiveTable("Clear Table", *mOwner, nullptr);
}

// Looks through the newest step only, from the back of the list. A group in the undo list is met
// end first and left at its beginning; in the redo list it is the other way round. The command
// that closes the group is still examined before the loop stops. An empty list gives false.
bool TArrayModParams::IsLastStep(bool undone) const {
    const CommandManager& history = *mOwner->mpEnsemble->mCommandManager;
    const std::list<BaseCommand*>& commands = undone ? history.mRedoList : history.mUndoList;
    const int32_t otherEnd = undone ? BaseCommand::kGroupEnd : BaseCommand::kGroupBegin;
    for (auto command = commands.rbegin(); command != commands.rend(); ++command) {
        const auto* const edit = dynamic_cast<const TableCommand*>(*command);
        if (edit && edit->IsAbout(*mOwner)) return true;
        if ((*command)->mGroupMark == BaseCommand::kAlone || (*command)->mGroupMark == otherEnd) break;
    }
    return false;
}

void TArrayModParams::Undo() {
    if (IsLastStep(false))
        mOwner->mpEnsemble->Undo();
    else if (IsLastStep(true))
        mOwner->mpEnsemble->Redo();
}
