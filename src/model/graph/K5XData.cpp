/*
 * Keeps a core instrument for a core cell and passes its compiled code on to the engine. The
 * instrument's messages enter at Notify, which names the module, hands a compile result to
 * TakeResult or leaves pin changes to FollowPins. A block then moves through three holders,
 * arrived, pending and current, as TakeArrivedCode and after it InstallPendingCode are called;
 * mLock guards them together with mWaiting. GetCode and GetEventHandler choose what a new record
 * runs, and the last functions work on a record that exists already.
 */
#include "model/graph/K5XData.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <mutex>
#include <utility>

#include "core/bridge/K5XUndoManager.h"
#include "core/compiler/CellState.h"
#include "core/model/Instrument.h"
#include "core/model/Messages.h"
#include "core/model/Studio.h"
#include "dsp/events/EventHandlers.h"
#include "engine/ModuleRuntimeRecord.h"
#include "model/DocumentHost.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/TypeData.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TMessageText.h"

namespace {

class CoreCellTypeData : public TypeDataMaker {
public:
    CoreCellTypeData() { RegisterTypeDataMaker(this); }

    void Create(TSModul& module) override {
        if (!module.IsCoreCell() || module.mpK5XData) return;
        module.mpK5XData = new K5XData(&module);
        module.mpK5XData->CreateEmpty();
    }
    // The pointer is null before the destructor starts, so ChooseHandler can't reach a
    // half-destroyed object through the module.
    void Delete(TSModul& module) override { delete std::exchange(module.mpK5XData, nullptr); }
} gCoreCellTypeData;

}  // namespace

K5XData::K5XData(TSModul* module) : mpModule(module) { mLock.Create(); }

K5XData::~K5XData() {
    // The undo manager works on the instrument's undo buffer and the subscription on its messages,
    // so both end before the instrument is closed. The module and its ensemble must still exist
    // here.
    mpUndoManager.reset();
    mSubscription.Unsubscribe();
    mpModule->mpEnsemble->mCoreStudio->CloseInstrument(mInstrument);
}

ZA::SEC::CodeTargetConfig K5XData::ConfigureCodeTarget() {
    // Taken with offsetof, the offsets follow the layout of the record when its fields change.
    return {offsetof(ModuleRuntimeRecord, mpLaneBlock), offsetof(ModuleRuntimeRecord, mTypeData), OnEventOutput};
}

// ---- The instrument

void K5XData::CreateInstrument() {
    mInstrument = mpModule->mpEnsemble->mCoreStudio->CreateInstrument(mpModule->mType == ModuleType::kAudioCoreCell);
}

void K5XData::CompleteSetup() {
    // Subscribed first, so that Notify hears what the instrument may report during its own setup.
    mSubscription.Subscribe(mInstrument, this);
    mInstrument.Get()->CompleteSetup();
    mpUndoManager = std::make_unique<K5XUndoManager>(mInstrument.GetUndoBuffer(), mpModule);
}

void K5XData::CreateEmpty() {
    CreateInstrument();
    CompleteSetup();
}

void K5XData::ReadCoreStructure(TInOut& stream) {
    CreateInstrument();
    // Held until the function returns or throws, so the lock covers the setup as well as the
    // reading.
    const ZA::SD::CompileLock lock(*mInstrument.Get());
    mpModule->mpEnsemble->mApp->ReadCoreStructure(stream, mInstrument);
    CompleteSetup();
}

void K5XData::WriteCoreStructure(TInOut& stream) {
    if (!mpModule->mpEnsemble->mApp->WriteCoreStructure(stream, mInstrument)) ThrowError("Error writing file");
}

bool K5XData::Notify(const ZA::SDI::AnyHandle&, int32_t, int32_t id, const ZA::SDI::Message& data) {
    switch (id) {
        case ZA::SDI::kNameChanged:
            // The same message also reports a changed info text, told apart by its state. An empty
            // text brings back the one from the module's descriptor.
            if (data.state == ZA::SD::kInfoProperty) {
                const std::string info = GetProperties().FindInfoProperty().GetString();
                mpModule->SetInfo(info.empty() ? mpModule->mpDescriptor->mInfo : info.c_str());
            } else {
                mpModule->SetName(mInstrument.GetName());
            }
            return true;
        case ZA::SDI::kCompileRequested: mpModule->mpEnsemble->NotifyCoreCellState(mpModule, nullptr); return true;
        case ZA::SDI::kCompiled: TakeResult(*data.result); return true;
        default: return FollowPins(id, data.pinId);
    }
}

// ---- Code

void K5XData::TakeResult(ZA::SEC::CompileResult& result) {
    TEnsemble& ensemble = *mpModule->mpEnsemble;
    // A result without an error leaves the earlier message in place.
    if (!result.error.empty()) ensemble.mCoreCompileError = result.error;
    {
        // The block ends the lock before the ensemble is touched. A newer result replaces one that
        // no update has fetched yet.
        const std::lock_guard guard(mLock);
        mpArrivedCode = std::move(result.code);
        mWaiting = true;
    }
    // While the ensemble loads, or when the cell is unreached, no update is asked for and the
    // block stays in mpArrivedCode until TakeArrivedCode runs.
    if (result.updateEngine && !ensemble.mLoadState && !(mpModule->mStateBits & TSModul::kUnreached))
        ensemble.mCommandManager->mPendingUpdates |= BaseCommand::kUpdateModules;
}

void K5XData::ExpectCode() {
    ZA::SD::Studio& studio = *mpModule->mpEnsemble->mCoreStudio;
    studio.ExpectCode(IsWaiting() ? studio.kAtOnce : studio.kSoon);
}

// What was compiled for other ports must not come to run.
void K5XData::AwaitNewCode() {
    const std::lock_guard guard(mLock);
    // mpCurrentCode stays, but with mWaiting set and nothing pending GetCode returns null, so a
    // new record doesn't get the outdated block.
    mpArrivedCode.reset();
    mpPendingCode.reset();
    mWaiting = true;
}

void K5XData::TakeArrivedCode() {
    const std::lock_guard guard(mLock);
    // With nothing arrived, a block that is already pending stays. With no current block either,
    // the cell counts as waiting until the first installation.
    if (mpArrivedCode) mpPendingCode = std::move(mpArrivedCode);
    if (!mpCurrentCode) mWaiting = true;
}

void K5XData::InstallPendingCode() {
    const std::lock_guard guard(mLock);
    if (!mpPendingCode) return;
    mpCurrentCode = std::move(mpPendingCode);
    // If B arrives after A became pending, installing A leaves mWaiting true, because B has yet to
    // go the same way. Without B it turns false.
    mWaiting = mpArrivedCode != nullptr;
}

bool K5XData::IsWaiting() const {
    if (mpModule->mStateBits & TSModul::kUnreached) return false;  // the update that reaches it takes the code
    const std::lock_guard guard(mLock);
    return mWaiting;
}

const ZA::SEC::CompiledCodeBlock* K5XData::GetCode() const {
    const std::lock_guard guard(mLock);
    // Pending code comes first, since the record being built will run with it. The current block
    // serves only when nothing newer is awaited.
    return mpPendingCode ? mpPendingCode.get() : mWaiting ? nullptr : mpCurrentCode.get();
}

static EventHandler ChooseHandler(const TSModul* module, int32_t input) {
    const K5XData* const cell = module->mpK5XData;
    return cell ? cell->GetEventHandler(input, cell->GetCode()) : nullptr;
}
static const HandlerChoice handlers[] = {{ModuleType::kAudioCoreCell, ChooseHandler},
                                         {ModuleType::kEventCoreCell, ChooseHandler}};

EventHandler K5XData::GetEventHandler(int32_t input, const ZA::SEC::CompiledCodeBlock* code) const {
    // DoNothing instead of null gives the input a handler that can be called even without code or
    // for an audio port.
    if (!code || input < 0 || input >= mpModule->mNumInPorts || !mpModule->mppInPort[input]->IsEvent())
        return DoNothing;
    // The code numbers its event inputs without the audio ones between them. With the inputs
    // audio, event, audio, event, input 3 has one event input before it and gets
    // mProcessEventIn[1].
    size_t before = 0;
    for (int32_t i = 0; i < input; ++i) before += mpModule->mppInPort[i]->IsEvent();
    return before < code->mProcessEventIn.size() ? code->mProcessEventIn[before] : DoNothing;
}

// ---- Running

void K5XData::CallEndInit(EventContext ctx) {
    ModuleRuntimeRecord* record = mpModule->mpMem;
    // The function comes from the code that the record's own state names, not from mpCurrentCode,
    // so that code and state belong together.
    if (record && record->GetCoreState()) record->GetCoreState()->mpCode->mEndInit(record, ctx);
}

void K5XData::ResendOutputs(EventContext ctx) {
    ModuleRuntimeRecord* record = mpModule->mpMem;
    if (!record || !record->mpState) return;
    // An output needs a state word to read its values from: with three event outputs and two
    // words, only outputs 0 and 1 are sent again, voice by voice.
    for (int32_t output = 0; output < std::min(record->mNumEventOutputs, record->mNumStateWords); ++output) {
        for (int32_t voice = 0; voice < record->mNumVoices; ++voice)
            EventVoice(record, voice, ctx).Send(output, record->Word(output)[voice], output);
    }
}

int32_t K5XData::OnEventOutput(ModuleRuntimeRecord* record, const ZA::SEC::OutputEvent* events, int32_t count,
                               int32_t voice, EventContext ctx) {
    const auto isSick = [](const ZA::SEC::OutputEvent& event) { return !std::isfinite(event.value); };
    // One NaN or infinity in the batch is enough to heal the state, once and before the events are
    // sent.
    if (std::any_of(events, events + count, isSick)) record->GetCoreState()->Heal();  // no sample does that here
    for (const auto& [output, value] : std::span(events, count))
        if (output < std::min(record->mNumEventOutputs, record->mNumStateWords))
            EventVoice(record, voice, ctx).Send(output, value, output);
    // Events skipped for their output number are counted too.
    return count;
}
