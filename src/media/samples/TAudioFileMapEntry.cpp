/*
 * Keeps one zone of a sample map: it ties the zone to a sample that other zones may share, derives
 * playback values from its settings, and reads and writes its record. A sample knows its zones as
 * clients, so each change of the pointer goes along with a change of that client list. Setters
 * change their field under the document's lock and then call Changed, which fits the loop,
 * notifies the owner and computes an analysis where one is needed. Reading loads the sample, then
 * the fields, then corrects their ranges before Refresh derives the rest.
 */
#include "media/samples/TAudioFileMapEntry.h"

#include <algorithm>
#include <cmath>

#include "dsp/tables/DspTables.h"
#include "engine/decks/TPreviewPlayDeck.h"
#include "media/files/SharedFiles.h"
#include "media/samples/MediaLock.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TInOut.h"
#include "tools/TMessageText.h"

namespace {

// The fields in the order of the files. Records below version 345 hold tune and gain as integers.
constexpr int32_t kFirstWithFloats = 345;

// Each channel's 16-bit words lie in one run and become floats by the source's own scale: with a
// scale of 0.5, the word 3 becomes 1.5.
std::unique_ptr<TAudioBuf> ConvertWords(const TAudioBuf& words) {
    auto floats = std::make_unique<TAudioBuf>(true, false, 32, words.channelCount, words.sampleRate, words.length,
                                              TAudioFileBuf::kMargin);
    for (int32_t channel = 0; channel < words.channelCount; ++channel) {
        const auto* from = reinterpret_cast<const int16_t*>(words.SampleAddress(0, channel));
        std::transform(from, from + words.length, reinterpret_cast<float*>(floats->SampleAddress(0, channel)),
                       [scale = words.scale](int16_t word) { return word * scale; });
    }
    return floats;
}

}  // namespace

TAudioFileMapEntry::~TAudioFileMapEntry() {
    if (sample) sample->RemoveClient(this);
}

int32_t TAudioFileMapEntry::GetSampleRate() const { return sample ? sample->buffer->sampleRate : 0; }

int32_t TAudioFileMapEntry::GetFrames() const {
    // Counts as 0 frames without data too, which LacksAnalysis and ClampLoopToSample use as their
    // test for a usable sample.
    return sample && sample->location != TAudioFileBuf::kNoData ? sample->buffer->length : 0;
}

void TAudioFileMapEntry::SetSample(TAudioFileBuf* buffer) {
    TAudioFileBuf* before = sample;
    sample = buffer;
    // Setting the same sample again must keep the registration, or the zone would hold a sample
    // that no longer lists it.
    if (before && before != buffer) before->RemoveClient(this);
}

void TAudioFileMapEntry::LoadSampleFile(const ZA::GP::FileName& name) {
    SetSample(TAudioFileBuf::LoadFromFile(this, name, map->GetEnsemble(), phaseAlign));
    TakeLoopOfSample();
    // In a map without an owner, the pitch factor and beat steps are not derived here.
    if (map->owner) Refresh();
}

// Needs a sample. A loop that is on but has no bounds covers the whole sample.
void TAudioFileMapEntry::TakeLoopOfSample() {
    loopStart = sample->loopStart;
    loopEnd = sample->loopEnd;
    if (loopOn && !loopStart && !loopEnd) loopEnd = GetFrames();
}

// A zone that no map holds loads the new sample, and takes the old one away with it.
void TAudioFileMapEntry::ReplaceSampleFile(const ZA::GP::FileName& name) {
    TEnsemble* ensemble = map->GetEnsemble();
    const ZA::GP::FileName known = TAudioFileBuf::FollowChosenFile(name, ensemble);
    TAudioFileMapEntry carrier(map);
    carrier.sample = TAudioFileBuf::GetOrCreate(&carrier, known, ensemble);
    // Loading comes before the lock, so that the audio thread need not wait for the file.
    if (carrier.sample->location == TAudioFileBuf::kNoData) carrier.sample->LoadData();
    if (ensemble && ensemble->mPreviewDeck) ensemble->mPreviewDeck->StopIfPlayingModule(map->owner);
    {
        const MediaLock lock(ensemble);
        if (carrier.sample != sample) {
            // The client lists change together with the pointers. Afterwards the carrier is the
            // old sample's client, and its destructor signs it off there once the lock is
            // released. If both share one sample already, just the carrier's own registration
            // goes.
            std::ranges::replace(sample->clients, this, &carrier);
            std::ranges::replace(carrier.sample->clients, &carrier, this);
            std::swap(sample, carrier.sample);
        }
        // Loop and pitch must fit the new sample before the lock is released, or a voice could
        // play it with the old one's values.
        TakeLoopOfSample();
        UpdatePitchFactor();
        if (map->owner) map->owner->SampleMapChanged(false);
    }
    Refresh();
}

void TAudioFileMapEntry::LoadRawSampleData(const TAudioBuf& words, const ZA::GP::FileName& name) {
    auto floats = ConvertWords(words);
    // A name will do if the sample shared under it holds the same sound, or if there is neither a
    // shared sample nor a file of that name. So equal data are shared and different data get
    // another name.
    const ZA::GP::FileName free = FindFreeName(name, [&](const ZA::GP::FileName& candidate) {
        const TAudioFileBuf* shared = TAudioFileBuf::FindShared(candidate, map->GetEnsemble());
        return shared ? shared->HoldsSame(*floats) : !candidate.Exists();
    });
    SetSample(TAudioFileBuf::GetOrCreate(this, free, map->GetEnsemble()));
    if (sample->location == TAudioFileBuf::kNoData) sample->TakeData(std::move(floats), TAudioFileBuf::kFromAkaiDisk);
    if (map->AlignsPhasesByDefault() && !sample->HasAnalysis()) sample->ComputeAnalysis();
}

// ---- Edits

template <class T>
void TAudioFileMapEntry::Set(T& field, T value) {
    {
        // Field and pitch factor change under one lock, so that a voice can't meet a new root key
        // with the old factor. Changed follows outside it, as it may compute an analysis.
        const MediaLock lock(map->GetEnsemble());
        field = value;
        UpdatePitchFactor();
    }
    Changed();
}

void TAudioFileMapEntry::SetRootKey(int32_t key) { Set(rootKey, key); }
void TAudioFileMapEntry::SetTune(float semitones) { Set(tune, semitones); }
void TAudioFileMapEntry::SetGain(float decibels) { Set(gain, decibels); }
void TAudioFileMapEntry::SetPan(float value) { Set(pan, value); }
void TAudioFileMapEntry::SetBackward(bool on) { Set(backward, on); }
void TAudioFileMapEntry::SetLoopOn(bool on) { Set(loopOn, on); }
void TAudioFileMapEntry::SetLoopInRelease(bool on) { Set(loopInRelease, on); }

void TAudioFileMapEntry::SetPhaseAlign(bool on) { Set(phaseAlign, on); }

void TAudioFileMapEntry::SetLoop(int32_t start, int32_t end) {
    {
        const MediaLock lock(map->GetEnsemble());
        // The start comes first because it bounds the end: with 1000 frames, 1200 to 500 becomes
        // 1000 to 1000.
        loopStart = std::clamp(start, 0, GetFrames());
        loopEnd = std::clamp(end, loopStart, GetFrames());
    }
    Changed();
}

void TAudioFileMapEntry::SetLoopFromSource(int32_t start, int32_t length) {
    // The sample gets the loop first, and the zone copies what the sample made of it. Nothing is
    // locked or notified here.
    sample->SetLoop(start, length);
    loopOn = sample->loopOn;
    loopAlternate = loopInRelease = false;
    loopStart = sample->loopStart;
    loopEnd = sample->loopEnd;
}

void TAudioFileMapEntry::Refresh() {
    {
        const MediaLock lock(map->GetEnsemble());
        UpdatePitchFactor();
        UpdateBeatSteps();
    }
    Changed();
}

bool TAudioFileMapEntry::LacksAnalysis() const {
    const bool needsIt = phaseAlign || (map->owner && map->owner->mType == ModuleType::kPitchFormer);
    // The frame count also guards against a missing sample, so it must be tested before the
    // analysis.
    return needsIt && GetFrames() && !sample->HasAnalysis();
}

void TAudioFileMapEntry::Changed() {
    ClampLoopToSample();
    map->NotifyOwnerModule();
    if (LacksAnalysis()) sample->ComputeAnalysis();
}

// By the root key's frequency as voices compute it, so that they play the sample frame by frame there. A voice that
// slowly slides to between two frames and on gets dull and clear again.
void TAudioFileMapEntry::UpdatePitchFactor() {
    if (!sample) return;
    const TEnsemble* ensemble = map->GetEnsemble();
    const int32_t engineRate = ensemble && ensemble->mSampleRate > 0 ? ensemble->mSampleRate : 44100;
    const int32_t key = std::clamp(rootKey, 0, 127);
    // Root keys outside 0 to 127 are made up for in semitones: 130 gives key 127 and -3 semitones,
    // a factor of about 0.84 on top.
    const float semitones = static_cast<float>(key - rootKey + transpose) + tune;
    pitchFactor = static_cast<float>(std::exp2(semitones / 12)) * static_cast<float>(GetSampleRate()) /
                  (static_cast<float>(engineRate) * PitchToHz(static_cast<float>(key)));
}

// The least power of two beats that is longer than the sample.
void TAudioFileMapEntry::UpdateBeatSteps() {
    if (!sample) return;
    const double rate = GetSampleRate();
    const double beats = tempo > 0 && rate > 0 ? sample->buffer->length / rate * tempo / 60 : 0;
    // Five seconds at tempo 120 are 10 beats, which gives 16 and 64 steps; exactly 8 beats also
    // give 16. Without a tempo it stays at 1, so 4 steps. The limit keeps four times the value
    // within 32 bits.
    int32_t longer = 1;
    while (longer <= beats && longer < 1 << 28) longer *= 2;
    beatSteps = 4 * longer;
}

void TAudioFileMapEntry::ClampLoopToSample() {
    const int32_t frames = GetFrames();
    // Without data the loop stays as it is, so a sample that is missing for now doesn't wipe it
    // out.
    if (!frames) return;
    const MediaLock lock(map->GetEnsemble());
    if (loopEnd > frames) {  // the file has become shorter
        // With 800 frames left and a sample loop of 100 to 700, a loop of 900 to 1000 becomes 100
        // to 700, while 300 to 1000 becomes 300 to 700. If the sample has no loop, the end is 800.
        if (loopStart >= frames) loopStart = sample->loopStart < frames ? sample->loopStart : 0;
        loopEnd = sample->loopEnd > loopStart ? sample->loopEnd : frames;
    }
    loopStart = std::clamp(loopStart, 0, frames);
    loopEnd = std::clamp(loopEnd, loopStart, frames);
}

// ---- Files

void TAudioFileMapEntry::Write(TInOut& out, bool withData) const {
    sample->WriteReference(out, withData);
    out.RawWrite("entr", 4);
    // 84 is the number of bytes that follow the length: 21 words of four bytes, beginning with the
    // 2. SkipFields relies on it, so a new field must change both.
    out.WriteInt32(84).WriteInt32(2);
    out.WriteInt32(lowKey).WriteInt32(highKey).WriteInt32(lowVelocity).WriteInt32(highVelocity);
    out.WriteInt32(rootKey).WriteInt32(transpose).WriteFloat(tune).WriteFloat(gain).WriteFloat(pan);
    out.WriteInt32(sampleStart).WriteInt32(sampleEnd).WriteInt32(backward);
    out.WriteInt32(loopOn)
        .WriteInt32(loopAlternate)
        .WriteInt32(loopInRelease)
        .WriteInt32(loopStart)
        .WriteInt32(loopEnd);
    out.WriteInt32(phaseAlign).WriteInt32(tempo).WriteInt32(0);
}

void TAudioFileMapEntry::Read(TInOut& in, int32_t version) {
    // The sample comes first in the stream, and the steps below need it for its loop and its frame
    // count.
    SetSample(TAudioFileBuf::LoadFromStream(this, in, map->GetEnsemble()));
    if (version >= 316) {
        ReadFields(in, version);
    } else {
        ReadOldFields(in, version);
    }
    CheckFields(version);
    Refresh();
}

static void ReadFlag(TInOut& in, bool& flag) {
    int32_t word;
    in.ReadInt32(word);
    flag = word != 0;
}

// Divides by the unit: a stored tune of 150 with unit 100 becomes 1.5 semitones.
static void ReadInteger(TInOut& in, float& value, float unit) {
    int32_t word;
    in.ReadInt32(word);
    value = static_cast<float>(word) / unit;
}

void TAudioFileMapEntry::ReadFields(TInOut& in, int32_t version) {
    char tag[4] = {};
    int32_t word;
    in.RawRead(tag, 4);
    if (std::string_view(tag, 4) != "entr") ThrowError("Sample-Map is corrupt.");
    in.ReadInt32(word);  // the length follows from the version
    if (version >= kFirstWithFloats) in.ReadInt32(word);
    in.ReadInt32(lowKey).ReadInt32(highKey).ReadInt32(lowVelocity).ReadInt32(highVelocity);
    in.ReadInt32(rootKey).ReadInt32(transpose);
    if (version >= kFirstWithFloats) {
        in.ReadFloat(tune).ReadFloat(gain);
    } else {
        ReadInteger(in, tune, 100);
        ReadInteger(in, gain, 1);
    }
    in.ReadFloat(pan).ReadInt32(sampleStart).ReadInt32(sampleEnd);
    for (bool* flag : {&backward, &loopOn, &loopAlternate, &loopInRelease}) ReadFlag(in, *flag);
    in.ReadInt32(loopStart).ReadInt32(loopEnd);
    ReadFlag(in, phaseAlign);
    in.ReadInt32(tempo).ReadInt32(word);
}

// These records have no tag, high key or velocities, so those fields keep their values, as do pan
// before version 191 and the flags before 162. A loop end of 0 stands for no stored loop, and the
// sample's own is taken.
void TAudioFileMapEntry::ReadOldFields(TInOut& in, int32_t version) {
    in.ReadInt32(lowKey).ReadInt32(rootKey).ReadInt32(transpose);
    ReadInteger(in, tune, 100);
    ReadInteger(in, gain, 1);
    if (version >= 191) in.ReadFloat(pan);
    in.ReadInt32(sampleStart).ReadInt32(sampleEnd);
    if (version >= 162) {
        for (bool* flag : {&backward, &loopOn, &loopAlternate, &loopInRelease}) ReadFlag(in, *flag);
    }
    in.ReadInt32(loopStart).ReadInt32(loopEnd);
    ReadFlag(in, phaseAlign);
    in.ReadInt32(tempo);
    if (loopEnd) return;
    loopStart = sample->loopStart;
    loopEnd = sample->loopEnd;
}

void TAudioFileMapEntry::SkipFields(TInOut& in, int32_t version) {
    // Tag and length take 8 bytes; older records lack one word, hence 80. This fits records from
    // version 316 on, with the sample's reference already read.
    const int32_t size = version >= kFirstWithFloats ? 8 + 84 : 8 + 80;
    in.GetStorage()->Seek(size, ZA::GP::IStorage::kFromHere);
}

void TAudioFileMapEntry::CheckFields(int32_t version) {
    if (version <= 330 && !sampleStart && !sampleEnd) sampleEnd = GetFrames();
    // Leaves room for the 4 frames added next, which would overflow otherwise. A start of 100 with
    // an end of 50 gives an end of 104.
    sampleStart = std::clamp(sampleStart, 0, INT32_MAX - 4);
    sampleEnd = std::max(sampleEnd, sampleStart + 4);
    loopStart = std::max(loopStart, 0);
    loopEnd = std::max(loopEnd, loopStart);
    if (loopOn && !loopStart && !loopEnd) loopEnd = GetFrames();
    for (float* value : {&tune, &gain, &pan}) {
        // Has to come before the clamp, which lets NaN through.
        if (!std::isfinite(*value)) *value = 0;
    }
    tune = std::clamp(tune, -1000.0f, 1000.0f);
    transpose = std::clamp(transpose, -1000, 1000);
    rootKey = std::clamp(rootKey, -1000, 1000);
}
