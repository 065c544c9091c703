#pragma once

#include "model/Forward.h"

// What modules of some types hold beside ports and parameters: samples, delays, tapes, tables, a core cell's
// structure. Each kind is made by its own library, which registers here; while it is missing the pointers stay null.
struct TypeDataMaker {
    virtual ~TypeDataMaker() = default;
    virtual void Create(TSModul& module) = 0;  // what the module's type needs and it doesn't have yet
    virtual void Delete(TSModul& module) = 0;
};

void RegisterTypeDataMaker(TypeDataMaker* maker);  // once, from a static object
void CreateTypeData(TSModul& module);
void DeleteTypeData(TSModul& module);

// The memory that a delay or scope needs for its settings and its signal.
TDelayBuffer* NewDelayBuffer(TSModul& module, int32_t voices);
