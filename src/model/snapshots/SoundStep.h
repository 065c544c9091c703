#pragma once

#include <memory>

#include "model/Forward.h"

class DocumentPlaces;
class SoundCommand;

// While another sound is put into an instrument: Undo gives the old one back. What events set off is no step, whichever
// function does it.
class SoundStep {
public:
    enum Kind {
        kNewSound,
        kRecall,  // a step only where a sound goes that no snapshot holds
        kNoStep,  // nor what happens inside: it came by MIDI, or belongs to what the user has begun before
    };
    SoundStep(TInstr& instrument, const char* name, EventContext ctx, Kind kind);
    ~SoundStep();
    SoundStep(const SoundStep&) = delete;
    SoundStep& operator=(const SoundStep&) = delete;

private:
    TEnsemble& mEnsemble;
    const Kind mKind;
    const bool mIsUsers;
    std::shared_ptr<DocumentPlaces> mPlacesBefore;
    std::unique_ptr<SoundCommand> mCommand;  // none: this is no step
};
