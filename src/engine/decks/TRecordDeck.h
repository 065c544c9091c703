#pragma once

#include <string>

#include "engine/decks/DeckStream.h"
#include "gp/FileName.h"
#include "model/Forward.h"

// The recorder: what the ensemble sends to outputs 1 and 2 goes into a sound file, and can be played back there.
// Record makes the file; the recording itself starts and pauses by hand, with the clock or with notes.
class TRecordDeck {
public:
    enum Change : int32_t { kStatus = 1, kFile = 2 };

    class Listener {
    public:
        virtual ~Listener() = default;
        virtual void Update(TRecordDeck& deck, Change what) = 0;
    };

    struct Status {
        bool isRecording = false;  // or waiting to
        bool isPlayingBack = false;
        bool isPaused = false;
        float time = 0;  // played or recorded, in seconds
        float length = 0;
    };

    static constexpr const char* kUntitled = "untitled Audiofile";

    explicit TRecordDeck(TEnsemble* ensemble);
    ~TRecordDeck();

    const ZA::GP::FileName& GetTarget() const { return mTarget; }
    bool IsTargetChosen() const { return mIsChosen; }             // by the user
    const std::string& GetStoredPath() const { return mStored; }  // in documents
    Status GetStatus() const;
    bool GetLoop() const;

    void Record();
    void Pause();  // and go on; the first time it starts the recording
    void Stop();   // completes the file
    void PlayRecording();
    void SetLoop(bool on);

    void FollowSampleRate();     // a recording has one rate, and ends with it
    void FollowDefaultFolder();  // a target that nobody has chosen lies in the folder of audio files
    void NewUntitledFile();
    void Rename(const std::string& name);
    void SetTargetFile(const ZA::GP::FileName& file, bool complain = true);
    void ChooseTargetFile();                    // by the user
    void RestoreFile(const std::string& path);  // of a document

    void UpdateStatus();  // now and then
    void SetListener(Listener* listener) { mListener = listener; }

private:
    EngineDecks& Decks() const;
    bool IsIdle() const;
    bool IsInPlayer(const ZA::GP::FileName& file) const;
    void SetUntitledTarget();
    void StoreTarget();
    void MeasureLength(bool complain = true);
    void Tell(Change what);

    TEnsemble* mEnsemble;
    ZA::GP::FileName mTarget;
    bool mIsChosen = false;
    std::string mStored;  // other than the target's if its folder is missing, or a recording went on
    float mLength = 0;    // of the target, in seconds; negative until its disk answers
    Listener* mListener = nullptr;
};
