/*
 * Keeps the list of modules that have a kernel and turns it into the chain of calls that renders
 * the sound. Edits to mModules take effect with the next rebuild: RequestRebuild asks for it, and
 * RebuildAudioLoop makes the new chain from a copy of the list. While the engine is held, the
 * chain is just marked as stale, and MendChain later cuts the wires to departed modules before it
 * rebuilds. mListLock guards the list and the rebuild. Further lists hold control-rate, clock and
 * tempo routines, and load meters report what kernels and control routines cost.
 */
#include "engine/AudioEngine.h"
#include "engine/decks/EngineDecks.h"

#include <chrono>
#include <thread>
#include <utility>

#include "dsp/kernels/KernelSet.h"
#include "engine/EngineHeap.h"
#include "engine/EngineHold.h"
#include "engine/ModuleRuntimeRecord.h"
#include "engine/routines/Routines.h"
#include "gp/Settings.h"
#include "model/AudioPause.h"
#include "model/DocumentHost.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/K5XData.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "tools/CQTime.h"

// Measuring the processor's clock takes a moment; it doesn't change.
static double TicksPerSecond() {
    static const CQTime time;
    return time.GetTicksPerMs() * 1000.0;
}

AudioEngine::AudioEngine(TEnsemble* ensemble)
    : mpEnsemble(ensemble), mpAudioLoop(std::make_unique<AudioLoop>()), mpDecks(std::make_unique<EngineDecks>(this)) {
    int32_t percent;
    GlobalSettings().ReadInt("MaxUsage", 95, percent);
    // A stored value out of range falls back to 95; SetMaxUsage by itself would clamp it to 1 or
    // 100 instead.
    SetMaxUsage(percent < 1 || percent > 100 ? 95 : percent);
    mTicksPerSecond = TicksPerSecond();
    for (auto* messages : {&mWaitingMidi, &mPlayedMidi}) messages->reserve(256);
    UpdateRateConstants();
}

AudioEngine::~AudioEngine() {
    GlobalSettings().WriteInt("MaxUsage", mMaxUsage);
    operator delete (mpSongPositionValues, std::align_val_t{16});
}

void AudioEngine::SetMaxUsage(int32_t percent) { mMaxUsage = std::clamp(percent, 1, 100); }

// ---- Records

ModuleRuntimeRecord* AudioEngine::NewRuntimeRecord() {
    // The record is built in place on an engine block, so it must go back through
    // FreeRuntimeRecord, not through delete.
    return new (NewEngineBlock(sizeof(ModuleRuntimeRecord))) ModuleRuntimeRecord();
}

void AudioEngine::FreeRuntimeRecord(ModuleRuntimeRecord* record) {
    if (!record) return;
    // What the record holds is released while it's still intact; the destructor runs next, and the
    // block goes last.
    record->Reset();
    record->FreeEventOutputLists();
    std::destroy_at(record);
    FreeEngineBlock(record);
}

// ---- Modules with a kernel

void AudioEngine::AddAudioModule(TSModul* module) {
    const ModuleKernel kernel = module->mpMem ? ChooseModuleKernel(module, false) : nullptr;
    if (!kernel) return;
    std::lock_guard guard(mListLock);
    mModules.push_back({kernel, ChooseModuleKernel(module, true), module->mpMem});
    // A unit delay takes two entries with the same record: one for its ordinary kernel and one for
    // its store, marked so that FitKernels chooses that kernel differently.
    if (module->mType == ModuleType::kUnitDelay) {
        const ModuleKernel store = UnitDelayStoreKernel(module);
        mModules.push_back({store, store, module->mpMem, true});
    }
}

void AudioEngine::RemoveAudioModule(ModuleRuntimeRecord* record) {
    // Matched by record, so both entries of a unit delay go.
    const std::lock_guard guard(mListLock);
    std::erase_if(mModules, [=](const Entry& entry) { return entry.record == record; });
}

void AudioEngine::RemoveAllModules() {
    const std::lock_guard guard(mListLock);
    mModules.clear();
    for (std::vector<Routine>* list : {&mControlRoutines, &mClockRoutines, &mClockRestRoutines, &mTempoRoutines})
        list->clear();
}

// Compares the kernels a module needs now with its entry. The entry is altered in place, dropped
// when no kernel is left, or added when the record has state but isn't listed. Equal kernels, or
// no entry and nothing to add, end the call without a rebuild.
void AudioEngine::UpdateModuleKernel(TSModul* module, bool wait) {
    {
        // mListLock has to be recursive: AddAudioModule locks it again below. The scope ends
        // before RequestRebuild, because a wait with the lock held would block RebuildAudioLoop,
        // which needs the same lock to serve the request.
        const std::lock_guard guard(mListLock);
        const ModuleKernel kernel = module->mpMem ? ChooseModuleKernel(module, false) : nullptr;
        const int32_t index = FindAudioEntry(module);
        if (index >= 0 && kernel) {
            const ModuleKernel second = ChooseModuleKernel(module, true);
            Entry& entry = mModules[index];
            if (entry.kernel == kernel && entry.second == second) return;
            entry.kernel = kernel;
            entry.second = second;
        } else if (index >= 0) {
            mModules.erase(mModules.begin() + index);
            UpdateModuleSortingAll(this);
        } else if (kernel && module->mpMem->mpState) {
            AddAudioModule(module);
            UpdateModuleSortingAll(this);
        } else {
            return;
        }
    }
    RequestRebuild(wait);
}

void AudioEngine::ReselectAllKernels() {
    const EngineHold hold(*mpEnsemble);
    // Copied first, since UpdateModuleKernel can erase entries and add others while it runs.
    std::vector<TSModul*> modules;
    for (const Entry& entry : mModules) modules.push_back(entry.record->mpModule);
    for (TSModul* module : modules) UpdateModuleKernel(module, false);
    RequestRebuild(false);
}

void AudioEngine::FitKernels(std::vector<ModuleRuntimeRecord*> records) {
    if (records.empty()) return;
    const std::lock_guard guard(mListLock);
    std::sort(records.begin(), records.end());
    for (Entry& entry : mModules) {
        if (!std::binary_search(records.begin(), records.end(), entry.record)) continue;
        TSModul* module = entry.record->mpModule;
        entry.kernel = entry.storesDelay ? UnitDelayStoreKernel(module) : ChooseModuleKernel(module, false);
        entry.second = entry.storesDelay ? entry.kernel : ChooseModuleKernel(module, true);
    }
    std::erase_if(mModules, [](const Entry& entry) { return !entry.kernel; });
}

void AudioEngine::RequestRebuild(bool wait) {
    // A request for everything covers one for the chain.
    int32_t none = kNoRebuild;
    mRebuildRequest.compare_exchange_strong(none, kRebuildChain);
    if (AudioPause::IsEngineHeld()) {
        mChainIsStale = true;
        return;
    }
    if (!wait || !mpEnsemble->mApp->IsAudioRunning()) return;  // the next block serves it, whenever that comes
    // Gives up after 500 sleeps, half a second or more, without an error; callers can't take the
    // return as proof of a finished rebuild.
    for (int32_t i = 0; i < 500 && mRebuildRequest != kNoRebuild; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

void AudioEngine::RebuildAudioLoop() {
    const std::lock_guard guard(mListLock);
    try {
        // The calls and mChainModules come from one copy, so an index means the same module in
        // both.
        std::vector<Entry> modules = mModules;
        std::vector<AudioLoop::Call> calls;
        calls.reserve(modules.size());
        for (const Entry& entry : modules) calls.push_back({entry.kernel, entry.record});
        if (mModuleLoads.size() < modules.size()) mModuleLoads.resize(modules.size() + 800);
        // The new loop is complete before the exchange starts. The old one stays alive in
        // mpFormerLoop until PrepareChainMemory, so that its release doesn't fall into this
        // rebuild.
        mpFormerLoop = std::exchange(mpAudioLoop, std::make_unique<AudioLoop>(calls, mSpareCode));
        mChainModules = std::move(modules);
    } catch (const std::exception&) {
        mpAudioLoop = std::make_unique<AudioLoop>();
        mChainModules.clear();
        if (!mRebuilding) throw;  // the audio thread plays silence instead
    }
}

void AudioEngine::PrepareChainMemory() {
    const std::lock_guard guard(mListLock);
    mpFormerLoop.reset();
    size_t widened = 0;
    for (const Entry& entry : mModules)
        widened += std::max(entry.record->mNumCachedOutputs, entry.record->mpModule->mFanOutCount);
    const size_t size = AudioLoop::CodeSize(mModules.size(), widened);
    if (mSpareCode.Size() >= size) return;
    mSpareCode = platform::CodeMemory(size);
    std::fill_n(mSpareCode.Data(), mSpareCode.Size(), 0);  // its pages come to be at the first touch
}

// ---- Modules that leave while the others play on

void AudioEngine::RetireFromChain(const ModuleRuntimeRecord& record) {
    if (!AudioPause::IsEngineHeld()) return;  // the whole document is going
    mChainIsStale = true;
    // Taken while the record still exists; afterwards these addresses are compared but not
    // followed.
    mRetiredAddresses.push_back(&record);
    if (!record.mpState) return;
    for (int32_t k = 0; k < record.mNumStateWords; ++k) mRetiredAddresses.push_back(record.Word(k));
    for (int32_t k = 0; k < record.mNumCachedOutputs; ++k) mRetiredAddresses.push_back(record.FanOutBuffer(k));
}

// By address, since the wires that led there may be gone already. The next update binds the inputs anew.
void AudioEngine::DropRetiredAddresses(TSModul& module) {
    const auto isRetired = [&](const void* address) {
        // Needs the list sorted by the same std::less<>, which orders unrelated pointers where a
        // plain < leaves the result unspecified.
        return std::binary_search(mRetiredAddresses.begin(), mRetiredAddresses.end(), address, std::less<>());
    };
    if (ModuleRuntimeRecord* record = module.mpMem) {
        if (record->mppInputs) {
            // An input whose source has left is led to silence, so that it no longer points into
            // the departed record.
            std::replace_if(record->mppInputs, record->mppInputs + record->mNumInputs, isRetired, Silence());
            if (module.IsCoreCell()) record->PublishCoreInputs();
        }
        for (int32_t i = 0; i < record->mNumEventOutputs; ++i)
            std::erase_if(record->mpOutputLists[i].connections,
                          [&](const auto& entry) { return isRetired(entry.mpDestRecord); });
    }
    for (int32_t i = 0; i < module.mNumChildren; ++i) DropRetiredAddresses(*module.mppChild[i]);
}

// The order matters: sort for the searches, cut the wires in the whole module tree, then forget
// the addresses, since new blocks may get the same ones, and build the chain last, when the inputs
// no longer lead to departed modules.
void AudioEngine::MendChain() {
    if (!std::exchange(mChainIsStale, false)) return;
    std::sort(mRetiredAddresses.begin(), mRetiredAddresses.end(), std::less<>());
    if (!mRetiredAddresses.empty()) DropRetiredAddresses(*mpEnsemble->mRoot);
    mRetiredAddresses.clear();
    try {
        RebuildAudioLoop();
    } catch (const std::exception&) {  // silence, until the update that follows tells the user
    }
}

// ---- Control-rate, clock and tempo routines

void AudioEngine::AddControlModule(TSModul* module) {
    const auto add = [&](std::vector<Routine>& list, ControlRoutine routine) {
        if (routine) list.push_back({routine, module->mpMem});
    };
    const TypeRoutines& routines = RoutinesOf(module->mType);
    add(mControlRoutines, routines.control);
    add(mClockRoutines, routines.clock);
    add(mClockRestRoutines, routines.clockRest);
    add(mTempoRoutines, routines.tempo);
    // Sized by capacity, so that later additions seldom resize it.
    if (mRoutineLoads.size() < mControlRoutines.size()) mRoutineLoads.resize(mControlRoutines.capacity());
}

void AudioEngine::RemoveControlModule(ModuleRuntimeRecord* record) {
    for (std::vector<Routine>* list : {&mControlRoutines, &mClockRoutines, &mClockRestRoutines, &mTempoRoutines})
        std::erase_if(*list, [=](const Routine& routine) { return routine.record == record; });
}

void AudioEngine::ReregisterModule(TSModul* module) {
    if (module->mpK5XData) module->mpK5XData->InstallPendingCode();
    module->ResetRuntimeState();
    if (module->Has(kHasTable)) module->ApplyTableParams(false);
    // Removal comes before the addition, since AddControlModule doesn't look for duplicates. The
    // module ends up last in its lists.
    RemoveControlModule(module->mpMem);
    AddControlModule(module);
}

// ---- Start/Stop modules

void AudioEngine::AddStartStopModule(TSModul* module) {
    const std::lock_guard guard(mpEnsemble->mLock);
    mStartStopModules.push_back(module);
}

void AudioEngine::RemoveStartStopModule(TSModul* module) { std::erase(mStartStopModules, module); }

// ---- Audio In and Audio Out

static void Exchange(TSModul*& present, ModuleRuntimeRecord*& record, TSModul* module) {
    // A module is switched off when its place becomes empty, not when another module takes it.
    if (!module && present) present->mStateBits |= TSModul::kOff;
    present = module;
    record = module ? module->GetRunningRecord() : nullptr;
}

void AudioEngine::SetAudioInModule(TSModul* module) { Exchange(mpEnsemble->mAudioInModule, mpAudioInRecord, module); }
void AudioEngine::SetAudioOutModule(TSModul* module) {
    Exchange(mpEnsemble->mAudioOutModule, mpAudioOutRecord, module);
}

static AudioEngine& EngineOf(const ModuleRuntimeRecord* record) {
    return *reinterpret_cast<AudioEngine*>(record->mTypeData);
}

// Runs once per sample: mSampleIndex selects the frame, and the outputs of inactive channels keep
// their former value.
static void RenderAudioIn(ModuleRuntimeRecord* record) {
    const AudioEngine& engine = EngineOf(record);
    for (int32_t i = 0; i < engine.mNumActiveInputs; ++i) {
        const int32_t channel = engine.mActiveInputs[i];
        *record->Word(channel) = engine.mppInputChannels[channel][engine.mSampleIndex];
    }
}

static void RenderAudioOut(ModuleRuntimeRecord* record) {
    const AudioEngine& engine = EngineOf(record);
    for (int32_t i = 0; i < engine.mNumActiveOutputs; ++i) {
        const int32_t channel = engine.mActiveOutputs[i];
        // Writes over what the buffer held; channels not in the active list are left alone.
        engine.mppOutputChannels[channel][engine.mSampleIndex] = *record->mppInputs[channel];
    }
}

static const KernelRegistration kernels{
    {.type = ModuleType::kAudioIn, .choose = [](const TSModul*) { return KernelSet{RenderAudioIn}; }},
    {.type = ModuleType::kAudioOut, .choose = [](const TSModul*) { return KernelSet{RenderAudioOut}; }},
};

// Compares the inactive flags of the ports before and after the channels are updated, so that the
// full module update runs just when a flag has changed.
void AudioEngine::UpdateAudioPorts() {
    bool changed = false;
    const auto flags = [](const TSModul& module) {
        std::vector<int32_t> all;
        for (int32_t i = 0; i < module.mNumInPorts; ++i)
            all.push_back(module.mppInPort[i]->mFlags & TInPort::kInactive);
        for (int32_t i = 0; i < module.mNumOutPorts; ++i)
            all.push_back(module.mppOutPort[i]->mFlags & TOutPort::kInactive);
        return all;
    };
    for (TSModul* module : {mpEnsemble->mAudioInModule, mpEnsemble->mAudioOutModule}) {
        if (!module) continue;
        const auto before = flags(*module);
        module->mType == ModuleType::kAudioIn ? module->UpdateAudioInChannels() : module->UpdateAudioOutChannels();
        changed |= flags(*module) != before;
    }
    if (changed) mpEnsemble->UpdateModulesFull();
}

// ---- Load and level

void AudioEngine::SetProfiling(bool on) {
    mProfiling = on;
    ResetLoadMeters();
}

void AudioEngine::ResetLoadMeters() {
    // Lists before document: code that takes both locks has to keep this order, or two threads can
    // block each other.
    const std::lock_guard lists(mListLock);
    const std::lock_guard document(mpEnsemble->mLock);
    mBlockCount = 0;
    mAverageLoad = mPeakLoad = 0;
    std::fill(mModuleLoads.begin(), mModuleLoads.end(), Load());
    std::fill(mRoutineLoads.begin(), mRoutineLoads.end(), Load());
}

static float PercentOf(double ticksPerCall, double callsPerSecond, double ticksPerSecond) {
    // 600 ticks per call at 48000 calls a second on a clock of 3e9 ticks give 28.8e6 * 100 / 3e9 =
    // 0.96 percent.
    return static_cast<float>(callsPerSecond * ticksPerCall * 100 / ticksPerSecond);
}

// Another thread may be writing the value, so it's read atomically; atomic_ref needs a non-const
// object here, hence the cast.
static float Shown(const AudioEngine::Load& load) { return std::atomic_ref(const_cast<float&>(load.display)); }

// Kernels run once per sample, so the ticks of one call are multiplied by the sample rate. Without
// profiling, before the first block or for an index out of range the result is 0.
float AudioEngine::GetModuleLoad(int32_t index) const {
    const std::lock_guard guard(mListLock);
    if (!mProfiling || mBlockCount <= 0 || index < 0 || index >= static_cast<int32_t>(mModuleLoads.size())) return 0;
    return PercentOf(Shown(mModuleLoads[index]), mpEnsemble->mSampleRate, mTicksPerSecond);
}

float AudioEngine::GetControlRoutineLoad(int32_t index) const {
    const std::lock_guard guard(mListLock);
    if (!mProfiling || mBlockCount <= 0 || index < 0 || index >= static_cast<int32_t>(mRoutineLoads.size())) return 0;
    return PercentOf(Shown(mRoutineLoads[index]), mControlRate, mTicksPerSecond);
}

float AudioEngine::GetInputPeakEven() const { return mInputMeters.even; }
float AudioEngine::GetInputPeakOdd() const { return mInputMeters.odd; }
float AudioEngine::GetOutputPeakEven() const { return mOutputMeters.even; }
float AudioEngine::GetOutputPeakOdd() const { return mOutputMeters.odd; }

void AudioEngine::SendDisplayClock() {
    // Has to live until the loop ends, since it holds the lists for this context.
    const auto lists = LockLists(kGuiContext);
    for (const Routine& routine : mControlRoutines)
        if (routine.record->mpModule->mType == ModuleType::kSystemInfo)
            routine.record->SetOutputAndSend(2, 1, 2, kGuiContext);
}
