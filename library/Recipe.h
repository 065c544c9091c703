#pragma once

#include <initializer_list>
#include <vector>

#include "model/EmptyDocumentHost.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TPoint.h"

// An output of a module, or a number. A number becomes a constant where it is used.
struct Signal {
    Signal(double number) : number(static_cast<float>(number)) {}
    Signal(int number) : number(static_cast<float>(number)) {}
    Signal(TSModul* module, int32_t output = 0) : module(module), output(output) {}
    Signal operator[](int32_t other) const { return {module, other}; }  // another output of the same module
    // What its terminals are called where it crosses from part to part: three letters fit beside a port. An "Out"
    // enters the next part as "In".
    Signal As(const char* terminal, const char* text) const {
        Signal named = *this;
        named.name = terminal;
        named.info = text;
        return named;
    }

    TSModul* module = nullptr;
    int32_t output = 0;
    float number = 0;
    const char *name = nullptr, *info = "";
};

struct CoreRecipe;

struct Range {
    double min = 0, max = 1, step = 0.01, value = 0;
};
struct Choice {
    const char* name;
    double value;
};
struct Place {  // on a panel's grid: a column is as wide as a knob, a row as high
    double column = 0, row = 0;
};

// An instrument, or a section of one with a frame and a title on the panel. Signals of other parts may be used like its
// own: the terminals between them are made when they are needed.
class Part {
public:
    explicit Part(TSModul* module = nullptr, int32_t pocket = 0) : mModule(module), mPocket(pocket) {}

    enum Voices { kAllVoices, kOneVoice };
    Part AddSection(const char* title, TPoint place, const char* info, Voices voices = kAllVoices);  // in pixels
    // A macro that only keeps the structure small. The panel shows its controls as if they were this part's.
    Part AddGroup(const char* name, const char* info, Voices voices = kAllVoices);
    void AddNote(const char* text);                       // for who opens the structure; not on the panel
    Signal AddInput(const char* name, const char* info);  // terminals that nothing is wired to from outside
    void AddOutput(const char* name, const char* info, Signal signal = 0);

    Signal Add(int32_t type, std::initializer_list<Signal> inputs = {});
    Signal AddCell(const CoreRecipe& recipe, std::initializer_list<Signal> inputs = {});
    Signal Sum(std::initializer_list<Signal> inputs) { return Add(ModuleType::kAdd, inputs); }
    Signal Product(std::initializer_list<Signal> inputs) { return Add(ModuleType::kMultiply, inputs); }
    void Wire(Signal from, Signal to, int32_t input);  // also backwards, into a module that exists
    Signal Source(int32_t type, double min, double max, int32_t number = 0);        // what MIDI or the clock sends
    Signal Smooth(Signal signal, double milliseconds, Voices voices = kAllVoices);  // no steps when a knob turns
    Signal SmoothEvents(Signal signal, double milliseconds);  // of a knob, for inputs that take events only

    // Controls. The hint shows beside the pointer.
    Signal Knob(const char* name, Place place, Range range, const char* hint);
    // For levels and what else is heard at once: their signals glide, or a sound that rings would crackle.
    Signal SmoothKnob(const char* name, Place place, Range range, const char* hint);
    Signal GainKnob(const char* name, Place place, Range range, const char* hint);  // decibels become a factor
    Signal Fader(const char* name, Place place, Range range, const char* hint);
    Signal List(const char* name, Place place, const std::vector<Choice>& choices, int32_t chosen, const char* hint);
    enum ButtonMode { kWhilePressed = 2, kOnOff };
    Signal Button(const char* name, Place place, ButtonMode mode, const char* hint);
    Signal Step(Place place, bool on);                                      // a button of a sequence
    void Graph(Signal signal, const char* name, Place place, TPoint size);  // the curve that a module draws of itself

    // Displays. They take one voice only.
    Signal Lamp(Signal signal, const char* name, Place place, double above, double upTo, const char* hint);
    void LevelMeter(Signal signal, const char* name, Place place, int32_t height, const char* hint);
    void Text(const char* name, Place place, TPoint size, const char* text);

    TSModul* GetModule() const { return mModule; }

private:
    TSModul* Insert(int32_t type);
    TSModul* InsertControl(int32_t type, const char* name, Place place, const char* hint, int32_t width);
    Signal Bring(Signal signal);  // into this part
    TSModul* InsertMacro(const char* name, const char* info, Voices voices);
    Signal BringIn(Signal signal);
    Signal BringOut(Signal signal);

    TSModul* mModule;
    int32_t mPocket;  // the picture behind its sections
};

struct Colours {
    uint32_t panel = 0xFFC1BAA5, accent = 0xFFFF6E19, graph = 0xFF53341B;
};

// One of an instrument's snapshots: the controls that differ from the values they were made with.
struct Preset {
    const char* name;
    std::vector<std::pair<const char*, double>> values;  // "Section/Control"
};

// An ensemble while it is made.
class Recipe : public EmptyDocumentHost {
public:
    explicit Recipe(const ZA::UIA::Picture& pocket);  // the picture behind sections
    ~Recipe() override;

    Part AddInstrument(const char* name, int32_t voices, const char* info, const Colours& colours = {});
    void Play(Signal left, Signal right);                              // to the loudspeakers
    static void SetPulse(Signal clock, int32_t rate, int32_t length);  // of a Sync Pulse, in clocks
    void AddPresets(Part instrument, std::initializer_list<Preset> presets);
    void Finish();  // nothing is added any more

    void SuspendAudio() override {}
    bool ResumeAudio() override { return true; }
    bool IsAudioRunning() const override { return false; }
    TInstr* GetTargetInstrument() const override { return mpSnapMaster; }
    void SetSnapMasterInstrument(TInstr* instrument) override { mpSnapMaster = instrument; }

    TInstr* mpSnapMaster = nullptr;  // before the ensemble, which asks for it as it goes
    TEnsemble mEnsemble{this};

private:
    Signal mAudioOut = 0;
    int32_t mPocket;
};
