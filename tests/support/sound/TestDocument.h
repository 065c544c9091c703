#pragma once

#include <array>
#include <atomic>
#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "engine/MidiRecord.h"
#include "gp/FileName.h"
#include "model/EmptyDocumentHost.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"

// The application as a document knows it, without one.
class TestHost : public EmptyDocumentHost {
public:
    // Returns when no block runs any more.
    void SuspendAudio() override {
        std::lock_guard block(blockLock);
        ++suspended;
    }
    bool ResumeAudio() override { return --suspended == 0; }
    bool IsAudioRunning() const override { return hasAudioThread && suspended == 0; }
    bool IsMutedDuringCompilation() const override { return mutesDuringCompilation; }
    bool IsBusy() const override { return busy; }
    bool RunOpenFileDialog(const std::string&, ZA::GP::FileName& name, ZA::GP::FileKindGroup*) override {
        name = chosenFile;
        return chosenFile.Exists();
    }
    bool RunSaveFileDialog(const std::string&, ZA::GP::FileName& name, ZA::GP::FileKindGroup*) override {
        name = chosenFile;
        return chosenFile.GetType() != ZA::GP::FileName::kNone;
    }
    std::string GetAudioFilesFolder() const override { return audioFolder; }
    TSModul* GetSelectedModule() const override { return currentInstrument ? currentInstrument->mModule : nullptr; }
    TInstr* GetCurrentInstrument() const override { return currentInstrument; }
    void SetCurrentInstrument(TInstr* instrument) override { currentInstrument = instrument; }
    TInstr* GetTargetInstrument() const override { return targetInstrument; }
    void SetSnapMasterInstrument(TInstr* instrument) override { targetInstrument = instrument; }

    TSModul* GetMapEditorModule() const override { return mapEditorModule; }

    int32_t GetFileOperation() const override { return fileOperation; }
    void SetFileOperation(int32_t operation) override { fileOperation = operation; }

    bool IsOutputChannelActive(int32_t slot) const override { return slot < numOutputs; }
    void SetOutputChannelUsed(int32_t channel, bool used) override { usesOutput[channel] = used; }
    bool NextMidiEvent(int32_t sample, MidiRecord& event, int32_t& next) override {
        next = midiIn.empty() ? -1 : static_cast<int32_t>(midiIn.front().first - framesPlayed);
        if (midiIn.empty() || next > sample) return false;
        event = midiIn.front().second;
        midiIn.pop_front();
        return true;
    }
    void SendMidiToDevice(const MidiRecord& message) override {
        if (onMidiOut) onMidiOut(message);
    }

    std::function<void(const MidiRecord&)> onMidiOut;
    std::deque<std::pair<int64_t, MidiRecord>> midiIn;  // by the frame that it is played in
    int64_t framesPlayed = 0;
    int32_t numOutputs = 2;
    std::atomic<bool> usesOutput[16] = {};  // the others never reach the device
    int32_t fileOperation = 0;
    bool hasAudioThread = false;  // without one, edits are taken over on the calling thread
    ZA::GP::FileName chosenFile;  // what the user picks; none: cancelled
    std::string audioFolder;
    bool busy = false;  // edits wait to be compiled
    bool mutesDuringCompilation = false;
    std::atomic<int32_t> suspended{0};
    std::recursive_mutex blockLock;  // an audio thread holds it while a block runs
    TSModul* mapEditorModule = nullptr;
    TInstr* currentInstrument = nullptr;
    TInstr* targetInstrument = nullptr;
};

// A document in a line each:
//
//     TestDocument doc;
//     TSModul* saw = doc.Add("Sawtooth");
//     doc.Wire(saw, 0, doc.Add("Audio Out"), 0);
//     std::vector<float> samples = doc.Play(441);
class TestDocument {
public:
    TestDocument();
    explicit TestDocument(TEnsemble& other) : ensemble(other) {}  // edits the document of a running program

    // Modules come by the name that the catalogue or the insert menu gives them, or by type; without a place they go
    // into the root. Every edit is one step of the history.
    TSModul* Add(const std::string& name, TSModul* structure = nullptr) { return Add(TypeNamed(name), structure); }
    TSModul* Add(int32_t type, TSModul* structure = nullptr);
    bool Wire(TSModul* from, int32_t output, TSModul* to, int32_t input);
    void Unwire(TSModul* to, int32_t input);
    void Delete(TSModul* module);
    void Duplicate(TSModul* module) {
        const std::vector<TSModul*> list{module};
        module->mpParent->DuplicateSelected(&list);
    }
    void Undo() { ensemble.Undo(); }
    void Redo() { ensemble.Redo(); }

    // What a MIDI port brings so many frames from now.
    void Send(int32_t frames, std::array<uint8_t, 3> bytes) {
        host.midiIn.push_back({host.framesPlayed + frames, {bytes[0], bytes[1], bytes[2], 0}});
    }
    // Runs the engine on the calling thread; the samples of one of two output channels.
    std::vector<float> Play(int32_t frames, int32_t channel = 0);

    TSModul* Root() { return ensemble.mRoot; }
    // The modules with their ports, wires, values and connections, as a text to compare.
    std::string Describe() { return Describe(Root()); }
    static std::string Describe(TSModul* module);

    static int32_t TypeNamed(const std::string& name);

    TestHost host;
    std::unique_ptr<TEnsemble> own;
    TEnsemble& ensemble;
};
