/*
 * Records the input and plays it back at a variable speed, one sample per call of Run. The event
 * handlers switch the transport and move the play position; Run then asks Step what is heard, the
 * input, the tape or nothing, and lets mStep cover the jump when that changes. Reinit has to bind
 * tape, stream and block first: as long as mTape is null, Run leaves the outputs alone. A file
 * takes longer than an event, so PlayStep passes the input on until JoinFile finds the stream
 * ready.
 */
#include "dsp/kernels/tapes/TapeDeck.h"

#include <utility>

#include "engine/routines/Routines.h"
#include "media/files/THDStreaming.h"
#include "media/samples/TRecordBuffer.h"
#include "model/instruments/TEnsemble.h"

// This may run on the audio thread: whether there is a file to open, the stream's command finds out.
void TapeDeckState::Reinit(EventVoice v) {
    const TSModul& module = *v.Module();
    if (!module.mpStreaming) return;
    mTape = module.mpRecBuffer;
    mStream = module.mpStreaming;
    mBlock = module.mpRecBlock;
    mChannels = mTape->buffer.channelCount;
    mIsOnDisk = mTape->isOnDisk;
    mEngineRate = static_cast<float>(module.mpEnsemble->mSampleRate);
    // Written as a negation so that NaN fails as well. 0 and speeds above 10 also become 1.
    if (!(mSpeed > 0 && mSpeed <= 10)) mSpeed = 1;
    UpdateRate();
    // A file that is being recorded is left alone, since the stream is still writing to it.
    if (mIsOnDisk && mTransport != kRecording) mStream->ReopenForPlayback(mTape->fileName, mChannels);
    // The channel is limited because a mono tape has to answer for the second channel too.
    if (!mIsOnDisk)
        mLoopEnd = {GetMemoryEnd(), static_cast<float>(mTape->buffer.sampleRate),
                    [&](int32_t frame, int c) { return mTape->buffer.GetSample(frame, std::min(c, mChannels - 1)); }};
    UpdateLength(v);
    // A file may not be open yet, so Step repeats UpdateLength until it succeeds.
    mIsLengthStale = true;
}

void TapeDeckState::Stop(EventVoice v) {
    if (!mTape) return;
    // This comes before CloseJob and before the counters are cleared: it hands the last block to
    // the stream and takes the recorded length from those counters.
    StopRecording(v);
    if (mIsOnDisk) mStream->CloseJob(false);
    mTransport = kStopped;
    mPlayPos = 0;
    mRecordFrames = mFileFrames = 0;
}

// A recording has one rate.
bool TapeDeckState::EndsWithSampleRate(EventVoice v) {
    if (mTransport != kRecording || mTape->buffer.sampleRate == v.Module()->mpEnsemble->mSampleRate) return false;
    StopRecording(v);
    return true;
}

void TapeDeckState::UpdateRate() {
    // Tape frames per engine sample at speed 1: a tape of 22050 Hz in an engine of 44100 Hz gives
    // 0.5. Until the file is open, the rate noted in the buffer stands in for the file's own.
    mRateRatio = (mIsOnDisk && IsFileOpen() ? mStream->GetSampleRate() : static_cast<float>(mTape->buffer.sampleRate)) /
                 mEngineRate;
    // GetStartFrame multiplies by mRateRatio, so the ratio has to be set first. With a ratio of
    // 0.5, a start at 1000 ms is frame 22050.
    mStream->SetStartPosition(TruncToInt32(GetStartFrame()));
}

// A loop that is started again with each round is nearly there already: then the same sound fades into itself.
void TapeDeckState::Rewind() {
    // The limit of 2^30 frames keeps the later conversion to int32_t in range, even if the product
    // has become infinite.
    const double start = std::clamp(GetStartFrame(), -0x1p30f, 0x1p30f), before = std::exchange(mPlayPos, start);
    mAwaitsFile = mIsOnDisk;
    const bool isInLoop = mTransport == kPlaying && mLoops && !mIsOnDisk;
    if (isInLoop && before == start) return;
    // The shortest way around the loop, with its sign: in a loop of 1000 frames, from 990 to 0 is
    // -10 and not 990.
    const double way = std::remainder(before - start, GetMemoryEnd());
    // There is room for one fading position. If a fade is still running, the jump is left to mStep
    // through mIsWound.
    const bool isNear = isInLoop && mLeftShare <= 0 && std::fabs(way) <= CountFadeFrames(mEngineRate * mRateRatio);
    mLeftPos = before;
    mLeftShare = isNear;
    mIsWound = mIsWound || !isNear;
}

// ---- Outputs

void TapeDeckState::Show(EventVoice v, Word output, bool on) {
    // The new state is stored before it is sent, because whoever receives it may call back into
    // the deck. mIsShown has kLen entries, so output must lie below kLen.
    if (std::exchange(mIsShown[output], on) != on) v.Send(output, on, output);
}

// Sends whole milliseconds, and only on a change: 66150 frames at 44100 Hz give 1500. False asks
// the caller to try again later.
bool TapeDeckState::UpdateLength(EventVoice v) {
    if (mIsOnDisk && !IsFileOpen()) return false;
    const float length = std::trunc(mIsOnDisk ? mStream->GetLengthMs()
                                              : static_cast<float>(mTape->recordedLength) * 1000 /
                                                    static_cast<float>(mTape->buffer.sampleRate));
    if (std::exchange(mLenSent, length) != length) v.Send(kLen, length, kLen);
    return true;
}

void TapeDeckState::ReportLength(EventVoice v) {
    if (!mTape) return;
    UpdateLength(v);
    // Sent even if nothing has changed; while a file isn't open, this is the last length known.
    v.Send(kLen, mLenSent, kLen);
}

// ---- Every sample

void TapeDeckState::Run(ModuleRuntimeRecord* record) {
    TapeDeckState& deck = record->Voice<TapeDeckState>(0);
    if (!deck.mTape) return;
    const EventVoice v(record, 0, kAudioContext);
    // The outputs still hold the sample before this one. They are read before they are
    // overwritten, since mStep starts from them.
    const float before[] = {v[kLeft], v[kRight]};
    float frame[2] = {};
    const Source source = deck.Step(v, frame), last = std::exchange(deck.mSource, source);
    // The mark is cleared even if the input is heard, where a move of the tape makes no jump. It
    // is read after Step, which may set it for this very sample.
    const bool isWound = std::exchange(deck.mIsWound, false) && source == kTape;
    // A file that was waited for arrives here too, since the deck counted as kInput until then.
    if (last == kInput && source == kTape)
        deck.mStep.StartAttack(before, frame);
    else if (last != source || isWound)
        deck.mStep.Start(before, frame);
    deck.mStep.AddTo(frame, deck.mEngineRate);
    deck.mStep.Hear(frame);
    for (int32_t c = 0; c < deck.mChannels; ++c) v[kLeft + c] = frame[c];
}

TapeDeckState::Source TapeDeckState::Step(EventVoice v, float* frame) {
    if (mTransport == kStopped) {
        Show(v, kRec, false);
        Show(v, kPlay, false);
        v[kPos] = 0;
    }
    Show(v, kPause, mIsPaused);
    // The frame is still zero here, so a paused tape is silent. A deck that is paused while
    // stopped or recording passes its input on instead, and records nothing meanwhile.
    if (mIsPaused && mTransport == kPlaying) return kNothing;
    // Filled in before the tape is asked: if PlayStep has nothing to play yet, the input is
    // already there.
    for (int32_t c = 0; c < mChannels; ++c) frame[c] = v.Input(c);
    if (mIsPaused) return kInput;
    if (mTransport == kRecording) {
        RecordStep(v);
        return kInput;
    }
    if (mIsLengthStale) mIsLengthStale = !UpdateLength(v);
    return mTransport == kPlaying && PlayStep(v, frame) ? kTape : kInput;
}

// ---- Recording

void TapeDeckState::StartRecording() {
    constexpr int32_t kBits = 16;
    const auto rate = static_cast<int32_t>(mEngineRate);
    if (mIsOnDisk) {
        // Playback of the file has to be given up before the same file is written.
        mStream->CloseJob(false);
        mStream->StartRecording(mTape->fileName, kBits, mChannels, rate, false);
    }
    // Before UpdateRate, which reads the sample rate of the tape.
    mTape->BeginTake(rate);
    UpdateRate();
    mTransport = kRecording;
    mRecordFrames = mFileFrames = 0;
}

// The tape knows of every frame at once: a deck that is switched off while it records loses nothing.
void TapeDeckState::RecordStep(EventVoice v) {
    v[kPos] = RecordedFrames() * 1000 / mEngineRate;
    // Tested before anything is shown: a tape in memory without any room stops at once and never
    // reports that it records.
    const bool hasRoom = mIsOnDisk ? mStream->CanRecord() : mRecordFrames < mTape->buffer.length;
    if (!hasRoom) return StopRecording(v);
    Show(v, kRec, true);
    Show(v, kPlay, false);
    if (mTransport != kRecording) return;  // who heard of it has stopped it
    if (mIsOnDisk) {
        for (int32_t c = 0; c < mChannels; ++c) mBlock->channels[c][mRecordFrames] = v.Input(c);
        // Emptying the block as soon as it is full keeps the index below kBlockFrames.
        if (++mRecordFrames == kBlockFrames) HandOverBlock();
        return;
    }
    for (int32_t c = 0; c < mChannels; ++c) mTape->buffer.SetSample(mRecordFrames, ClipSample(v.Input(c)), c);
    mTape->recordedLength = ++mRecordFrames;
    mTape->isUnsaved = true;
    // Stops with the last frame that fits, so that the change is announced now and not one sample
    // later.
    if (mRecordFrames == mTape->buffer.length) StopRecording(v);
}

void TapeDeckState::HandOverBlock() {
    ClipSampleBlock(*mBlock, mChannels, mRecordFrames);
    mStream->WriteBlock(mRecordFrames, *mBlock, 0);
    // The frames move from one counter to the other, so their sum stays the length of the take:
    // 300 frames are 128 + 128 + 44.
    mFileFrames += std::exchange(mRecordFrames, 0);
}

void TapeDeckState::StopRecording(EventVoice v) {
    if (mTransport != kRecording) return;
    // Set first, so that a call that comes back through the notification finds the recording ended
    // and returns.
    mTransport = kStopped;
    if (mIsOnDisk) {
        // The block that is only partly filled must reach the stream before the stream ends the
        // file.
        HandOverBlock();
        mStream->StopRecording(false);
    }
    // Right for both kinds: for a file the block has just been counted into mFileFrames, and in
    // memory mFileFrames stays 0.
    mTape->recordedLength = mFileFrames + mRecordFrames;
    v.Module()->NotifySampleChanged(false, v.Context());
}

// ---- Playing

bool TapeDeckState::PlayStep(EventVoice v, float* frame) {
    if (mAwaitsFile && !JoinFile()) return false;
    Show(v, kRec, false);
    Show(v, kPlay, true);
    // Whoever heard of the change may have stopped the deck or begun to record.
    if (mTransport != kPlaying) return false;
    if (!(mIsOnDisk ? ReadFile(v, frame) : ReadMemory(v, frame))) {
        StopPlaying(v);
        return false;
    }
    // The product is the tape's own rate: frame 22050 at 44100 Hz is 500 ms. It is taken before
    // Advance, so it tells the place that was just read.
    v[kPos] = static_cast<float>(mPlayPos * 1000 / (mEngineRate * mRateRatio));
    Advance(mPlayPos);
    return true;
}

bool TapeDeckState::IsFileOpen() const {
    // With a command pending, the mode may be about to change, so the file doesn't count as open.
    return mStream->GetMode() == THDStreaming::kPlaying && !mStream->IsCommandPending();
}

// A loop goes on while it waits, so that it stays with what started together with it. Others would lose their attack.
bool TapeDeckState::JoinFile() {
    if (IsFileOpen()) {
        // The file's real rate is known only now. The start frame depends on it, so both are set
        // anew before the position is taken from the stream.
        UpdateRate();
        if (!mLoops) mPlayPos = mStream->GetStartFrame();
    }
    mAwaitsFile = !mStream->IsAtHand(mPlayPos);
    if (mAwaitsFile && mLoops) Advance(mPlayPos);
    return !mAwaitsFile;
}

// Limited by the buffer, so that a longer recordedLength can't lead reads behind its end.
int32_t TapeDeckState::GetMemoryEnd() const { return std::min<int32_t>(mTape->recordedLength, mTape->buffer.length); }

// The tape ends one frame behind the last that was recorded.
bool TapeDeckState::ReadMemory(EventVoice v, float* out) {
    const int32_t length = GetMemoryEnd();
    if (length < 1) return false;
    if (mPlayPos >= length + 1.0) {
        if (!mLoops) return false;
        // Leaves a position from 1 to below length + 1, however far it ran: with 100 frames, 101
        // becomes 1 and 350 becomes 50. Several rounds in one step send one event.
        mPlayPos -= length * std::floor((mPlayPos - 1) / length);
        v.Send(kWrap, 1, kWrap);
    }
    // A start before 0 plays the end of the tape first. This finds the first step behind -1, with
    // a step of 1 the positions above -1 up to 0, where the sound jumps to the beginning.
    if (!mLoops && mPlayPos > -1 && mPlayPos <= mSpeed * mRateRatio - 1) mIsWound = true;  // here its end has sounded
    for (int32_t c = 0; c < mChannels; ++c) out[c] = ReadMemoryAt(mPlayPos, c);
    if (mLeftShare > 0) {
        for (int32_t c = 0; c < mChannels; ++c) out[c] = std::lerp(out[c], ReadMemoryAt(mLeftPos, c), Ease(mLeftShare));
        Advance(mLeftPos);
        // Counted at the engine's rate, as this runs once per sample. Rewind compares places on
        // the tape and so uses the tape's rate.
        mLeftShare -= 1 / static_cast<float>(CountFadeFrames(mEngineRate));
    }
    return true;
}

// Interpolates between two neighbouring frames. The tape must hold at least one frame, as the
// length is a divisor; ReadMemory has checked that.
float TapeDeckState::ReadMemoryAt(double place, int32_t channel) const {
    const int32_t length = GetMemoryEnd();
    auto frame = static_cast<int32_t>(place);
    const auto part = static_cast<float>(place - frame);
    // Adds as many rounds as are needed: with 100 frames, -3 becomes 97, -100 becomes 0 and -101
    // becomes 99.
    if (frame < 0) frame += length * (1 - (frame + 1) / length);  // before its start lies its end
    // Behind the recording lie older ones: a loop goes on with its start, and else the last frame stays.
    const auto read = [&](int32_t at) {
        if (at >= length) at = mLoops ? at % length : length - 1;
        const float sample = mTape->buffer.GetSample(at, channel);
        return mLoops ? mLoopEnd.Soften(sample, at, channel) : sample;
    };
    const float sample = read(frame);
    return sample + (read(frame + 1) - sample) * part;
}

bool TapeDeckState::ReadFile(EventVoice v, float* frame) {
    const double before = mPlayPos;
    const bool wraps = before >= mStream->GetLengthFrames();
    for (int32_t c = 0; c < mChannels; ++c) {
        float sample;
        if (!mStream->ReadInterpolated(sample, mPlayPos, c)) return false;
        frame[c] = sample;
    }
    // ReadInterpolated may set mPlayPos back into the loop. A position that was behind the end and
    // is smaller now tells that it did.
    if (wraps && mPlayPos < before) v.Send(kWrap, 1, kWrap);
    return true;
}

void TapeDeckState::StopPlaying(EventVoice v) {
    Rewind();
    mTransport = kStopped;
    v[kPos] = mStartMs;
}

// ---- Events. A value that is only told again moves no tape.

void TapeDeckState::Record(EventVoice v, float gate) {
    TapeDeckState& deck = StateOf<TapeDeckState>(v);
    if (!deck.mTape || v.IsReplay()) return;
    // NaN counts as a gate that ends. A second gate during a recording doesn't begin a new take.
    if (!(gate > 0))
        deck.StopRecording(v);
    else if (deck.mTransport != kRecording)
        deck.StartRecording();
}

void TapeDeckState::Play(EventVoice v, float gate) {
    TapeDeckState& deck = StateOf<TapeDeckState>(v);
    if (!deck.mTape || v.IsReplay() || deck.mTransport == kRecording) return;
    if (!(gate > 0)) return deck.StopPlaying(v);
    THDStreaming& stream = *deck.mStream;
    const bool isClosed = stream.GetMode() == THDStreaming::kIdle && !stream.IsCommandPending();
    // A file that is playing or about to play isn't started again, while a tape in memory goes
    // back to its start.
    if (deck.mIsOnDisk && deck.mTransport == kPlaying && !isClosed) return;
    deck.UpdateRate();
    deck.Rewind();
    deck.mIsLengthStale = true;
    stream.SetLoop(deck.mLoops);
    // If the stream is already open or has a command pending, nothing is started here: JoinFile
    // waits for it.
    if (deck.mIsOnDisk && isClosed) stream.StartPlayback(deck.mTape->fileName, deck.mChannels, deck.mLoops, false);
    // An empty tape in memory stays stopped. Whether a file has something to play turns out in
    // PlayStep.
    if (deck.mIsOnDisk || deck.mTape->HasData()) deck.mTransport = kPlaying;
}

void TapeDeckState::Loop(EventVoice v, float x) {
    TapeDeckState& deck = StateOf<TapeDeckState>(v);
    const bool isSwitched = std::exchange(deck.mLoops, x > 0) != (x > 0);
    if (!deck.mTape) return;
    deck.mStream->SetLoop(x > 0);
    const int32_t end = deck.mIsOnDisk ? deck.mStream->GetLengthFrames() : deck.GetMemoryEnd();
    // Near its end a looped tape is softened and one that plays once isn't, so switching there
    // makes a jump for mStep to cover.
    if (isSwitched && deck.mPlayPos >= end - CountFadeFrames(deck.mEngineRate * deck.mRateRatio))
        deck.mIsWound = true;  // it sounds different there
}

void TapeDeckState::Pause(EventVoice v, float x) { StateOf<TapeDeckState>(v).mIsPaused = x > 0; }

// A file that plays isn't moved: it starts there the next time.
void TapeDeckState::Position(EventVoice v, float milliseconds) {
    TapeDeckState& deck = StateOf<TapeDeckState>(v);
    if (!deck.mTape || !std::isfinite(milliseconds)) return;
    deck.mStartMs = milliseconds;
    // Needed for the stream as well, which is told the new start position there.
    deck.UpdateRate();
    if (!deck.mIsOnDisk && !v.IsReplay()) deck.Rewind();
}

void TapeDeckState::Speed(EventVoice v, float speed) {
    // Negative, infinite and NaN speeds become 0: the tape stands still and repeats one place.
    StateOf<TapeDeckState>(v).mSpeed = speed > 0 && std::isfinite(speed) ? speed : 0;
}

// Mono and stereo share one kernel; mChannels decides how many outputs it writes.
static const KernelRegistration tapeKernels{
    {ModuleType::kMonoTape, {TapeDeckState::Run}, BoundVoices<TapeDeckState>::Make},
    {ModuleType::kStereoTape, {TapeDeckState::Run}, BoundVoices<TapeDeckState>::Make},
};
static const RoutineRegistration tapeRoutines{
    {.type = ModuleType::kMonoTape, .sendValues = BoundVoices<TapeDeckState>::SendLengths},
    {.type = ModuleType::kStereoTape, .sendValues = BoundVoices<TapeDeckState>::SendLengths},
};
static const HandlerRegistration tapeHandlers{
    {HandlerId::kTapeRecord, VoiceHandler<TapeDeckState::Record>},
    {HandlerId::kTapePlay, VoiceHandler<TapeDeckState::Play>},
    {HandlerId::kTapeLoop, VoiceHandler<TapeDeckState::Loop>},
    {HandlerId::kTapePause, VoiceHandler<TapeDeckState::Pause>},
    {HandlerId::kTapePosition, VoiceHandler<TapeDeckState::Position>},
    {HandlerId::kTapeSpeed, VoiceHandler<TapeDeckState::Speed>},
};
