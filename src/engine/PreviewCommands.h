#pragma once

#include <cstdint>

#include "gp/FileName.h"
#include "model/Forward.h"

// What the preview deck asks of the engine, and what the engine answers in the same record.
struct PreviewCommand {
    enum Code : int32_t { kStart, kStop, kLoad, kUpdateStatus, kUnload };

    Code mCommand = kStop;
    float mVolume = 0;    // decibels
    float mPosition = 0;  // seconds
    float mLength = 0;    // of a file in seconds, of a sample in milliseconds
    int32_t mChannels = 2;
    int32_t mRate = 44100;
    int32_t mBits = 16;
    bool mPlaying = false;
    bool mIdle = false;  // loaded, and nothing plays
};

struct DiskPreviewCommand : PreviewCommand {
    ZA::GP::FileName mFile;
};

struct SamplePreviewCommand : PreviewCommand {
    TSModul* mpSamplerModule = nullptr;  // the selected entry of its map
};
