/*
 * Runs the module types one after another, each with fixed input, and compares how loud their
 * outputs are with a text file of earlier results. MeasureType builds a module, lets it hear the
 * messages of PlayKeysAndControls and turns the sound of each output into a row of decibels.
 * LevelLine and ReadLevels are the two directions of the text format and share the width of the
 * label. The test puts the whole file together again in memory, keeps stored numbers that are
 * still near enough, and compares the text or, with RENEW set, writes it.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <iomanip>
#include <sstream>

#include "dsp/kernels/grains/Jitter.h"
#include "engine/AudioEngine.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/parameters/TSrcVar.h"
#include "support/MessageBoxes.h"
#include "support/ProjectFiles.h"
#include "support/sound/TestTone.h"
#include "support/sound/WiredModule.h"

namespace {

// The floor also catches silence, where the logarithm is minus infinity. Stored numbers are
// rounded to 0.1, which alone takes up to 0.05 of the tolerance.
constexpr double kQuietest = -60, kTolerance = 0.2;  // dB; compilers round differently
constexpr int kLabelWidth = 34;

using Levels = std::vector<double>;  // the columns of the file

// Short, so that its loop is heard, and different everywhere.
struct Chirp : TestTone {
    // The phase makes the pitch climb from about 140 to about 1540 Hz, while the amplitude grows
    // from 0.2 to 0.7. The offset of 0.1 makes the halves above and below zero differ.
    Chirp() {
        TAudioBuf chirp(true, false, 32, 1, 44100, 10000, 0);
        for (int32_t i = 0; i < chirp.length; ++i) {
            const auto x = static_cast<float>(i);
            chirp.SetSample(i, 0.1f + (0.2f + 5e-5f * x) * std::sin(0.02f * x + 1e-5f * x * x), 0);
        }
        TAudioFile::Save(file, chirp, {.loopEnd = chirp.length});
    }
};

void AddLevels(Levels& levels, const std::vector<float>& sound) {
    double above = 0, below = 0, fast = 0, faster = 0, slow = sound[0], slower = sound[0];
    for (const double x : sound) {
        (x > 0 ? above : below) += x * x;
        // Two one-pole low-passes. At 44100 Hz their factors put the corners near 300 Hz and 3
        // kHz, and what they leave over is counted as fast and faster.
        slower += (x - slower) * 0.04;
        slow += (x - slow) * 0.4;
        fast += (x - slower) * (x - slower);
        faster += (x - slow) * (x - slow);
    }
    for (const double power : {above, below, fast, faster})
        levels.push_back(std::max(kQuietest, 10 * std::log10(power / static_cast<double>(sound.size()))));
}

// Whatever a module may listen to.
void PlayKeysAndControls(WiredModule& wired) {
    // They go out at frames 1000 to 8000, inside the 11025 that MeasureType plays. Key 64 is never
    // released, so the sound ends with a held note.
    constexpr std::array<uint8_t, 3> kMessages[] = {{0xC0, 5, 0},    {0xB0, 60, 90}, {0xE0, 0, 100}, {0xD0, 70, 0},
                                                    {0x90, 60, 100}, {0xA0, 60, 50}, {0x90, 64, 80}, {0x80, 60, 30}};
    int32_t frame = 0;
    for (const auto& message : kMessages) wired.doc.Send(frame += 1000, message);
    wired.doc.ensemble.mAudioEngine->ClockRestart(kGuiContext);
    // The number that the controller and the first key above carry, so that the module is
    // addressed by them.
    if (wired.module->Has(kHearsMidi)) wired.module->SetNoteNumber(60);
    if (wired.module->Has(kIsPanelControl) && wired.module->mpParamX)
        wired.module->mpParamX->SetNormalizedValue(0.7f, TSrcVar::kToAll, kGuiContext);
}

// How the second note of a voice sounds while nothing else moves.
void AddSecondNote(std::vector<Levels>& levels, WiredModule&& wired) {
    const auto& inputs = wired.module->mpDescriptor->mInPorts;
    TSModul* const gate = wired.doc.Add(ModuleType::kGate, wired.instrument);
    for (int32_t i = 0; i < inputs.Count(); ++i) {
        TSModul* const source = inputs[i].mIsGate ? gate : wired.doc.Constant(inputs[i].mDefault, wired.instrument);
        wired.doc.Wire(source, 0, wired.module, i);
    }
    // Overwritten by the second round, so the first note is played but not measured. The key is
    // down for half of each round, and the release is part of the sound.
    std::vector<std::vector<float>> sounds;
    for (int note = 0; note < 2; ++note) {
        wired.doc.Send(0, {0x90, 60, 100});
        wired.doc.Send(2205, {0x80, 60, 0});
        sounds = wired.Play(4410);
    }
    for (size_t i = 0; i < levels.size(); ++i) AddLevels(levels[i], sounds[i]);
}

// Each output gets four columns for one voice, four for three voices and, if some input is a gate,
// four more for a second note: 8 or 12 in all.
std::vector<Levels> MeasureType(HeardDocument& doc, int32_t type, const ZA::GP::FileName& sound) {
    std::vector<Levels> levels(GetModuleDescriptor(type)->mOutPorts.Count());
    for (const int32_t voices : {1, 3}) {
        // Before the module is built, so that chance gives the same numbers in every run and for
        // every type, whatever was measured before.
        SeedRandom(1234);
        WiredModule wired(doc, type, voices, voices > 1, sound);
        PlayKeysAndControls(wired);
        const auto sounds = wired.Play(11025);
        for (size_t i = 0; i < levels.size(); ++i) AddLevels(levels[i], sounds[i]);
    }
    // The random numbers aren't seeded again here but go on from the pass with three voices.
    // Another order of the passes would change the levels of what uses chance.
    if (std::ranges::any_of(GetModuleDescriptor(type)->mInPorts, &InputPortEntry::mIsGate))
        AddSecondNote(levels, WiredModule(doc, type, 1, false, sound));
    return levels;
}

std::string LevelLine(const std::string& label, const Levels& levels) {
    std::ostringstream out;
    out << label << std::fixed << std::setprecision(1);
    for (const double level : levels) {
        out << std::setw(7);
        if (level > kQuietest)
            out << level;
        else
            out << '-';
    }
    return out.str() + "\n";
}

// The heading gets an entry too, but labels begin with a number, so nobody looks it up. Lines with
// equal labels would be joined into one row.
std::map<std::string, Levels> ReadLevels(const std::string& text) {
    std::map<std::string, Levels> all;
    std::istringstream in(text);
    for (std::string line; std::getline(in, line);) {
        // substr throws when it starts behind the end, so a line shorter than the label is cut at
        // its own size and adds nothing.
        std::istringstream numbers(line.substr(std::min<size_t>(kLabelWidth, line.size())));
        for (std::string word; numbers >> word;)
            all[line.substr(0, kLabelWidth)].push_back(word == "-" ? kQuietest : std::strtod(word.c_str(), nullptr));
    }
    return all;
}

// Rows of different length are unlike, as when a type gets its first gate and its row grows from 8
// to 12.
bool SoundAlike(const Levels& a, const Levels& b) {
    const auto isNear = [](double x, double y) { return std::fabs(x - y) <= kTolerance; };
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), isNear);
}

}  // namespace

// With another signal at each input. What is meant to sound different gets its new levels by RENEW=1 ./test Stored, and
// git diff shows them.
TEST(StoredLevels, AreThoseOfEveryOutput) {
    const std::string file = SourceFile("tests/data/levels.txt");
    std::ostringstream stored;
    stored << std::ifstream(file).rdbuf();
    const std::map<std::string, Levels> before = ReadLevels(stored.str());
    std::string now =
        "dB above 0, below 0, faster than 300 Hz, than 3 kHz: in one voice, in three on events, of a second note\n";
    std::string changes;
    const MessageBoxes questions;  // whether to keep what a sound was analysed for
    const Chirp chirp;
    HeardDocument doc;
    for (int32_t type = ModuleType::kReceive + 1; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        if (!descriptor || type == ModuleType::kSystemInfo) continue;  // that tells of the machine
        const std::vector<Levels> measured = MeasureType(doc, type, chirp.file);
        for (size_t i = 0; i < measured.size(); ++i) {
            std::string label = std::to_string(type) + " ";
            label += descriptor->mTypeName ? descriptor->mTypeName : descriptor->mName;
            label += std::string(" ") + descriptor->mOutPorts[i].mLabel;
            // Padded or cut to the width at which ReadLevels splits the line. Labels must differ
            // within these 34 characters, as they are the keys.
            label.resize(kLabelWidth, ' ');
            const Levels silence(measured[i].size(), kQuietest);  // isn't stored
            const auto known = before.find(label);
            // An output without a line counts as silent. So a new one that is silent changes
            // nothing, and one that falls silent loses its line.
            Levels levels = known == before.end() ? silence : known->second;
            // Within the tolerance the stored numbers are written again: -12.3 stays when -12.4 is
            // measured. So the text stays the same, and a renewed file differs just where the
            // sound does.
            if (!SoundAlike(levels, measured[i])) {
                changes += "-" + LevelLine(label, levels) + "+" + LevelLine(label, measured[i]);
                levels = measured[i];
            }
            if (levels != silence) now += LevelLine(label, levels);
        }
    }
    // The whole text is compared, so the test also fails with an empty list of changes, for
    // instance when the file has a line of a type that is gone.
    if (std::getenv("RENEW"))
        std::ofstream(file) << now;
    else
        EXPECT_TRUE(now == stored.str()) << changes << "If that is meant: RENEW=1 ./test Stored";
}
