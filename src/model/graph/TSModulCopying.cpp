// Copy, paste, duplicate, and modules in files of their own.

#include <algorithm>

#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/tables/TRealArray.h"
#include "model/DocumentHost.h"
#include "model/files/EnsembleFile.h"
#include "model/files/LoadFixups.h"
#include "model/files/ModuleStream.h"
#include "model/files/SendReceiveReconciler.h"
#include "model/graph/FeedingWireConnection.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/PortBlockCommands.h"
#include "model/graph/SendTerminalCommands.h"
#include "model/graph/ShowInVisibleViewsCommand.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/InstrVoicesSlave.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/records/BoxLayout.h"
#include "model/records/DocumentViews.h"
#include "model/records/InstrData.h"
#include "model/records/ModViewData.h"
#include "model/records/UserPictures.h"
#include "resources/MessageIds.h"
#include "tools/MemoryFile.h"
#include "tools/Scopes.h"
#include "tools/TMessageText.h"
#include "tools/TSaveFile.h"

namespace {

// While a paste or a file is read into the document.
class LoadScope {
public:
    // Opening the scope empties the connection lists and the picture stream table, so nothing left
    // by an earlier read gets mixed into this one.
    explicit LoadScope(TEnsemble& ensemble) : mEnsemble(ensemble) {
        ensemble.mLoadState = TEnsemble::kLoading;
        ensemble.BeginModuleStream();
        ensemble.mApp->BeginCoreRead(false);
        ensemble.mEnsCom->ClearConnectionLists();
        GetUserPictures().ResetStreamTable();
    }
    // The core read is ended on both paths. Without Done(), which is also the case when an
    // exception passes through, the half-filled connection lists and the load fixups are thrown
    // away and the state returns to kNotLoading.
    ~LoadScope() {
        mEnsemble.mApp->EndCoreRead();
        if (!mDone) {
            mEnsemble.mEnsCom->ClearConnectionLists();
            mEnsemble.DropLoadFixups();
        }
        mEnsemble.mLoadState = mDone ? TEnsemble::kLoaded : TEnsemble::kNotLoading;
    }
    LoadScope(const LoadScope&) = delete;
    LoadScope& operator=(const LoadScope&) = delete;
    void Done() { mDone = true; }

private:
    TEnsemble& mEnsemble;
    bool mDone = false;
};

// What every module that comes in by file or paste still needs, once it stands in its structure.
void Settle(TSModul* module) {
    // The callers run this under an EngineHold, after the reconciler has done its Reconcile and
    // before the module's numbers are cleared, because slaves still look up their masters by those
    // numbers.
    TEnsemble& ensemble = *module->mpEnsemble;
    module->BuildFeedingConnectionsTree(true);
    module->AddToOrderedArrayTree(ensemble.mSinkModules, module, true);
    JoinChannelLists(module);
    ResolveVoiceMasters(module, true);
}

// The module and snapshot lists belong to the instrument around the structure, so the work starts
// at mpInstr->mModule even if the structure is a macro inside it. The connections are rebuilt
// last, for the ensemble.
void RebuildLists(TSModul* structure) {
    TSModul* instrument = structure->mpInstr->mModule;
    TSModul::RebuildChildInstrumentLists(instrument);
    instrument->CollectSnapshotModules();
    RebuildSnapModArray(instrument);
    structure->mpEnsemble->mEnsCom->RebuildConnections(true);
}

// Showing goes through the command manager, so it joins the group that is open and is undone
// together with the paste or insertion.
void ShowInViews(TSModul* module) {
    module->mpEnsemble->mCommandManager->Execute(new ShowInVisibleViewsCommand(module));
}

}  // namespace

// ---- Copy

void TSModul::CopySelectionToStream(TInOut& stream) {
    const CountScope copying(mpEnsemble->mCopying);
    // A new copy restarts the cascade of pastes: PasteScope raises the count before Place reads
    // it, so the first paste is shifted by 4, the second by 8.
    mpEnsemble->mPasteCount = 0;
    WriteToStream(stream, 1, nullptr);
}

// Here the list decides what is written, not the selection. DuplicateSelected relies on it to
// write just the modules it has picked.
void TSModul::CopyListToStream(TInOut& stream, const std::vector<TSModul*>& list) {
    const CountScope copying(mpEnsemble->mCopying);
    mpEnsemble->mPasteCount = 0;
    WriteToStream(stream, 3, &list);
}

// ---- Paste

namespace {

// The counts are checked against the room in the target before anything is created. The two ids
// tell whether the paste goes back into the structure or the instrument that it was copied from.
struct CopyHeader {
    int32_t version, numModules, numIn, numOut, structureId, instrumentId;
};

CopyHeader ReadCopyHeader(TInOut& stream, const TEnsemble& ensemble) {
    ReadFileHeaderOrThrow(stream);
    CopyHeader copy{};
    stream.ReadInt32(copy.version).ReadInt32(copy.numModules).ReadInt32(copy.numIn).ReadInt32(copy.numOut);
    stream.ReadInt32(copy.structureId).ReadInt32(copy.instrumentId);
    // Negative and oversized counts are refused here, before the structure is touched, so
    // HasRoomFor adds only numbers within the limits and the read loops can't run away on a
    // damaged stream.
    const auto isCount = [](int32_t n, int32_t max) { return n >= 0 && n <= max; };
    if (!stream.GetStorage()->IsGood() || !isCount(copy.numModules, kMaxChildren) ||
        !isCount(copy.numIn, kMaxGrowingPorts) || !isCount(copy.numOut, kMaxGrowingPorts))
        ThrowError("unknown error while reading basic paste-parameters.");
    // Ids stored by a foreign clipboard could match ids here by chance, and the paste would then
    // pass for one into its own structure or instrument.
    if (ensemble.mIsClipboardForeign) copy.structureId = copy.instrumentId = -1;
    return copy;
}

// Tells the user why there is no room.
bool HasRoomFor(const TSModul& structure, const CopyHeader& copy) {
    // Filling the structure exactly to a limit is allowed. The limits are tested in turn, and only
    // the first one exceeded is reported.
    if (structure.mNumChildren + copy.numModules > kMaxChildren)
        ShowTextMessageOk(TStr("Pasting structure failed!\n") +
                          TMessageText(MessageId::kTooManyModules).SetArg(1, "128").Resolve());
    else if (structure.mNumInPorts + copy.numIn > kMaxGrowingPorts)
        ShowResourceString(MessageId::kTooManyInTerminals);
    else if (structure.mNumOutPorts + copy.numOut > kMaxGrowingPorts)
        ShowResourceString(MessageId::kTooManyOutTerminals);
    else
        return true;
    return false;
}

class PasteScope {
public:
    PasteScope(TSModul* structure, const CopyHeader& copy) : mEnsemble(*structure->mpEnsemble) {
        mEnsemble.mPasteTarget = structure;
        mEnsemble.mPasteSameInstrument = copy.instrumentId == structure->mpInstr->mModule->mId;
        // The destructor doesn't take this back, so a paste that fails after this point still uses
        // up one step of the cascade.
        ++mEnsemble.mPasteCount;
    }
    ~PasteScope() {
        mEnsemble.mPasteTarget = nullptr;
        mEnsemble.mPasteSameInstrument = false;
    }
    PasteScope(const PasteScope&) = delete;
    PasteScope& operator=(const PasteScope&) = delete;

private:
    TEnsemble& mEnsemble;
};

void ReadPorts(TSModul* structure, TInOut& stream, const CopyHeader& copy) {
    CommandManager& manager = *structure->mpEnsemble->mCommandManager;
    for (int32_t i = 0; i < copy.numIn; ++i) {
        // Each port is appended by a command of its own, so undo removes it. The new port is then
        // the last one, which is why it is read at index count - 1.
        manager.Execute(new PortBlockCreateCommand(structure, structure->mNumInPorts, 1, 0, 0));
        structure->mppInPort[structure->mNumInPorts - 1]->Read(stream);
    }
    for (int32_t i = 0; i < copy.numOut; ++i) {
        manager.Execute(new PortBlockCreateCommand(structure, 0, 0, structure->mNumOutPorts, 1));
        TOutPort* port = structure->mppOutPort[structure->mNumOutPorts - 1];
        port->Read(stream);
        // RestoreCopiedWires renumbers only the ports of the pasted modules. Targets stored for
        // the structure's own outputs would keep their old numbers and point at unrelated modules,
        // so they are dropped.
        port->mpPendingChild.clear();
        port->mpPendingInput.clear();
    }
}

// The wires were stored with the numbers that the modules had in the copy.
void RestoreCopiedWires(TSModul* structure, int32_t first, bool trim) {
    // Pasted modules stand behind those already there, so stored numbers move up by first: with
    // first = 5, a wire to module 2 leads to module 7. A negative number means no target and
    // becomes -1; shifted like the others, -1 would turn into 4, a module that was there before.
    for (int32_t i = first; i < structure->mNumChildren; ++i) {
        TSModul* module = structure->mppChild[i];
        for (int32_t port = 0; port < module->mNumOutPorts; ++port)
            for (int32_t& child : module->mppOutPort[port]->mpPendingChild) child = child < 0 ? -1 : child + first;
        module->RestoreWiresTree(trim);
    }
}

// An instrument that was written as snapshot master becomes it by being read. Undo has to give the office back.
void RecordNewSnapMaster(TEnsemble& ensemble, TInstr* former) {
    // The caller has to fetch the former master before reading starts. It is put back first so
    // that the command makes the change itself, starting from the state before the read.
    TInstr* master = ensemble.mApp->GetTargetInstrument();
    if (master == former) return;
    ensemble.mApp->SetSnapMasterInstrument(former);
    ensemble.mCommandManager->Execute(new SnapMasterCommand(master));
}

// On the panel an original stays where it is, and the copy comes behind it.
void PlaceBehindOriginal(TSModul* copy, int32_t first) {
    // Only the siblings below first are compared, those from before the paste. An original is
    // recognised by having the same box, which works only while the copy still has the box it was
    // stored with.
    TSModul* const* siblings = copy->mpParent->mppChild;
    const auto isOriginal = [&](const TSModul* other) { return GetBoxRect(*other) == copy->mpStructView->mRect; };
    if (std::none_of(siblings, siblings + first, isOriginal)) return;  // it was cut
    std::vector<TSModul*> instruments;
    CollectInstrumentsTree(copy, instruments);
    for (const TSModul* instrument : instruments) ++static_cast<InstrData*>(instrument->mpCtrlData)->mColumn;
}

// Beside the originals, or where the user clicked; each further paste a little lower.
void Place(TSModul* structure, int32_t first) {
    const int32_t step = 4 * structure->mpEnsemble->mPasteCount;
    TPoint shift{step, step};
    const ModViewWithStructureData* view = structure->GetStructViewData();
    const TPoint insert = view ? view->GetInsertPoint() : TPoint{-1, -1};
    // A negative x means that no insert point is set; then only the cascade step applies.
    // Otherwise the upper left corner of the pasted modules is moved to the insert point. Voice
    // Spreaders don't count for the corner but are moved along.
    if (insert.x >= 0) {
        TPoint corner{40000, 30000};
        for (int32_t i = first; i < structure->mNumChildren; ++i) {
            const TRect& box = structure->mppChild[i]->mpStructView->mRect;
            if (structure->mppChild[i]->mType != ModuleType::kVoiceSpreader)
                corner = {std::min(corner.x, box.left), std::min(corner.y, box.top)};
        }
        // With the corner at (100, 60), the insert point at (300, 200) and the first paste, the
        // shift is (4 + 200, 4 + 140) = (204, 144), and the corner lands at (304, 204).
        shift += insert - corner;
    }
    for (int32_t i = first; i < structure->mNumChildren; ++i) {
        // This has to come before SetRect, since it compares the box that is still unshifted.
        PlaceBehindOriginal(structure->mppChild[i], first);
        TRect box = structure->mppChild[i]->mpStructView->mRect;
        box.Offset(shift);
        structure->mppChild[i]->mpStructView->SetRect(box, false);
    }
}

}  // namespace

// The header and the room are checked before any scope or group is opened, so a refused paste
// changes nothing in the structure. Later failures are rolled back and thrown on to the caller.
// With trim false, growing ports are left untrimmed for the caller to deal with.
void TSModul::PasteFromStream(TInOut& stream, bool trim) {
    const CopyHeader copy = ReadCopyHeader(stream, *mpEnsemble);
    if (!HasRoomFor(*this, copy)) return;
    mFileVersion = kCurrentFileVersion;  // it reads ports from the copy
    CommandManager& manager = *mpEnsemble->mCommandManager;
    const PasteScope paste(this, copy);
    // Declared after PasteScope and therefore destroyed before it, so the load is cleaned up while
    // the paste target is still set.
    LoadScope load(*mpEnsemble);
    // The counts from before the paste mark what is new: children from first on were pasted. The
    // catch block uses the same mark to find what it must remove.
    const int32_t first = mNumChildren, firstIn = mNumInPorts, firstOut = mNumOutPorts;
    TInstr* const snapMaster = mpEnsemble->mApp->GetTargetInstrument();
    bool registered = false;
    manager.BeginGroup("Paste");
    try {
        // The lock belongs to the try block, so it is already released when the catch block runs.
        const std::lock_guard lists(mpEnsemble->mAudioEngine->mListLock);  // the old chain plays on, untouched
        ReadPorts(this, stream, copy);
        for (int32_t i = 0; i < copy.numModules; ++i) ReadChild(stream, firstIn, firstOut);
        RestoreCopiedWires(this, first, trim);
        // Trimming waits until the wires inside the copy are restored. DuplicateSelected passes
        // trim as false and trims later, when the wires from outside are connected as well.
        for (int32_t i = first; i < mNumChildren && trim; ++i) mppChild[i]->TrimGrowingPorts();
        Place(this, first);
        if (copy.structureId != mId) PlaceNewControls(first);
        SendReceiveReconciler reconciler(this);
        reconciler.CollectInserted(this, first);
        reconciler.Choose();
        // ReadChild has already put the modules into the structure, so their commands are
        // registered instead of executed. The unique_ptr owns each command until it is handed to
        // the manager.
        for (int32_t i = first; i < mNumChildren; ++i) {
            auto command = std::make_unique<ModulCreateCommand>(mppChild[i]);
            command->ClearIndex();  // it is there already
            manager.Register(command.release());
        }
        // From here on the history knows the modules, and the catch block has to roll back before
        // it looks for leftovers.
        registered = true;
        RecordNewSnapMaster(*mpEnsemble, snapMaster);
        {
            const EngineHold hold(*mpEnsemble);
            // The steps in this block see the ensemble as loaded, although load.Done() comes only
            // after everything has succeeded.
            const ChangeScope read(mpEnsemble->mLoadState, TEnsemble::kLoaded);
            reconciler.Reconcile();
            for (int32_t i = first; i < mNumChildren; ++i) Settle(mppChild[i]);
            ClearNumbers();  // only now: slaves find their masters by them
            reconciler.ConnectExistingSends();
            RebuildLists(this);
            for (int32_t i = first; i < mNumChildren; ++i) {
                NumberInternalConnections(mppChild[i]);
                // Modules that hold no structure take over the event loop setting of this
                // structure; structure holders are left as they were read.
                if (!mppChild[i]->IsStructureHolder()) mppChild[i]->SetBreakEventLoopsTree(mNoEventLoops);
                mppChild[i]->ApplyVoiceCountsRecursive();
            }
        }
        {
            const LayoutHold layout;  // all of them find their places at once
            for (int32_t i = first; i < mNumChildren; ++i) ShowInViews(mppChild[i]);
        }
        load.Done();
    } catch (...) {
        // If the modules are registered, rollback comes first and the loop only clears what
        // remains. If not, they are removed by hand first, because rollback then takes away the
        // ports created by ReadPorts, to which their wires may still be attached.
        if (registered) manager.Rollback();
        while (mNumChildren > first) {  // what the history doesn't know of
            TSModul* child = mppChild[mNumChildren - 1];
            RemoveChild(child);
            delete child;
        }
        if (!registered) manager.Rollback();
        manager.EndGroup();
        throw;
    }
    mpEnsemble->mRoot->DeselectTree();
    for (int32_t i = first; i < mNumChildren; ++i) mppChild[i]->Select();
    manager.EndGroup();

    mpEnsemble->mApp->UpdateSnapshotWindow();
}

// ---- Duplicate

namespace {

// The output that really feeds an input, behind a Voice Spreader.
TOutPort* SourceOf(const TInPort* input) {
    // Looks through one spreader only. The result is null for an unconnected input, and also for a
    // spreader that has no inputs or nothing connected to its first.
    TOutPort* source = input->mpSource;
    if (source && source->mpModule->mType == ModuleType::kVoiceSpreader)
        source = source->mpModule->mNumInPorts ? source->mpModule->mppInPort[0]->mpSource : nullptr;
    return source;
}

// Wires that came from outside the copied modules lead to their duplicates too.
void ConnectFromOutside(const std::vector<TSModul*>& originals, const TSModul* structure, int32_t first) {
    // The i-th original is paired with the child at first + i, so the paste must keep the order of
    // the list: with first = 10, the second original belongs to child 11. If nothing was pasted,
    // mNumChildren still equals first and the loop ends at once.
    for (size_t i = 0; i < originals.size() && first + static_cast<int32_t>(i) < structure->mNumChildren; ++i) {
        const TSModul* copy = structure->mppChild[first + i];
        for (int32_t port = 0; port < std::min(originals[i]->mNumInPorts, copy->mNumInPorts); ++port) {
            TOutPort* source = SourceOf(originals[i]->mppInPort[port]);
            // A source among the originals is skipped, since that wire was part of the copy and
            // the duplicates already have their own.
            if (!source || std::find(originals.begin(), originals.end(), source->mpModule) != originals.end()) continue;
            // A full output costs only this one wire; the message is shown and the remaining
            // inputs are still connected.
            if (source->mNumWires == kMaxWires)
                ShowResourceString(MessageId::kTooManyWires);
            else
                copy->mppInPort[port]->Connect(source, true);
        }
    }
}

}  // namespace

void TSModul::DuplicateSelected(const std::vector<TSModul*>* list) {
    std::vector<TSModul*> originals;
    // Walking the children rather than the list gives the originals in child order, whatever order
    // the list has. Voice Spreaders are left out; SourceOf finds the output behind them.
    for (int32_t i = 0; i < mNumChildren; ++i) {
        const bool taken =
            list ? std::find(list->begin(), list->end(), mppChild[i]) != list->end() : mppChild[i]->mSelected;
        if (taken && mppChild[i]->mType != ModuleType::kVoiceSpreader) originals.push_back(mppChild[i]);
    }
    if (originals.empty()) return;
    const auto isAudioTerminal = [](const TSModul* m) {
        return m->mType == ModuleType::kAudioIn || m->mType == ModuleType::kAudioOut;
    };
    if (std::any_of(originals.begin(), originals.end(), isAudioTerminal))
        return ShowResourceString(MessageId::kAudioTerminalsStay);

    const int32_t first = mNumChildren;
    ModViewWithStructureData* view = GetStructViewData();
    const TPoint insertPoint = view->GetInsertPoint();
    CommandManager& manager = *mpEnsemble->mCommandManager;
    manager.BeginGroup("Duplicate");
    try {
        // Duplicating goes through the clipboard, so whatever the user had copied before is
        // replaced.
        mpEnsemble->ClearClipboard();
        mpEnsemble->SetClipboardValid(std::all_of(
            originals.begin(), originals.end(), [](const TSModul* m) { return m->mType == ModuleType::kInstrument; }));
        CopyListToStream(*mpEnsemble->GetClipboardFile(), originals);
        // Without an insert point, Place shifts by the cascade step alone, and the duplicates lie
        // 4 to the right of and 4 below their originals instead of where the user last clicked.
        view->SetInsertPoint({-1, -1});
        // Trimming is put off so that the inputs of the copies still match those of the originals
        // by number while ConnectFromOutside pairs them.
        mpEnsemble->PasteFromClipboard(this, false);
        ConnectFromOutside(originals, this, first);
        for (int32_t i = first; i < mNumChildren; ++i) mppChild[i]->TrimGrowingPorts();
    } catch (const BaseException&) {  // the user was told
        manager.Rollback();
    } catch (const std::exception& error) {
        manager.Rollback();
        ShowTextMessageOk(TStr("Copying structure failed!\n") + error.what());
        mpEnsemble->CloseClipboard();
    }
    // Reached after success and after both handled failures, so the user's insert point returns
    // and the group is closed either way.
    view->SetInsertPoint(insertPoint);
    manager.EndGroup();
}

// ---- Files

void TSModul::SaveToFile(const ZA::GP::FileName& file) {
    // Writing goes to the TSaveFile, and only CommitWithBackup puts the result in place. An
    // exception while writing skips the commit.
    TSaveFile stream(file);
    WriteToStream(stream, 0, nullptr);
    CommitWithBackup(stream, file, *mpEnsemble->mApp);
}

// What the file holds is known only after reading, so this check follows ReadStructure. Outside
// the three specific operations, any structure holder or core cell is accepted.
static bool FitsFileKind(const TSModul& top) {
    switch (top.mpEnsemble->mApp->GetFileOperation()) {
        case kReadingInstrument: return top.mType == ModuleType::kInstrument;
        case kReadingMacro: return top.IsMacro();
        case kReadingCoreCell: return top.IsCoreCell();
        default: return top.IsStructureHolder() || top.IsCoreCell();
    }
}

// The top module leaves its old structure behind.
static void ReadModuleFile(TSModul* holder, TSModul* child, const ZA::GP::FileName& file) {
    LoadScope load(*holder->mpEnsemble);
    TFile stream;
    stream.OpenRead(file);
    ReadFileHeaderOrThrow(stream);
    child->ReadStructure(stream);
    if (!FitsFileKind(*child)) ThrowNotValid();
    // The wires stored at the top module's outputs name neighbours in the structure it was saved
    // from, which mean nothing in the new one.
    for (int32_t i = 0; i < child->mNumOutPorts; ++i) {
        child->mppOutPort[i]->mpPendingChild.clear();
        child->mppOutPort[i]->mpPendingInput.clear();
    }
    child->RestoreWiresTree(true);
    ApplyLoadFixups(*holder->mpEnsemble, child);
    child->RemoveSpreadersAndDecosTree();
    load.Done();
}

TSModul* TSModul::CreateChildFromFile(const ZA::GP::FileName& file) {
    // A full structure gives null without a message; a read error also gives null, but is logged
    // or shown first.
    if (mNumChildren == kMaxChildren) return nullptr;
    auto child = std::make_unique<TSModul>(mpEnsemble, this);
    try {
        ReadModuleFile(this, child.get(), file);
        ReportSampleLoadProblems(*mpEnsemble);
        return child.release();
    } catch (const std::exception& error) {
        DocumentHost* app = mpEnsemble->mApp;
        if (app->IsQuiet()) {
            app->WriteLog(" read error!");
            app->MarkWarningsLogged();
        } else {
            ShowTextMessageOk(TMessageText(MessageId::kReadError).SetArg(1, file.GetShownPath()).Resolve() + "\n" +
                              error.what());
        }
    }
    ReportSampleLoadProblems(*mpEnsemble);
    // The module already counts as a child of this structure while it is being read, so it must be
    // taken out before the unique_ptr deletes it on return.
    RemoveChild(child.get());
    return nullptr;
}

TSModul* TSModul::InsertFromFile(const ZA::GP::FileName& file, int32_t placement) {
    // Fetched before the file is read, because reading may itself appoint a new snapshot master.
    TInstr* const snapMaster = mpEnsemble->mApp->GetTargetInstrument();
    TSModul* child = CreateChildFromFile(file);
    if (!child) return nullptr;
    child->PlaceNewView(placement);
    child->mFileName = file;
    CommandManager& manager = *mpEnsemble->mCommandManager;
    SendReceiveReconciler reconciler(this);
    // Only a macro has its contents collected for matching sends and receives; for other modules
    // the reconciler is given nothing from the file.
    if (child->IsMacro()) reconciler.CollectInserted(child, 0);
    reconciler.Choose();
    manager.BeginGroup("Read Macro");
    {
        const EngineHold hold(*mpEnsemble);
        // The file was read before the group was opened, and the module enters the history here.
        // The steps that follow keep the same order as in PasteFromStream: reconcile, settle,
        // clear the numbers, connect existing sends, rebuild the lists.
        manager.Execute(new ModulCreateCommand(child));
        RecordNewSnapMaster(*mpEnsemble, snapMaster);
        reconciler.Reconcile();
        Settle(child);
        child->ClearNumbers();
        reconciler.ConnectExistingSends();
        RebuildLists(this);
        child->ConvertOldModules(true);
        NumberInternalConnections(child);
        child->ApplyVoiceCountsRecursive();
    }
    // The views are updated after the engine hold has ended, but still inside the group, so that
    // undo covers them.
    ShowInViews(child);
    manager.EndGroup();
    return child;
}
