// Tables and delay memory of modules.

#include <mutex>
#include "engine/AudioEngine.h"
#include "media/samples/TDelayBuffer.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/TSModul.h"
#include "model/graph/TypeData.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/CtrlViewData.h"

// Read and write positions come in the table's units.
void TSModul::RecomputeTableSizes() {
    if (!mpTable || !mpArrayParams) return;
    {
        // Both scales change under one lock, so whoever holds it cannot see one from the old clip
        // and one from the new. It is released before the views are refreshed.
        const std::lock_guard guard(mpEnsemble->mLock);
        mpArrayParams->scaleX = mpTable->unitsX.GetDivisor(mpArrayParams->clip);
        mpArrayParams->scaleY = mpTable->unitsY.GetDivisor(mpArrayParams->clip);
    }
    RefreshPanelViews(CtrlViewData::kValue);
}

void TSModul::ApplyTableParams(bool repick) {
    if (!mpArrayParams) return;
    RecomputeTableSizes();
    if (mpParamX) {
        // Without a table the range falls back to the defaults of TableSettings instead of keeping
        // the limits of the last table.
        const TableSettings none;
        mpParamX->rangeMin = (mpTable ? *mpTable : none).minValue;
        mpParamX->rangeMax = (mpTable ? *mpTable : none).maxValue;
    }
    if (repick && mpEnsemble->mAudioEngine) mpEnsemble->mAudioEngine->UpdateModuleKernel(this, true);
}

static class : public TypeDataMaker {
    void Create(TSModul& module) override {
        // Just what is missing is made, so a second call does not replace a buffer in use.
        if (module.Has(kHasDelayBuffer) && !module.mpDelay) module.mpDelay = NewDelayBuffer(module, module.NumVoices());
        if (module.Has(kHasTable) && !module.mpArrayParams) module.mpArrayParams = new TArrayModParams(&module);
    }
    void Delete(TSModul& module) override {
        delete module.mpDelay;
        module.mpDelay = nullptr;
        // The table is taken off before the parameters that refer to it are deleted.
        if (module.mpArrayParams) module.mpArrayParams->SetTable(nullptr);
        delete module.mpArrayParams;
        module.mpArrayParams = nullptr;
    }
} maker;
// The comma makes the value true after the call, which registers the maker during static
// initialisation.
static const bool registered = (RegisterTypeDataMaker(&maker), true);
