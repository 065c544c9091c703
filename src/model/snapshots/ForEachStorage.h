#pragma once

#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"

// The snapshot values of a module: one storage, an XY control has two.
template <class Operation>
void ForEachStorage(const TSModul& module, const Operation& operation) {
    if (module.mpParamX && module.mpParamX->snapStorage) operation(*module.mpParamX->snapStorage);
    if (module.mType == ModuleType::kXY && module.mpParamY && module.mpParamY->snapStorage)
        operation(*module.mpParamY->snapStorage);
}
