/*
 * Recalls, stores, morphs and randomizes the snapshots of an instrument on events, and lets Snap
 * Value modules keep values of their own in them. Snapshot handlers work out a slot and a bank
 * from inputs or the current selection and call the instrument; where such a call reports a
 * change, UpdateIf asks the ensemble for a module update. The Snap Value handlers work on the
 * snapStorage of the module's X parameter instead and do nothing without it. The routines at the
 * end send the state to the outputs.
 */
#include "dsp/Floats.h"
#include "dsp/events/EventHandlers.h"
#include "dsp/events/IndexInput.h"
#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/snapshots/ISnapArray.h"

// Events that recall, store, morph and randomize snapshots. What an ensemble only sends again when it starts must not
// trigger them.

static int32_t Whole(float x) { return TruncToInt32(std::round(x)); }
static TInstr& InstrumentOf(EventVoice v) { return *v.Module()->mpInstr; }
// Zero, negative numbers and NaN don't trigger either.
static bool Triggers(EventVoice v, float x) { return x > 0 && !v.IsReplay(); }
static void UpdateIf(EventVoice v, bool changed) {
    if (changed) v.Module()->mpEnsemble->RequestModuleUpdate();
}

// ---- The Snapshot module. Without a wire its number inputs mean the current snapshot and bank.

static int32_t NumberedSlot(EventVoice v) {
    const int32_t number = Whole(v.InputOne(0));
    // Numbers count from 1, so 5 means slot 4. Zero and numbers beyond the last slot fall back to
    // the selected snapshot.
    return number >= 1 && number <= kNumSnapshots ? number - 1 : InstrumentOf(v).GetSelectedSnapshot();
}
static int32_t NumberedBank(EventVoice v) {
    const int32_t number = Whole(v.InputOne(1));
    // Only 0 stands for the current bank. A -1 becomes -2, for which FindBank gives null.
    return number != 0 ? number - 1 : InstrumentOf(v).GetCurrentBankNumber();
}
static InstrSnapBank* FindBank(const TInstr& instrument, int32_t bank) {
    return bank >= 0 && bank < kNumSnapBanks ? instrument.mBanks[bank] : nullptr;
}

static void Recall(EventVoice v, float x) {
    TInstr& instrument = InstrumentOf(v);
    // Read before the bank is switched, so the fallback is the snapshot that was selected when the
    // event came.
    const int32_t slot = NumberedSlot(v);
    InstrSnapBank* bank = FindBank(instrument, NumberedBank(v));
    if (!bank || !Triggers(v, x)) return;
    if (bank != instrument.mCurrentBank) instrument.SelectSnapBank(bank, false, v.Context());
    instrument.RecallSnapshot(slot, v.Context());
}

// Storing asks for memory, so the audio thread leaves it to the next idle tick.
static void Store(EventVoice v, float x) {
    if (!Triggers(v, x)) return;
    // Bank and slot are worked out now, so a request that has to wait keeps the place that the
    // inputs named at the time of the event.
    const TEnsemble::StoreRequest request{&InstrumentOf(v), NumberedBank(v), NumberedSlot(v)};
    if (v.Context() == kAudioContext)
        v.Module()->mpEnsemble->mStoreRequests.Add(request);
    else
        v.Module()->mpEnsemble->ApplyStore(request);
}

template <bool (TInstr::*set)(int32_t bank, int32_t slot, bool recall, EventContext ctx)>
static void MorphEnd(EventVoice v, float x) {
    const int32_t number = Whole(x);
    // Here the number is the event's own value. One out of range is ignored, not replaced by the
    // selected snapshot as in NumberedSlot.
    if (v.IsReplay() || number < 1 || number > kNumSnapshots || !FindBank(InstrumentOf(v), NumberedBank(v))) return;
    // The number 3 sets slot 2 as this end.
    UpdateIf(v, (InstrumentOf(v).*set)(NumberedBank(v), number - 1, true, v.Context()));
}
static void Morph(EventVoice v, float position) {
    // The test for NaN is needed because clamp would let it through.
    if (!v.IsReplay() && position == position)
        InstrumentOf(v).SetMorph(std::clamp(position, 0.0f, 1.0f), false, v.Context());
}
// Switches and lists can't morph: they follow one end.
static void SwitchSide(EventVoice v, float x) {
    // Only the sign counts: -0.2 and -5 do the same, while 0 and NaN choose no side.
    if (!v.IsReplay() && (x < 0 || x > 0)) UpdateIf(v, InstrumentOf(v).RecallSnapshotAB(false, x < 0, v.Context()));
}
static void MorphTime(EventVoice v, float milliseconds) {
    // Written this way round, the comparison turns NaN into 0 just like a negative time.
    const float time = milliseconds > 0 ? milliseconds : 0;
    // The instrument takes seconds, so 250 is set as 0.25. If the setter answers false, the time
    // goes out from here, on output 8 and in milliseconds as in SendSnapshotState.
    if (!InstrumentOf(v).SetMorphTime(time / 1000, v.Context())) v.Send(8, time, 8);
}
static void Randomize(EventVoice v, float x) {
    if (Triggers(v, x)) UpdateIf(v, InstrumentOf(v).Randomize(false, v.Context()));
}
static void Merge(EventVoice v, float x) {
    if (Triggers(v, x)) UpdateIf(v, InstrumentOf(v).RandomizeAB(false, v.Context()));
}
static void RandomAmount(EventVoice v, float percent) {
    // This is a setting and not a trigger, so it is applied in a replay too.
    InstrumentOf(v).SetRandomAmount(std::clamp(Whole(percent), 0, 100), false, v.Context());
}

// ---- Snap Value and Snap Value []: values of their own in snapshots

static void SnapValue(EventVoice v, float x) {
    const TSModul& module = *v.Module();
    const TSrcVar& settings = *module.mpParamX;
    if (!settings.snapStorage) return;
    // A mono module uses element 0 whatever voice the event names.
    const int32_t voice = v.IsMono() ? 0 : v.Index();
    // A value that Hear gives back replaces x as it is, without clipping. Otherwise x is held
    // within the range if clipping is on: with a range of 0 to 1, 1.4 becomes 1.
    if (const auto kept = settings.snapStorage->Hear(x, voice, v.IsReplay() && module.mpEnsemble->mIsEdit))
        x = *kept;
    else if (settings.IsValueClipping())
        x = Max(Min(x, settings.rangeMax), settings.rangeMin);
    // The voice serves as the element's index, so each voice has a value of its own.
    settings.snapStorage->WriteElement(x, voice, 0, v.Context());
}

static int32_t IndexedElement(EventVoice v) {
    const TSrcVar& settings = *v.Module()->mpParamX;
    // Missing storage gives -1 as well, so a caller that has tested for element >= 0 may use
    // snapStorage without another check.
    return settings.snapStorage
               ? FindElement(v.InputOne(0), settings.snapStorage->entryCount, settings.clippingBehavior)
               : -1;
}
static void ReadElement(EventVoice v, float) {
    const int32_t element = IndexedElement(v);
    // The event's value plays no part: a 0 reads the element too.
    if (element >= 0 && !v.IsReplay()) v.Module()->mpParamX->snapStorage->ReadElement(element, v.Context());
}
template <int parameter>
static void WriteElement(EventVoice v, float x) {
    // The index input chooses the element, the template argument the parameter within it. Unlike
    // in SnapValue, x is not clipped here.
    const int32_t element = IndexedElement(v);
    if (element >= 0 && !v.IsReplay())
        v.Module()->mpParamX->snapStorage->WriteElement(x, element, parameter, v.Context());
}

template <int... parameter>
static EventHandler WriteHandlers(int32_t index, std::integer_sequence<int, parameter...>) {
    // WriteElement needs its parameter at compile time, so there is one instance for each, and
    // index picks among them at run time.
    static constexpr EventHandler kHandlers[] = {MonoInputHandler<WriteElement<parameter>>...};
    return index >= 0 && index < static_cast<int32_t>(sizeof...(parameter)) ? kHandlers[index] : nullptr;
}
// Write ids lie in a row: kFirstSnapValueArrayWrite + 2 writes parameter 2. An id outside the row
// gives null, which GetEventHandler turns into DoNothing.
static EventHandler ChooseSnapValueArray(const TSModul*, int32_t id) {
    if (id == HandlerId::kSnapValueArrayRead) return MonoInputHandler<ReadElement>;
    return WriteHandlers(id - HandlerId::kFirstSnapValueArrayWrite,
                         std::make_integer_sequence<int, kMaxGrowingPorts>());
}
static const HandlerChoice snapValueArray{ModuleType::kSnapValueArray, ChooseSnapValueArray};

// Snap Value is heard for each voice, since each has an element to write. The others concern the
// whole instrument and act once.
static const HandlerRegistration handlers{
    {HandlerId::kSnapshotRecall, MonoInputHandler<Recall>},
    {HandlerId::kSnapshotStore, MonoInputHandler<Store>},
    {HandlerId::kSnapshotA, MonoInputHandler<MorphEnd<&TInstr::SetSnapshotA>>},
    {HandlerId::kSnapshotB, MonoInputHandler<MorphEnd<&TInstr::SetSnapshotB>>},
    {HandlerId::kSnapshotMorph, MonoInputHandler<Morph>},
    {HandlerId::kSnapshotMorphTime, MonoInputHandler<MorphTime>},
    {HandlerId::kSnapshotRandomize, MonoInputHandler<Randomize>},
    {HandlerId::kSnapshotRandomAmount, MonoInputHandler<RandomAmount>},
    {HandlerId::kSnapshotMerge, MonoInputHandler<Merge>},
    {HandlerId::kSnapshotSwitchSide, MonoInputHandler<SwitchSide>},
    {HandlerId::kSnapValue, VoiceHandler<SnapValue>},
};

// In an update the listeners ask for all of it, else they hear what is news.
static void SendSnapshotState(TSModul& module, EventContext ctx) {
    const TInstr& instrument = *module.mpInstr;
    // The code of a morph end holds more than a slot; only the slot is sent, counted from 1.
    const auto number = [](int32_t code) { return static_cast<float>(SnapPlace::Of(code).slot + 1); };
    const auto tell = [&module, ctx](int32_t output, float value) {
        if (module.mpEnsemble->mIsEdit || module.GetOutputValue(0, output) != value)
            SendOutput(module, output, value, ctx);
    };
    tell(0, static_cast<float>(instrument.GetSelectedSnapshot() + 1));
    tell(1, static_cast<float>(instrument.GetCurrentBankNumber() + 1));
    // With a negative code nothing is sent for this end.
    if (instrument.mSnapshotA >= 0) tell(4, number(instrument.mSnapshotA));
    if (instrument.mSnapshotB >= 0) tell(5, number(instrument.mSnapshotB));
    tell(6, instrument.mMorphPosition);
    // Two of the recall states count as B; any other sends 0.
    const bool isB = instrument.mRecallSide == TInstr::kAtB || instrument.mRecallSide == TInstr::kLeftB;
    tell(7, isB ? 1.0f : 0.0f);
    // Back from seconds to milliseconds: 0.25 goes out as 250.
    tell(8, instrument.mMorphTime * 1000);
    // Rounding removes the small error of the multiplication, so tell does not take it for news.
    tell(10, std::round(instrument.mRandomAmount * 100));  // as it is set
}

static void SendSnapValue(TSModul& module, EventContext ctx) {
    if (module.mpParamX->snapStorage) module.mpParamX->snapStorage->SendCurrentValue(ctx);
}

static void SendEntryCount(TSModul& module, EventContext ctx) {
    if (module.mpParamX->snapStorage) module.mpParamX->snapStorage->SendEntryCount(ctx);
}

// Only the array also sends its number of entries, as a derived value.
static const RoutineRegistration snapshotRoutines{
    {.type = ModuleType::kSnapshot, .sendValues = SendSnapshotState},
    {.type = ModuleType::kSnapValue, .sendValues = SendSnapValue},
    {.type = ModuleType::kSnapValueArray, .sendValues = SendSnapValue, .sendDerived = SendEntryCount},
};
