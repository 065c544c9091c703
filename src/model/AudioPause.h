#pragma once

#include "model/DocumentHost.h"

// Audio stays suspended as long as one of these lives.
class AudioPause {
public:
    explicit AudioPause(DocumentHost* app) : mApp(app) { mApp->SuspendAudio(); }
    ~AudioPause() { mApp->ResumeAudio(); }
    AudioPause(const AudioPause&) = delete;
    AudioPause& operator=(const AudioPause&) = delete;

private:
    DocumentHost* mApp;
};
