#pragma once

#include "model/graph/OrderedModArray.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"

// The snapshot values of a module: one storage, an XY control has two.
template <class Operation>
void ForEachStorage(const TSModul& module, const Operation& operation) {
    if (module.mpParamX && module.mpParamX->snapStorage) operation(*module.mpParamX->snapStorage);
    if (module.mType == ModuleType::kXY && module.mpParamY && module.mpParamY->snapStorage)
        operation(*module.mpParamY->snapStorage);
}

// Of all modules of an instrument.
template <class Operation>
void ForEachStorage(const TInstr& instrument, const Operation& operation) {
    for (const TSModul* module : *instrument.mSnapModules) ForEachStorage(*module, operation);
}

// Of those that take part in something.
template <class Operation>
void ForEachTakingPart(const TInstr& instrument, bool ISnapArray::Participation::*part, const Operation& operation) {
    for (const TSModul* module : *instrument.mSnapModules)
        if (module->mpParamX->snapStorage->flags.*part) ForEachStorage(*module, operation);
}
