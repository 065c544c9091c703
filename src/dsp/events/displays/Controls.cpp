// What panel controls and constants tell when their ensemble starts.

#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"

// Sends values even when they are unchanged; the comparison only decides whether the panel is
// drawn again.
static void SendControlValues(TSModul& module, EventContext ctx) {
    bool changed = false;
    const auto send = [&](int32_t output, const TSrcVar& parameter) {
        const float value = parameter.GetCurrentOutputValue();
        // Without state there is no word to read, so that counts as a change. The comparison comes
        // before SendOutput and so sees the word as it was before this value went out.
        changed |= !module.mpMem->mpState || *module.mpMem->Word(output) != value;
        SendOutput(module, output, value, ctx);
    };
    send(0, *module.mpParamX);
    if (module.HasParamY()) send(1, *module.mpParamY);
    if (changed) module.RefreshPanelViews(kRefreshValue);
}

// The value of a constant is kept in rangeMin of its X parameter.
static void SendConstant(TSModul& module, EventContext ctx) { SendOutput(module, 0, module.mpParamX->rangeMin, ctx); }

static const RoutineRegistration controlRoutines{
    {.type = ModuleType::kFader, .sendValues = SendControlValues},
    {.type = ModuleType::kButton, .sendValues = SendControlValues},
    {.type = ModuleType::kList, .sendValues = SendControlValues},
    {.type = ModuleType::kXY, .sendValues = SendControlValues, .sendDerived = SendControlValues},
    {.type = ModuleType::kConstant, .sendValues = SendConstant},
};
