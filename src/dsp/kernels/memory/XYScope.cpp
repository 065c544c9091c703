// An XY that is set to one of the scopes draws a point of its picture for every sample and voice.

#include "dsp/kernels/KernelSet.h"
#include "model/graph/TInPort.h"
#include "model/graph/TSModul.h"
#include "model/records/ICtrlData.h"
#include "model/records/ViewParams.h"

namespace {

enum Input { kX, kY, kColour, kNumInputs = 4 };
// Counted on from kScope, because Choose compares these with mObjectType.
enum Scope { kOwnColour = TXYViewParams::kScope, kRgb, kArgb };

// 4294967040 is the largest float below 2^32, so the conversion can't overflow. NaN and negative
// values fail the comparison and give 0.
uint32_t ToColour(float value) { return value > 0 ? static_cast<uint32_t>(std::min(value, 4294967040.0f)) : 0; }

template <Scope scope>
void Render(ModuleRuntimeRecord* record) {
    // Needs no test for null, because Choose gives no kernel without control data.
    ICtrlData* data = record->mpModule->mpCtrlData;
    for (int32_t panel = 1; panel <= 2; ++panel) {
        auto* view = static_cast<XYViewData*>(data->GetViewData(panel));
        // A view without a plot is passed over, and the other one can still draw.
        if (!view->mpPlot) continue;
        for (int32_t i = 0; i < record->mNumVoices; ++i) {
            const float x = record->mppInputs[kX][i], y = record->mppInputs[kY][i];
            if constexpr (scope == kOwnColour)
                view->PlotPoint(x, y);
            else if constexpr (scope == kRgb)
                view->PlotPointRgb(x, y, ToColour(record->mppInputs[kColour][i]));
            else
                view->PlotPointArgb(x, y, ToColour(record->mppInputs[kColour][i]));
        }
    }
}

KernelSet Choose(const TSModul* module) {
    // True when at least one of the first count inputs has a wire. With kColour as the count these
    // are X and Y, and with kColour + 1 the colour counts too.
    const auto isWired = [&](int32_t count) {
        for (int32_t i = 0; i < count; ++i)
            if (module->mppInPort[i]->mpWire) return true;
        return false;
    };
    if (!module->mpCtrlData) return {};
    // The setting of the first view decides for both, though Render draws into each that has a
    // plot. The test for null must come before this line.
    switch (static_cast<XYViewData*>(module->mpCtrlData->GetViewData(1))->mpParams->mObjectType) {
        case kOwnColour: return isWired(kColour) ? KernelSet{Render<kOwnColour>, Render<kOwnColour>} : KernelSet{};
        case kRgb: return isWired(kColour + 1) ? KernelSet{Render<kRgb>, Render<kRgb>} : KernelSet{};
        case kArgb: return isWired(kNumInputs) ? KernelSet{Render<kArgb>, Render<kArgb>} : KernelSet{};
        default: return {};
    }
}

const KernelRegistration kernels{{.type = ModuleType::kXY, .choose = Choose}};

}  // namespace
