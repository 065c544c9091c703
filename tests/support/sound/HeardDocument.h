/*
 * Puts values into a document as constants and reads them back from the sound that comes out. A
 * module at any depth can be led to the Audio Out, which the constructor adds first because the
 * wiring looks for it in the root. Saving and opening go through a string of bytes, so no file is
 * needed.
 */
#pragma once

#include "model/files/EnsembleFile.h"
#include "model/instruments/DrivenSettings.h"
#include "support/sound/TestDocument.h"
#include "tools/MemoryFile.h"

// A document with an Audio Out, for tests that listen to values and save them.
//
//     HeardDocument doc;
//     doc.Hear(doc.Constant(3));
//     doc.Open(doc.Save());
//     EXPECT_EQ(doc.Heard(), 3);
class HeardDocument : public TestDocument {
public:
    HeardDocument() { Add(ModuleType::kAudioOut); }

    TSModul* Constant(float value, TSModul* structure = nullptr) {
        TSModul* constant = Add(ModuleType::kConstant, structure);
        constant->SetRangeMin(value);
        return constant;
    }
    TSModul* Instrument(int32_t voices, TSModul* structure = nullptr) {
        TSModul* instrument = Add(ModuleType::kInstrument, structure);
        instrument->mpInstr->SetVoices(voices);
        return instrument;
    }
    // Wires an output to a channel, through all structures around it; the voices of an instrument are summed.
    void Hear(TSModul* module, int32_t output = 0, int32_t channel = 0) {
        // Climbs one structure per call. A module in an instrument gets a combiner and an Out
        // there; the Out becomes the instrument's last output, and the next call wires that to the
        // Audio Out.
        TSModul* structure = module->mpParent;
        if (structure == Root()) {
            Wire(module, output, Root()->FindByType(ModuleType::kAudioOut), channel);
            return;
        }
        TSModul* sum = Add(ModuleType::kAudioVoiceCombiner, structure);
        Wire(module, output, sum, 0);
        Wire(sum, 0, Add(ModuleType::kOut, structure), 0);
        Hear(structure, structure->mNumOutPorts - 1, channel);
    }
    // The last of 64 frames, when the value has had time to arrive.
    float Heard(int32_t channel = 0) { return Play(64, channel).back(); }

    std::string Save() {
        MemoryFile stream;
        stream.Create(MemoryFile::kReadWrite, 1 << 16, 1);
        WriteEnsemble(ensemble, stream);
        return {reinterpret_cast<const char*>(stream.GetBuffer()), static_cast<size_t>(stream.Tell())};
    }
    void Open(std::string bytes) {
        MemoryFile stream;
        stream.Attach(MemoryFile::kRead, bytes.data(), static_cast<int64_t>(bytes.size()));
        ensemble.Clear();
        ReadEnsemble(ensemble, stream);
        // Must be taken after reading and before the full update, so that the settings put back
        // afterwards are those from the file.
        const DrivenSettings saved(*Root());
        ensemble.UpdateModulesFull();
        saved.KeepSaved(*Root());
    }
};
