#pragma once

#include <cstdint>

#include "model/Forward.h"

class TAudioBuf;

struct ZoneSettings {
    int32_t lowKey = 0;
    int32_t highKey = -1;  // -1: up to the next zone
    int32_t lowVelocity = 0;
    int32_t highVelocity = 127;
    int32_t rootKey = 60;
    int32_t transpose = 0;  // semitones, as the tune
    float tune = 0;
    float gain = 0;  // decibels
    float pan = 0;
    int32_t sampleStart = -1;  // frames
    int32_t sampleEnd = -1;
    bool backward = false;
    bool loopOn = false;
    bool loopAlternate = false;
    bool loopInRelease = true;
    int32_t loopStart = 0;
    int32_t loopEnd = 0;
    bool phaseAlign = false;  // grains start at the markers of the sample's analysis
    int32_t tempo = 85;
    int32_t beatSteps = 4;  // sixteenths, computed
    float pitchFactor = 0;  // frames per engine sample and Hz, computed
    bool operator==(const ZoneSettings&) const = default;
};

// In the sample map editor; not stored.
struct ZoneView {
    bool selected = false;
    float editorZoom = 0, editorVerticalZoom = 0;  // of the loop editor
};

// One zone of a sample map: a shared sample, the keys and velocities that play it, and how. Setters of the map's
// editors go through the functions; what they don't cover is set directly, followed by Refresh. Keys and
// velocities only count through the map's grid; the rest is read by the audio thread, and set under a MediaLock.
class TAudioFileMapEntry : public ZoneSettings, public ZoneView {
public:
    explicit TAudioFileMapEntry(TAudioFileMap* owner) : map(owner) {}
    ~TAudioFileMapEntry();
    TAudioFileMapEntry(const TAudioFileMapEntry&) = delete;
    TAudioFileMapEntry& operator=(const TAudioFileMapEntry&) = delete;

    TAudioFileMap* map;
    TAudioFileBuf* sample = nullptr;  // always there once the entry is in a map
    int32_t listPosition = -1;
    bool isFromStream = false;  // this entry brought the data of its sample

    int32_t GetSampleRate() const;
    bool LacksAnalysis() const;

    // Attaches the sample of a file, and takes over its loop.
    void LoadSampleFile(const ZA::GP::FileName& name);
    // Attaches 16-bit samples that no file holds. When the name stands for other samples already, it gets a number.
    void LoadRawSampleData(const TAudioBuf& words, const ZA::GP::FileName& name);
    void SetSample(TAudioFileBuf* buffer);
    // The same for a zone of a map, which may be playing. Throws std::logic_error; the old sample stays then.
    void ReplaceSampleFile(const ZA::GP::FileName& name);

    void SetRootKey(int32_t key);
    void SetTune(float semitones);
    void SetGain(float decibels);
    void SetPan(float value);
    void SetBackward(bool on);
    void SetLoopOn(bool on);
    void SetLoopInRelease(bool on);
    void SetPhaseAlign(bool on);
    void SetLoop(int32_t start, int32_t end);  // frames; limited to the sample
    void SetLoopFromSource(int32_t start, int32_t length);

    void Refresh();  // after any other change
    void Changed();  // what is computed from key and tempo stays
    void UpdatePitchFactor();
    void UpdateBeatSteps();
    void ClampLoopToSample();

    void Write(TInOut& out, bool withData) const;
    void Read(TInOut& in, int32_t version);
    // Behind a sample's reference: the entry's own fields.
    static void SkipFields(TInOut& in, int32_t version);

private:
    template <class T>
    void Set(T& field, T value);
    void TakeLoopOfSample();
    void ReadFields(TInOut& in, int32_t version);
    void ReadOldFields(TInOut& in, int32_t version);
    void CheckFields(int32_t version);
    int32_t GetFrames() const;
};
