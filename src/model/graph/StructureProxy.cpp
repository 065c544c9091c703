/*
 * Refers to a structure by module id and, inside a core cell, by the id of a macro's structure.
 * Read restores only the ids, Resolve then finds the module, and GetStructure looks up the core
 * structure anew on each call.
 */
#include "model/graph/StructureProxy.h"

#include "core/model/Instrument.h"
#include "gp/BinaryStream.h"
#include "model/graph/K5XData.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

StructureProxy::StructureProxy(TSModul* module)
    : mIsCoreCell(module->IsCoreCell()), mpModule(module), mModuleId(module->mId) {}

StructureProxy::StructureProxy(TSModul* cell, const ZA::SDI::Structure& structure) : StructureProxy(cell) {
    if (structure.HasOwnerModule()) mCoreInstrumentId = structure.GetId();
}

// With a module at hand only a core cell whose structure can't be found is unresolved; without
// one, any id from 0 up is. An empty proxy needs nothing.
bool StructureProxy::NeedsResolve() const { return mpModule ? mIsCoreCell && !GetStructure() : mModuleId >= 0; }

int32_t StructureProxy::Resolve(TEnsemble* ensemble) {
    if (!NeedsResolve()) return 0;
    if (!mpModule)
        mpModule = ensemble->mRoot->FindById(mModuleId, mIsCoreCell ? TSModul::kCoreCells : TSModul::kStructures);
    if (!NeedsResolve()) return 0;
    // Reset also clears the id, so a failure is reported once and the next call returns 0.
    Reset();
    return -1;
}

ZA::SDI::Structure StructureProxy::GetStructure() const {
    if (!mpModule || !mpModule->mpK5XData) return {};
    const ZA::SDI::Instrument& instrument = mpModule->mpK5XData->mInstrument;
    if (mCoreInstrumentId <= 0) return instrument.GetRootStructure();
    const ZA::SDI::Structure found = mpModule->mpEnsemble->FindCoreInstrument(mCoreInstrumentId);
    // The lookup spans the whole ensemble, so a match counts only if it belongs to this cell's
    // instrument.
    return found && &found.Get()->mInstrument == instrument.Get() ? found : ZA::SDI::Structure();
}

void StructureProxy::Read(ZA::GP::BinaryStream& stream) {
    Reset();
    // The leading number, written as 1, is skipped; without this read the three fields after it
    // would shift.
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
           mCoreInstrumentId == other.mCoreInstrumentId;
}
