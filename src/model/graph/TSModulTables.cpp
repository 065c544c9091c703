// A table module and its table: scales, value range and displays follow what the table says.

#include "engine/AudioEngine.h"
#include "media/TArrayModParams.h"
#include "media/TRealArray.h"
#include "model/catalogue/TSrcVar.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

void TSModul::ApplyTableParams(bool repick) {
    constexpr uint32_t kContents = 16;
    if (!mpArrayParams) return;
    RecomputeTableSizes();
    RefreshPanelViews(kContents);
    if (mpTable && mpParamX) {
        mpParamX->rangeMin = mpTable->minValue;
        mpParamX->rangeMax = mpTable->maxValue;
    }
    if (repick && mpMem && mpEnsemble->mAudioEngine) mpEnsemble->mAudioEngine->UpdateModuleKernel(this, true);
}

void TSModul::RecomputeTableSizes() {
    if (!mpArrayParams || !mpTable) return;
    mpTable->scaleX = mpTable->unitsX.GetDivisor(mpArrayParams->clip);
    mpTable->scaleY = mpTable->unitsY.GetDivisor(mpArrayParams->clip);
}
