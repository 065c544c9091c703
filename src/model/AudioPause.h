#pragma once

#include "model/DocumentHost.h"

// Audio stays suspended as long as one of these lives. That is heard: for short work there is EngineHold.
class AudioPause {
public:
    explicit AudioPause(DocumentHost* app) : mApp(IsEngineHeld() ? nullptr : app) {
        if (mApp)
            mApp->SuspendAudio();
        else
            ++tPausesInHold;
    }
    ~AudioPause() {
        if (mApp)
            mApp->ResumeAudio();
        else
            --tPausesInHold;
    }
    AudioPause(const AudioPause&) = delete;
    AudioPause& operator=(const AudioPause&) = delete;

    static bool IsEngineHeld() { return tHolds > 0; }  // by the calling thread
    static bool IsPausedInHold() { return tPausesInHold > 0; }

private:
    friend class EngineHold;
    static inline thread_local int32_t tHolds = 0, tPausesInHold = 0;

    DocumentHost* mApp;  // null inside a hold: the block that waits for it would never end
};
