#pragma once

#include "model/Forward.h"

class SoundCommand;

// While the user puts another sound into an instrument: Undo gives the old one back. Steps inside this one belong to
// it.
class SoundStep {
public:
    // Recalls and morphs are only steps where the sound is marked "*", so that no snapshot holds it. A morph joins the
    // last one if nothing else has happened since.
    enum Kind { kNewSound, kRecall, kMorph };
    SoundStep(TInstr& instrument, const char* name, EventContext ctx, Kind kind = kNewSound);
    ~SoundStep();
    SoundStep(const SoundStep&) = delete;
    SoundStep& operator=(const SoundStep&) = delete;

private:
    TEnsemble& mEnsemble;
    const EventContext mContext;
    SoundCommand* mCommand = nullptr;  // none: this is no step
    bool mIsNew = false;
};
