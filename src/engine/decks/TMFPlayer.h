#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "gp/FileName.h"
#include "model/Forward.h"

// Plays a standard MIDI file in step with the engine's song clock, as if somebody played it. File
// positions count the file's ticks; the clock has 24 ticks per quarter note.
class TMFPlayer {
public:
    explicit TMFPlayer(TEnsemble* ensemble) : mEnsemble(ensemble) {}

    // False, and the player is empty, for what is no MIDI file: the user is told.
    bool Load(const ZA::GP::FileName& name);
    bool IsLoaded() const { return mSong != nullptr; }
    void SetPlaying(bool on) { mIsPlaying = on; }
    void Stop();  // and ends its notes
    bool IsPlaying() const { return mIsPlaying; }

    void SetLoop(bool on);  // a file that is over waits for the next start
    bool GetLoop() const { return mIsLooping; }
    void SetIgnoreTempo(bool on);
    bool GetIgnoreTempo() const { return mIgnoresTempo; }

    // ---- Called by the clock
    double NextEventClock() const { return mNextClock; }
    void Tick();  // plays what is due, on the audio thread
    void Reset(EventContext ctx);
    void Locate(int32_t clockPosition, EventContext ctx);
    void AllNotesOff(EventContext ctx);  // and its pedals

private:
    struct Event {
        int32_t tick;
        uint8_t status, data1, data2;
    };
    struct Tempo {
        int32_t tick;
        float beatsPerMinute;
    };
    struct Song {
        double division = 0;  // ticks per quarter note
        int32_t length = 0;
        std::vector<Event> events;  // of all tracks, in the order of time
        std::vector<Tempo> tempos;
    };
    class Reader;

    static std::unique_ptr<Song> Parse(Reader file);
    static void ParseTrack(Reader track, Song& song, uint8_t& status);
    void Install(std::unique_ptr<Song> song);
    double ToClock(int64_t tick) const;
    void PlayHere();
    void FollowTempo(int32_t position, bool starts, EventContext ctx);
    void Rewind();
    void FindNext();

    TEnsemble* mEnsemble;
    std::unique_ptr<Song> mSong;  // exchanged while no block is computed
    std::atomic<bool> mIsPlaying = false;
    std::atomic<bool> mIsLooping = false;
    std::atomic<bool> mIgnoresTempo = false;
    int64_t mRoundStart = 0;  // ticks since the start of the song
    int32_t mPosition = 0;    // in this round
    size_t mNextEvent = 0;
    size_t mNextTempo = 0;
    double mNextClock = 0;
    float mFileTempo = 0;  // that the file has set last; 0: none
    float mTempoBefore = 0;
};
