#pragma once

#include <cstdint>

#include "model/Forward.h"
#include "tools/TPoint.h"

// The steps by which what an old file holds is rebuilt. They go into the open group of the history, or into none.
class StructureEdit {
public:
    StructureEdit(TSModul* structure, bool record) : mStructure(structure), mRecord(record) {}

    bool HasRoomFor(int32_t modules) const;
    TSModul* Add(int32_t type, int32_t leastInputs = 0) const;  // null when the structure is full
    void Remove(TSModul* module) const;
    void Wire(TOutPort* from, TInPort* to) const;  // nothing without a source
    void MoveWires(TOutPort* from, TOutPort* to) const;

private:
    CommandManager* GetHistory() const;

    TSModul* mStructure;
    bool mRecord;
};

// Neither is recorded.
void AppendInput(TSModul* module);
void MoveBoxTo(TSModul* module, TPoint place);
