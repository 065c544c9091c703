/*
 * Sets up one module so that its inputs can be driven by label and its sound recorded and
 * measured. Each driven input has a constant behind it, made on first use and then kept, so later
 * values travel along the same wire. With several voices the module and its sources live in an
 * instrument, whose combined output is heard. The measuring functions need no document and work on
 * any list of frames.
 */
#pragma once

#include <cmath>
#include <functional>
#include <map>
#include <numbers>

#include "engine/ModuleRuntimeRecord.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TDelayBuffer.h"
#include "model/parameters/TSrcVar.h"
#include "support/sound/TestDocument.h"

// A module in a document with its first output heard. Its inputs get real wires, by their labels.
struct MediaPatch {
    using Sound = std::vector<float>;
    static constexpr int32_t kRate = 44100;

    // More than one voice: in an instrument, and the sum is heard.
    explicit MediaPatch(int32_t type, int32_t voices = 1) {
        out = doc.Add(ModuleType::kAudioOut);
        if (voices > 1) {
            instrument = doc.Add(ModuleType::kInstrument);
            instrument->mpInstr->SetVoices(voices);
        }
        module = doc.Add(type, instrument);
        if (instrument) {
            // The Out has to be there before the instrument is wired, as it is what gives the
            // instrument an output.
            TSModul *sum = doc.Add(ModuleType::kAudioVoiceCombiner, instrument),
                    *terminal = doc.Add(ModuleType::kOut, instrument);
            doc.Wire(module, 0, sum, 0);
            doc.Wire(sum, 0, terminal, 0);
            doc.Wire(instrument, 0, out, 0);
        } else if (module->mNumOutPorts) {
            doc.Wire(module, 0, out, 0);
        } else {  // a display runs when what it shows is heard
            // Entered among the sources, so that setting "In" later uses this constant and doesn't
            // make a second wire.
            Wire(sources["In"] = Constant(0), "In");
            doc.Wire(sources["In"], 0, out, 0);
        }
    }

    int32_t Input(const std::string& label) const { return Find(module->mppInPort, module->mNumInPorts, label); }
    int32_t Output(const std::string& label) const { return Find(module->mppOutPort, module->mNumOutPorts, label); }
    void Wire(TSModul* from, const std::string& label) { doc.Wire(from, 0, module, Input(label)); }
    TSModul* Constant(float value) {
        TSModul* constant = doc.Add(ModuleType::kConstant, instrument);
        constant->SetRangeMin(value);
        return constant;
    }
    // An event, and the input's value from then on. The first one for an input makes its wire.
    void Set(const std::string& label, float value, EventContext ctx = kGuiContext) {
        if (!sources.count(label)) Wire(sources[label] = Constant(0), label);
        // The stored value changes before the event goes out, so both agree when the module
        // reacts.
        sources.at(label)->mpParamX->rangeMin = value;
        sources.at(label)->mpMem->SetOutputAndSend(0, value, 0, ctx);
    }
    void Set(std::initializer_list<std::pair<std::string, float>> values) {
        // One event for each pair, in the order given, so an input that triggers something belongs
        // after the values it uses.
        for (const auto& [label, value] : values) Set(label, value);
    }
    TSModul* Sine(float pitch, float level) {
        TSModul* sine = doc.Add(ModuleType::kSine, instrument);
        doc.Wire(Constant(pitch), 0, sine, 0);
        doc.Wire(Constant(level), 0, sine, 1);
        return sine;
    }
    float Get(const std::string& label, int32_t voice = 0) const {
        return module->GetOutputValue(voice, Output(label));
    }
    Sound Play(int32_t frames) { return doc.Play(frames); }

    // A zone over all keys and velocities that plays as recorded at pitch 60.
    TAudioFileMapEntry* AddSample(const Sound& frames) {
        TAudioFileMap& map = *module->mpSampleMap;
        auto zone = std::make_unique<TAudioFileMapEntry>(&map);
        // The counter gives each sample a name of its own, as GetOrCreate could otherwise return
        // the buffer of an earlier one.
        const ZA::GP::FileName name("C:\\made\\" + std::to_string(++numSamples) + ".wav");
        zone->sample = TAudioFileBuf::GetOrCreate(zone.get(), name, &doc.ensemble);
        zone->sample->TakeData(ToBuffer(frames), TAudioFileBuf::kInDocument);
        zone->highKey = 127;
        zone->UpdateBeatSteps();
        // The map takes over the zone; the pointer returned doesn't own it.
        return map.AddEntry(std::move(zone));
    }

    static std::unique_ptr<TAudioBuf> ToBuffer(const Sound& frames) {
        auto buffer = std::make_unique<TAudioBuf>(true, false, 32, 1, kRate, static_cast<int32_t>(frames.size()), 4);
        // Copied as one run of floats, which fits because the buffer has a single channel of 32
        // bits.
        std::copy(frames.begin(), frames.end(), reinterpret_cast<float*>(buffer->SampleAddress(0, 0)));
        return buffer;
    }
    static Sound Make(int32_t frames, const std::function<double(int32_t)>& at) {
        Sound sound(frames);
        for (int32_t i = 0; i < frames; ++i) sound[i] = static_cast<float>(at(i));
        return sound;
    }
    static Sound Tone(double hertz, int32_t frames) {
        // Starts at 0 and peaks at 0.5: with 441 hertz a period is 100 frames, and frame 25 is the
        // first peak.
        return Make(frames, [=](int32_t i) { return 0.5 * std::sin(2 * std::numbers::pi * hertz * i / kRate); });
    }
    // The amplitude of one frequency.
    static double Strength(const Sound& sound, double hertz) {
        // Compares the sound with a cosine and a sine of the frequency; taking both makes the
        // phase irrelevant. The window fades both ends, so that other frequencies leak in less
        // when their periods don't fit the length. Its mean is 1, so the factor 2 gives the
        // amplitude: about 0.5 for a Tone at its own frequency. The sound must not be empty, as
        // its size is the divisor.
        double real = 0, imaginary = 0;
        for (size_t i = 0; i < sound.size(); ++i) {
            const double windowed = sound[i] * (1 - std::cos(2 * std::numbers::pi * i / sound.size()));
            real += windowed * std::cos(2 * std::numbers::pi * hertz * i / kRate);
            imaginary += windowed * std::sin(2 * std::numbers::pi * hertz * i / kRate);
        }
        return 2 * std::hypot(real, imaginary) / sound.size();
    }
    // Shows clicks: a Tone of 441 hertz moves by at most about 0.031 from frame to frame, a jump
    // by far more. Fewer than two frames give 0.
    static float LargestStep(const Sound& sound) {
        float step = 0;
        for (size_t i = 1; i < sound.size(); ++i) step = std::max(step, std::fabs(sound[i] - sound[i - 1]));
        return step;
    }
    static float Peak(const Sound& sound) {
        float peak = 0;
        for (float x : sound) peak = std::max(peak, std::fabs(x));
        return peak;
    }

    TestDocument doc;
    // The instrument stays null with one voice, and modules added with it then go to the top of
    // the document.
    TSModul *module, *out, *instrument = nullptr;
    std::map<std::string, TSModul*> sources;
    int32_t numSamples = 0;

private:
    template <class Port>
    static int32_t Find(Port** ports, int32_t count, const std::string& label) {
        // The first port with the label wins. A wrong label throws, so it can't turn into an index
        // outside the array.
        for (int32_t i = 0; i < count; ++i)
            if (label == ports[i]->mLabel.Text()) return i;
        throw std::logic_error("No port " + label);
    }
};
