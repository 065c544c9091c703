/*
 * Hands a module to each registered maker; the list is a function's static, so static objects can
 * register before this file's globals exist.
 */
#include "model/graph/TypeData.h"

#include <vector>

static std::vector<TypeDataMaker*>& Makers() {
    static std::vector<TypeDataMaker*> makers;
    return makers;
}

void RegisterTypeDataMaker(TypeDataMaker* maker) { Makers().push_back(maker); }

void CreateTypeData(TSModul& module) {
    for (TypeDataMaker* maker : Makers()) maker->Create(module);
}

void DeleteTypeData(TSModul& module) {
    for (TypeDataMaker* maker : Makers()) maker->Delete(module);
}
