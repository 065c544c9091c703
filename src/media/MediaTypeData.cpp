// What samplers and tape decks hold beside their ports and parameters.

#include <memory>
#include <utility>

#include "media/files/THDStreaming.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TRecordBuffer.h"
#include "media/samples/TSampleBlock.h"
#include "model/graph/TSModul.h"
#include "model/graph/TypeData.h"
#include "model/instruments/TEnsemble.h"

namespace {

// Twenty seconds, given to each new tape buffer before a file is set on it.
constexpr int32_t kTapeMs = 20000;
constexpr int32_t kTapeBlockFrames = 0x3000;

// The unique_ptr frees the block should Init throw; after release() the caller owns it. The sample
// rate comes from the ensemble, so the module must already belong to one.
TSampleBlock* NewTapeBlock(const TSModul& module, int32_t channels) {
    auto block = std::make_unique<TSampleBlock>();
    block->Init(channels, channels, module.mpEnsemble->mSampleRate, kTapeBlockFrames);
    return block.release();
}

void CreateTape(TSModul& module) {
    const int32_t channels = module.mType == ModuleType::kMonoTape ? 1 : 2;
    module.mpRecBuffer = new TRecordBuffer(&module, channels);
    module.mpRecBuffer->SetLengthMs(kTapeMs);
    if (!module.mFileName.GetFileName().empty()) module.mpRecBuffer->SetFile(module.mFileName);
    module.mpPlayBlock = NewTapeBlock(module, channels);
    module.mpRecBlock = NewTapeBlock(module, channels);
    module.mpStreaming = new THDStreaming;
    // The callback keeps a bare pointer to the record buffer and must not run once that is
    // deleted. This is why Delete releases the streaming object before the buffer.
    module.mpStreaming->mPrepareRecording = [tape = module.mpRecBuffer] { tape->PrepareRecording(); };
}

// Takes the pointer by reference, so that the module's own field becomes null and a second Delete
// finds nothing left to free.
template <class T>
void Free(T*& object) {
    delete object;
    object = nullptr;
}

class MediaTypeData : public TypeDataMaker {
public:
    // Runs for the global object below while the program starts, before main.
    MediaTypeData() { RegisterTypeDataMaker(this); }

    void Create(TSModul& module) override {
        const int32_t type = module.mType;
        // A module that already has a record buffer keeps it, so calling Create again makes
        // nothing twice.
        if ((type == ModuleType::kMonoTape || type == ModuleType::kStereoTape) && !module.mpRecBuffer)
            CreateTape(module);
        if (module.IsSampler() && !module.mpSampleMap) {
            module.mpSampleMap = new TAudioFileMap(&module, module.NeedsSampleAnalysis());
        }
    }

    void Delete(TSModul& module) override {
        Free(module.mpSampleMap);
        // The field is cleared before Release runs, so code reached from there no longer finds the
        // object through the module.
        if (module.mpStreaming) std::exchange(module.mpStreaming, nullptr)->Release();
        Free(module.mpRecBuffer);
        Free(module.mpPlayBlock);
        Free(module.mpRecBlock);
    }
} gMediaTypeData;

}  // namespace
