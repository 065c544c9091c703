#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <optional>

#include "model/Forward.h"

// What kind of view a module shows on instrument panels.
enum PanelViewKind : int32_t {
    kNoPanelView = 0,
    kFaderView = 1,
    kButtonView = 2,
    kSwitchView = 3,
    kLampView = 4,
    kRgbLampView = 5,
    kMeterView = 6,
    kGraphView = 7,
    kXYView = 8,
    kMacroView = 9,
    kInstrumentView = 10,
    kTextView = 11,
    kMultiTextView = 12,
    kPictureView = 13,
    kSnapshotView = 14,
    kEventTableView = 15,
    kAudioTableView = 16,
    kTapeDeckView = 17,
    kSampleView = 18,
    kCloudDelayView = 19,
    kListView = 20,
    kReceiveView = 21,
    kCoreCellView = 22,
    kMouseAreaView = 23,
    kDisplayView = 24,
    kICSendView = 25,
};

// What "Create Control" makes for an input.
enum ControlCreationKind : int32_t {
    kNoControl = 0,
    kTriggerButton = 3,
    kGateButton = 4,
    kToggleButton = 5,
    kFader = 10,
    kFaderAlternative = 12,  // as kFader
    kLevelFader = 20,        // drawn in the second look: positions, levels, crossfades
    kGrainTimeFader = 30,    // as kLevelFader
};

// What the document has to know of a type; `TSModul::Has` asks for them.
enum ModuleTrait : uint32_t {
    kIsPanelControl = 1 << 0,  // the user sets it: it has a snapshot value and may hear MIDI
    kIsSampler = 1 << 1,
    kIsThrough = 1 << 2,   // its signals only pass through
    kIsEndpoint = 1 << 3,  // its work is seen or leaves the ensemble, though no output of it is heard
    kCanBeSink = 1 << 4,   // it has a place among the ensemble's sinks from the start
    kHasParamX = 1 << 5,
    kHasParamY = 1 << 6,
    kHasSnapshotValue = 1 << 7,
    kHasDelayBuffer = 1 << 8,
    kHasTable = 1 << 9,
    kHearsMidi = 1 << 10,  // it is in one of its instrument's lists of listeners
    kCarriesControlValue = 1 << 11,
    kSendsValues = 1 << 12,        // when its ensemble starts
    kNeedsEnsembleLock = 1 << 13,  // it runs code or holds memory that an edit exchanges
    kIsPlainSound = 1 << 14,       // without event outputs, it reads its inputs, writes its own state, and no more
};

// The number that a type's routines multiply frequencies or times with.
struct RateConstant {
    enum Kind {
        kPerSample,       // the factor over the sample rate
        kPerControlStep,  // the factor over the control rate
        kSamplesIn,       // the factor, in seconds, times the sample rate
        kLevelFall,       // per sample, for a level that falls by the factor 25 times a second at speed 1
    };
    Kind mKind = kPerSample;
    float mFactor = 1;
};

// Whether a module has one voice, or as many as its instrument.
enum MonoRule : int32_t { kMonoBySwitch, kMonoOnly, kNeverMono };

struct InputPortEntry {
    const char* mLabel = "";
    bool mRenamable = false;
    PortKind mKind = kPolyAudio;
    int32_t mId = -1;  // event input: handler id; audio input: its input pointer; -1: neither
    float mSpareValue = 0;
    const char* mLongName = "";
    float mMin = -1, mMax = 1, mStep = 0.02f, mDefault = 0;  // of the control that "Create Control" makes
    ControlCreationKind mCreateControl = kFader;
    bool mInfoEditable = false;
    bool mKeepsValue = false;  // it gets no 0 when it loses its wire
    bool mIsGate = false;      // 0 ends what it has started, even when an edit brings it
    bool mIsStart = false;     // every event starts something, a 0 too: it gets none that nobody has sent
    const char* mHelp = "";
};

struct OutputPortEntry {
    const char* mLabel = "";
    bool mRenamable = false;
    PortKind mKind = kPolyAudio;
    int32_t mId = -1;  // audio output: its state word; event output: its connection list; -1: neither
    bool mInfoEditable = false;
    bool mIsGate = false;  // the module ends it with a 0 of its own accord, and so does a voice that goes
    const char* mHelp = "";
};

// The fixed ports of a type in port order. A template for ports that come and go may follow them:
// it is no port of its own, but the definition of a growing type points at it.
template <class Entry>
struct ModuleDescriptorPortList {
    std::initializer_list<Entry> mEntries = {};
    int32_t mNumTemplates = 0;

    constexpr int32_t Count() const { return static_cast<int32_t>(mEntries.size()) - mNumTemplates; }
    constexpr const Entry& operator[](int32_t index) const { return mEntries.begin()[index]; }  // also the template
    constexpr const Entry* begin() const { return mEntries.begin(); }
    constexpr const Entry* end() const { return mEntries.begin() + Count(); }
};

// What a type of module looks like: constant data, one record per type, valid as long as the program runs.
struct ModuleDescriptor {
    int32_t mType = -1;
    const char* mName = "";
    const char* mTypeName = nullptr;  // where the name is a mere sign, or another type's too
    bool mLabelEditable = true;
    int32_t mIconPicture = 0;
    ModuleDescriptorPortList<InputPortEntry> mInPorts = {};
    ModuleDescriptorPortList<OutputPortEntry> mOutPorts = {};
    PanelViewKind mPanelViewKind = kNoPanelView;
    int32_t mNumStateWords = 0;  // per voice
    int32_t mRestWord = -1;      // while this state word is 0, a single voice has nothing to do and isn't called
    MonoRule mMonoRule = kMonoBySwitch;
    bool mInfoEditable = false;
    RateConstant mRate = {};
    uint32_t mTraits = 0;
    std::optional<float> mRangeMin = {}, mRangeMax = {};  // of a new module's parameter, if not the usual
    const char* mInfo = "";

    // The run-time record has a pointer for each audio input and a list for each event output.
    int32_t CountInputPointers() const {
        int32_t count = 0;
        for (const InputPortEntry& port : mInPorts)
            if (port.mKind < kMonoEvent) count = std::max(count, port.mId + 1);
        return count;
    }
    int32_t CountEventOutputLists() const {
        return std::ranges::count_if(mOutPorts, [](auto& port) { return port.mKind >= kMonoEvent && port.mId >= 0; });
    }
};

// Null for an id without a type. Any thread may ask.
const ModuleDescriptor* GetModuleDescriptor(int32_t type);
