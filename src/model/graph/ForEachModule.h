#pragma once

#include "model/graph/TSModul.h"

// With the module itself, each before what lies inside it. Module is TSModul, const or not.
template <class Module, class Operation>
void ForEachModule(Module& module, const Operation& operation) {
    operation(module);
    for (int32_t i = 0; i < module.mNumChildren; ++i) ForEachModule<Module>(*module.mppChild[i], operation);
}
