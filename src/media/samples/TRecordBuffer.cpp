#include "media/samples/TRecordBuffer.h"

#include <algorithm>
#include <optional>

#include "gp/FileKind.h"
#include "media/files/TAudioFile.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/EnsembleLock.h"
#include "model/instruments/TEnsemble.h"
#include "resources/MessageIds.h"
#include "tools/TMessageText.h"

namespace {

constexpr int32_t kLongestMs = 3'600'000;
constexpr int32_t kTapeMargin = 19200;

}  // namespace

TRecordBuffer::TRecordBuffer(TSModul* owner, int32_t channelCount)
    : buffer(false, true, 16, channelCount, owner->mpEnsemble->mSampleRate, 0, kTapeMargin), mOwner(owner) {
    SetDefaultFileName();
}

// Stopping the deck isn't enough while a block is being computed.
void TRecordBuffer::SetLength(int32_t frames) {
    TAudioBuf fresh(buffer.isFloat, buffer.interleaved, buffer.bitsPerSample, buffer.channelCount, buffer.sampleRate,
                    frames, buffer.margin);
    const EnsembleLock lock(*mOwner->mpEnsemble, kGuiContext);
    std::swap(buffer.channelData, fresh.channelData);
    buffer.length = frames;
}

void TRecordBuffer::TapeChanged() {
    mOwner->NotifySampleChanged(false, kGuiContext);
    mOwner->RefreshProperties();
}

// ---- Files

void TRecordBuffer::LoadAudio(const ZA::GP::FileName& name) {
    constexpr int32_t kWindowOnDisk = 96;
    const auto file = TAudioFile::OpenForRead(name);
    recordedLength = 0;
    SetLength(isOnDisk ? kWindowOnDisk : file->frameCount);
    buffer.sampleRate = file->sampleRate;
    if (!isOnDisk) {
        file->LoadInto(buffer);
        isUnsaved = false;
    }
    recordedLength = file->frameCount;
}

void TRecordBuffer::LoadFile(const ZA::GP::FileName& name) {
    mOwner->StopTapeDeck();
    LoadAudio(name);
    fileName = name;
    TapeChanged();
}

void TRecordBuffer::SaveFile(const ZA::GP::FileName& name) {
    if (!isOnDisk && HasData()) {
        try {
            TAudioFile::Save(name, buffer, {.loopEnd = recordedLength - 1}, nullptr, recordedLength);
            fileName = name;
            isUnsaved = false;
            mOwner->NotifySampleChanged(true, kGuiContext);
        } catch (const std::exception& error) {
            ShowTextMessageOk("Couldn't save audio data to file " + name.GetFileName() + "!\n" + error.what());
        }
    }
    mOwner->RefreshProperties();
}

void TRecordBuffer::Reload() {
    if (!isOnDisk && HasFileName()) LoadFile(fileName);
}

void TRecordBuffer::SetFile(const ZA::GP::FileName& name) {
    if (name.GetType() == ZA::GP::FileName::kNone) return;
    ZA::GP::FileName file = name;
    file.DetectKind();
    if (!file.GetKind() || file.GetKind() == GetStandardFileKind(ZA::GP::kUnknownKind)) {
        file.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
        if (file.GetExtension().empty()) file.ApplyKindExtension();
    }
    try {
        if (isOnDisk && !file.Exists()) {
            SetupRecordingFile(file);
            file = fileName;
        }
        LoadFile(file);
    } catch (const std::exception&) {
        ShowTextMessageOk("Couldn't load " + file.GetFileName() + "!\n");
    }
}

void TRecordBuffer::ChooseFile() {
    DocumentHost& app = *mOwner->mpEnsemble->mApp;
    ZA::GP::FileName name;
    name.SetFolder(app.GetAudioFilesFolder());
    const char* title = isOnDisk ? "Create a new Audio File..." : "Open Audio File...";
    if (app.RunOpenFileDialog(title, name, GetStandardFileKindGroup(ZA::GP::kAudioGroup))) SetFile(name);
    mOwner->RefreshProperties();
}

void TRecordBuffer::NewFile() {
    if (isOnDisk) mOwner->StopTapeDeck();
    SetDefaultFileName();
    if (isOnDisk) SetupRecordingFile(fileName);
    mOwner->NotifySampleChanged(false, kGuiContext);
}

void TRecordBuffer::SetDefaultFileName() {
    if (fileName.GetType() != ZA::GP::FileName::kFile || !fileName.IsFolder()) {
        fileName.SetFolder(mOwner->mpEnsemble->mApp->GetAudioFilesFolder());
    }
    fileName.SetFileName("untitled.wav");
    fileName.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
    for (int32_t n = 1; fileName.Exists(); ++n) fileName.SetBaseName("untitled" + std::to_string(n));
}

void TRecordBuffer::MoveToExistingFolder(ZA::GP::FileName& name) const {
    if (name.IsFolder()) return;
    name.SetFolder(mOwner->mpEnsemble->mApp->GetAudioFilesFolder());
    if (name.IsFolder()) return;
    ZA::GP::FileName temporary;
    if (temporary.SetToTempFolder()) name.SetFolder(temporary.GetFolder());
}

void TRecordBuffer::SetupRecordingFile(const ZA::GP::FileName& name) {
    fileName = name;
    MoveToExistingFolder(fileName);
    TAudioFile::CreateSilentFile(fileName, buffer.channelCount);
}

// ---- Length and medium

void TRecordBuffer::FollowSampleRate(int32_t rate) {
    if (isOnDisk || HasData() || rate <= 0 || rate == buffer.sampleRate) return;
    const int64_t ms = (int64_t{buffer.length} * 1000 + buffer.sampleRate / 2) / buffer.sampleRate;
    SetBufferRate(rate);
    SetLengthMs(static_cast<int32_t>(ms));
}

void TRecordBuffer::SetLengthMs(int32_t ms) {
    mOwner->StopTapeDeck();
    const int64_t frames = int64_t{std::clamp(ms, 0, kLongestMs)} * buffer.sampleRate / 1000;
    try {
        recordedLength = 0;
        SetLength(static_cast<int32_t>(std::min<int64_t>(frames, INT32_MAX / 2)));
        isUnsaved = false;
    } catch (const std::bad_alloc&) {  // the old tape stays
    }
    TapeChanged();
}

bool TRecordBuffer::SetOnDisk(bool on) {
    if (on == isOnDisk) return true;
    if (on) {
        if (!SwitchToDisk()) return false;
    } else {
        SwitchToMemory();
    }
    mOwner->ResetTapeDeck();
    mOwner->RefreshProperties();
    return true;
}

void TRecordBuffer::SwitchToMemory() {
    mOwner->StopTapeDeck();
    isOnDisk = false;
    if (!HasFileName()) return;
    try {
        LoadFile(fileName);
    } catch (const std::exception&) {
        try {
            SetLength(buffer.sampleRate);
            recordedLength = 24;
        } catch (const std::bad_alloc&) {
            ThrowError("Memory is getting low! Please save your work.");
        }
    }
}

bool TRecordBuffer::SwitchToDisk() {
    if (HasData() && isUnsaved && TMessageText(MessageId::kLoseBufferQuestion).Show(kButtonsYesNo) != kButtonYes)
        return false;
    isUnsaved = false;
    mOwner->StopTapeDeck();
    if (!fileName.Exists()) SetupRecordingFile(fileName);
    recordedLength = TAudioFile::OpenForRead(fileName, 1)->frameCount;
    isOnDisk = true;
    SetLength(buffer.sampleRate / 50);
    return true;
}
