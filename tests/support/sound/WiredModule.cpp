/*
 * Sets a module of a given type into an empty document, feeds each input with a moving signal of
 * its own and leads each output to a separate channel. The constructor does all the wiring while
 * the host counts as busy, then updates the engine once. After that, Play returns one buffer per
 * output of the module.
 */
#include "support/sound/WiredModule.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/AudioEngine.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TRecordBuffer.h"
#include "media/tables/TRealArray.h"
#include "model/catalogue/ModuleDescriptor.h"

WiredModule::WiredModule(HeardDocument& document, int32_t type, int32_t voices, bool prefersEvents,
                         const ZA::GP::FileName& sound)
    : doc(document), voice(voices > 1 ? 2 : 0) {
    // Saved once and opened again for each module, so nothing that an earlier one left in the
    // document remains.
    static const std::string empty = HeardDocument().Save();
    doc.Open(empty);
    doc.host.midiIn.clear();
    doc.Play(441);         // the main level glides back; that takes four whole steps of the control rate
    doc.host.busy = true;  // one update is enough
    instrument = doc.Instrument(voices);
    module = Add(type);
    if (module->mpSampleMap) module->mpSampleMap->AddSampleFile(sound)->SetLoopOn(true);
    if (module->mpArrayParams) TRealArray::LoadForModule(sound, module);
    if (module->mpRecBuffer) module->mpRecBuffer->SetFile(sound);
    // Feed wires this into its macros, so it has to exist before the loop over the inputs.
    mVoiceNumber = voices > 1 ? Add(ModuleType::kVoiceInfo) : doc.Constant(3, instrument);
    for (int32_t i = 0; i < module->mNumInPorts; ++i) Feed(i, prefersEvents);
    // The engine has to learn the number of channels before the listeners are connected; Play
    // later hands it one buffer for each.
    doc.host.numOutputs = module->mNumOutPorts;
    doc.ensemble.mAudioEngine->UpdateAudioPorts();
    for (int32_t i = 0; i < module->mNumOutPorts; ++i) {
        listeners.push_back(Add(ModuleType::kAdd));  // takes events by its handler
        doc.Wire(module, i, listeners.back(), 0);
        doc.Hear(listeners.back(), 0, i);
    }
    // The full update has to come after the flag is cleared, as the host would still report
    // waiting edits otherwise.
    doc.host.busy = false;
    doc.ensemble.UpdateModulesFull();
}

std::vector<std::vector<float>> WiredModule::Play(int32_t frames) {
    std::vector<std::vector<float>> sounds(listeners.size(), std::vector<float>(frames));
    std::vector<float*> outputs(sounds.size());
    for (int32_t done = 0; done < frames; done += 64) {
        // ProcessBlock writes from the start of each pointer, so they move on with every block.
        for (size_t i = 0; i < sounds.size(); ++i) outputs[i] = sounds[i].data() + done;
        const int32_t now = std::min(64, frames - done);
        doc.ensemble.mAudioEngine->ProcessBlock(nullptr, outputs.data(), 0, doc.host.numOutputs, now);
        doc.host.framesPlayed += now;
    }
    return sounds;
}

// In a macro, since a structure has no room for the sources of forty inputs.
void WiredModule::Feed(int32_t index, bool prefersEvents) {
    const TInPort& input = *module->mppInPort[index];
    const InputPortEntry& entry = *input.GetDescriptorEntry();
    const float range = entry.mMax - entry.mMin, hurry = range > 500 ? 0.1f : 1;  // nobody waits for long delays
    const bool countsBars = module->mType == ModuleType::kMultiplex16 && index == 0;
    const float usual = countsBars ? entry.mMax : entry.mDefault * hurry;
    const float depth = std::sqrt(range) * (0.2f + 0.1f * static_cast<float>(index * 3 % 7));
    // The middle moves half the depth towards the wider side of the range. With a range of 0 to
    // 100, a default of 0 and index 1, the depth is 10 * 0.5 = 5 and the middle 2.5.
    const float middle = usual + (usual > entry.mMin + range / 2 ? -depth : depth) / 2;
    // A sound, a clock, a key, or what a hand turns.
    const bool isSound = entry.mMin < 0, isClock = entry.mCreateControl == kTriggerButton && index == 0;
    const float hertz = isSound ? 100 : isClock ? 150 : entry.mCreateControl < kFader ? 4 : 10;
    // Inputs 0 to 4 get the factors 1, 2.2, 1.4, 2.6 and 1.8, so neighbours don't move in step.
    const float speed = isClock ? 1 : 1 + 0.4f * static_cast<float>(index * 3 % 5);
    const bool isMono = !(input.mKind & 1) || module->IsForcedMono();

    TSModul* macro = Add(ModuleType::kMacro);
    const auto add = [&](int32_t type) { return doc.Add(type, macro); };
    TSModul *number = add(ModuleType::kIn), *pitch = add(ModuleType::kAdd), *sine = add(ModuleType::kSine),
            *signal = add(ModuleType::kAdd);
    doc.Wire(number, 0, pitch, 0);
    // Turns hertz into a note number, where 69 is 440 Hz: 100 Hz gives about 43.35. The voice
    // number is added to it, so each voice sounds a semitone or more apart.
    doc.Wire(doc.Constant(69 + 12 * std::log2(hertz * speed / 440), macro), 0, pitch, 1);
    doc.Wire(pitch, 0, sine, 0);
    doc.Wire(doc.Constant(depth, macro), 0, sine, 1);
    doc.Wire(sine, 0, signal, 0);
    doc.Wire(doc.Constant(middle, macro), 0, signal, 1);
    // An adaptive input takes either kind of signal, so the caller chooses; for the others the
    // port decides.
    if (input.IsAdaptive() ? prefersEvents : input.IsEvent()) {
        TSModul* events = add(ModuleType::kAudioToEvent);
        // The exchange makes the converter the new signal and wires the old one into it, so the
        // line for the output below fits both cases.
        doc.Wire(std::exchange(signal, events), 0, events, 0);
    }
    doc.Wire(signal, 0, add(ModuleType::kOut), 0);
    // A mono macro gets no voice number, as it has just one voice to tell apart.
    if (isMono)
        macro->SetMono();
    else
        doc.Wire(mVoiceNumber, 0, macro, 0);
    EXPECT_TRUE(doc.Wire(macro, 0, module, index)) << input.mLabel.c_str();
}
