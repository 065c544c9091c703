/*
 * Runs the periodic GUI-thread work of an ensemble: it applies queued MIDI learn and snapshot
 * requests, takes in compiled units, shows collected messages and refreshes the decks. Work from
 * elsewhere arrives in queues, flags or a pointer that a tick empties as it reads them, so nothing
 * is handled twice. The load state links the parts: Tell collects errors while loading, OnIdle
 * shows them afterwards, and TakeCompileResults ends the loaded state once no compile is running.
 */
#include <algorithm>
#include <string>
#include <utility>

#include "core/model/Studio.h"
#include "engine/AudioEngine.h"
#include "engine/EngineHold.h"
#include "engine/decks/TPlayDeck.h"
#include "engine/decks/TPreviewPlayDeck.h"
#include "engine/decks/TRecordDeck.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "osc/TOSCPortManager.h"
#include "tools/TMessageText.h"

// What other threads and unfinished edits have left for the GUI thread, every 40 ms.
bool TEnsemble::OnIdle() {
    if (!mRoot) return true;
    ApplyRequests();
    if (mOscManager) mOscManager->OnIdle();
    mEnsCom->LearnHeardOscAddresses();
    TakeCompileResults();
    if (!mCoreCompileError.IsEmpty()) {
        // Emptied before the box opens, so a tick during the box would find nothing to show again.
        const TStr text = std::exchange(mCoreCompileError, {});
        ShowTextMessageOk(text);
    }
    if (mLoadState != kLoading && !mReadErrors.empty()) {
        std::string text;
        for (const std::string& error : std::exchange(mReadErrors, {}))
            text += error.ends_with('\n') ? error : error + '\n';
        ShowTextMessageOk(text);
    }
    // Reading and clearing are one step, so a request made during the update stays set for the
    // next tick.
    if (mModuleUpdateRequested.exchange(0)) UpdateModulesFull();
    if (TSModul* module = mEventLoopModule.exchange(nullptr)) ReportEventLoop(module);
    mAudioEngine->SendDisplayClock();
    // Every third tick, about 120 ms apart.
    if (++mIdleTicks % 3 == 0) {
        mRecordDeck->UpdateStatus();
        mPlayDeck->UpdateStatus();
        mPreviewDeck->Poll();
    }
    if (mModifiedUnannounced.exchange(false)) SetModified(true);
    return true;
}

// During a read, messages are gathered for a single box, and a repeated text is listed once.
void TEnsemble::Tell(const TStr& text) {
    if (mLoadState != kLoading) return ShowTextMessageOk(text);
    if (std::ranges::find(mReadErrors, text.Text()) == mReadErrors.end()) mReadErrors.push_back(text.Text());
}

// The order matters: finished units are delivered and updates run before the progress is read.
// Updates wait while a command group is open.
void TEnsemble::TakeCompileResults() {
    mCoreStudio->DeliverCompiledUnits();
    if (!mCommandManager->mGroupDepth) mCommandManager->RunUpdates();  // also those left by a hold outside the history
    mLastCompiling = mCoreStudio->GetCompileProgress(mCompileProgress);
    if (mLoadState == kLoaded && !mLastCompiling) {
        mLoadState = kNotLoading;
        // The full update below covers any pending request; left set, it would make OnIdle update
        // a second time in the same tick.
        mModuleUpdateRequested = 0;
        UpdateModulesFull();
    }
    // Once muted, audio stays muted until compiling ends, even if the setting is switched off
    // meanwhile. The exchange lets only a change through, so each suspend is matched by one
    // resume.
    const bool mutes = mLastCompiling && (mIsMutedForCompiling || mApp->IsMutedDuringCompilation());
    if (mutes == std::exchange(mIsMutedForCompiling, mutes)) return;
    if (mutes)
        mApp->SuspendAudio();
    else
        mApp->ResumeAudio();
}

void TEnsemble::ApplyRequests() {
    if (mLearnRequests.IsEmpty() && mStoreRequests.IsEmpty()) return;
    // The lock covers only the taking of the list; applying a request can show messages or hold
    // the engine and happens after its release.
    const auto take = [this](auto& requests) {
        const EnsembleLock lock(*this, kGuiContext);
        return requests.Take();
    };
    // mMidiLearn is tested for each request because a successful ApplyLearn clears it, and the
    // remaining ones are then dropped.
    for (const LearnRequest& request : take(mLearnRequests))
        if (mMidiLearn) ApplyLearn(request);
    for (const StoreRequest& request : take(mStoreRequests)) ApplyStore(request);
}

// Queued requests point to their instrument, so this has to run before the instrument goes away,
// or the next tick would use it.
void TEnsemble::ForgetRequests(const TInstr* instrument) {
    if (mLearnRequests.IsEmpty() && mStoreRequests.IsEmpty()) return;
    const EnsembleLock lock(*this, kGuiContext);
    mLearnRequests.Forget(instrument);
    mStoreRequests.Forget(instrument);
}

void TEnsemble::ApplyStore(const StoreRequest& request) {
    const EngineHold hold(*this);  // MIDI may be recalling another one
    TInstr& instrument = *request.instrument;
    // The bank may have gone since the request was queued; the request is then dropped.
    if (request.bank < 0 || request.bank >= kNumSnapBanks || !instrument.mBanks[request.bank]) return;
    InstrSnapBank* bank = instrument.mBanks[request.bank];
    // StoreSnapshot is given a slot but no bank, so the requested bank is made current first.
    if (bank != instrument.mCurrentBank) instrument.SelectSnapBank(bank, false, kGuiContext);
    instrument.StoreSnapshot(request.slot, instrument.NextSnapshotName(), false, 0, kGuiContext);
    SetModifiedOutsideHistory(true, true);
}

void TEnsemble::ReportEventLoop(TSModul* module) {
    std::string place = module->mName.Text() + "\nType of Module: " + module->GetTypeName().Text() + "\n";
    if (module->IsCoreCell() && module->mpParent && !module->mpParent->mNoEventLoops)
        place +=
            "\n!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!\nIn the Parent-Structure, the Event Loop Property is enabled,\n"
            "but Core Cells are never allowed to perform inside an Event Loop\n!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!!\n";
    place += "\nShow this Module in Structure?";
    // Builds the path from the inside out by putting each parent's name in front: M inside P
    // inside E reads E, P, M, one to a line.
    for (const TSModul* above = module->mpParent; above; above = above->mpParent)
        place = above->mName.Text() + "\n    " + place;
    if (ShowTextMessage("Warning:\nEvent-Loop occured in Module:\n    " + place, kButtonsYesNo) != kButtonYes) return;
    module->SelectAlone();
    TSModul* shown = module->IsStructureHolder() || module->IsCoreCell() ? module->mpParent : module;
    // A module without a parent may leave nothing to open.
    if (shown) shown->OpenStructureWindow(nullptr);
}
