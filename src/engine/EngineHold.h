#pragma once

#include <mutex>

#include "gp/PostponedMessages.h"
#include "model/instruments/EnsembleLock.h"

// Lets the next block wait, so that an edit of what is running leaves no gap in the sound. It is for short work on the
// GUI thread and may be nested. When the outermost one ends, the chain is whole again without the modules that left.
//
// Nothing waits for the audio thread meanwhile: updates are left as a request for the history's RunUpdates, and an
// AudioPause has nothing to suspend. An update inside such a pause is taken over on the spot. What the user is
// told meanwhile appears when the sound goes on; ask questions before.
class EngineHold {
public:
    explicit EngineHold(TEnsemble& ensemble, EventContext ctx = kGuiContext);  // nothing for the audio thread
    ~EngineHold();
    EngineHold(const EngineHold&) = delete;
    EngineHold& operator=(const EngineHold&) = delete;

private:
    PostponedMessages mMessages;  // first, so that it ends after the locks
    AudioEngine& mEngine;
    std::unique_lock<std::recursive_mutex> mLists;  // always before the document's lock
    EnsembleLock mDocument;
};
