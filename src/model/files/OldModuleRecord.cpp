#include "model/files/OldModuleRecord.h"

#include "model/graph/TSModul.h"
#include "model/records/ICtrlData.h"
#include "model/records/SkinableViewData.h"
#include "model/records/UserPictures.h"
#include "tools/TInOut.h"

namespace {}  // namespace

bool StoresParameterX(int32_t type, int32_t version) { return type != ModuleType::kIteration || version >= 350; }
bool StoresParameterY(int32_t type, int32_t version) { return type != ModuleType::kMultiPicture || version >= 332; }

uint32_t PutOldFlagsInOrder(uint32_t word, int32_t version) { return version <= 330 ? __builtin_bswap32(word) : word; }

void ReadOldStructurePicture(TInOut& stream, TSModul& module) {
    if (module.mFileVersion >= 361 || !module.IsStructureHolder()) return;
    auto* record = module.mpCtrlData ? dynamic_cast<SkinableViewData*>(module.mpCtrlData->GetViewData(0)) : nullptr;
    if (record)
        record->ReadLegacyPictureRef(stream, module.mFileVersion);
    else
        ReleaseUserPicture(ReadLegacyPictureRef(stream, module.mFileVersion));
}

void AdaptOldSettings(TSModul& module) {
    const int32_t type = module.mType, version = module.mFileVersion;
    const int32_t mode = module.mOptionBits & TSModul::kModeMask;
    const bool hasCurve = type == ModuleType::kSelector || type == ModuleType::kDistributor ||
                          type == ModuleType::kCrossfade || type == ModuleType::kStereoPan;
    if (version < 340 && hasCurve && mode == 2) module.mOptionBits = (module.mOptionBits & ~TSModul::kModeMask) | 1;
    if (version < 337 && (type == ModuleType::kXY || type == ModuleType::kMultiPicture)) module.mAlwaysActive = 1;
}
