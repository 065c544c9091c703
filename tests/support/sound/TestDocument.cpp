/*
 * Edits a document through the model's own commands, plays it in blocks and writes it out as text.
 * Edits made of several commands are put into one group, so that a single undo takes them back
 * together. Play moves the host's frame counter on, by which the host times waiting MIDI events.
 * Describe walks down the tree, so two texts can be compared to see whether an undo or a reload
 * brought everything back.
 */
#include "support/sound/TestDocument.h"

#include <sstream>
#include <stdexcept>

#include "engine/AudioEngine.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/SendTerminalCommands.h"
#include "model/graph/ShowInVisibleViewsCommand.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/Wire.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/OrderedArrayCommands.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ModViewData.h"
#include "model/records/ReceiveTerminalCtrlData.h"
#include "model/snapshots/ISnapArray.h"

// The host is declared before the ensemble that gets its address, so it is built first and
// destroyed last. A document opened on another ensemble skips all this and leaves that one's mode
// alone.
TestDocument::TestDocument() : own(std::make_unique<TEnsemble>(&host)), ensemble(*own) { ensemble.mLegacyModeOff = 1; }

int32_t TestDocument::TypeNamed(const std::string& name) {
    for (int32_t type = 0; type < kNumModuleTypes; ++type) {
        const ModuleDescriptor* descriptor = GetModuleDescriptor(type);
        // Some type numbers may have no descriptor and are passed over; if two types share a name,
        // the lower number wins.
        if (descriptor && name == descriptor->mName) return type;
    }
    throw std::invalid_argument("no module type is called " + name);
}

TSModul* TestDocument::Add(int32_t type, TSModul* structure) {
    if (!structure) structure = Root();
    CommandManager& manager = *ensemble.mCommandManager;
    manager.BeginGroup("Insert");
    TSModul* module = InsertShownModule(*structure, type, TSModul::kAtInsertPoint);
    // Inserting can fail and give null, which is handed on to the caller; the group is closed
    // either way.
    if (module) ConnectSendsAndReceives(module);
    manager.EndGroup();
    return module;
}

bool TestDocument::Wire(TSModul* from, int32_t output, TSModul* to, int32_t input) {
    // The port numbers are not checked, so they must exist. The result tells whether the
    // connection was made.
    return to->mppInPort[input]->Connect(from->mppOutPort[output], true);
}

void TestDocument::Unwire(TSModul* to, int32_t input) {
    TInPort* port = to->mppInPort[input];
    ensemble.mCommandManager->BeginGroup("Delete Wire");
    // An input without a wire leaves the group empty.
    if (port->mpWire) RemoveWire(port, port->mpSource, true, false);
    ensemble.mCommandManager->EndGroup();
}

void TestDocument::Delete(TSModul* module) {
    ensemble.mCommandManager->BeginGroup("Delete");
    // The views let go of the module first, while it still exists; being in the same group, both
    // steps come back with one undo.
    ensemble.mCommandManager->Execute(new RemoveFromVisibleViewsCommand(module));
    ModulDeleteCommand::doDelete(&ensemble, module, true);
    ensemble.mCommandManager->EndGroup();
}

// Both channels are rendered, but just the one asked for is returned. Each call plays on from
// where the last one stopped, so a second call for the other channel hears later frames. The
// channel must be 0 or 1.
std::vector<float> TestDocument::Play(int32_t frames, int32_t channel) {
    std::vector<float> samples[2] = {std::vector<float>(frames), std::vector<float>(frames)};
    for (int32_t done = 0; done < frames; done += 64) {
        float* outputs[] = {samples[0].data() + done, samples[1].data() + done};
        // 100 frames are played as blocks of 64 and 36.
        const int32_t now = std::min(64, frames - done);
        ensemble.mAudioEngine->ProcessBlock(nullptr, outputs, 0, 2, now);
        // Moved on only after the block, since the host subtracts it from an event's frame: an
        // event at frame 70 lies 6 frames into the second block.
        host.framesPlayed += now;
    }
    return samples[channel];
}

// Just the flags in the mask take part in a comparison. Other modules are named by id and port
// number, so an undo has to bring back the same ids for the texts to match.
static void DescribePort(std::ostream& out, const TInPort& port) {
    out << "\n  in " << port.mLabel.c_str() << " kind " << port.mKind << " handler " << port.mHandlerId << " flags "
        << (port.mFlags & 0x31);
    if (port.mpSource) out << " from " << port.mpSource->mpModule->mId << "." << port.mpSource->GetIndex();
    if (port.mpInnerTerminal) out << " terminal " << port.mpInnerTerminal->mId;
}

static void DescribePort(std::ostream& out, const TOutPort& port) {
    out << "\n  out " << port.mLabel.c_str() << " kind " << port.mKind << " flags " << (port.mFlags & 0x9);
    // Wires are written in the order in which they are stored, so a changed order counts as a
    // difference.
    for (int32_t i = 0; i < port.mNumWires; ++i)
        out << " to " << port.mppDest[i]->mpModule->mId << "." << port.mppDest[i]->GetIndex();
    for (int32_t i = 0; port.mpFeedingList && i < port.mpFeedingList->Count(); ++i) {
        const TInPort* target = (*port.mpFeedingList)[i]->mpTarget;
        out << " feeds " << target->mpModule->mId << "." << target->GetIndex();
    }
    if (port.mpInnerTerminal) out << " terminal " << port.mpInnerTerminal->mId;
}

// What is stored: an empty bank is as good as none.
static void DescribeSnapshots(std::ostream& out, const ISnapArray& storage) {
    // Changes beyond the sixth slot of a bank don't show up in the text, nor does anything but the
    // first stored value of a snapshot.
    constexpr int32_t kSlots = 6;
    out << " snapshots";
    for (int32_t bank = 0; bank < kNumSnapBanks; ++bank)
        for (int32_t snap = 0; snap < kSlots; ++snap)
            if (const float* const stored = storage.GetStored(bank, snap))
                out << " " << bank << "." << snap << ":" << *stored;
}

// Only the left and top edges are written, so a change of size alone goes unnoticed. A module may
// lack a view or panel data.
static void DescribePlaces(std::ostream& out, const TSModul& module) {
    const auto put = [&](const TRect& rect) { out << " " << rect.left << "," << rect.top; };
    out << " at";
    if (module.mpStructView) put(module.mpStructView->mRect);
    for (int32_t panel = 1; module.mpCtrlData && panel <= 2; ++panel) put(module.mpCtrlData->GetViewData(panel)->mRect);
}

std::string TestDocument::Describe(TSModul* module) {
    std::ostringstream out;
    out << "module " << module->mId << " type " << module->mType << " \"" << module->mName.c_str() << "\" flags "
        << (module->mFlags & ~TSModul::kEventKind) << " terminal " << module->mTerminalIndex;
    DescribePlaces(out, *module);
    // A Snapshot module shows what was recalled last, which no undo changes.
    if (module->mpParamX && module->mType != ModuleType::kSnapshot)
        out << " position " << module->GetValuePosition() << " default " << module->mpParamX->defaultValue;
    if (module->mpParamX && module->mpParamX->snapStorage) DescribeSnapshots(out, *module->mpParamX->snapStorage);
    if (module->mType == ModuleType::kInstrument) out << " voices " << module->mpInstr->GetVoices();
    // An instrument's module has that instrument as its mpInstr, while for other modules it is the
    // one they belong to. Without the check of the type, they would all repeat its master.
    if (const TInstr* master =
            module->mType == ModuleType::kInstrument ? module->mpInstr->mVoicesSlave->mpMaster : nullptr)
        out << " follows " << master->mModule->mId;
    // Connections are written at the receiving end only, so each one appears once.
    if (module->mpParamX && module->mpParamX->receiver)
        for (const SrcVarConnection* peer : module->mpParamX->receiver->peers)
            out << " set by " << peer->owner->module->mId;
    // The cast gives null for modules with other control data or none, and these skip the part
    // about sends.
    if (const auto* sends = dynamic_cast<const ReceiveTerminalCtrlData*>(module->mpCtrlData)) {
        out << " listens to \"" << module->mSendName << "\"";
        for (int32_t i = 0; i < sends->CountSends(); ++i)
            out << " " << sends->GetSendName(i).c_str() << ":" << sends->GetEntryUse(i);
    }
    // One entry of each table has to speak for the whole curve.
    if (const GrainSettings* const grains = module->mpGrainSettings)
        out << " grains rise through " << grains->mAttackTable[2048] << " and fall through "
            << grains->mDecayTable[2048];
    for (int32_t i = 0; i < module->mNumInPorts; ++i) DescribePort(out, *module->mppInPort[i]);
    for (int32_t i = 0; i < module->mNumOutPorts; ++i) DescribePort(out, *module->mppOutPort[i]);
    out << "\n";
    // Children follow their parent in stored order, so a changed order shows up as well.
    for (int32_t i = 0; i < module->mNumChildren; ++i) out << Describe(module->mppChild[i]);
    return out.str();
}
