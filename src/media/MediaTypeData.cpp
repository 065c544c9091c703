// What delays, samplers, tape decks and table modules hold beside their ports and parameters.

#include <cmath>

#include "gp/Messages.h"
#include "media/TArrayModParams.h"
#include "media/TAudioFileMap.h"
#include "media/TDelayBuffer.h"
#include "media/THDStreaming.h"
#include "media/TRealArray.h"
#include "media/TRecordBuffer.h"
#include "media/TSampleBlock.h"
#include "model/catalogue/TSrcVar.h"
#include "model/graph/TSModul.h"
#include "model/graph/TypeData.h"
#include "model/instruments/TEnsemble.h"

namespace {

enum Type : int32_t {
    kScope = 26, kAudioTable = 208, kEventTable = 421, kFirstDelay = 340, kLastDelay = 344, kMonoTape = 440, kStereoTape = 441
};

constexpr int32_t kTapeMs = 20000;
constexpr int32_t kTapeBlockFrames = 0x3000;

void CreateDelay(TSModul& module) {
    const float longest = module.mpParamX ? module.mpParamX->rangeMax : 0;
    const float ms = std::isfinite(longest) && longest >= 1 ? std::min(longest, 3'600'000.0f) : 1.0f;
    module.mpDelay = new TDelayBuffer(&module, module.NumVoices(), static_cast<int32_t>(ms), true);
}

TSampleBlock* NewTapeBlock(const TSModul& module, int32_t channels) {
    auto block = std::make_unique<TSampleBlock>();
    block->Init(channels, channels, module.mpEnsemble->mSampleRate, kTapeBlockFrames);
    return block.release();
}

void CreateTape(TSModul& module) {
    const int32_t channels = module.mType == kMonoTape ? 1 : 2;
    module.mpRecBuffer = new TRecordBuffer(&module, channels);
    module.mpRecBuffer->SetLengthMs(kTapeMs);
    if (!module.mFileName.GetFileName().empty()) module.mpRecBuffer->SetFile(module.mFileName);
    module.mpPlayBlock = NewTapeBlock(module, channels);
    module.mpRecBlock = NewTapeBlock(module, channels);
    module.mpStreaming = new THDStreaming;
}

template <class T>
void Free(T*& object) {
    delete object;
    object = nullptr;
}

class MediaTypeData : public TypeDataMaker {
public:
    MediaTypeData() { RegisterTypeDataMaker(this); }

    void Create(TSModul& module) override {
        const int32_t type = module.mType;
        const bool isDelay = type == kScope || (type >= kFirstDelay && type <= kLastDelay);
        if (isDelay && !module.mpDelay) CreateDelay(module);
        if ((type == kMonoTape || type == kStereoTape) && !module.mpRecBuffer) CreateTape(module);
        if (module.IsSampler() && !module.mpSampleMap) {
            module.mpSampleMap = new TAudioFileMap(&module, module.NeedsSampleAnalysis());
        }
        if ((type == kAudioTable || type == kEventTable) && !module.mpArrayParams) {
            module.mpArrayParams = new TArrayModParams(&module);
        }
    }

    void Delete(TSModul& module) override {
        if (module.mpTable) module.mpTable->DetachModule(&module);
        Free(module.mpArrayParams);
        Free(module.mpSampleMap);
        Free(module.mpStreaming);
        Free(module.mpRecBuffer);
        Free(module.mpPlayBlock);
        Free(module.mpRecBlock);
        Free(module.mpDelay);
    }
} gMediaTypeData;

}  // namespace
