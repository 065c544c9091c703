// The records of ports. Wires stand with the output that they leave.

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

#include "model/catalogue/ModuleDescriptor.h"
#include "model/files/ModuleStream.h"
#include "model/files/OldModuleRecord.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TInOut.h"

// Texts that are the catalogue's aren't stored.
template <class Port>
static int32_t FlagsToWrite(const Port& port) {
    const auto* entry = port.GetDescriptorEntry();
    // Both bits are worked out anew from the texts, whatever the port's flags say. Without a
    // catalogue entry they stay clear and both texts are written.
    int32_t flags = port.mFlags & ~(Port::kDefaultLabel | Port::kDefaultInfo);
    if (entry && port.mLabel.Text() == entry->mLabel) flags |= Port::kDefaultLabel;
    if (entry && port.mInfo.Text() == entry->mHelp) flags |= Port::kDefaultInfo;
    return flags;
}

template <class Port>
static void WriteTexts(TInOut& stream, const Port& port, int32_t flags) {
    if (!(flags & Port::kDefaultLabel)) stream.WriteStr(port.mLabel);
    if (!(flags & Port::kDefaultInfo)) stream.WriteStr(port.mInfo);
}

template <class Port>
static void ReadTexts(TInOut& stream, Port& port) {
    // The flags must have been read before, since they tell which texts are in the stream. The
    // order, label before info, is that of WriteTexts.
    if (!(port.mFlags & Port::kDefaultLabel)) stream.ReadStr(port.mLabel);
    if (!(port.mFlags & Port::kDefaultInfo)) stream.ReadStr(port.mInfo);
}

void TInPort::Write(TInOut& stream) {
    const int32_t flags = FlagsToWrite(*this) & ~kRunState;
    WriteRecordStart(stream, "KInPort");
    // The two -1 fill the places where Read expects the source's child and output. Since outputs
    // store the wires, an input written here names no source, and RestoreOldWire leaves it alone.
    stream.WriteInt32(mKind).WriteInt32(mHandlerId).WriteInt32(-1).WriteInt32(-1).WriteInt32(flags);
    WriteTexts(stream, *this, flags);
    WriteRecordEnd(stream);
}

// What follows the source in a record of any version.
static void ReadFlagsAndTexts(TInOut& stream, TInPort& port) {
    int32_t ignored = 0;
    // Records before version 120 have three more numbers here, which must be consumed to reach the
    // flags.
    for (int32_t i = 0; i < 3 && port.mpModule->mFileVersion < 120; ++i) stream.ReadInt32(ignored);
    stream.ReadInt32(port.mFlags);
    port.mFlags &= ~TInPort::kRunState;
    ReadTexts(stream, port);
    ExpectRecordEnd(stream);
}

static void ReadKindAndHandler(TInOut& stream, TInPort& port) {
    ExpectRecordStart(stream, "KInPort");
    int32_t kind = 0, handlerId = 0;
    stream.ReadInt32(kind).ReadInt32(handlerId);
    port.SetKind(kind);
    // A positive id becomes 0, while a negative one such as -1 is kept.
    port.mHandlerId = std::min(handlerId, 0);  // the catalogue's is set once all ports are there
}

void TInPort::Read(TInOut& stream) {
    ReadKindAndHandler(stream, *this);
    stream.ReadInt32(mSourceChild).ReadInt32(mSourceOutput);
    ReadFlagsAndTexts(stream, *this);
}

// ---- Old inputs

void TInPort::ReadAnyVersion(TInOut& stream) {
    mpModule->mFileVersion >= kOldestInputRecord ? Read(stream) : ReadOld(stream);
}

using Sources = std::vector<std::pair<int32_t, int32_t>>;

// An old record has a counted list of sources where the later one has a single pair. The first
// goes into the port itself, and the whole list is returned for callers that can use more.
static Sources ReadOldRecord(TInOut& stream, TInPort& port) {
    ReadKindAndHandler(stream, port);
    Sources sources(ReadCount(stream, 0, kMaxGrowingPorts, 8));
    for (auto& [child, output] : sources) stream.ReadInt32(child).ReadInt32(output);
    if (!sources.empty()) std::tie(port.mSourceChild, port.mSourceOutput) = sources[0];
    ReadFlagsAndTexts(stream, port);
    return sources;
}

void TInPort::ReadOld(TInOut& stream) {
    Sources sources = ReadOldRecord(stream, *this);
    // An input takes one wire, so several sources are left with the ensemble to be dealt with
    // later. One or none needs nothing more than the pair in the port.
    if (sources.size() > 1) mpModule->mpEnsemble->mMergeFixups.push_back({this, std::move(sources)});
}

// Spreads one old input over as many inputs of the merge module as it had sources: three sources
// give three ports. The first port goes in without a look at the capacity, so the caller provides
// a free place. Sources beyond the capacity are dropped, and the added ports get only their
// source, not the texts or kind of the first.
void TInPort::ReadMergeInput(TSModul* merge, TInOut& stream) {
    TInPort* port = merge->mppInPort[merge->mNumInPorts++] = new TInPort(merge);
    const Sources sources = ReadOldRecord(stream, *port);
    for (size_t i = 1; i < sources.size() && merge->mNumInPorts < merge->mInCapacity; ++i) {
        port = merge->mppInPort[merge->mNumInPorts++] = new TInPort(merge);
        std::tie(port->mSourceChild, port->mSourceOutput) = sources[i];
    }
}

// Turns the stored pair of indices into a wire, so the neighbours in the structure and their
// outputs must have been read before.
void TInPort::RestoreOldWire() {
    if (mpWire || mSourceChild < 0) return;
    const TSModul* structure = mpModule->mpParent;
    const auto source = [&](const TInPort& port) -> TOutPort* {
        // The indices come from the stream and may point nowhere, which gives null and thus no
        // wire.
        if (!structure || port.mSourceChild < 0 || port.mSourceChild >= structure->mNumChildren) return nullptr;
        const TSModul* module = structure->mppChild[port.mSourceChild];
        return port.mSourceOutput >= 0 && port.mSourceOutput < module->mNumOutPorts
                   ? module->mppOutPort[port.mSourceOutput]
                   : nullptr;
    };
    TOutPort* output = source(*this);
    // A voice spreader is passed over: the wire starts at what feeds its first input. That is
    // looked up in the spreader's stored pair, which must still be there, so the spreader's own
    // input can't have been restored earlier.
    if (output && output->mpModule->mType == ModuleType::kVoiceSpreader)
        output = output->mpModule->mNumInPorts ? source(*output->mpModule->mppInPort[0]) : nullptr;
    // Cleared before the checks below, so that the pair is tried just once, whether or not a wire
    // comes of it.
    mSourceChild = mSourceOutput = -1;
    if (!output || output->mpModule == mpModule) return;
    ::Wire* wire = new ::Wire(this, output);
    if (!wire->Link(-1)) delete wire;
}

// ---- Outputs

// Found anew in every run, never stored.
constexpr int32_t kOutputRunState = TOutPort::kInactive | TOutPort::kFeedsMoreVoices | TOutPort::kRebuildLists;

void TOutPort::Write(TInOut& stream, const SelectionRecord* selection) {
    mpPendingChild.clear();
    mpPendingInput.clear();
    const TSModul* structure = mpModule->mpParent;
    // When a selection is written whose structure is this very module, its own wires are left out,
    // since they lead outside.
    for (int32_t i = 0; i < mNumWires && structure && !(selection && selection->mpStructure == mpModule); ++i) {
        int32_t child = structure->IndexOfChild(mppDest[i]->mpModule);
        // Children are counted as in the written selection. If children 2 and 5 are written as 0
        // and 1, a wire from 2 to input 3 of 5 is stored as 1 and 3. A target with a negative
        // index isn't written, and its wire is dropped.
        if (selection && selection->mpStructure == structure && child >= 0) child = selection->mWrittenIndex[child];
        if (child < 0) continue;
        mpPendingChild.push_back(child);
        mpPendingInput.push_back(mppDest[i]->GetIndex());
    }
    const int32_t flags = FlagsToWrite(*this) & ~kOutputRunState;
    WriteRecordStart(stream, "KOutPort");
    stream.WriteInt32(mKind).WriteInt32(mSlot).WriteInt32(flags);
    WriteTexts(stream, *this, flags);
    // The wires were gathered first because the count precedes them and must leave out the dropped
    // ones.
    stream.WriteInt32(NumPending());
    for (int32_t i = 0; i < NumPending(); ++i) stream.WriteInt32(mpPendingChild[i]).WriteInt32(mpPendingInput[i]);
    WriteRecordEnd(stream);
    mpPendingChild.clear();
    mpPendingInput.clear();
}

void TOutPort::Read(TInOut& stream) {
    ExpectRecordStart(stream, "KOutPort");
    int32_t ignored = 0;
    // The slot is written but not taken back: the stored number is only skipped.
    stream.ReadInt32(mKind).ReadInt32(ignored);
    for (int32_t i = 0; i < 3 && mpModule->mFileVersion < 120; ++i) stream.ReadInt32(ignored);
    stream.ReadInt32(mFlags);
    // Keeps the bits for poly and event alone, so a stored 7 becomes 3.
    mKind &= 3;
    mFlags &= ~kOutputRunState;
    mMaxDestVoices = 0;
    ReadTexts(stream, *this);
    // Has to follow ReadTexts, which would fill the label again.
    if (mpModule->mType == ModuleType::kIn || mpModule->mType == ModuleType::kSelectedPolyAftertouch) mLabel.Clear();
    if (mpModule->mType == ModuleType::kGate) mKind = kPolyEvent;
    // Up to version 404 no wires stand here. They come from the input records instead, through
    // RestoreOldWire.
    const int32_t count = mpModule->mFileVersion > 404 ? ReadCount(stream, 0, kMaxWires, 8) : 0;
    mpPendingChild.assign(count, -1);
    mpPendingInput.assign(count, -1);
    for (int32_t i = 0; i < count; ++i) stream.ReadInt32(mpPendingChild[i]).ReadInt32(mpPendingInput[i]);
    ExpectRecordEnd(stream);
}

// Runs once all modules of the structure have their inputs, since a wire may lead to a module that
// is read after this one.
void TOutPort::RestoreWires() {
    const TSModul* structure = mpModule->mpParent;
    for (int32_t i = 0; i < NumPending() && structure; ++i) {
        const int32_t child = mpPendingChild[i], input = mpPendingInput[i];
        if (child < 0 || child >= structure->mNumChildren) continue;
        const TSModul* target = structure->mppChild[child];
        // An input that has a wire keeps it, so of two stored wires to the same input the first
        // one linked stays. Wires from a module to itself are left out as well.
        if (input < 0 || input >= target->mNumInPorts || target->mppInPort[input]->mpWire || target == mpModule)
            continue;
        ::Wire* wire = new ::Wire(target->mppInPort[input], this);
        if (!wire->Link(-1)) delete wire;
    }
    // Emptied so that a second call makes no wires and Write finds the lists free for its own use.
    mpPendingChild.clear();
    mpPendingInput.clear();
}
