// What the rest of the program asks of the decks.

#include "engine/AudioEngine.h"
#include "engine/decks/EngineDecks.h"

// Asks only whether something is loaded, not whether it moves.
bool AudioEngine::IsPlayerPlaying() const { return mpDecks->player.IsLoaded(); }
bool AudioEngine::IsRecording() const { return mpDecks->IsArmed(); }
void AudioEngine::RecorderStartNow(bool inBlock) { mpDecks->Run(inBlock); }
void AudioEngine::RecorderStopNow(bool inBlock) { mpDecks->Pause(inBlock); }

// The engine keeps the setting beside the player's own, and both get it here, so they agree after
// each call.
void AudioEngine::SetPlayerLoop(bool on) {
    mPlayerLoop = on;
    mpDecks->player.SetLoop(on);
}

void AudioEngine::SetRecorderLoop(bool on) {
    mRecorderLoop = on;
    mpDecks->recorder.SetLoop(on);
}
