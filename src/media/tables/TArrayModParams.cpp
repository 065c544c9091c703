#include "media/tables/TArrayModParams.h"

#include <algorithm>
#include <utility>

#include "engine/AudioEngine.h"
#include "media/tables/TRealArray.h"
#include "model/graph/TSModul.h"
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
    const StoredCells cells = backupData ? kStored : isInFile ? kInFile : kNowhereElse;
    out.WriteStr(table ? TStr(table->fileName.GetPath()) : TStr()).WriteInt32(cells).WriteInt32(mReserved);
    out.WriteInt32(interpolType).WriteInt32(clip);
    if (cells == kInFile) return;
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
    backupData = cells != kInFile && cells != kNowhereElse;
    clip = clipping;
    if (cells != kInFile) in.ReadInt32(hasData);

    StreamedFile& known = mOwner->mpEnsemble->mStreamedTables[path.Text()];
    TRealArray* table = hasData ? ReadImage(in, path, known) : nullptr;
    if (!hasData) table = TRealArray::FindByPath(known.name.GetPath(), *mOwner->mpEnsemble);
    if (!hasData && !table) table = TRealArray::FindByPath(path, *mOwner->mpEnsemble);
    if (table) {
        mOwner->mpTable = table;
        table->Register(mOwner);
        known = {table->fileName, known.isFromFile && !hasData};
    } else if (!backupData && !path.IsEmpty()) {
        ZA::GP::FileName name(path.Text());
        name.DetectKind();
        known.isFromFile = TRealArray::LoadForModule(name, mOwner) != nullptr;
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
    TRealArray* const table = known.isFromFile ? TRealArray::FindByPath(path, *mOwner->mpEnsemble) : nullptr;
    if (!table) return TRealArray::Enter(std::move(stored));
    table->TakeOver(*stored);
    return table;
}

// ---- Undo

const TRealArray* TArrayModParams::GetUndoCopy() const {
    if (mReplaced) return mReplaced.get();
    return mOwner->mpTable && mOwner->mpTable->HasUndo() ? mOwner->mpEnsemble->tableUndoCopy : nullptr;
}

bool TArrayModParams::IsNext(bool redo) const {
    const TRealArray* const copy = GetUndoCopy();
    return copy && copy->IsNext(redo);
}

bool TArrayModParams::Undo() {
    if (!mReplaced) return mOwner->mpTable && mOwner->mpTable->Undo();
    const bool wasUndone = mReplaced->IsUndone();
    TRealArray::Enter(std::move(mReplaced))->AttachTo(mOwner);
    if (mReplaced) mReplaced->SetUndone(!wasUndone);
    return true;
}

void TArrayModParams::KeepForUndo() {
    const TRealArray* const table = mOwner->mpTable;
    mReplaced.reset(table ? table->CopyRegion(0, table->sizeX, 0, table->sizeY) : nullptr);
}

void TArrayModParams::ForgetReplacement() { mReplaced = nullptr; }

void TArrayModParams::ReleaseTable() {
    KeepForUndo();
    if (mOwner->mpTable) mOwner->mpTable->DetachModule(mOwner);
}
