/*
 * Exercises how the sampler adds, replaces, reloads and stores samples, and judges the result
 * mostly by ear: the audio files differ in level, and Heard triggers a note and gives back the
 * level that comes out. The fixture writes its files into a test folder, so a test can overwrite,
 * cut or delete one between two calls on the module and see what the sampler still knows. Messages
 * land in boxes, where they can be counted and read.
 */
#include <gtest/gtest.h>

#include "media/files/TAudioFile.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/MediaPatch.h"
#include "tools/MemoryFile.h"
#include "tools/TFile.h"

namespace {

struct SampleFiles : testing::Test, MediaPatch {
    SampleFiles() : MediaPatch(ModuleType::kSampler) {
        // The kinds come first, because Name looks them up by extension for the files that the
        // tests write and load.
        RegisterStandardFileKinds();
        const auto scope = BeginFileKindScope();
        RegisterFileKind("Sample Map", "Sample Maps", "map");
        EndFileKindScope(scope);
        Set({{"P", 60}, {"A", 1}, {"Trig", 0}});
    }
    ZA::GP::FileName Name(const std::string& name) {
        ZA::GP::FileName file(folder.Path(name));
        // The last three characters are taken for the extension, "wav" from "a.wav". A shorter
        // name would wrap the position round and make substr throw.
        file.SetKind(FindFileKindByExtension(name.substr(name.size() - 3).c_str()));
        return file;
    }
    ZA::GP::FileName Level(const std::string& name, float level, int32_t rootKey = 60) {
        TAudioFile::Save(Name(name), *ToBuffer(Sound(20000, level)), {.baseNote = rootKey});
        return Name(name);
    }
    ZA::GP::FileName Damaged(const std::string& name) {
        folder.Write(name, "nothing of the kind");
        return Name(name);
    }
    float Heard() {
        Set("Trig", 1);
        // Rounds to hundredths, so that a level such as 0.2496 becomes 0.25 and the tests can
        // compare exactly.
        return std::round(Play(4000).back() * 100) / 100;
    }
    TAudioFileMap& Map() { return *module->mpSampleMap; }

    MessageBoxes boxes;
    TestFolder folder;
};

TEST_F(SampleFiles, AreAddedReplacedAndReloaded) {
    EXPECT_FALSE(module->SamplerAddOrReplaceSample(true)) << "cancelled";
    doc.host.chosenFile = Level("a.wav", 0.25f);
    EXPECT_TRUE(module->SamplerAddOrReplaceSample(true));
    EXPECT_EQ(Heard(), 0.25f);
    EXPECT_TRUE(Map().modified && Map().GetEntry(Map().currentPosition)->selected);
    doc.host.chosenFile = Level("b.wav", 0.5f);
    // The second round picks the file that is already loaded. Neither round may add an entry or
    // leave an unused buffer behind, although no entry is current.
    for (int again = 0; again < 2; ++again) {
        Map().currentPosition = -1;  // as after opening
        EXPECT_TRUE(module->SamplerAddOrReplaceSample(true));
    }
    EXPECT_NEAR(Play(5000).back(), 0.5f, 0.001f) << "under the sounding voice, without a click";
    EXPECT_EQ(Map().GetCount(), 1);
    EXPECT_EQ(doc.ensemble.mSampleBuffers.size(), 1u);
    Level("b.wav", 0.75f);
    module->SamplerReload();
    EXPECT_EQ(Heard(), 0.75f);
    // A sound file loaded as a map gives an entry with the root key stored in the file, here 48
    // instead of Level's usual 60.
    EXPECT_TRUE(module->SamplerLoadMap(Level("c.wav", 0.5f, 48), false));
    EXPECT_EQ(Map().GetEntry(0)->rootKey, 48);
}

TEST_F(SampleFiles, ReplaceTheSampleThatIsSeen) {
    for (const int32_t key : {50, 60, 70}) Map().AddSampleFileAt(Level("a.wav", 0.25f), key, key, 0, 127, key);
    doc.host.chosenFile = Level("b.wav", 0.5f);
    const auto findReplaced = [&](float playedKey) {
        Set("P", playedKey);
        Heard();
        EXPECT_TRUE(module->SamplerAddOrReplaceSample(true));
        return Map().currentPosition;
    };
    EXPECT_EQ(findReplaced(60), 1);
    EXPECT_EQ(findReplaced(70), 2) << "on the panel";
    doc.host.mapEditorModule = module;
    // Key 50 belongs to position 0, but with the map editor on this module the played key no
    // longer chooses: the current entry 2 is replaced again.
    EXPECT_EQ(findReplaced(50), 2) << "in the map editor";
}

TEST_F(SampleFiles, ThatCantBeReadGiveOneMessageAndChangeNothing) {
    ASSERT_TRUE(module->SamplerLoadMap(Level("a.wav", 0.25f), true));
    {
        TFile file;
        file.OpenWrite(Name("good.map"));
        Map().Write(file, true);
    }
    folder.Write("cut.map", folder.Read("good.map").substr(0, 300));
    EXPECT_FALSE(module->SamplerAddSample(Damaged("b.wav")));
    EXPECT_FALSE(module->SamplerReplaceSample(Damaged("b.wav"), Map().GetEntry(0)));
    for (const ZA::GP::FileName& file : {Damaged("b.wav"), Damaged("b.map"), Name("cut.map"), Name("none.map")})
        EXPECT_FALSE(module->SamplerLoadMap(file, true)) << file.GetFileName();
    // One message from adding, one from replacing and four from loading.
    EXPECT_EQ(boxes.shown.size(), 6u);
    EXPECT_EQ(Heard(), 0.25f);
    EXPECT_FALSE(Map().modified);
    // Another level is loaded in between, so the 0.25 below shows that good.map has really been
    // loaded.
    ASSERT_TRUE(module->SamplerLoadMap(Level("c.wav", 0.5f), true));
    EXPECT_TRUE(module->SamplerLoadMap(Name("good.map"), true));
    EXPECT_EQ(Heard(), 0.25f);
}

TEST_F(SampleFiles, SavingAsksAboutSamplesThatNoFileHolds) {
    module->SamplerAddSample(Level("a.wav", 0.25f));
    EXPECT_TRUE(doc.ensemble.ConfirmSampleMapStorage(nullptr));
    EXPECT_TRUE(boxes.shown.empty());
    Name("a.wav").Delete();
    EXPECT_TRUE(doc.ensemble.ConfirmSampleMapStorage(nullptr));
    EXPECT_TRUE(module->mOptionBits & TSModul::kStoreSamples);

    Map().SaveFile(Name("a.map"));
    ASSERT_TRUE(module->SamplerLoadMap(Name("a.map"), false));
    const auto asks = [&] {
        // Cleared first, so the result tells what this one call has decided and not an earlier
        // one.
        module->mOptionBits &= ~TSModul::kStoreSamples;
        EXPECT_TRUE(doc.ensemble.ConfirmSampleMapStorage(nullptr));
        return (module->mOptionBits & TSModul::kStoreSamples) != 0;
    };
    EXPECT_FALSE(asks());
    Level("a.wav", 0.5f);
    EXPECT_TRUE(asks()) << "another sound of that name would be found first";
    Name("a.wav").Delete();
    EXPECT_FALSE(asks());
    const auto warns = [&] { return boxes.LastText().find("will be missing") != std::string::npos; };
    Map().modified = true;
    EXPECT_TRUE(asks());
    EXPECT_FALSE(warns()) << "the map's file still has it";
    Name("a.map").Delete();
    EXPECT_TRUE(asks());
    EXPECT_TRUE(warns());
}

TEST_F(SampleFiles, ThatAreGoneTravelWithACopyIntoAnotherEnsemble) {
    module->SamplerAddSample(Level("a.wav", 0.25f));
    Name("a.wav").Delete();
    MemoryFile copy;
    copy.Create(MemoryFile::kReadWrite, 1 << 16, 1.0f);
    module->mpParent->CopyListToStream(copy, {module});
    copy.Seek(0);
    // a.wav is gone by now, so the sound can reach the second document only inside the stream.
    TestDocument other;
    other.Root()->PasteFromStream(copy, true);
    ASSERT_EQ(other.ensemble.mSampleBuffers.size(), 1u);
    EXPECT_NEAR(other.ensemble.mSampleBuffers[0]->buffer->GetSample(50, 0), 0.25f, 0.001f);
}

}  // namespace
