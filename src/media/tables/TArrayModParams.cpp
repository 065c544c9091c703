#include "media/tables/TArrayModParams.h"

#include <algorithm>
#include <utility>

#include "engine/AudioEngine.h"
#include "media/tables/TRealArray.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TInOut.h"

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

// The cells of a table that several modules share go with the first of them.
void TArrayModParams::Write(TInOut& out) const {
    TRealArray* table = mOwner->mpTable;
    out.WriteStr(table ? TStr(table->fileName.GetPath()) : TStr()).WriteInt32(backupData).WriteInt32(mReserved);
    out.WriteInt32(interpolType).WriteInt32(clip);
    if (!backupData) return;
    const bool hasData = table && !table->writtenToStream;
    out.WriteInt32(hasData);
    if (!hasData) return;
    table->WriteStream(out);
    table->writtenToStream = true;
}

void TArrayModParams::Read(TInOut& in) {
    TStr path;
    int32_t backup, clipping, hasData = 0;
    in.ReadStr(path).ReadInt32(backup).ReadInt32(mReserved).ReadInt32(interpolType).ReadInt32(clipping);
    interpolType = std::clamp<int32_t>(interpolType, kNoInterpolation, kAlongBoth);
    backupData = backup;
    clip = clipping;
    if (backupData) in.ReadInt32(hasData);
    if (hasData) {
        ReadImage(in, path);
    } else if (TRealArray* table = TRealArray::FindByPath(path, *mOwner->mpEnsemble)) {
        Attach(table);
    } else if (!backupData && !path.IsEmpty()) {
        ZA::GP::FileName name(path.Text());
        name.DetectKind();
        if (TRealArray* loaded = TRealArray::LoadForModule(name, mOwner)) loaded->loadedByStream = true;
    }
}

// A table of that name that was in use before keeps its cells: they may have been edited since. Stored cells are newer
// than a file that an earlier module of the same stream has loaded.
void TArrayModParams::ReadImage(TInOut& in, const TStr& path) {
    auto stored = std::make_unique<TRealArray>(mOwner->mpEnsemble);
    stored->ReadStream(in);
    stored->fileName.SetPath(path.Text());
    TRealArray* table = TRealArray::FindByPath(path, *mOwner->mpEnsemble);
    if (table && std::exchange(table->loadedByStream, false)) table->TakeOver(*stored);
    Attach(table ? table : stored.release());
}

void TArrayModParams::Attach(TRealArray* table) {
    mOwner->mpTable = table;
    table->Register(mOwner);
}
