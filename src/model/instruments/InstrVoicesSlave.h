#pragma once

#include "model/Forward.h"
#include "model/graph/PointerArray.h"

// Lets an instrument play on the voices of another, its master.
class InstrVoicesSlave {
public:
    explicit InstrVoicesSlave(TInstr* instrument) : mpInstr(instrument) {}

    void SetMaster(TInstr* master, bool undo);
    void CopyVoiceSettings(EventContext ctx);  // to all slaves; the setters of these settings do it

    // Each is passed on to all slaves.
    void ClearSlaveVoice(int32_t voice);
    void StartSlaveVoice(int32_t voice, int32_t note, int32_t unison, bool transpose);
    void MarkSlaveVoiceReleased(int32_t voice);

    TInstr* mpInstr;
    TInstr* mpMaster = nullptr;
    PointerArray<TInstr> mSlaves;

    class SetMasterInstrCommand;
};

bool IsMasterOf(const TInstr* master, const TInstr* instrument);  // directly or through others
void DetachVoiceSlaves(TInstr* instrument, bool undo);
constexpr int32_t kRootAsMaster = -1;  // in files, where the root's own id, 0, means none
