/*
 * Round-trips an ensemble's record through memory: one document is given settings that differ from
 * a new one's, its record is read into a second document, and writing that one again must give the
 * same bytes. Write and Read both reset the ensemble's module stream first, so a record doesn't
 * depend on what was streamed before it. The same second document is then cleared and compared
 * with a fresh one, and in the end it reads a thousand damaged records, one after the other
 * without a Clear in between.
 */
#include <gtest/gtest.h>

#include <random>

#include "engine/AudioEngine.h"
#include "engine/decks/TPlayDeck.h"
#include "model/instruments/PanelsetStore.h"
#include "support/sound/TestDocument.h"
#include "tools/MemoryFile.h"

namespace {

// The length comes from Tell and not from the buffer, so the comparisons see just the bytes that
// were written.
std::string Write(TEnsemble& ensemble) {
    MemoryFile file;
    file.Create(MemoryFile::kReadWrite, 4096, 1);
    ensemble.ResetModuleStream();
    ensemble.WriteEnsembleRecord(file);
    return std::string(reinterpret_cast<const char*>(file.GetBuffer()), file.Tell());
}

// Stopping short of the record's end counts as a failure too, so a field that is written but not
// read shows up here.
void Read(TEnsemble& ensemble, const std::string& record) {
    MemoryFile file;
    file.Attach(MemoryFile::kRead, const_cast<char*>(record.data()), record.size());
    ensemble.ResetModuleStream();
    ensemble.ReadEnsembleRecord(file);
    EXPECT_EQ(file.Tell(), int64_t(record.size()));
}

}  // namespace

TEST(EnsembleRecord, HoldsTheDocumentsSettings) {
    TestDocument from, to;
    TEnsemble& ensemble = from.ensemble;
    ensemble.mSampleRate = 96000;
    ensemble.mAudioEngine->SetTempo(97.5f, kGuiContext);
    ensemble.mAudioEngine->mRecLengthBeats = 16;
    ensemble.mPlayDeck->RestoreFile("C:\\music\\loop.wav");
    ensemble.mLegacyModeOff = 1;
    ensemble.mStoredValues[7] = 3;
    ensemble.mWindowLayouts.mBrowser.mSplitter = 300;
    ensemble.AddStructureWindowLayout(from.Add("Macro"), {});
    const int32_t set = ensemble.mPanelsetStore->CreatePanelset("Stage");
    ensemble.mPanelsetStore->GetPanelset(set)->entries[12] = {4, 5, 2};
    const std::string record = Write(ensemble);
    Read(to.ensemble, record);
    EXPECT_EQ(to.ensemble.mSampleRate, 96000);
    EXPECT_FLOAT_EQ(to.ensemble.mAudioEngine->mTempo, 97.5f);
    EXPECT_EQ(to.ensemble.mPanelsetStore->GetPanelset(0)->entries[12].y, 5);
    // The record holds a window layout for the first document's Macro, so the second one gets a
    // Macro as well before the bytes are compared.
    to.Add("Macro");
    EXPECT_EQ(Write(to.ensemble), record);

    to.ensemble.mProtected = to.ensemble.mTempoBySnapshot = 1;
    to.ensemble.mAutomaticLayout = 0;
    to.ensemble.SetModifiedOutsideHistory(false, true);
    to.ensemble.Clear();
    EXPECT_TRUE(to.ensemble.IsUnmodified());
    to.ensemble.Clear();  // as before every document
    TestDocument fresh;
    fresh.ensemble.mLegacyModeOff = 0;
    EXPECT_EQ(Write(to.ensemble), Write(fresh.ensemble)) << "nothing is left of the document before";
    std::minstd_rand random(1);
    for (int32_t i = 0; i < 1000; ++i) {  // every end and every kind of damage gives a message
        // Odd rounds cut the record to between 0 and size - 1 bytes, even rounds keep its full
        // length. One byte is then overwritten, unless nothing is left, where the modulo would
        // divide by zero.
        std::string damaged = record.substr(0, i % 2 ? random() % record.size() : record.size());
        if (!damaged.empty()) damaged[random() % damaged.size()] = static_cast<char>(random());
        MemoryFile file;
        file.Attach(MemoryFile::kRead, damaged.data(), damaged.size());
        to.ensemble.ResetModuleStream();
        try {
            to.ensemble.ReadEnsembleRecord(file);
        } catch (const std::logic_error&) {
        }
        EXPECT_GT(to.ensemble.mAudioEngine->mTempo, 0);
    }
}
