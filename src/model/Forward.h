#pragma once

#include <cstdint>

#include "model/catalogue/HandlerId.h"
#include "model/catalogue/ModuleType.h"

// Every class of the document, the engine and what hangs on them, by name only. A header that keeps
// nothing but pointers to them includes this one.

namespace ZA::UIA {
class HMenu;
class Picture;
class WindowBase;
class EventTarget;
}  // namespace ZA::UIA
namespace ZA::GP {
class BinaryStream;
class FileName;
struct FileKindGroup;
}  // namespace ZA::GP

class TInOut;
class MemoryFile;
class THeap;
class TStr;
class TShared;

// Document
class TSModul;
class Port;
class TInPort;
class TOutPort;
class Wire;
class FeedingWireConnection;
struct EventQueue;
class TSrcVar;
class SrcVarConnection;
class SenderSrcVarConnection;
class ReceiverSrcVarConnection;
class ConnectionEntryList;
class TParamUnitsParams;
class TInstr;
class InstrVoicesSlave;
class VoiceAllocator;
class InstrSnapBank;
class ISnapArray;
class TEnsemble;
class TEnsCom;
class OscConnection;
class OscTargetList;
class OscTarget;
class TOSCPortManager;
class BaseCommand;
class CommandManager;
class OrderedModArray;
class OrderedSnapShotModArray;
class StructureProxy;
class DocumentHost;
struct ModuleDescriptor;
class ModuleDefinition;
class PDefinition;
class IPDefinition;
class OPDefinition;
struct InputPortEntry;
struct OutputPortEntry;
struct SelectionRecord;

// What files hold of panels and structures, and the views that show it
class ICtrlData;
class CtrlViewData;
class ModViewData;
class ModViewWithStructureData;
class CtrlView;
class ModView;
class StructView;
class InPortView;
class OutPortView;
class WireView;
class KalvoroViewContainer;
using ViewContainer = KalvoroViewContainer;
class TCtrlViewParams;
class TArrayViewParams;
class TBitmapCtrlViewParams;
class PanelsetStore;
struct Panelset;
struct PanelsetEntry;
struct IBmp;

// Engine
class AudioEngine;
class AudioLoop;
class EngineDecks;
struct ModuleRuntimeRecord;
struct OutputConnectionList;

// Samples, tables, decks, core cells
class TAudioFileMap;
class TAudioFileMapEntry;
class TAudioFileBuf;
class TDelayBuffer;
class TRecordBuffer;
class TSampleBlock;
class THDStreaming;
class TRealArray;
class TArrayModParams;
class TPlayDeck;
class TRecordDeck;
class TPreviewPlayDeck;
class TMFPlayer;
class K5XData;
namespace ZA::SD {
class CoreFileContext;
class Studio;
}  // namespace ZA::SD
namespace ZA::SDI {
class Instrument;
class Structure;
}  // namespace ZA::SDI
namespace ZA::SEC {
struct CellState;
}

// The thread that delivers an event: 0 and 1 the GUI thread, 2 the audio thread, 3 host automation.
using EventContext = int32_t;
constexpr int kNumEventContexts = 4;
constexpr EventContext kGuiContext = 1;
constexpr EventContext kAudioContext = 2;

// Computes one sample of all voices of a module.
using ModuleKernel = void (*)(ModuleRuntimeRecord*);
// Takes one event at one input of a module.
using EventHandler = void (*)(ModuleRuntimeRecord*, int32_t voice, float value, EventContext);
// Runs at control rate, at every clock tick, or when the tempo changes; then the value is the beats per second.
using ControlRoutine = void (*)(ModuleRuntimeRecord*, float value, EventContext);
// Hears a MIDI message of its instrument: number is the note or controller, unison counts the voices of one note.
using MidiListener = void (*)(TSModul*, int32_t number, float value, int32_t voice, int32_t unison, EventContext);

// Bit 0: one value per voice. Bit 1: events.
enum PortKind : int32_t { kMonoAudio = 0, kPolyAudio = 1, kMonoEvent = 2, kPolyEvent = 3 };

constexpr int kMaxVoices = 1024;
constexpr int kMaxChildren = 128;
constexpr int kMaxWires = 40;
constexpr int kMaxGrowingPorts = 40;
constexpr int kNumSnapBanks = 16;
constexpr int kNumSnapshots = 128;  // the user's
constexpr int kNumSnapSlots = 130;  // with the two reserved for the backup
constexpr int kMaxNestedDeliveries = 4096;
