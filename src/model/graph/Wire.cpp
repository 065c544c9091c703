/*
 * Connecting starts at TInPort::Connect, which checks the kinds of both ports, and goes through
 * WireCreateCommand to Wire::Link and TOutPort::AddWire; Disconnect takes the same links apart. A
 * linked wire is entered at both ends: in the input's mpWire and mpSource, and in the output's
 * parallel arrays mppWire and mppDest. While it is linked its ports hold it; otherwise the command
 * that made it or took it out does, and deletes it in Discard. Deleting is creating with Do and
 * Undo exchanged, so both commands follow one ownership rule.
 */
#include "model/graph/Wire.h"

#include "gp/Messages.h"
#include "model/DocumentHost.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/DocumentViews.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "platform/Resources.h"
#include "resources/MessageIds.h"

Wire::Wire(TInPort* destination, TOutPort* source) : mpDest(destination), mpSource(source) {}

Wire::~Wire() {
    DestroyView();
    // The loop relies on UnregisterFromPath to take the connection out of this list, so it reads
    // the last entry afresh each round.
    while (mpFeedingList.Count()) {
        FeedingWireConnection* connection = mpFeedingList[mpFeedingList.Count() - 1];
        connection->UnregisterFromPath();
        connection->mPath.Clear();
    }
}

bool Wire::Link(int32_t index) {
    // The output comes first because it can refuse; a full one leaves the input untouched.
    if (!mpSource->AddWire(mpDest, this, index)) return false;
    mpDest->mpWire = this;
    mpDest->mpSource = mpSource;
    mHighlighted = mpSource->mpModule->mSelected || mpDest->mpModule->mSelected;
    return true;
}

void Wire::MarkFeedingForRebind() {
    for (FeedingWireConnection* connection : mpFeedingList) connection->MarkForRebind();
}

TOutPort* Wire::GetFirstFeedingOutput() const { return mpFeedingList.Count() ? mpFeedingList[0]->mpSource : nullptr; }

void Wire::SetHighlight(bool on) {
    if (on == !!mHighlighted) return;
    if (!on && (mpSource->mpModule->mSelected || mpDest->mpModule->mSelected)) return;
    mHighlighted = on;
    RefreshView();
}

void Wire::CreateView(StructView* window) {
    if (!mpView) mpView = GetDocumentViews().CreateWireView(*this, window);
}

void Wire::ShowView() {
    const TSModul* structure = mpDest->mpModule->mpParent;
    ModViewWithStructureData* record = structure ? structure->GetStructViewData() : nullptr;
    if (record && record->mpStructView) CreateView(record->mpStructView);
}

void Wire::DestroyView() {
    if (!mpView) return;
    WireView* view = mpView;
    // mpView is cleared first, so a call that comes back here while the view goes finds none to
    // destroy or refresh.
    mpView = nullptr;
    GetDocumentViews().DestroyWireView(view);
}

void Wire::ClearView() { mpView = nullptr; }

void Wire::RefreshView() {
    if (mpView) GetDocumentViews().UpdateWireView(mpView);
}

// ---- Ports

bool HasRoomForWire(const TOutPort& output) {
    if (output.mNumWires < kMaxWires) return true;
    ShowMessageBox(platform::GetText(MessageId::kTooManyWires));
    return false;
}

bool TOutPort::AddWire(TInPort* destination, Wire* wire, int32_t index) {
    if (!HasRoomForWire(*this)) return false;
    // An index out of range, such as the commands' default -1, appends. Both arrays shift alike so
    // that one index fits both: with 3 wires and index 1, entries 1 and 2 move to 2 and 3. The
    // room check must come first, as this writes one place past the last wire.
    if (index < 0 || index > mNumWires) index = mNumWires;
    std::copy_backward(mppWire + index, mppWire + mNumWires, mppWire + mNumWires + 1);
    std::copy_backward(mppDest + index, mppDest + mNumWires, mppDest + mNumWires + 1);
    mppWire[index] = wire;
    mppDest[index] = destination;
    ++mNumWires;

    if (mpModule->mType == ModuleType::kAudioIn) mpModule->mpEnsemble->mApp->SetInputChannelUsed(mSlot, true);
    if (destination->mpModule->mpCtrlData)
        destination->mpModule->mpCtrlData->OnInputWired(destination->mHandlerId, true);
    return true;
}

void TOutPort::RemoveWireTo(TInPort* destination) {
    const int32_t index = static_cast<int32_t>(std::find(mppDest, mppDest + mNumWires, destination) - mppDest);
    if (index == mNumWires) return;
    std::copy(mppWire + index + 1, mppWire + mNumWires, mppWire + index);
    std::copy(mppDest + index + 1, mppDest + mNumWires, mppDest + index);
    --mNumWires;
    mppWire[mNumWires] = nullptr;
    mppDest[mNumWires] = nullptr;

    // One channel may feed several wires, so it is given up only with the last.
    if (mpModule->mType == ModuleType::kAudioIn && !mNumWires)
        mpModule->mpEnsemble->mApp->SetInputChannelUsed(mSlot, false);
    if (destination->mpModule->mpCtrlData)
        destination->mpModule->mpCtrlData->OnInputWired(destination->mHandlerId, false);
}

void TInPort::Disconnect() {
    if (!mpWire) return;
    TOutPort* source = mpSource;
    Wire* wire = mpWire;
    // Cleared before RemoveWireTo, whose OnInputWired call then meets an input that is already
    // free. The wire itself lives on for the caller.
    mpSource = nullptr;
    mpWire = nullptr;
    mSourceChild = mSourceOutput = -1;
    source->RemoveWireTo(this);
    wire->DestroyView();
    if (mpModule->mType == ModuleType::kAudioOut) mpModule->mpEnsemble->mApp->SetOutputChannelUsed(mHandlerId, false);
}

bool TInPort::CanConnectFrom(TOutPort* source) {
    if (source->mpModule == mpModule) return false;
    // Only a non-event source at an event input needs the test below; other pairs fit as they are.
    if (source->IsEvent() || !IsEvent()) return true;
    return (IsAdaptive() || mpModule->IsStructureHolder()) && !IsInEventMode();
}

bool TInPort::Connect(TOutPort* source, bool undo) {
    if (!CanConnectFrom(source)) return false;
    if (!undo) return ConnectNoGroup(source, false);
    bool connected = false;
    RunGroup(*mpModule->mpEnsemble->mCommandManager, "Create Wire", [&] { connected = ConnectNoGroup(source, true); });
    return connected;
}

bool TInPort::ConnectNoGroup(TOutPort* source, bool undo) {
    CommandManager* manager = undo ? mpModule->mpEnsemble->mCommandManager : nullptr;
    // Reconnecting to the same source needs no free slot, since taking the old wire out makes one.
    if (mpSource != source && !HasRoomForWire(*source)) return false;  // an old wire stays
    if (mpWire) RemoveWire(this, mpSource, undo, true);
    RunCommand(std::make_unique<Wire::WireCreateCommand>(new Wire(this, source)), manager);
    if (!mpWire) return false;
    source->UpdateFeedingConnections(manager);
    return true;
}

void RemoveWire(TInPort* input, TOutPort* output, bool undo, bool keepBlock) {
    if (!input->mpWire) return;
    CommandManager* manager = undo ? input->mpModule->mpEnsemble->mCommandManager : nullptr;
    RunCommand(std::make_unique<Wire::WireDeleteCommand>(input->mpWire), manager);
    input->UpdateFeedingConnections(manager);  // in the same step of the history as the wire
    if (!keepBlock && !input->mpModule->KeepsUnwiredPorts()) input->mpModule->OnInputUnwired(input, undo);
    if (!output->mpModule->KeepsUnwiredPorts()) output->mpModule->OnOutputUnwired(output, undo);
}

// ---- Commands

Wire::WireCreateCommand::WireCreateCommand(Wire* wire)
    : BaseCommand("New Wire", kUpdateProperties | kUpdateWires),
      mpIn(wire->mpDest),
      mpOut(wire->mpSource),
      mpWire(wire) {
    // A wire that is already linked is here to be deleted, so the command starts without it; a new
    // one is the command's until Do links it. mpWire is non-null only while the command owns the
    // wire, and Do and Undo use this to do nothing when called out of turn.
    if (mpIn->mpWire != wire) return;
    mpWire = nullptr;  // linked: it belongs to its ports
    mOwnsWire = false;
}

void Wire::WireCreateCommand::Do() {
    if (!mpWire || !mpWire->Link(mIndex)) return;  // a full output takes no wire; the command keeps it
    mpIn->mpModule->mpEnsemble->mWireEdits.push_back({mpIn, mpOut});
    const TSModul* structure = mpIn->mpModule->mpParent;
    mpIn->mSourceChild = structure ? structure->IndexOfChild(mpOut->mpModule) : -1;
    mpIn->mSourceOutput = mpOut->GetIndex();
    mpWire->ShowView();
    mpWire->RefreshView();
    mOwnsWire = false;
    mpWire = nullptr;
}

void Wire::WireCreateCommand::Undo() {
    if (mpWire || !mpIn->mpWire) return;
    mOwnsWire = true;
    mpWire = mpIn->mpWire;
    mpIn->mpModule->mpEnsemble->mWireEdits.push_back({mpIn, mpOut});
    // Connections through this wire are dropped while it is still linked, since Disconnect clears
    // the pointers at both ends.
    for (int32_t i = mpWire->mpFeedingList.Count() - 1; i >= 0; --i) {
        if (i >= mpWire->mpFeedingList.Count()) continue;  // dropping one may drop others
        TInPort* target = mpWire->mpFeedingList[i]->mpTarget;
        target->MarkWireForRebind();
        target->DropFeedingConnection();
    }
    mpIn->Disconnect();
}

void Wire::WireCreateCommand::Discard() {
    if (mOwnsWire) delete mpWire;
    mpWire = nullptr;
    mOwnsWire = false;
}

Wire::WireDeleteCommand::WireDeleteCommand(Wire* wire) : WireCreateCommand(wire) {
    mName = "Delete Wire";
    // Noted while the wire is still in place, so that undoing puts it back where it was: from
    // index 1 of 3 it returns between the other two. A plain create keeps -1 and appends.
    mIndex = static_cast<int32_t>(std::find(mpOut->mppDest, mpOut->mppDest + mpOut->mNumWires, mpIn) - mpOut->mppDest);
}

void Wire::WireDeleteCommand::Do() { WireCreateCommand::Undo(); }
void Wire::WireDeleteCommand::Undo() { WireCreateCommand::Do(); }
