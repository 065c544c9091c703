// Player, recorder and previews aren't built yet: the engine answers as one whose decks are empty.

#include "engine/AudioEngine.h"

bool AudioEngine::IsPlayerPlaying() const { return false; }
bool AudioEngine::IsRecording() const { return false; }
bool AudioEngine::IsDiskPreviewPlaying() const { return false; }
void AudioEngine::RecorderStartNow(bool) {}
void AudioEngine::RecorderStopNow(bool) {}
void AudioEngine::SetPlayerLoop(bool on) { mPlayerLoop = on; }
void AudioEngine::SetRecorderLoop(bool on) { mRecorderLoop = on; }
