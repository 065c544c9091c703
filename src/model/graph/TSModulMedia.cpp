// What menus and property pages ask of a module's delay memory, samples and tape.

#include <algorithm>

#include "media/samples/TAudioFileMap.h"
#include "media/samples/TDelayBuffer.h"
#include "media/samples/TRecordBuffer.h"
#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"
#include "tools/TMessageText.h"

// ---- Delays. While a module is off, the first parameter alone remembers the length.

int32_t TSModul::GetDelayLengthMs() const {
    if ((mStateBits & kOff) || !mpDelay) return static_cast<int32_t>(mpParamX->rangeMax);
    return static_cast<int32_t>(int64_t{mpDelay->GetLength()} * 1000 / mpDelay->GetSampleRate());
}

void TSModul::SetDelayLengthMs(int32_t ms) {
    ms = std::max(ms, 1);
    if (!mpDelay) return;
    mpDelay->SetLengthMs(ms);
    if (mpDelay->GetLength() == mpDelay->MsToSamples(ms)) mpParamX->rangeMax = static_cast<float>(ms);
}

int32_t TSModul::GetEventDelayLength() const {
    if ((mStateBits & kOff) || !mpDelay) return static_cast<int32_t>(mpParamX->rangeMax);
    return mpDelay->GetLength() / 2;  // a time and a value each
}

void TSModul::SetEventDelayLength(int32_t n) {
    if (!mpDelay || n < 1 || n > INT32_MAX / 2) return;
    mpDelay->SetLength(2 * n);
    if (mpDelay->GetLength() == 2 * n) mpParamX->rangeMax = static_cast<float>(n);
}

// ---- Samples

bool TSModul::NeedsSampleAnalysis() const {
    return mType == ModuleType::kResynth || mType == ModuleType::kPitchFormer || mType == ModuleType::kBeatLoop;
}

bool TSModul::HasSampleSource() const {
    if (mpSampleMap) return !mpSampleMap->IsEmpty();
    return mpRecBuffer && mpRecBuffer->HasFileName();
}

bool TSModul::CanUseSampleSource() const {
    return mpRecBuffer ? mpRecBuffer->HasFileName() && !mpRecBuffer->isOnDisk : HasSampleSource();
}

bool TSModul::IsStereoAsMono() const { return mpSampleMap && mpSampleMap->IsMono(); }

void TSModul::SetStereoAsMono(bool on) {
    if (mpSampleMap) mpSampleMap->SetMono(on);
}

// ---- Tape

// A file that the tape has neither been loaded from nor saved to is another's. Where its own has gone, so is one whose
// name differs only in its letters' case. What it was only loaded from may be the user's only copy.
bool TSModul::SaveTapeToFile() {
    if (!mpRecBuffer || !mpRecBuffer->HasFileName()) return false;
    const ZA::GP::FileName file = mpRecBuffer->fileName;
    const bool isFree =
        !file.Exists() || mpRecBuffer->IsOwnFile() ||
        (file == mpRecBuffer->keptFile &&
         ConfirmLoss("\"" + file.GetShownPath() + "\" exists already.\nDo you want to replace it?", kButtonsYesNo));
    return isFree && file.AsOnDisk() == file ? mpRecBuffer->SaveFile(file) : SamplerSaveAudioFile();
}
