#pragma once

#include "model/Forward.h"

// Names a structure across saving and loading: by module id, found again when it is asked for.
class StructureProxy {
public:
    StructureProxy() = default;
    explicit StructureProxy(TSModul* module);
    StructureProxy(TSModul* cell, const ZA::SDI::Structure& structure);

    void Reset() { *this = {}; }
    bool NeedsResolve() const;
    int32_t Resolve(TEnsemble* ensemble);     // -1 when the module, or the macro in a core cell, is gone
    ZA::SDI::Structure GetStructure() const;  // in a core cell; null when it is gone
    void Read(ZA::GP::BinaryStream& stream);
    void Write(ZA::GP::BinaryStream& stream) const;
    bool operator==(const StructureProxy& other) const;

    bool mIsCoreCell = false;
    TSModul* mpModule = nullptr;
    int32_t mModuleId = -1;
    int32_t mCoreInstrumentId = -1;  // of a core macro's structure; the cell's top has none
};
