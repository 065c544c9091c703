/*
 * Reads a whole MIDI file into one time-ordered list of events and one of tempos, then sends the
 * events to the engine as the song clock reaches them. Load parses first and swaps the song in
 * under the lock. Tick plays what is due at mPosition, then FindNext looks for the next stop: an
 * event, a tempo or the end of a loop. mNextClock tells the clock when that is. Locate sets the
 * same state for any place in the song.
 */
#include "engine/decks/TMFPlayer.h"

#include <algorithm>
#include <string_view>

#include "engine/AudioEngine.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/OwnMidiPort.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TFile.h"
#include "tools/TMessageText.h"

namespace {

constexpr int32_t kNever = 999999999;
constexpr int32_t kClocksPerQuarter = 24;

// Of a file that counts the frames of a film: their number in the upper byte, negative, and the ticks of each below.
double TicksPerSecond(int16_t division) {
    // A division of 0xE728 means 25 frames of 40 ticks, 1000 ticks per second. 29 stands for the
    // 29.97 frames of drop-frame time code.
    const int frames = -(division >> 8);
    return (frames == 29 ? 30 / 1.001 : frames) * (division & 0xFF);
}

// Data bytes that follow a status.
int DataBytes(uint8_t status) {
    if (status < 0xF0) return (status & 0xE0) == 0xC0 ? 1 : 2;
    return status == 0xF2 ? 2 : status == 0xF1 || status == 0xF3 ? 1 : 0;
}

}  // namespace

// ---- Files

// Never reads beyond its bytes: what isn't there is 0.
class TMFPlayer::Reader {
public:
    explicit Reader(std::string_view bytes) : mBytes(bytes) {}

    bool IsAtEnd() const { return mBytes.empty(); }
    std::string_view Take(size_t count) {
        // substr cuts the count to what is left, so a chunk that claims too much just ends early.
        const std::string_view taken = mBytes.substr(0, count);
        mBytes.remove_prefix(taken.size());
        return taken;
    }
    uint32_t Number(int bytes) {
        uint32_t number = 0;
        while (bytes--) {
            number = number << 8 | (IsAtEnd() ? 0 : static_cast<uint8_t>(mBytes.front()));
            Take(1);
        }
        return number;
    }
    // Seven bits per byte, while the eighth is set.
    uint32_t Length() {
        // The bytes 0x81 0x48 give 1 * 128 + 72 = 200. The loop ends after five bytes, whatever
        // the data.
        uint32_t length = 0;
        for (int i = 0; i < 5; ++i) {
            const uint32_t byte = Number(1);
            length = length << 7 | (byte & 0x7F);
            if (!(byte & 0x80)) break;
        }
        return length;
    }

private:
    std::string_view mBytes;
};

// What can't be opened, read or parsed leaves the song null, and installing that empties the
// player.
bool TMFPlayer::Load(const ZA::GP::FileName& name) {
    std::unique_ptr<Song> song;
    try {
        TFile file;
        file.OpenRead(name);
        std::string bytes(std::max<int64_t>(file.GetSize(), 0), '\0');
        bytes.resize(file.RawRead(bytes.data(), static_cast<int64_t>(bytes.size())));
        song = Parse(Reader(bytes));
        if (!song) ShowTextMessageOk("Not a Standard Midi File!");
    } catch (const std::exception& error) {
        ShowTextMessageOk("Error while reading midi file " + name.GetShownPath() + "!\n" + error.what());
    }
    AllNotesOff(kGuiContext);
    Install(std::move(song));
    return IsLoaded();
}

void TMFPlayer::Install(std::unique_ptr<Song> song) {
    const EnsembleLock lock(*mEnsemble, kGuiContext);
    mSong.swap(song);
    mRoundStart = 0;
    mFileTempo = 0;
    Rewind();
    FindNext();
}

std::unique_ptr<TMFPlayer::Song> TMFPlayer::Parse(Reader file) {
    if (file.Take(4) != "MThd") return nullptr;
    Reader header(file.Take(file.Number(4)));
    header.Number(4);  // all formats play all tracks at once
    auto song = std::make_unique<Song>();
    const auto division = static_cast<int16_t>(header.Number(2));
    // Film time has no quarter notes, so one is taken as half a second: 1000 ticks per second
    // become a division of 500.
    song->division = division < 0 ? TicksPerSecond(division) / 2 : division;
    if (!(song->division > 0)) return nullptr;
    uint8_t status = 0;
    while (!file.IsAtEnd()) {
        const bool isTrack = file.Take(4) == "MTrk";
        Reader chunk(file.Take(file.Number(4)));
        if (isTrack) ParseTrack(chunk, *song, status);
    }
    if (division < 0) song->tempos = {{0, 120}};  // at which a quarter note lasts half a second
    const auto isEarlier = [](const auto& a, const auto& b) { return a.tick < b.tick; };
    // Stable, since the order of messages at one tick matters: the end of a note and its next
    // start must not change places.
    std::stable_sort(song->events.begin(), song->events.end(), isEarlier);
    std::stable_sort(song->tempos.begin(), song->tempos.end(), isEarlier);
    return song;
}

// The status of the last message stands for those that have none.
void TMFPlayer::ParseTrack(Reader track, Song& song, uint8_t& status) {
    constexpr uint8_t kMeta = 0xFF, kSysEx = 0xF0, kMoreSysEx = 0xF7, kEndOfTrack = 0x2F, kSetTempo = 0x51;
    int64_t tick = 0;
    while (!track.IsAtEnd()) {
        // Kept below kNever, which FindNext uses when nothing is left to come.
        tick = std::min<int64_t>(tick + track.Length(), kNever - 1);
        const auto now = static_cast<int32_t>(tick);
        // Counted before the message is known, so the time up to the end-of-track mark belongs to
        // the length and a loop keeps its closing silence.
        song.length = std::max(song.length, now);
        const auto byte = static_cast<uint8_t>(track.Number(1));
        if (byte == kMeta) {
            const uint32_t type = track.Number(1);
            Reader body(track.Take(track.Length()));
            if (type == kEndOfTrack) return;
            const uint32_t microseconds = type == kSetTempo ? body.Number(3) : 0;
            if (microseconds) song.tempos.push_back({now, static_cast<float>(60e6 / microseconds)});
        } else if (byte == kSysEx || byte == kMoreSysEx) {
            track.Take(track.Length());
        } else {
            const bool isStatus = byte & 0x80;
            if (isStatus) status = byte;
            if (!status) continue;
            Event event = {now, status, 0, 0};
            const int count = DataBytes(status);
            // Without a status of its own, the byte already read is the first data byte: after an
            // earlier 0x90, the bytes 0x3E 0x40 start note 62 at velocity 64.
            if (count) event.data1 = isStatus ? static_cast<uint8_t>(track.Number(1)) & 0x7F : byte;
            if (count > 1) event.data2 = static_cast<uint8_t>(track.Number(1)) & 0x7F;
            song.events.push_back(event);
        }
    }
}

// ---- Playing

void TMFPlayer::Tick() {
    if (!mIsPlaying || !mSong) return;
    PlayHere();
    // The next round begins within the same call, so what stands at tick 0 isn't late. A song of
    // length 0 is left out, as its loop would never move on.
    if (mIsLooping && mSong->length > 0 && mPosition >= mSong->length) {
        mRoundStart += mSong->length;
        AllNotesOff(kAudioContext);
        Rewind();
        PlayHere();
    }
    FindNext();
    // No tick exceeds the length, so this holds just when nothing is left and mPosition is kNever.
    if (mPosition > mSong->length) AllNotesOff(kAudioContext);
}

void TMFPlayer::PlayHere() {
    FollowTempo(mPosition, false, kAudioContext);
    for (; mNextEvent < mSong->events.size() && mSong->events[mNextEvent].tick <= mPosition; ++mNextEvent) {
        const Event& event = mSong->events[mNextEvent];
        mEnsemble->mAudioEngine->PlayMidi({event.status, event.data1, event.data2, kMidiFilePort}, kAudioContext);
    }
}

void TMFPlayer::Rewind() {
    mPosition = 0;
    mNextEvent = mNextTempo = 0;
}

double TMFPlayer::ToClock(int64_t tick) const {
    return static_cast<double>(tick) * kClocksPerQuarter / mSong->division;
}

void TMFPlayer::FindNext() {
    if (!mSong) return;
    mPosition = kNever;
    if (mNextTempo < mSong->tempos.size()) mPosition = mSong->tempos[mNextTempo].tick;
    if (mNextEvent < mSong->events.size()) mPosition = std::min(mPosition, mSong->events[mNextEvent].tick);
    if (mIsLooping && mSong->length > 0) mPosition = std::min(mPosition, mSong->length);
    mNextClock = ToClock(mRoundStart + mPosition);
}

// Until the file's first tempo that of the user holds, who may also change it between the file's own.
void TMFPlayer::FollowTempo(int32_t position, bool starts, EventContext ctx) {
    const auto& tempos = mSong->tempos;
    const auto next = std::upper_bound(tempos.begin(), tempos.end(), position,
                                       [](int32_t tick, const Tempo& tempo) { return tick < tempo.tick; });
    // Set before the return below, also when the tempo is ignored; otherwise FindNext would offer
    // the same change again and again.
    mNextTempo = static_cast<size_t>(next - tempos.begin());
    const float tempo = mNextTempo ? next[-1].beatsPerMinute : 0;
    AudioEngine& engine = *mEnsemble->mAudioEngine;
    if (mIgnoresTempo || engine.IsLed() || (tempo == mFileTempo && !starts)) return;
    // A tempo other than the one set here last is the user's and is remembered. If the user had
    // 100 and the file set 140, going back before the file's first tempo restores 100, but a 120
    // chosen meanwhile stays.
    const bool isUsers = engine.mTempo != mFileTempo;
    if (isUsers) mTempoBefore = engine.mTempo;
    mFileTempo = tempo;
    if (tempo > 0)
        engine.SetTempo(tempo, ctx);
    else if (!isUsers)
        engine.SetTempo(mTempoBefore, ctx);
}

void TMFPlayer::AllNotesOff(EventContext ctx) {
    const EnsembleLock lock(*mEnsemble, ctx);
    // What still waits goes first, or its notes would start after the release.
    mEnsemble->mAudioEngine->PlayWaitingMidiOf(kMidiFilePort, ctx);
    mEnsemble->ReleaseMidiPort(kMidiFilePort, ctx);
}

void TMFPlayer::Reset(EventContext ctx) {
    const EnsembleLock lock(*mEnsemble, ctx);
    AllNotesOff(ctx);
    Rewind();
}

void TMFPlayer::Locate(int32_t clockPosition, EventContext ctx) {
    const EnsembleLock lock(*mEnsemble, ctx);
    if (!mSong || !mSong->length) return;
    // With 480 ticks per quarter and a looped length of 1920, clock 120 is tick 2400: the round
    // starts at 1920 and the position in it is 480.
    const auto ticks = static_cast<int64_t>(std::max(clockPosition, 0) * mSong->division / kClocksPerQuarter);
    mRoundStart = mIsLooping ? ticks - ticks % mSong->length : 0;
    mPosition = static_cast<int32_t>(std::min<int64_t>(ticks - mRoundStart, kNever));
    const auto first = std::lower_bound(mSong->events.begin(), mSong->events.end(), mPosition,
                                        [](const Event& event, int32_t tick) { return event.tick < tick; });
    mNextEvent = static_cast<size_t>(first - mSong->events.begin());
    FollowTempo(mPosition, true, ctx);
    // Makes the position itself the next stop, where Tick plays what stands there and then calls
    // FindNext.
    mNextClock = clockPosition;
}

void TMFPlayer::Stop() {
    // Comes first, so that no later Tick adds notes after the release.
    mIsPlaying = false;
    AllNotesOff(kGuiContext);
}

// What the file says now holds again, also while the song rests. The player's own position may still be to come.
void TMFPlayer::SetIgnoreTempo(bool on) {
    const EnsembleLock lock(*mEnsemble, kGuiContext);
    mIgnoresTempo = on;
    // If the next stop, say tick 960, is still ahead, the tempo is looked up at 959. That also
    // leaves a change at 960 for FindNext.
    const bool isAhead = mNextClock > mEnsemble->mAudioEngine->GetClock();
    if (mIsPlaying && mSong) FollowTempo(mPosition - isAhead, true, kGuiContext);
}

void TMFPlayer::SetLoop(bool on) {
    const EnsembleLock lock(*mEnsemble, kGuiContext);
    mIsLooping = on;
    // A round that is over keeps its state, as a loop end found now would lie in the past.
    if (mSong && mEnsemble->mAudioEngine->GetClock() <= ToClock(mRoundStart + mSong->length)) FindNext();
}
