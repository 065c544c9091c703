/*
 * Writes a short sine into a temporary folder as a WAV file, looped over its whole length, and
 * registers the file kinds for as long as the object lives.
 */
#pragma once

#include <cmath>

#include "gp/FileKind.h"
#include "media/files/TAudioFile.h"
#include "support/TestFolder.h"

// A sound file for everything that plays or reads one.
struct TestTone {
    TestTone() {
        RegisterStandardFileKinds();
        file = ZA::GP::FileName(folder.Path("tone.wav"));
        file.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
        TAudioBuf tone(true, false, 32, 1, 44100, 20000, 0);
        // The samples swing between 0.1 and 0.9, so none is silent.
        for (int32_t i = 0; i < tone.length; ++i)
            tone.SetSample(i, 0.5f + 0.4f * std::sin(0.01f * static_cast<float>(i)), 0);
        TAudioFile::Save(file, tone, {.loopEnd = tone.length});
    }
    ~TestTone() { UnregisterFileKinds(); }

    TestFolder folder;
    ZA::GP::FileName file;
};
