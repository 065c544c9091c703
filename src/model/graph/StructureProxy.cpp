#include "model/graph/StructureProxy.h"

#include "gp/BinaryStream.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

StructureProxy::StructureProxy(TSModul* module)
    : mIsCoreCell(module->IsCoreCell()), mpModule(module), mModuleId(module->mId) {}

bool StructureProxy::NeedsResolve() const {
    if (!mpModule) return mModuleId >= 0;
    return mIsCoreCell && !mInstrumentHandle && mCoreInstrumentId > 0;
}

int32_t StructureProxy::Resolve(TEnsemble* ensemble) {
    if (mModuleId < 0 || mpModule) return 0;
    mpModule = ensemble->mRoot->FindById(mModuleId, mIsCoreCell ? TSModul::kCoreCells : TSModul::kStructures);
    if (mpModule) return 0;
    mModuleId = mCoreInstrumentId = -1;
    return -1;
}

void StructureProxy::Read(ZA::GP::BinaryStream& stream) {
    Reset();
    stream.ReadInt32();
    mIsCoreCell = stream.ReadInt32();
    mModuleId = stream.ReadInt32();
    mCoreInstrumentId = stream.ReadInt32();
}

void StructureProxy::Write(ZA::GP::BinaryStream& stream) const {
    stream.WriteInt32(1);
    stream.WriteInt32(mIsCoreCell);
    stream.WriteInt32(mpModule ? mpModule->mId : mModuleId);
    stream.WriteInt32(mCoreInstrumentId);
}

bool StructureProxy::operator==(const StructureProxy& other) const {
    return mIsCoreCell == other.mIsCoreCell && mpModule == other.mpModule && mModuleId == other.mModuleId &&
           mInstrumentHandle == other.mInstrumentHandle && mCoreInstrumentId == other.mCoreInstrumentId;
}
