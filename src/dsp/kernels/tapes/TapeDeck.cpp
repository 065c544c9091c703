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
    if (!(mSpeed > 0 && mSpeed <= 10)) mSpeed = 1;
    UpdateRate();
    if (mIsOnDisk && mTransport != kRecording) mStream->ReopenForPlayback(mTape->fileName, mChannels);
    UpdateLength(v);
    mIsLengthStale = true;
}

void TapeDeckState::Stop(EventVoice v) {
    if (!mTape) return;
    StopRecording(v);
    if (mIsOnDisk) mStream->CloseJob(false);
    Cut();
    mTransport = kStopped;
    mPlayPos = mStartMs = 0;
    mRecordFrames = mFileFrames = 0;
}

// A recording has one rate.
bool TapeDeckState::EndsWithSampleRate(EventVoice v) {
    if (mTransport != kRecording || mTape->buffer.sampleRate == v.Module()->mpEnsemble->mSampleRate) return false;
    StopRecording(v);
    return true;
}

void TapeDeckState::UpdateRate() {
    mRateRatio = (mIsOnDisk && IsFileOpen() ? mStream->GetSampleRate() : static_cast<float>(mTape->buffer.sampleRate)) /
                 mEngineRate;
    mStream->SetStartPosition(TruncToInt32(GetStartFrame()));
}

void TapeDeckState::Rewind() {
    Cut();
    mPlayPos = std::clamp(GetStartFrame(), -0x1p30f, 0x1p30f);
    mAwaitsFile = mIsOnDisk;
}

// ---- Outputs

void TapeDeckState::Show(EventVoice v, Word output, bool on) {
    if (std::exchange(mIsShown[output], on) != on) v.Send(output, on, output);
}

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
    v.Send(kLen, mLenSent, kLen);
}

// ---- Every sample

void TapeDeckState::Run(ModuleRuntimeRecord* record) {
    TapeDeckState& deck = record->Voice<TapeDeckState>(0);
    if (!deck.mTape) return;
    const EventVoice v(record, 0, kAudioContext);
    const float before[] = {v[kLeft], v[kRight]};
    deck.Step(v);
    float frame[] = {v[kLeft], v[kRight]};
    if (std::exchange(deck.mIsCut, false)) deck.mStep.Start(before, frame);
    if (!deck.mStep.IsHeard()) return;
    deck.mStep.AddTo(frame);
    for (int32_t c = 0; c < deck.mChannels; ++c) v[kLeft + c] = frame[c];
}

void TapeDeckState::Step(EventVoice v) {
    const bool isMuted = mIsPaused && mTransport == kPlaying;
    for (int32_t c = 0; c < mChannels; ++c) v[kLeft + c] = isMuted ? 0 : v.Input(c);
    if (mTransport == kStopped) {
        Show(v, kRec, false);
        Show(v, kPlay, false);
        v[kPos] = 0;
    }
    Show(v, kPause, mIsPaused);
    if (mIsPaused) return;
    if (mTransport == kRecording) return RecordStep(v);
    if (mIsLengthStale) mIsLengthStale = !UpdateLength(v);
    if (mTransport == kPlaying) PlayStep(v);
}

// ---- Recording

void TapeDeckState::StartRecording() {
    constexpr int32_t kBits = 16;
    const auto rate = static_cast<int32_t>(mEngineRate);
    if (mIsOnDisk) {
        mStream->CloseJob(false);
        mStream->StartRecording(mTape->fileName, kBits, mChannels, rate, false);
    }
    mTape->SetBufferRate(rate);
    UpdateRate();
    Cut();
    mTransport = kRecording;
    mRecordFrames = mFileFrames = 0;
}

// The tape knows of every frame at once: a deck that is switched off while it records loses nothing.
void TapeDeckState::RecordStep(EventVoice v) {
    v[kPos] = RecordedFrames() * 1000 / mEngineRate;
    const bool hasRoom = mIsOnDisk ? mStream->CanRecord() : mRecordFrames < mTape->buffer.length;
    if (!hasRoom) return StopRecording(v);
    Show(v, kRec, true);
    Show(v, kPlay, false);
    if (mTransport != kRecording) return;  // who heard of it has stopped it
    if (mIsOnDisk) {
        for (int32_t c = 0; c < mChannels; ++c) mBlock->channels[c][mRecordFrames] = v.Input(c);
        if (++mRecordFrames == kBlockFrames) HandOverBlock();
        return;
    }
    for (int32_t c = 0; c < mChannels; ++c) mTape->buffer.SetSample(mRecordFrames, ClipSample(v.Input(c)), c);
    mTape->recordedLength = ++mRecordFrames;
    mTape->isUnsaved = true;
    if (mRecordFrames == mTape->buffer.length) StopRecording(v);
}

void TapeDeckState::HandOverBlock() {
    ClipSampleBlock(*mBlock, mChannels, mRecordFrames);
    mStream->WriteBlock(mRecordFrames, *mBlock, 0);
    mFileFrames += std::exchange(mRecordFrames, 0);
}

void TapeDeckState::StopRecording(EventVoice v) {
    if (mTransport != kRecording) return;
    mTransport = kStopped;
    if (mIsOnDisk) {
        HandOverBlock();
        mStream->StopRecording(false);
    }
    mTape->recordedLength = mFileFrames + mRecordFrames;
    v.Module()->NotifySampleChanged(false, v.Context());
}

// ---- Playing

void TapeDeckState::PlayStep(EventVoice v) {
    if (mAwaitsFile && !JoinFile()) return;
    Show(v, kRec, false);
    Show(v, kPlay, true);
    if (mTransport != kPlaying) return;
    if (!(mIsOnDisk ? ReadFile(v) : ReadMemory(v))) return StopPlaying(v);
    v[kPos] = static_cast<float>(mPlayPos * 1000 / (mEngineRate * mRateRatio));
    Advance();
}

bool TapeDeckState::IsFileOpen() const {
    return mStream->GetMode() == THDStreaming::kPlaying && !mStream->IsCommandPending();
}

// A loop goes on while it waits, so that it stays with what started together with it. Others would lose their attack.
bool TapeDeckState::JoinFile() {
    if (IsFileOpen()) {
        UpdateRate();
        if (!mLoops) mPlayPos = mStream->GetStartFrame();
    }
    mAwaitsFile = !mStream->IsAtHand(mPlayPos);
    if (mAwaitsFile && mLoops) Advance();
    return !mAwaitsFile;
}

// The tape ends one frame behind the last that was recorded.
bool TapeDeckState::ReadMemory(EventVoice v) {
    const TAudioBuf& tape = mTape->buffer;
    const double end = std::min<int32_t>(mTape->recordedLength, tape.length);
    if (end < 1) return false;
    if (mPlayPos >= end + 1) {
        if (!mLoops) return false;
        mPlayPos -= end * std::floor((mPlayPos - 1) / end);
        v.Send(kWrap, 1, kWrap);
    }
    const auto frame = static_cast<int32_t>(mPlayPos);
    const auto part = static_cast<float>(mPlayPos - frame);
    // Behind the recording lie older ones: a loop goes on with its start, and else the last frame stays.
    const auto read = [&](int32_t at, int32_t c) {
        const auto length = static_cast<int32_t>(end);
        return at < length ? tape.GetSampleWrapped(at, c) : tape.GetSample(mLoops ? at % length : length - 1, c);
    };
    for (int32_t c = 0; c < mChannels; ++c) {
        const float sample = read(frame, c);
        v[kLeft + c] = sample + (read(frame + 1, c) - sample) * part;
    }
    return true;
}

bool TapeDeckState::ReadFile(EventVoice v) {
    const double before = mPlayPos;
    const bool wraps = before >= mStream->GetLengthFrames();
    for (int32_t c = 0; c < mChannels; ++c) {
        float sample;
        if (!mStream->ReadInterpolated(sample, mPlayPos, c)) return false;
        v[kLeft + c] = sample;
    }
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
    if (!(gate > 0))
        deck.StopRecording(v);
    else if (deck.mTransport != kRecording)
        deck.StartRecording();
}

void TapeDeckState::Play(EventVoice v, float gate) {
    TapeDeckState& deck = StateOf<TapeDeckState>(v);
    if (!deck.mTape || v.IsReplay() || deck.mTransport == kRecording) return;
    if (!(gate > 0)) return deck.StopPlaying(v);
    if (deck.mIsOnDisk && deck.mTransport == kPlaying) return;
    deck.UpdateRate();
    deck.Rewind();
    deck.mIsLengthStale = true;
    THDStreaming& stream = *deck.mStream;
    stream.SetLoop(deck.mLoops);
    if (deck.mIsOnDisk && stream.GetMode() == THDStreaming::kIdle && !stream.IsCommandPending())
        stream.StartPlayback(deck.mTape->fileName, deck.mChannels, deck.mLoops, false);
    if (deck.mIsOnDisk || deck.mTape->HasData()) deck.mTransport = kPlaying;
}

void TapeDeckState::Loop(EventVoice v, float x) {
    StateOf<TapeDeckState>(v).mLoops = x > 0;
    if (THDStreaming* stream = v.Module()->mpStreaming) stream->SetLoop(x > 0);
}

void TapeDeckState::Pause(EventVoice v, float x) {
    TapeDeckState& deck = StateOf<TapeDeckState>(v);
    const bool wasPaused = std::exchange(deck.mIsPaused, x > 0);
    if (wasPaused != deck.mIsPaused) deck.Cut();
}

// A file that plays isn't moved: it starts there the next time.
void TapeDeckState::Position(EventVoice v, float milliseconds) {
    TapeDeckState& deck = StateOf<TapeDeckState>(v);
    if (!deck.mTape || v.IsReplay() || !std::isfinite(milliseconds)) return;
    deck.mStartMs = milliseconds;
    deck.UpdateRate();
    if (!deck.mIsOnDisk) deck.Rewind();
}

void TapeDeckState::Speed(EventVoice v, float speed) {
    if (!v.IsReplay()) StateOf<TapeDeckState>(v).mSpeed = speed > 0 && std::isfinite(speed) ? speed : 0;
}

static const KernelRegistration tapeKernels{
    {ModuleType::kMonoTape, {TapeDeckState::Run}, BoundVoices<TapeDeckState>::Make},
    {ModuleType::kStereoTape, {TapeDeckState::Run}, BoundVoices<TapeDeckState>::Make},
};
static const RoutineRegistration tapeRoutines{
    {.type = ModuleType::kMonoTape, .sendValues = BoundVoices<TapeDeckState>::SendLengths},
    {.type = ModuleType::kStereoTape, .sendValues = BoundVoices<TapeDeckState>::SendLengths},
};
static const HandlerRegistration tapeHandlers{
    {HandlerId::kTapeRecord, BothHandlers<TapeDeckState::Record>()},
    {HandlerId::kTapePlay, BothHandlers<TapeDeckState::Play>()},
    {HandlerId::kTapeLoop, BothHandlers<TapeDeckState::Loop>()},
    {HandlerId::kTapePause, BothHandlers<TapeDeckState::Pause>()},
    {HandlerId::kTapePosition, BothHandlers<TapeDeckState::Position>()},
    {HandlerId::kTapeSpeed, BothHandlers<TapeDeckState::Speed>()},
};
