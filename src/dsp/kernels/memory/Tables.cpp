/*
 * Reads and writes the cells of a module's table, for audio in a kernel and for events in
 * handlers, and moves the window of it that the panel shows. Both ways go through Read and Write,
 * which apply the module's scales, and through UsableTable, which gives nothing while the table is
 * suspended. The routines at the end send the sizes of the table and refresh the panel.
 */
#include "dsp/events/EventHandlers.h"
#include "dsp/kernels/KernelSet.h"
#include "engine/routines/Routines.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "model/graph/TSModul.h"
#include "model/records/CtrlViewData.h"
#include "model/records/TArrayViewParams.h"

// Audio Table and Event Table: read and write the cells of a shared table, at every sample or at events.

enum TableInput { kReadX, kReadY, kWriteX, kWriteY, kValue, kWrite };
// Outputs 0 and 1 carry the sizes that SendTableSizes sends.
enum TableWord { kOut = 2 };  // also the number of its list of connections

// A result that isn't null also means that mpArrayParams is there, so callers use it without a
// test of their own.
static TRealArray* UsableTable(const TSModul* module) {
    return module->mpArrayParams && !module->mpArrayParams->IsSuspended() ? module->mpTable : nullptr;
}

static float Read(const TRealArray& table, const TArrayModParams& params, float x, float y) {
    // Lines have no neighbours to blend with, and then only the setting for X alone blends along them.
    const bool isLine = table.sizeY == 1 && params.interpolType != TArrayModParams::kAlongX;
    return table.ReadValue(x * params.scaleX, y * params.scaleY, isLine ? 0 : params.interpolType, params.clip);
}

static void Write(TRealArray& table, const TArrayModParams& params, float x, float y, float value) {
    table.WriteValue(x * params.scaleX, y * params.scaleY, value, params.clip);
}

// Sees what voices before it have written.
static void RunTable(ModuleRuntimeRecord* record) {
    TRealArray* table = UsableTable(record->mpModule);
    // The output words keep their last values then.
    if (!table) return;
    const TArrayModParams& params = *record->mpModule->mpArrayParams;
    float** in = record->mppInputs;
    for (int32_t i = 0; i < record->mNumVoices; ++i) {
        // The read comes first, so a voice that writes to the cell it reads still puts out the old
        // value at this sample.
        record->Word(kOut)[i] = Read(*table, params, in[kReadX][i], in[kReadY][i]);
        // Writes at each sample for which the input is above 0, not just when it rises.
        if (in[kWrite][i] > 0) Write(*table, params, in[kWriteX][i], in[kWriteY][i], in[kValue][i]);
    }
}

// Without a table there is nothing to run. A suspended one keeps its kernel, which looks again on
// each run.
static KernelSet ChooseTable(const TSModul* module) {
    return module->mpTable ? KernelSet{RunTable, RunTable} : KernelSet{};
}

// The value of the event doesn't count: it asks for a reading at the place that the inputs give.
static void ReadOnEvent(EventVoice v, float) {
    if (const TRealArray* table = UsableTable(v.Module()))
        v.Send(kOut, Read(*table, *v.Module()->mpArrayParams, v.Input(kReadX), v.Input(kReadY)), kOut);
}
// A value that is only sent again would overwrite a cell.
static void WriteOnEvent(EventVoice v, float value) {
    TRealArray* table = UsableTable(v.Module());
    if (table && !v.IsReplay()) Write(*table, *v.Module()->mpArrayParams, v.Input(kWriteX), v.Input(kWriteY), value);
}

// ---- The part of the table that the panel shows

template <bool isX, bool isRange>
static void MoveWindow(EventVoice v, float value) {
    // The position is the cell at the fraction align of the window, so the first cell shown is
    // mPos - align * mRange. A new origin sets that first cell and keeps the range, and a new
    // range keeps the first cell.
    const TRealArray* table = v.Module()->mpTable;
    const auto view = std::dynamic_pointer_cast<TArrayViewParams>(GetViewParams(v.Module()));
    if (!table || !view || value != value) return;
    TAxisRange& shown = isX ? view->mRangeX : view->mRangeY;
    const float cells = isX ? table->UnitsToCellsX(value) : table->UnitsToCellsY(value);
    const float align = isX || view->Is2DGraphType() ? shown.mAlign : 0;  // a graph of one row shows the first
    // There is no range of its own yet, so it starts as the whole table. For 100 cells and an
    // align of 0.5, a position of 0 becomes 50, which keeps cell 0 the first.
    if (shown.mRange >= TAxisRange::kNoRange) {
        shown.mRange = static_cast<float>(isX ? table->sizeX : table->sizeY);
        shown.mPos += align * shown.mRange;
    }
    // Taken before the range changes: position 50, range 20 and align 0.5 start at 40, and with a
    // new range of 40 the position becomes 60.
    const float first = isRange ? shown.mPos - align * shown.mRange : cells;
    if (isRange) shown.mRange = std::max(cells, 1.0f);
    shown.mAutoFit = 0;
    shown.mPos = first + align * shown.mRange;
    v.Module()->RefreshPanelViews(CtrlViewData::kValue);
}

// Just the Audio Table gets a kernel here; events reach a table through the handlers below.
static const KernelRegistration kernels{{ModuleType::kAudioTable, {}, nullptr, ChooseTable}};

static const HandlerRegistration handlers{
    {HandlerId::kTableRead, VoiceHandler<ReadOnEvent>},
    {HandlerId::kTableWrite, VoiceHandler<WriteOnEvent>},
    {HandlerId::kTableXOrigin, VoiceHandler<MoveWindow<true, false>>},
    {HandlerId::kTableXRange, VoiceHandler<MoveWindow<true, true>>},
    {HandlerId::kTableYOrigin, VoiceHandler<MoveWindow<false, false>>},
    {HandlerId::kTableYRange, VoiceHandler<MoveWindow<false, true>>},
};

static void ResetTable(TSModul& module) { module.ApplyTableParams(false); }

static void RefreshTable(TSModul& module, EventContext) {
    module.RefreshPanelViews(kRefreshAll);
    module.RecomputeTableSizes();
}

static void SendTableSizes(TSModul& module, EventContext ctx) {
    // The totals depend on the clip setting, so the parameters are needed as well as the table.
    if (!module.mpTable || !module.mpArrayParams || !module.mpMem->mpState) return;
    SendOutput(module, 0, module.mpTable->unitsX.GetTotalInUnits(module.mpArrayParams->clip), ctx);
    SendOutput(module, 1, module.mpTable->unitsY.GetTotalInUnits(module.mpArrayParams->clip), ctx);
}

static const RoutineRegistration routines{
    {.type = ModuleType::kAudioTable, .reset = ResetTable, .sendValues = RefreshTable, .sendDerived = SendTableSizes},
    {.type = ModuleType::kEventTable, .reset = ResetTable, .sendValues = RefreshTable, .sendDerived = SendTableSizes},
};
