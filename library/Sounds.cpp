/*
 * Computes samples from formulas and loads them into a sampler's map. A Sound pairs a name with
 * the function that renders it, so nothing is computed before LoadSounds calls it. Textures share
 * kTextureFrames and end in FadeEnds, while beats loop and come from PlayBeat; Normalize then
 * brings each to the same peak. LoadSounds gives the sounds an octave of keys each in the order of
 * their span, and AddSoundList offers the lowest of those keys as values, so both must get the
 * same span.
 */
#include "Sounds.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numbers>
#include <string>

#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"

namespace {

using Samples = std::vector<float>;

constexpr int32_t kSoundRate = 32000, kTextureFrames = 5 * kSoundRate / 2, kFirstZoneKey = 24;
constexpr double kTurn = 2 * std::numbers::pi, kMiddleC = 261.6256;

// The same numbers in every build.
class Dice {
public:
    double Throw() {  // from -1 to 1
        // The unsigned product wraps at 2^32. Scaled to the range below, it reaches -1 but stays
        // just under 1, which LetItRain needs for its index.
        mState = mState * 1664525 + 1013904223;
        return mState / 2147483648.0 - 1;
    }

private:
    uint32_t mState = 1;
};

// Lets through what lies around a frequency, and that as loud as it came.
class Resonance {
public:
    void Tune(double hertz, double width) {
        // The tangent makes up for the bending of frequencies in the digital filter, so that the
        // peak lies at hertz, which must be below half of kSoundRate. The state is left alone, so
        // it may be tuned while it sounds.
        mG = std::tan(kTurn / 2 * hertz / kSoundRate);
        mDamping = width / hertz;
    }
    double Pass(double in) {
        const double band = (mG * (in - mLow) + mBand) / (1 + mG * (mG + mDamping));
        mBand = 2 * band - mBand;
        mLow += 2 * mG * band;
        // At the centre the band is 1 / mDamping times as loud as the input. For 1100 Hz and a
        // width of 500 that is 2.2, which the factor takes back.
        return band * mDamping;
    }

private:
    double mG = 0, mDamping = 1, mBand = 0, mLow = 0;
};

// Three sawtooths at middle C, each with a vibrato of its own. Their edges are rounded, so that they don't alias.
Samples MakeTrio(double vibrato) {
    Samples sound(kTextureFrames);
    for (int32_t player = -1; player <= 1; ++player) {
        double phase = 0.4 + 0.3 * player;
        for (int32_t i = 0; i < kTextureFrames; ++i) {
            const double sway = vibrato * std::sin(kTurn * (5.1 + 0.6 * player) * i / kSoundRate + player);
            const double step = kMiddleC / kSoundRate * (1 + 0.003 * player + sway);
            // The comparison counts as 1 when a turn is complete, which keeps phase from 0 to
            // below 1.
            phase += step - (phase + step >= 1);
            // The drop from 1 to -1 is spread over one step on each side. Right after it, at phase
            // 0, after is 1 and the edge lifts -1 to 0; right before it the edge pulls 1 down to
            // 0. Elsewhere neither is positive and nothing is added.
            const double after = 1 - phase / step, before = 1 - (1 - phase) / step;
            const double edge = after > 0 ? after * after : before > 0 ? -before * before : 0;
            sound[i] += static_cast<float>((player ? 0.5 : 1) * (2 * phase - 1 + edge));
        }
    }
    return sound;
}

// A sine that dies away: to a third in so many seconds.
void Ring(Samples& sound, double start, double hertz, double level, double seconds) {
    const double loss = std::exp(-1 / (seconds * kSoundRate)), angle = kTurn * hertz / kSoundRate;
    // Each frame follows from the two before it, which spares a sine and an exponential per frame:
    // frame n is loss^n * sin((n + 1) * angle), times the level. After the given seconds the
    // powers of loss have come down to 1 / e.
    const double pull = 2 * loss * std::cos(angle);
    const auto first = static_cast<int32_t>(start * kSoundRate);
    // After seven times the decay the level is e^-7, below a thousandth, so the rest is left out.
    // start must lie within the sound and not be negative.
    const int32_t end = std::min(kTextureFrames, first + static_cast<int32_t>(7 * seconds * kSoundRate));
    double now = level * std::sin(angle), last = 0;
    for (float *frame = sound.data() + first, *stop = sound.data() + end; frame < stop; ++frame) {
        *frame += static_cast<float>(now);
        const double next = pull * now - loss * loss * last;
        last = now;
        now = next;
    }
}

// A grain that reaches an end of its sample holds the value that it finds there.
Samples FadeEnds(Samples sound) {
    constexpr int32_t kIn = 64, kOut = 3200;
    // The first and the last frame become exactly 0, so a held end is silent. The fades last 2 and
    // 100 milliseconds; a sound must be at least 3200 frames long.
    for (int32_t i = 0; i < kIn; ++i) sound[i] *= static_cast<float>(i) / kIn;
    for (int32_t i = 0; i < kOut; ++i) sound[sound.size() - 1 - i] *= static_cast<float>(i) / kOut;
    return sound;
}

// ---- Textures

Samples SingVowels() {
    constexpr double kFormants[][3] = {// u, o, a, e, i
                                       {330, 700, 2600},
                                       {480, 850, 2800},
                                       {800, 1200, 2850},
                                       {480, 1900, 2700},
                                       {320, 2400, 3100}};
    // The second resonance is turned over: between two peaks their phases are opposite, and with
    // equal signs they would cancel there.
    constexpr double kLevels[] = {1, -0.9, 0.7}, kWidths[] = {130, 150, 220};
    Samples sound = MakeTrio(0.006);
    Resonance throat[3];
    Dice breath;
    for (int32_t i = 0; i < kTextureFrames; ++i) {
        // place stays below 4, so vowel is 3 at most and vowel + 1 still has a row.
        const double place = 4.0 * i / kTextureFrames, in = sound[i] + 0.15 * breath.Throw();
        const auto vowel = static_cast<int32_t>(place);
        double out = 0;
        for (int32_t k = 0; k < 3; ++k) {
            // Retuning takes a tangent, so it is done once a millisecond. Frame 0 is among these,
            // so no resonance runs untuned.
            if (i % 32 == 0)
                throat[k].Tune(std::lerp(kFormants[vowel][k], kFormants[vowel + 1][k], place - vowel), kWidths[k]);
            out += kLevels[k] * throat[k].Pass(in);
        }
        sound[i] = static_cast<float>(out);
    }
    return FadeEnds(sound);
}

// From the fingerboard to the bridge.
Samples BowStrings() {
    Samples sound = MakeTrio(0.003);
    Resonance body;
    body.Tune(1100, 500);
    Dice hair;
    double soft = 0, softer = 0;
    for (int32_t i = 0; i < kTextureFrames; ++i) {
        // The square keeps the sound dull for long: openness is 0.07 at the start, 0.245 halfway
        // and nearly 0.77 at the end.
        const double place = static_cast<double>(i) / kTextureFrames, openness = 0.07 + 0.7 * place * place;
        soft += openness * (sound[i] + 0.3 * place * hair.Throw() - soft);
        softer += openness * (soft - softer);
        sound[i] = static_cast<float>(softer + body.Pass(softer));
    }
    return FadeEnds(sound);
}

// Blown harder and harder, it climbs through its overtones.
Samples BlowPipe() {
    Samples sound(kTextureFrames);
    Dice breath;
    for (int32_t overtone = 1; overtone <= 6; ++overtone) {
        Resonance air;
        air.Tune(kMiddleC * overtone, 40);
        for (int32_t i = 0; i < kTextureFrames; ++i) {
            // Overtone 1 is at its peak at the start and 5 at the end; halfway 3 sounds fully, and
            // 2 and 4 at a sixth.
            const double away = overtone - 1 - 4.0 * i / kTextureFrames;
            const double level = 1 / (1 + 5 * away * away) + (overtone == 1 ? 0.35 : 0), wind = breath.Throw();
            const double tone = std::sin(kTurn * kMiddleC * overtone * i / kSoundRate + overtone * overtone);
            sound[i] += static_cast<float>(level * (tone + 6 * air.Pass(wind) + 0.03 * wind));
        }
    }
    return FadeEnds(sound);
}

// Octaves and fifths, which fit into most chords.
Samples PluckHarp() {
    constexpr double kNotes[] = {1, 1.5, 2, 3, 4, 2, 1.5, 0.5};
    Samples sound(kTextureFrames);
    // The highest partial is 4 * 8 times middle C, about 8372 Hz, well below the 16000 where tones
    // would fold back.
    for (int32_t note = 0; note < 8; ++note)
        for (int32_t n = 1; n <= 8; ++n)
            Ring(sound, 0.28 * note, kMiddleC * kNotes[note] * n, std::sin(0.7 * n) / std::pow(n, 1.4),
                 0.5 / std::sqrt(n));
    return FadeEnds(sound);
}

Samples StrikeGlasses() {
    // The first two partials are 0.004 apart and beat against each other, about once a second at
    // middle C.
    constexpr double kNotes[] = {1, 2, 4, 2}, kPartials[] = {0.998, 1.002, 2.99, 5.43, 8.9};
    Samples sound(kTextureFrames);
    for (int32_t note = 0; note < 4; ++note)
        for (double partial : kPartials)
            Ring(sound, 0.6 * note, kMiddleC * kNotes[note] * partial, 1 / (1 + partial), 0.9 / std::sqrt(partial));
    return FadeEnds(sound);
}

// Drops on tuned bowls: ever more, and ever smaller.
Samples LetItRain() {
    constexpr double kBowls[] = {1, 2, 3, 4, 6, 8, 12, 16};
    constexpr int32_t kDrops = 110;
    Samples sound(kTextureFrames);
    Dice dice;
    for (int32_t drop = 0; drop < kDrops; ++drop) {
        // The exponent crowds the later drops: half of them have fallen at 0.62 of the way. The
        // first may come out at -0.02 seconds, which Ring can't take, hence the max below.
        const double place = std::pow((drop + 0.5 + 0.5 * dice.Throw()) / kDrops, 0.7), start = 2.45 * place - 0.02;
        // Slides from low bowls to high ones: the index is 0 to 3 at first and 4 to 7 at the end.
        const double bowl = kBowls[static_cast<int32_t>(4 * place + 2 + 2 * dice.Throw())];
        const double level = (0.7 + 0.3 * dice.Throw()) / std::pow(bowl, 0.25);
        Ring(sound, std::max(start, 0.0), kMiddleC * bowl, level, 0.07 / std::sqrt(bowl));
        Ring(sound, std::max(start, 0.0), 5000 + 2500 * dice.Throw(), 0.4 * level, 0.002);
    }
    return FadeEnds(sound);
}

// ---- Beats

// A skin whose pitch falls to its rest, and a band of noise. Times are seconds in which they fall to a third.
struct Percussion {
    // The pitch starts at hertz * (1 + bend), for kDeepKick at 192 Hz, and falls to 48. A drum
    // without a skin still needs a skinTime other than 0, since PlayBeat divides by it.
    double hertz, bend, skin, skinTime;
    double centre, width, noise, noiseTime;
};
constexpr Percussion kDeepKick = {48, 3, 1, 0.11, 2500, 3000, 0.4, 0.003},
                     kTightKick = {58, 2.2, 1, 0.06, 1500, 2500, 0.7, 0.006},
                     kFatSnare = {175, 0.5, 0.5, 0.045, 3000, 6000, 1.1, 0.06},
                     kHighSnare = {235, 0.4, 0.45, 0.03, 4200, 7000, 1, 0.04},
                     kHandClap = {0, 0, 0, 0.01, 1300, 900, 2.2, 0.04},
                     kRim = {820, 0.1, 0.4, 0.008, 2400, 1200, 1, 0.006},
                     kClosedHat = {0, 0, 0, 0.01, 10000, 5000, 0.5, 0.014},
                     kOpenHat = {0, 0, 0, 0.01, 9000, 4500, 0.4, 0.06},
                     kShaker = {0, 0, 0, 0.01, 6500, 2500, 0.45, 0.022},
                     kBassDrum = {72, 0.6, 0.9, 0.13, 500, 600, 0.6, 0.01},
                     kLowConga = {196, 0.15, 0.6, 0.07, 1200, 1200, 0.6, 0.006},
                     kHighConga = {294, 0.15, 0.55, 0.045, 2200, 1800, 0.8, 0.008};

struct Track {
    Percussion drum;
    const char* steps;  // X is a hard hit, x a soft one
};

// What rings beyond the end comes again at the start.
Samples PlayBeat(std::initializer_list<Track> tracks) {
    // A step is 4000 frames, a quarter of a beat; the 32 last 4 seconds, and a track's string
    // needs a character for each.
    constexpr int32_t kStepCount = 32, kStepFrames = kSoundRate / 8;  // 120 beats a minute
    Samples sound(kStepCount * kStepFrames);
    for (const auto& [drum, steps] : tracks) {
        Samples hit(static_cast<size_t>(7 * std::max(drum.skinTime, drum.noiseTime) * kSoundRate));
        Resonance band;
        band.Tune(drum.centre, drum.width);
        Dice dice;
        double phase = 0;
        for (size_t i = 0; i < hit.size(); ++i) {
            const double time = static_cast<double>(i) / kSoundRate;
            // The phase is summed up frame by frame because the pitch changes; hertz * time would
            // be wrong during the bend.
            phase += kTurn * drum.hertz * (1 + drum.bend * std::exp(-time / 0.014)) / kSoundRate;
            hit[i] = static_cast<float>(drum.skin * std::sin(phase) * std::exp(-time / drum.skinTime) +
                                        drum.noise * band.Pass(dice.Throw()) * std::exp(-time / drum.noiseTime));
        }
        for (int32_t step = 0; step < kStepCount; ++step) {
            if (steps[step] == '.') continue;
            const float level = steps[step] == 'X' ? 1 : 0.4f;
            // An open hat on step 30 starts at 120000 and lasts 13440 frames, so 5440 of them land
            // at the start.
            for (size_t i = 0; i < hit.size(); ++i) sound[(step * kStepFrames + i) % sound.size()] += level * hit[i];
        }
    }
    for (float& sample : sound) sample = std::tanh(1.2f * sample);
    return sound;
}

// Drums don't cut each other off, so the closed hat rests at step 26, where the open one sounds.
Samples PlayBackbeat() {
    return PlayBeat({{kDeepKick, "X......xX.X.....X.X....x..X....."},
                     {kFatSnare, "....X.......X.......X.......X..x"},
                     {kClosedHat, "X.x.X.x.X.x.X.xxX.x.X.x.X...X.x."},
                     {kOpenHat, "..........................X....."}});
}

Samples PlayFourBeats() {
    return PlayBeat({{kDeepKick, "X...X...X...X...X...X...X...X..x"},
                     {kHandClap, "....X.......X.......X.......X.x."},
                     {kOpenHat, "..X...X...X...X...X...X...X...X."},
                     {kShaker, "xx.xxx.xxx.xxx.Xxx.xxx.xxx.xxX.X"},
                     {kRim, "...x..x....x.......x..x..x......"}});
}

Samples PlayBroken() {
    return PlayBeat({{kTightKick, "X.X.......XX....X.X.......X....."},
                     {kHighSnare, "....X..x.x..X..x.x..X..x.x....X."},
                     {kClosedHat, "X.X.X.X.X.X.X.X.X.X.X.X...X.X.X."},
                     {kOpenHat, "........................X......."}});
}

Samples PlayHandDrums() {
    return PlayBeat({{kBassDrum, "X.....x.X.......X.....x.X..x...."},
                     {kLowConga, "...X......x...XX...X......X...X."},
                     {kHighConga, "..x.X..x.x..X.....x.X..x.X..Xx.x"},
                     {kShaker, "XxxXXxxXXxxXXxxXXxxXXxxXXxxXXxxX"},
                     {kRim, "x..x..x...x.x...x..x..x...x.x..."}});
}

std::unique_ptr<TAudioBuf> Normalize(const Samples& sound) {
    const auto frames = static_cast<int32_t>(sound.size());
    auto buffer = std::make_unique<TAudioBuf>(true, false, 32, 1, kSoundRate, frames, TAudioFileBuf::kMargin);
    const auto [lowest, highest] = std::ranges::minmax(sound);
    // Takes the larger swing: from -2 to 1.5 the gain is 0.45. Each sound must have a frame other
    // than 0, or this would divide by 0.
    const float gain = 0.9f / std::max(-lowest, highest);
    for (int32_t i = 0; i < frames; ++i) buffer->SetSample(i, sound[i] * gain, 0);
    return buffer;
}

}  // namespace

std::span<const Sound> GetTextures() {
    // Static, since the span only points to the array and outlives the call.
    static constexpr Sound kTextures[] = {{"Vowels", SingVowels}, {"Strings", BowStrings},  {"Pipe", BlowPipe},
                                          {"Harp", PluckHarp},    {"Glass", StrikeGlasses}, {"Rain", LetItRain}};
    return kTextures;
}

std::span<const Sound> GetBeats() {
    static constexpr Sound kBeats[] = {{"Backbeat", PlayBackbeat},
                                       {"Four Beats", PlayFourBeats},
                                       {"Broken", PlayBroken},
                                       {"Hand Drums", PlayHandDrums}};
    return kBeats;
}

void LoadSounds(Signal sampler, const char* mapName, std::span<const Sound> sounds) {
    TSModul& module = *sampler.module;
    module.mOptionBits |= TSModul::kStoreSamples;
    const std::string folder = "C:\\Library\\";  // there are no such files: the names only tell the samples apart
    module.mpSampleMap->fileName.SetPath(folder + mapName + ".map");
    int32_t key = kFirstZoneKey;
    for (const Sound& sound : sounds) {
        auto zone = std::make_unique<TAudioFileMapEntry>(module.mpSampleMap);
        const ZA::GP::FileName name(folder + sound.name + ".wav");
        zone->SetSample(TAudioFileBuf::GetOrCreate(zone.get(), name, module.mpEnsemble));
        // Here the sound is computed. The buffer must be in place before its length is read below.
        zone->sample->TakeData(Normalize(sound.compute()), TAudioFileBuf::kInDocument);
        // The first sound has keys 24 to 35, the second 36 to 47. Eight fit below 127, the highest
        // MIDI key.
        zone->lowKey = key;
        zone->highKey = key + 11;
        zone->sampleStart = 0;
        zone->sampleEnd = zone->loopEnd = zone->sample->buffer->length;
        module.mpSampleMap->AddEntry(std::move(zone))->Refresh();
        key += 12;
    }
}

Signal AddSoundList(Part& part, const char* name, Place place, std::span<const Sound> sounds, const char* hint) {
    std::vector<Choice> choices;
    // size() is read before the push, so the values are 24, 36, 48: the lowKey of each zone in
    // LoadSounds. A preset picks a sound by this number.
    for (const Sound& sound : sounds) choices.push_back({sound.name, kFirstZoneKey + 12.0 * choices.size()});
    return part.List(name, place, choices, 0, hint);
}
