/*
 * Describes the containers, their inner ports, the wireless links and the core cells as constant
 * rows, one for each module type, and hands them out as a span. The rows hold data only: a module
 * reaches its own through its descriptor pointer, and the loaders read it there too, for instance
 * to learn the panel view kind or how a port starts out. Rows are constant and shared by every
 * module of a type, so whatever one module changes about itself, such as its ports or its info
 * text, has to be kept in the module.
 */
#include "model/catalogue/CatalogueTables.h"
#include "resources/PictureIds.h"

// Macros, instruments, core cells and everything that carries signals in and out of them.

namespace catalogue {
namespace {

// Designated initialisers must follow the order in which the descriptor declares its fields, and a
// field left out takes its default. The panel view kind does more than choose a drawing:
// OldModuleRecord::ReadBehindTexts takes a mode word from newer records just when the type has a
// view, so giving a row a view or taking it away shifts the reading of files. Voice Spreader and
// Deco keep their rows although a load removes such modules, because they are read and wired
// first, and FindSource in the load fixups goes through a Spreader's first input to what feeds it.
constexpr ModuleDescriptor kStructureRows[] = {
    {
        .mType = ModuleType::kMacro,
        .mName = "Macro",
        .mIconPicture = PictureId::kBoxMacro,
        .mInPorts =
            {{Template(EventIn("In", -1, "In", kSignal, "A port of this macro. Inside it arrives at an In Port."))}, 1},
        .mOutPorts = {{Template(EventOut("Out", -1, "A port of this macro. Inside it leaves from an Out Port."))}, 1},
        .mPanelViewKind = kMacroView,
        .mInfoEditable = true,
        .mTraits = kIsThrough,
        .mInfo = "A container for a part of your structure. Give it ports by putting In Ports and Out Ports inside. "
                 "Its controls appear on the panel of the instrument, in a frame of their own if you like.",
    },
    {
        .mType = ModuleType::kIn,
        .mName = "In",
        .mOutPorts = {{EventOut("", -1, "What arrives at the port of the macro or instrument.")}},
        .mInfoEditable = true,
        .mTraits = kIsThrough,
        .mInfo = "An input port of the macro or instrument around it. It carries audio or events, whichever you wire "
                 "to it.",
    },
    {
        .mType = ModuleType::kOut,
        .mName = "Out",
        .mInPorts = {{EventIn("", -1, "Out", kSignal, "What leaves through the port of the macro or instrument.")}},
        .mInfoEditable = true,
        .mTraits = kIsThrough,
        .mInfo = "An output port of the macro or instrument around it. It carries audio or events, whichever you wire "
                 "to it.",
    },
    {
        .mType = ModuleType::kStackedMacro,
        .mName = "Stacked Macro",
        .mIconPicture = PictureId::kBoxStackedMacro,
        .mInPorts =
            {{Template(EventIn("In", -1, "In", kSignal, "A port of this macro. Inside it arrives at an In Port."))}, 1},
        .mOutPorts = {{Template(EventOut("Out", -1, "A port of this macro. Inside it leaves from an Out Port."))}, 1},
        .mPanelViewKind = kMacroView,
        .mInfoEditable = true,
        .mTraits = kIsThrough,
        .mInfo = "A macro whose inner macros lie on the panel like a stack of pages, one in sight at a time. Turn the "
                 "pages with a Panel Index inside.",
    },
    {
        .mType = ModuleType::kInstrument,
        .mName = "Instrument",
        .mIconPicture = PictureId::kBoxInstrument,
        .mInPorts = {{Template(MonoEventIn("In", -1, "In", kSignal,
                                           "A port of this instrument. Inside it arrives at an In Port."))},
                     1},
        .mOutPorts =
            {{Template(MonoEventOut("Out", -1, "A port of this instrument. Inside it leaves from an Out Port."))}, 1},
        .mPanelViewKind = kInstrumentView,
        .mMonoRule = kNeverMono,
        .mInfoEditable = true,
        .mTraits = kHasParamX | kIsThrough,
        .mInfo = "An instrument has a panel, voices, MIDI settings and snapshots of its own.",
    },
    {
        .mType = ModuleType::kSend,
        .mName = "Send",
        .mInPorts = {{EventIn("", -1, "Send", kSignal, "The signal to be sent.")}},
        .mInfoEditable = true,
        .mTraits = kHasParamX | kCanBeSink | kIsThrough,
        .mInfo = "Sends its signal to every Receive of the instrument that has chosen it, without a wire.",
    },
    {
        .mType = ModuleType::kReceive,
        .mName = "Receive",
        .mOutPorts = {{EventOut("", -1, "The signal of the chosen Send.")}},
        .mPanelViewKind = kReceiveView,
        .mInfoEditable = true,
        .mTraits = kIsPanelControl | kHasParamX | kCanBeSink | kIsThrough,
        .mInfo = "Takes its signal from one of the Sends of the instrument, without a wire. Choose the Send on the "
                 "panel or in the properties.",
    },
    {
        .mType = ModuleType::kOscSend,
        .mName = "OSC Send",
        .mIconPicture = PictureId::kBoxOscSend,
        .mInPorts = {{MonoEventIn("In", HandlerId::kFirstOscSendIn, "In", Fader(0, 1, 0.01f),
                                  "A value of the message. Each event sends the message.")}},
        .mNumStateWords = 1,
        .mMonoRule = kMonoOnly,
        .mInfoEditable = true,
        .mTraits = kHasParamX | kIsEndpoint | kCanBeSink,
        .mInfo = "Sends its values over the network as one OSC message. Up to 10 inputs, one for each value of the "
                 "message.",
    },
    {
        .mType = ModuleType::kOscReceive,
        .mName = "OSC Receive",
        .mIconPicture = PictureId::kBoxOscReceive,
        .mOutPorts = {{MonoEventOut("Out", 0, "A value of the message.")}},
        .mNumStateWords = 1,
        .mMonoRule = kMonoOnly,
        .mInfoEditable = true,
        .mTraits = kHasParamX,
        .mInfo = "Receives an OSC message from the network. Up to 10 outputs, one for each value of the message.",
    },
    {
        .mType = ModuleType::kVoiceSpreader,
        .mName = "{",
        .mTypeName = "Voice Spreader",
        .mLabelEditable = false,
        .mInPorts = {{MonoEventIn("", HandlerId::kVoiceSpreader, "Mono In", kSignal,
                                  "The signal that all voices get.")}},
        .mOutPorts = {{EventOut("", 0, "The same signal in every voice.")}},
        .mNumStateWords = 1,
        .mMonoRule = kNeverMono,
        .mInfo = "Gives a monophonic signal to all voices.",
    },
    {
        .mType = ModuleType::kDeco,
        .mName = "Deco",
        .mMonoRule = kNeverMono,
        .mInfo = "A decoration from an older structure.",
    },
    {
        .mType = ModuleType::kSwitch2x2,
        .mName = "Sw. 2x2",
        .mInPorts = {{
            Renamable(AudioIn("1A", -1, "1A", kSignal, "Goes to the first output while the switch is at A.")),
            Renamable(AudioIn("2A", -1, "2A", kSignal, "Goes to the second output while the switch is at A.")),
            Renamable(AudioIn("1B", -1, "1B", kSignal, "Goes to the first output while the switch is at B.")),
            Renamable(AudioIn("2B", -1, "2B", kSignal, "Goes to the second output while the switch is at B.")),
        }},
        .mOutPorts = {{AudioOut("", -1, "The signal at 1A or 1B."), AudioOut("", -1, "The signal at 2A or 2B.")}},
        .mPanelViewKind = kSwitchView,
        .mMonoRule = kNeverMono,
        .mTraits = kIsPanelControl | kHasParamX | kCarriesControlValue,
        .mInfo = "A stereo switch from an older structure: A or B.",
    },
    {
        .mType = ModuleType::kAudioCoreCell,
        .mName = "Audio Core Cell",
        .mIconPicture = PictureId::kBoxAudioCoreCell,
        .mInPorts = {{Template(AudioIn("", 0, "In", kSignal, "An input of the core structure."))}, 1},
        .mOutPorts = {{Template(AudioOut("", 0, "An output of the core structure."))}, 1},
        .mPanelViewKind = kCoreCellView,
        .mInfoEditable = true,
        .mTraits = kNeedsEnsembleLock,
        .mInfo = "A module of your own making: a core structure, compiled for the processor. Handles audio and events.",
    },
    {
        .mType = ModuleType::kEventCoreCell,
        .mName = "Event Core Cell",
        .mIconPicture = PictureId::kBoxEventCoreCell,
        .mInPorts = {{Template(EventIn("", 0, "In", kSignal, "An input of the core structure."))}, 1},
        .mOutPorts = {{Template(EventOut("", 0, "An output of the core structure."))}, 1},
        .mPanelViewKind = kCoreCellView,
        .mInfoEditable = true,
        .mTraits = kNeedsEnsembleLock,
        .mInfo = "A module of your own making: a core structure, compiled for the processor. Handles events only.",
    },
    {
        .mType = ModuleType::kICReceive,
        .mName = "IC Receive",
        .mOutPorts = {{MonoEventOut("", 0, "The value that an IC Send has sent.")}},
        .mNumStateWords = 1,
        .mMonoRule = kMonoOnly,
        .mInfoEditable = true,
        .mTraits = kHasParamX | kCanBeSink | kSendsValues,
        .mInfo = "Receives values from IC Sends anywhere in the ensemble, without a wire.",
    },
    {
        .mType = ModuleType::kICSend,
        .mName = "IC Send",
        .mInPorts = {{MonoEventIn("", HandlerId::kICSend, "IC Send", Fader(0, 1, 0.01f),
                                  "The value to be sent. Its range is set in the properties.")}},
        .mPanelViewKind = kICSendView,
        .mNumStateWords = 1,
        .mMonoRule = kMonoOnly,
        .mInfoEditable = true,
        .mTraits = kHasParamX | kIsEndpoint | kCanBeSink,
        .mInfo = "Moves a control anywhere in the ensemble, without a wire. Choose the control on the panel or in the "
                 "properties.",
    },
};

}  // namespace

// A span is no more than a pointer and a length, so it relies on the rows having static storage.
// The length comes from the array: a new row needs no count changed here. A constexpr name at
// namespace level is seen from other files only if an extern declaration comes before it, so that
// declaration has to stand in an included header.
constexpr std::span<const ModuleDescriptor> kStructureTypes = kStructureRows;

}  // namespace catalogue
