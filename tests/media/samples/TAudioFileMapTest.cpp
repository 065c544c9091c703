/*
 * Runs sampler maps inside a test document against real sound files. The zones of a map point to
 * samples that maps of one document can share, so the tests watch two things: which zone a key
 * plays, and which data stand behind a name after its file was changed, renamed or deleted. Sounds
 * are told apart by constant levels such as 0.5 and 0.25. Maps are written with or without sample
 * data, cleared so that they let go of their samples, and read back. Undo steps come from the
 * module's own methods or from a pair of BeginEdit and EndEdit.
 */
#include "media/samples/TAudioFileMap.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "gp/Messages.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TAudioFileBuf.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/MediaPatch.h"
#include "support/sound/TestDocument.h"
#include "tools/MemoryFile.h"
#include "tools/TFile.h"

namespace {

struct SampleMap : testing::Test {
    SampleMap() {
        RegisterStandardFileKinds();
        const auto scope = BeginFileKindScope();
        // Name looks a kind up by extension, so kit.map needs this one besides the standard kinds.
        RegisterFileKind("Sample Map", "Sample Maps", "map");
        EndFileKindScope(scope);
    }

    // A sound whose frames all have one value.
    ZA::GP::FileName Sound(const std::string& name, float value = 0.5f, int32_t frames = 100,
                           bool hasLoop = true) const {
        TAudioBuf samples(true, false, 32, 1, 44100, frames, 0);
        for (int i = 0; i < frames; ++i) samples.SetSample(i, value, 0);
        TAudioFile::Save(Name(name), samples, {.loopEnd = hasLoop ? frames : 0});
        return Name(name);
    }
    ZA::GP::FileName Name(const std::string& name) const {
        ZA::GP::FileName result(folder.Path(name));
        // The + 1 skips the dot, so the name has to have an extension.
        result.SetKind(FindFileKindByExtension(result.GetExtension().c_str() + 1));
        return result;
    }
    TAudioFileMap& NewMap() { return *doc.Add("Sampler")->mpSampleMap; }
    // The base name of the sound stands for its zone and an empty string for no zone, so a test
    // can join several keys into one string such as "ab".
    std::string PlayedAt(const TAudioFileMap& map, int32_t key) const {
        const TAudioFileMapEntry* entry = map.EntryForKeyVelocity(key, 64);
        return entry ? entry->sample->fileName.GetBaseName() : "";
    }

    // Looks at the zone that comes last and needs a frame 5. Any other frame would do as well,
    // because Sound fills a file with one value.
    static float Level(const TAudioFileMap& map) { return map.entries.back()->sample->buffer->GetSample(5, 0); }

    TestFolder folder;
    TestDocument doc;
};

TEST_F(SampleMap, SpreadsNewSamplesOverTheKeys) {
    TAudioFileMap& map = NewMap();
    EXPECT_EQ(PlayedAt(map, 60), "");
    EXPECT_EQ(map.GetDisplayName(), "empty");
    map.AddSampleFile(Sound("a.wav"));
    EXPECT_EQ(PlayedAt(map, 0) + PlayedAt(map, 127), "aa");
    EXPECT_EQ(map.GetDisplayName(), "a.wav");
    map.AddSampleFile(Sound("b.wav"));
    EXPECT_EQ(PlayedAt(map, 60) + PlayedAt(map, 61), "ab");
    // Negative keys must not end up at key 0, which would give a. INT32_MIN is the hard one,
    // because it has no positive counterpart in int32_t.
    EXPECT_EQ(PlayedAt(map, -61) + PlayedAt(map, INT32_MIN), "bb");
    EXPECT_EQ(map.entries[1]->rootKey, 61);
    map.AddSampleFileAt(Sound("c.wav"), 50, 60, 0, 127, 60);
    EXPECT_EQ(PlayedAt(map, 55), "c") << "the later zone wins";
    // 440 Hz lies nine semitones above key 60, so the sample runs at 2^(9/12) = 2 * 2^(-3/12),
    // about 1.68 times its speed. At twice the output rate each frame advances half as far, about
    // 0.84.
    EXPECT_NEAR(map.entries[0]->pitchFactor * 440, 2 * std::pow(2, -3 / 12.0), 1e-4) << "the root key is C";
    doc.ensemble.SetSampleRate(88200, true);
    EXPECT_NEAR(map.entries[0]->pitchFactor * 440, std::pow(2, -3 / 12.0), 1e-4) << "the tone stays";

    // The zones are taken in the order of their lowest keys, a from 0, c from 50 and b from 61,
    // and go on at key 0 after 127.
    map.SpreadOverKeys(127);
    EXPECT_EQ(PlayedAt(map, 127) + PlayedAt(map, 0) + PlayedAt(map, 1), "acb");
    map.ClearSelection();
    map.entries[0]->selected = true;
    map.RemoveSamples(true);
    EXPECT_EQ(map.GetCount(), 2);
    EXPECT_EQ(PlayedAt(map, 127), "");

    const MessageBoxes boxes;
    folder.Write("bad.wav", "no sound");
    EXPECT_EQ(map.AddSampleFile(Name("bad.wav")), nullptr);
    EXPECT_EQ(boxes.LastText(), "Adding sample bad.wav failed!");
}

// Also above a zone that has no keys yet, and gets one.
TEST_F(SampleMap, NewSamplesPlayAsTheyWillInTheReopenedMap) {
    TAudioFileMap& map = NewMap();
    const auto listPlayed = [&] {
        std::string played;
        for (int32_t key = 0; key < 128; ++key) played += PlayedAt(map, key);
        return played;
    };
    map.AddSampleFileAt(Sound("a.wav"), 0, 127, 0, 127, 60);
    // Its lowest key lies above its highest, so it has no keys until another sample is added.
    map.AddSampleFileAt(Sound("b.wav"), 70, 65, 0, 127, 60);
    for (const char* name : {"c.wav", "d.wav"}) {
        map.AddSampleFile(Sound(name));
        const std::string played = listPlayed();
        // The grid that adding leaves behind must equal the one built anew from the zones.
        map.RebuildGrid();
        EXPECT_EQ(played, listPlayed());
        EXPECT_EQ(PlayedAt(map, 69) + PlayedAt(map, 70), "ab");
    }
}

TEST_F(SampleMap, SharesSamplesAndFreesThemWithTheLastUser) {
    TAudioFileMap &one = NewMap(), &two = NewMap();
    const auto name = Sound("Kick.wav");
    const auto* first = one.AddSampleFile(name);
    // Only Kick.wav exists, so the other spelling finds the same file and the same buffer.
    const auto* second = two.AddSampleFile(Name("KICK.WAV"));
    EXPECT_EQ(first->sample, second->sample);
    EXPECT_EQ(doc.ensemble.mSampleBuffers.size(), 1u);
    one.Clear();
    EXPECT_EQ(doc.ensemble.mSampleBuffers.size(), 1u);
    two.Clear();
    EXPECT_TRUE(doc.ensemble.mSampleBuffers.empty());

    Sound("quiet.wav", 0.25f);
    one.AddSampleFile(Sound("Hat.wav", 0.5f));
    folder.Write("hat.wav", folder.Read("quiet.wav"));
    one.AddSampleFile(Name("hat.wav"));
    // With hat.wav gone, its data live on only in the map one. Reading the name must find them
    // there and not fall back on Hat.wav, which has 0.5.
    Name("hat.wav").Delete();
    MemoryFile copy;
    copy.Create(ZA::GP::IStorage::kReadWrite, 1000, 0);
    one.Write(copy, false);
    copy.Seek(0);
    two.Read(copy, false);
    EXPECT_NEAR(Level(two), 0.25f, 1e-4) << "the other file isn't meant";
}

TEST_F(SampleMap, FollowsAFileThatChanged) {
    TAudioFileMap& map = NewMap();
    const auto* entry = map.AddSampleFile(Sound("a.wav", 0.5f, 100));
    Sound("a.wav", 0.25f, 40);
    map.ReloadSamples(false);
    // entry still points to the same zone: a reload changes the sample behind it and moves the
    // loop end from 100 to 40.
    EXPECT_EQ(entry->sample->buffer->length, 40);
    EXPECT_EQ(entry->loopEnd, 40);
    Name("a.wav").Delete();
    const MessageBoxes boxes;
    map.ReloadSamples(false);
    EXPECT_EQ(boxes.LastText(), "Reloading failed!\nCouldn't load Audio Data from file!");
    EXPECT_EQ(PlayedAt(map, 60), "a") << "the old data play on";
}

TEST_F(SampleMap, ALoopOutlivesAFileThatGetsShorter) {
    // The zone loops from 20 to 100 in a file of 100 frames. Cut to 90 frames, the loop ends at
    // 90. Cut to 10, its start lies outside and the whole file loops instead. A longer file
    // changes nothing.
    const struct {
        int32_t frames;
        bool hasLoop;
        std::pair<int32_t, int32_t> loop;
    } cases[] = {{90, false, {20, 90}}, {90, true, {20, 90}}, {10, false, {0, 10}}, {200, false, {20, 100}}};
    for (const auto& each : cases) {
        TAudioFileMap& map = NewMap();
        TAudioFileMapEntry& zone = *map.AddSampleFile(Sound("a.wav", 0.5f, 100, false));
        zone.SetLoop(20, 100);
        Sound("a.wav", 0.5f, each.frames, each.hasLoop);
        map.ReloadSamples(false);
        EXPECT_EQ(std::pair(zone.loopStart, zone.loopEnd), each.loop) << each.frames;
        zone.ReplaceSampleFile(Sound("other.wav", 0.25f, 150, true));
        EXPECT_EQ(std::pair(zone.loopStart, zone.loopEnd), std::pair(0, 150)) << "the loop of the other file";
        // Drops the last user of the sound, so that the next case does not find this one's data.
        map.Clear();
    }
}

TEST_F(SampleMap, WhatTheUserChoosesIsReadAgainWhenItsFileHasChanged) {
    TAudioFileMap &deleted = NewMap(), &map = NewMap(), &stored = NewMap();
    deleted.AddSampleFile(Sound("a.wav", 0.5f));
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
    // Read near the end of the test, when no file holds the 0.5 version any more.
    deleted.Write(file, true);
    doc.Delete(deleted.owner);
    map.AddSampleFile(Sound("a.wav", 0.25f));
    EXPECT_NEAR(Level(map), 0.25f, 1e-4);
    // The reference deleted is used again after this, so undo has to bring back the same map
    // object.
    doc.Undo();
    EXPECT_NEAR(Level(deleted), 0.5f, 1e-4) << "It comes back as it was.";

    const MessageBoxes boxes;
    folder.Write("a.wav", "no sound");
    EXPECT_EQ(map.AddSampleFile(Name("a.wav")), nullptr);
    // A failed replacement throws and must leave the zone with the data it had.
    EXPECT_THROW(map.entries[0]->ReplaceSampleFile(Name("a.wav")), std::logic_error);
    EXPECT_NEAR(Level(map), 0.25f, 1e-4);

    // No file has what only a document stores.
    map.Clear();
    deleted.Clear();
    file.Seek(0);
    stored.Read(file, false);
    EXPECT_FALSE(stored.entries[0]->sample->IsDataRecoverable(nullptr)) << "that file holds something else";
    // The sound chosen from disk goes by the name a. The stored one, which no file has, gives way
    // and becomes a_2.
    map.AddSampleFile(Sound("a.wav", 0.125f));
    EXPECT_NEAR(Level(map), 0.125f, 1e-4);
    EXPECT_NEAR(Level(stored), 0.5f, 1e-4);
    EXPECT_EQ(PlayedAt(map, 60) + PlayedAt(stored, 60), "aa_2");
}

TEST_F(SampleMap, AFileWhoseNameDiffersOnlyInCaseIsAnother) {
    TAudioFileMap &map = NewMap(), &other = NewMap();
    map.AddSampleFile(Sound("kick.wav", 0.25f));
    Sound("loud.wav", 0.5f);
    // Both spellings now exist side by side, so each name means its own file.
    folder.Write("Kick.wav", folder.Read("loud.wav"));
    const TAudioFileBuf& sample = *map.entries[0]->sample;
    EXPECT_TRUE(sample.IsDataRecoverable(nullptr));
    Name("kick.wav").Delete();
    // Kick.wav is still there but holds other data, so it does not count.
    EXPECT_FALSE(sample.IsDataRecoverable(nullptr));
    const MessageBoxes boxes;
    map.ReloadSamples(false);
    EXPECT_NEAR(Level(map), 0.25f, 1e-4);
    other.AddSampleFile(Name("Kick.wav"));
    EXPECT_NEAR(Level(other), 0.5f, 1e-4);
    EXPECT_NEAR(Level(map), 0.25f, 1e-4);
}

TEST_F(SampleMap, StoredDataStayWhenOthersOfAlmostTheirNameFollow) {
    TAudioFileMap &naming = NewMap(), &storing = NewMap();
    folder.Write("A.wav", folder.Read(Sound("loud.wav", 0.5f).GetFileName()));
    storing.AddSampleFile(Name("A.wav"));
    folder.Write("a.wav", folder.Read(Sound("quiet.wav", 0.25f).GetFileName()));
    for (TAudioFileMap* map : {&naming, &storing}) map->AddSampleFile(Name("a.wav"));
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
    naming.Write(file, false);
    storing.Write(file, true);
    for (TAudioFileMap* map : {&naming, &storing}) map->Clear();
    Name("A.wav").Delete();
    // a.wav now holds 0.5. If the storing map took it for its own sound, its second zone would
    // give 0.5 instead of 0.25.
    folder.Write("a.wav", folder.Read("loud.wav"));
    file.Seek(0);
    naming.Read(file, false);
    storing.Read(file, false);
    EXPECT_NEAR(storing.entries[0]->sample->buffer->GetSample(5, 0), 0.5f, 1e-4);
    EXPECT_NEAR(storing.entries[1]->sample->buffer->GetSample(5, 0), 0.25f, 1e-4);
}

TEST_F(SampleMap, AFileIsReadThoughDataOfAlmostItsNameAreStored) {
    TAudioFileMap &naming = NewMap(), &storing = NewMap();
    folder.Write("A.wav", folder.Read(Sound("loud.wav", 0.5f).GetFileName()));
    folder.Write("a.wav", folder.Read(Sound("quiet.wav", 0.25f).GetFileName()));
    storing.AddSampleFile(Name("A.wav"));
    naming.AddSampleFile(Name("a.wav"));
    Name("A.wav").Delete();
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
    // The stream gets the data of A.wav first and then only the name a.wav. That name must lead to
    // the file with 0.25, not to the stored 0.5.
    storing.Write(file, true);
    naming.Write(file, false);
    for (TAudioFileMap* map : {&naming, &storing}) map->Clear();
    file.Seek(0);
    storing.Read(file, false);
    naming.Read(file, false);
    EXPECT_NEAR(Level(storing), 0.5f, 1e-4);
    EXPECT_NEAR(Level(naming), 0.25f, 1e-4);
}

TEST_F(SampleMap, StoredDataTakeAFreeNameWhenOthersHaveTheirs) {
    TAudioFileMap &first = NewMap(), &second = NewMap(), &third = NewMap();
    MemoryFile versions[2];
    for (const int version : {0, 1}) {
        first.AddSampleFile(Sound("a.wav", version ? 0.25f : 0.5f));
        versions[version].Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
        // The marks tell which samples have their data in the stream already, so each new stream
        // starts without them.
        TAudioFileBuf::ClearWrittenMarks(doc.ensemble);
        for (int i = 0; i < 2; ++i) first.Write(versions[version], true);  // the second time without data
        versions[version].Seek(0);
        first.Clear();
    }
    // Takes the name a for the 0.5 version, so the 0.25 version that follows has to move to a_2.
    first.Read(versions[0], false);
    for (int round = 0; round < 2; ++round) {
        doc.ensemble.BeginModuleStream();
        versions[1].Seek(0);
        second.Read(versions[1], false);
        // Reads the part that has the name but no data, and must land on the same a_2 as second.
        // The next round must find that a_2 again and not make another.
        third.Read(versions[1], false);
        EXPECT_NEAR(Level(first), 0.5f, 1e-4);
        EXPECT_NEAR(Level(second), 0.25f, 1e-4);
        EXPECT_EQ(second.entries.back()->sample, third.entries.back()->sample);
        EXPECT_EQ(PlayedAt(first, 60) + PlayedAt(second, 60), "aa_2");
    }
}

TEST_F(SampleMap, UndoGivesBackASampleWhateverItsFileHasBecome) {
    for (const float now : {0.5f, 0.25f}) {
        TAudioFileMap& map = NewMap();
        map.owner->SamplerAddSample(Sound("a.wav", 0.5f));
        // BeginEdit and EndEdit make one undo step of what lies between them.
        map.BeginEdit();
        map.RemoveSamples(false);
        map.EndEdit("Delete Samples");
        EXPECT_TRUE(doc.ensemble.mSampleBuffers.empty()) << "Nothing shares or saves it.";
        EXPECT_NEAR(Level(*NewMap().AddSampleFile(Sound("a.wav", now))->map), now, 1e-4);
        // The first undo takes back the sampler that NewMap added, the second one the deletion.
        for (int i = 0; i < 2; ++i) doc.Undo();
        EXPECT_NEAR(Level(map), 0.5f, 1e-4);
        // The old sound may be called a only if the file still holds the same data.
        EXPECT_EQ(PlayedAt(map, 60), now == 0.5f ? "a" : "a_2");
        doc.Redo();
        EXPECT_TRUE(map.IsEmpty());
        // The undone and redone steps were the last to hold the sound, so no buffer may be left
        // without them.
        doc.ensemble.mCommandManager->ClearHistory();
        EXPECT_TRUE(doc.ensemble.mSampleBuffers.empty());
    }
}

TEST_F(SampleMap, UndoGivesBackWhatAReloadHasReplaced) {
    TAudioFileMap &map = NewMap(), &other = NewMap();  // they share the sound, and each has its loop
    for (TAudioFileMap* each : {&map, &other}) {
        each->owner->SamplerAddSample(Sound("a.wav", 0.5f, 100));
        each->entries[0]->SetLoop(20, 100);
    }
    Sound("a.wav", 0.25f, 40);
    const int32_t steps = doc.ensemble.mCommandManager->mGroupCount;
    doc.ensemble.mCommandManager->MarkSaved();
    doc.ensemble.SetModifiedOutsideHistory(false, false);
    for (int i = 0; i < 2; ++i) map.ReloadSamples(false);
    EXPECT_EQ(doc.ensemble.mCommandManager->mGroupCount, steps + 1) << "The second time there is nothing new.";
    for (int round = 0; round < 2; ++round) {
        EXPECT_NEAR(Level(map), 0.25f, 1e-4);
        // Both zones share the sample, so both loops are cut: 40 + 40 = 80. Undo must restore
        // both, 100 + 100 = 200.
        EXPECT_EQ(map.entries[0]->loopEnd + other.entries[0]->loopEnd, 80);
        EXPECT_TRUE(map.entries[0]->sample->IsInFile());
        doc.Undo();
        EXPECT_NEAR(Level(map), 0.5f, 1e-4);
        EXPECT_EQ(map.entries[0]->loopEnd + other.entries[0]->loopEnd, 200);
        EXPECT_FALSE(map.entries[0]->sample->IsInFile()) << "only the document has it";
        // The history is back at the step marked as saved, yet the old sound is in no file, so the
        // document must still count as changed.
        EXPECT_FALSE(doc.ensemble.IsUnmodified());
        doc.Redo();
    }
}

// That goes as soon as there is a new step.
TEST_F(SampleMap, UpdateOfAMissingSoundLeavesOutWhatOnlyRedoHas) {
    TSModul* const macro = doc.Add("Macro");
    TAudioFileMap& map = *doc.Add("Sampler", macro)->mpSampleMap;
    map.AddSampleFile(Sound("a.wav"));
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
    map.Write(file, false);
    map.Clear();
    // The map is read back with a name that has no file, so its zone lacks its sound.
    Name("a.wav").Delete();
    file.Seek(0);
    map.Read(file, false);
    const std::string before = doc.Describe();
    // Once undone, the copy exists only in the redo steps, and its zone lacks the same sound.
    doc.Duplicate(macro);
    doc.Undo();
    Sound("a.wav", 0.5f, 40);
    // The reload is a new step and drops those redo steps, so it must leave the copy out, and
    // undoing it must give exactly the earlier state.
    map.ReloadSamples(false);
    EXPECT_EQ(PlayedAt(map, 60), "a");
    doc.Undo();
    EXPECT_EQ(doc.Describe(), before);
}

// Whoever edits a sound elsewhere drops it once more.
TEST_F(SampleMap, UndoGivesBackASoundWhoseFileWasChosenAgain) {
    TAudioFileMap &map = NewMap(), &other = NewMap(), &deleted = NewMap();
    for (TAudioFileMap* each : {&map, &other, &deleted}) {
        each->owner->SamplerAddSample(Sound("a.wav", 0.5f, 100));
        each->entries[0]->SetLoop(20, 100);
    }
    doc.Delete(deleted.owner);
    const auto file = Sound("a.wav", 0.25f, 40);
    // Replacing, adding and loading as a map must each read the changed file again, although other
    // maps still use the old data.
    const std::function<void()> waysToChoose[] = {
        [&] { map.owner->SamplerReplaceSample(file, map.entries[0].get()); },
        [&] { map.owner->SamplerAddSample(file); },
        [&] { map.owner->SamplerLoadMap(file, true); },
    };
    CommandManager& history = *doc.ensemble.mCommandManager;
    const int32_t steps = history.mGroupCount;
    for (const auto& choose : waysToChoose) {
        history.MarkSaved();
        map.modified = false;
        RunGroup(history, "Drop", choose);
        EXPECT_FALSE(history.IsAtSavedState());
        for (int round = 0; round < 2; ++round) {
            EXPECT_NEAR(Level(map), 0.25f, 1e-4);
            // Each new step takes the place of the one undone before, so the count stays at steps
            // + 1.
            EXPECT_EQ(history.mGroupCount, steps + 1);
            doc.Undo();
            EXPECT_NEAR(Level(map), 0.5f, 1e-4);
            EXPECT_EQ(map.entries[0]->loopEnd + other.entries[0]->loopEnd, 200);
            // The last round ends undone, so the next way starts from the old sound again.
            if (!round) doc.Redo();
        }
    }
    // Takes back the deletion made before the drops. That sampler was away while the sound changed
    // and must still have its own loop.
    doc.Undo();
    EXPECT_EQ(deleted.entries[0]->loopEnd, 100);
}

TEST_F(SampleMap, AZoneThatComesBackIsSelectedAlone) {
    TAudioFileMap& map = NewMap();
    for (const char* name : {"a.wav", "b.wav"}) map.AddSampleFile(Sound(name));
    map.entries[1]->selected = true;
    map.BeginEdit();
    map.RemoveSamples(true);
    map.EndEdit("Delete Samples");
    // This selection is made after the deletion. Undo must replace it by the zone that returns,
    // and redo must bring it back.
    map.entries[0]->selected = true;
    for (int round = 0; round < 2; ++round) {
        doc.Undo();
        EXPECT_TRUE(!map.entries[0]->selected && map.entries[1]->selected);
        doc.Redo();
        EXPECT_TRUE(map.entries[0]->selected);
    }
}

// A key that is down goes on as if nothing had happened, unless it is about its own zone.
TEST(SampleMapHistory, IsHeardOnlyInTheZonesThatItChanges) {
    using namespace ModuleType;
    for (const int32_t type : {kSampler, kSamplerLoop, kResynth, kPitchFormer, kGrainCloud}) {
        // Two equal patches, of which only patch is edited. calm tells what would be heard without
        // the edit.
        MediaPatch patch(type), calm(type);
        for (MediaPatch* each : {&patch, &calm}) {
            for (const double hertz : {441.0, 882.0}) each->AddSample(MediaPatch::Tone(hertz, 44100));
            TAudioFileMap& map = *each->module->mpSampleMap;
            // Keeps zone 1 away from key 60, the one held down, so edits of zone 1 must not be
            // heard.
            map.entries[1]->highKey = 50;
            for (const auto& zone : map.entries) {
                zone->SetLoop(0, 44100);
                zone->SetLoopOn(true);
            }
            // highKey was set directly, so the grid has to be brought up to date by hand.
            map.RebuildGrid();
            each->Set({{"P", 60}, {"A", 1}, {type == kSampler ? "Trig" : "G", 1}});
        }
        const auto edit = [&](int32_t zone) {
            TAudioFileMap& map = *patch.module->mpSampleMap;
            map.BeginEdit();
            map.entries[zone]->SetGain(-12);
            map.entries[zone]->SetTune(5);
            map.EndEdit("Set Sample");
        };
        const auto expectSame = [&](const char* what) {
            // Both patches advance by 3000 in each call, which keeps them in step for the exact
            // comparison. The peak rules out that two silences pass as equal.
            const MediaPatch::Sound heard = patch.Play(3000);
            EXPECT_GT(MediaPatch::Peak(heard), 0.01f) << type;
            EXPECT_TRUE(heard == calm.Play(3000)) << type << ' ' << what;
        };
        expectSame("before");
        edit(1);
        expectSame("edit");
        patch.doc.Undo();
        expectSame("undo");
        patch.doc.Redo();
        expectSame("redo");
        // The largest step of the undisturbed sound is the measure for a click. Undoing or redoing
        // an edit of the sounding zone may change the sound, but not with a jump twice as large.
        const float step = MediaPatch::LargestStep(calm.Play(3000));
        patch.Play(3000);
        edit(0);
        for (int i = 0; i < 2; ++i) {
            // Lets the previous change pass, so that the measurement sees only the undo or redo
            // that follows.
            patch.Play(3000);
            i ? patch.doc.Redo() : patch.doc.Undo();
            EXPECT_LT(MediaPatch::LargestStep(patch.Play(3000)), 2 * step) << type << " clicks";
        }
    }
}

TEST_F(SampleMap, ReloadsWhatItsFileHoldsAndTellsOnceOfTheRest) {
    TAudioFileMap& map = NewMap();
    map.AddSampleFile(Sound("a.wav", 0.5f, 100));
    map.AddSampleFile(Name("a.wav"));
    Name("a.wav").Delete();
    // a.wav is gone, so the map file must take in the data. While the file exists SaveFile only
    // names it, which the test with copy\kit.map relies on.
    map.SaveFile(Name("kit.map"));
    // Empties the buffer that both zones share, so the reload has to fetch the sound from kit.map.
    map.entries[0]->sample->buffer->Clear();
    const MessageBoxes boxes;
    map.ReloadSamples(false);
    EXPECT_NEAR(map.entries[1]->sample->buffer->GetSample(50, 0), 0.5f, 1e-3);
    EXPECT_TRUE(boxes.shown.empty()) << boxes.LastText();

    for (const char* name : {"b.wav", "c.wav"}) {
        map.AddSampleFile(Sound(name));
        Name(name).Delete();
    }
    // Two sounds cannot be found, and one message covers both by naming the first and counting the
    // rest.
    map.ReloadSamples(false);
    ASSERT_EQ(boxes.shown.size(), 1u);
    EXPECT_EQ(boxes.LastText(), "Reloading failed!\nCouldn't load Audio Data from file!\nb and 1 more");
}

TEST_F(SampleMap, ComesBackFromAStream) {
    TAudioFileMap &map = NewMap(), &other = NewMap();
    TAudioFileMapEntry* a = map.AddSampleFile(Sound("a.wav", 0.5f));
    TAudioFileMapEntry* b = map.AddSampleFile(Sound("b.wav", 0.25f));
    a->tune = 0.5f;
    a->pan = -1;
    b->tempo = 120;
    map.SetMono(true);
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 100'000, 0);
    TAudioFileBuf::ClearWrittenMarks(doc.ensemble);
    map.Write(file, true);
    map.Write(file, true);  // the data are in the stream already
    // The two reads below must consume exactly what the two writes produced.
    const int64_t end = file.Tell();
    map.Clear();
    // From here on the data can no longer come from the files, only from the stream.
    Name("a.wav").Delete();
    Name("b.wav").Delete();

    file.Seek(0);
    map.Read(file, false);
    other.Read(file, false);
    EXPECT_EQ(file.Tell(), end);
    EXPECT_EQ(PlayedAt(map, 60) + PlayedAt(map, 61), "ab");
    EXPECT_TRUE(map.IsMono());
    EXPECT_EQ(map.entries[0]->tune, 0.5f);
    EXPECT_EQ(map.entries[0]->pan, -1);
    EXPECT_EQ(map.entries[1]->tempo, 120);
    EXPECT_NEAR(map.entries[1]->sample->buffer->GetSample(50, 0), 0.25f, 1e-4);
    EXPECT_EQ(other.entries[0]->sample, map.entries[0]->sample);
    EXPECT_EQ(map.entries[0]->sample->location, TAudioFileBuf::kInMacro);
}

TEST_F(SampleMap, LoadsMapFilesAndFindsTheirSamplesAgain) {
    TAudioFileMap& map = NewMap();
    map.AddSampleFile(Sound("a.wav"));
    map.AddSampleFile(Sound("b.wav", 0.25f));
    {
        // The inner block ends the life of file before LoadFile opens the same map.
        TFile file;
        file.OpenWrite(Name("kit.map"));
        TAudioFileBuf::ClearWrittenMarks(doc.ensemble);
        map.Write(file, true);
    }
    Name("b.wav").Delete();
    // A changed map would bring up the question that the end of this test provokes on purpose.
    map.modified = false;
    map.LoadFile(Name("kit.map"));
    EXPECT_EQ(map.GetDisplayName(), "kit.map");
    ASSERT_EQ(map.GetCount(), 2);
    TAudioFileBuf& b = *map.entries[1]->sample;
    EXPECT_EQ(b.location, TAudioFileBuf::kInMapFile);
    // b.wav is deleted, so the map file has to supply the data.
    b.LoadData(&map);
    EXPECT_NEAR(b.buffer->GetSample(50, 0), 0.25f, 1e-4);

    map.modified = true;
    const MessageBoxes boxes({3});
    map.LoadFile(Name("a.wav"));
    EXPECT_EQ(map.GetDisplayName(), "kit.map") << "the user kept the changes";
}

TEST_F(SampleMap, ReadsOlderVersions) {
    Sound("a.wav");
    Sound("b.wav");
    Sound("c.wav");
    const auto reference = [&](TInOut& out, const char* name) {
        out.WriteStr(folder.Path()).WriteStr(name).WriteInt32(4).WriteInt32(0);
    };
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
    file.WriteInt32(200).WriteInt32(3).WriteInt32(0).WriteInt32(1).WriteInt32(0);
    file.WriteStr("").WriteStr("").WriteInt32(0);
    // No highest key is written: each zone ends where the next one starts, a at 47 and b at 71.
    for (const auto& [name, key] : {std::pair{"a.wav", 0}, {"b.wav", 48}, {"c.wav", 72}}) {
        reference(file, name);
        // This layout keeps the tune in hundredths, so 250 becomes 2.5, while the gain of -6 is
        // taken over as it is.
        file.WriteInt32(key).WriteInt32(60).WriteInt32(0).WriteInt32(250).WriteInt32(-6).WriteFloat(0);
        for (int i = 0; i < 8; ++i) file.WriteInt32(0);
        file.WriteInt32(0).WriteInt32(90);
    }
    const int64_t end = file.Tell();
    file.Seek(0);
    TAudioFileMap& map = NewMap();
    map.Read(file, false);
    EXPECT_EQ(file.Tell(), end);
    EXPECT_EQ(PlayedAt(map, 47) + PlayedAt(map, 48) + PlayedAt(map, 71) + PlayedAt(map, 72), "abbc");
    EXPECT_EQ(map.entries[1]->tune, 2.5f);
    EXPECT_EQ(map.entries[1]->gain, -6);
    EXPECT_EQ(map.entries[1]->sampleEnd, 100);

    file.Seek(0);
    // Only the number at the front changes, from 200 to 427, and that alone must make Read refuse.
    file.WriteInt32(427);
    file.Seek(0);
    EXPECT_THROW(map.Read(file, false), std::logic_error);
}

TEST_F(SampleMap, AsksForMissingFilesOnce) {
    TAudioFileMap& map = NewMap();
    for (const char* name : {"a.wav", "b.wav", "c.wav"}) map.AddSampleFile(Sound(name));
    // Phase alignment calls for an analysis, which has to wait while the file is missing. The
    // checks of HasAnalysis below see that it is made once the sound is found.
    map.entries[0]->SetPhaseAlign(true);
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
    map.Write(file, false);
    map.Clear();
    for (const char* name : {"a.wav", "b.wav", "c.wav"}) Name(name).Delete();
    file.Seek(0);
    map.Read(file, false);
    EXPECT_EQ(PlayedAt(map, 60), "");
    const MessageBoxes boxes({1});  // Cancel
    ReportSampleLoadProblems(doc.ensemble);
    // One question and one closing report for three missing files: cancelling the first question
    // spares the user the others.
    ASSERT_EQ(boxes.shown.size(), 2u);
    EXPECT_NE(boxes.shown[1].text.find("3 Soundfiles were referenced but not found."), std::string::npos);

    Sound("a.wav");
    map.entries[0]->selected = true;
    map.ReloadSamples(true);
    EXPECT_TRUE(map.entries[0]->sample->HasAnalysis());
    Name("a.wav").Delete();
    const size_t before = boxes.shown.size();

    // Found in the folder of the map without a question.
    map.Clear();
    file.Seek(0);
    map.Read(file, false);
    folder.Write("moved/readme");
    for (const char* name : {"a.wav", "b.wav", "c.wav"}) Sound(std::string("moved\\") + name);
    ReportSampleLoadProblems(doc.ensemble, folder.Path("moved\\"));
    EXPECT_EQ(boxes.shown.size(), before);
    EXPECT_EQ(PlayedAt(map, 60), "a");
    EXPECT_EQ(map.entries[0]->loopEnd, 100);
    EXPECT_TRUE(map.entries[0]->sample->HasAnalysis());
}

TEST_F(SampleMap, FoldersThatMovedTogetherAreShownOnceAndKeepTheirOwnSounds) {
    TAudioFileMap& map = NewMap();
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
    for (const char* kit : {"old/808/", "old/909/", "older/"}) folder.Write(std::string(kit) + "notes");
    // Three of the four are called kick.wav, so only their folders tell them apart.
    for (const char* name : {"old\\808\\kick.wav", "old\\909\\kick.wav", "old\\808\\hat.wav", "older\\kick.wav"})
        map.AddSampleFile(Sound(name));
    map.Write(file, false);
    map.Clear();
    Name("older\\kick.wav").Delete();
    std::filesystem::rename(folder.native + "/old", folder.native + "/new");
    file.Seek(0);
    map.Read(file, false);
    // The user is asked for the first sound and picks this file. That old has become new settles
    // the next two as well. The No answers for older\kick.wav, whose folder begins alike but is
    // another one.
    doc.host.chosenFile = Name("new\\808\\kick.wav");
    const MessageBoxes boxes({kButtonYes, kButtonNo});
    EXPECT_TRUE(ReportSampleLoadProblems(doc.ensemble));
    for (const auto& [entry, name] :
         {std::pair{0, "new\\808\\kick.wav"}, {1, "new\\909\\kick.wav"}, {2, "new\\808\\hat.wav"}}) {
        EXPECT_EQ(map.entries[entry]->sample->loadState, TAudioFileBuf::kLoaded) << name;
        EXPECT_EQ(map.entries[entry]->sample->fileName, Name(name));
    }
    EXPECT_EQ(map.entries[3]->sample->loadState, TAudioFileBuf::kNotFound) << "It was in another folder.";
}

TEST_F(SampleMap, ASampleThatAMapFileOnlyNamesIsMissingAndFoundBesideTheMap) {
    TAudioFileMap& map = NewMap();
    map.AddSampleFile(Sound("a.wav"));
    map.SaveFile(Name("kit.map"));
    map.Clear();
    Name("a.wav").Delete();
    const MessageBoxes boxes({1});  // Cancel
    map.LoadFile(Name("kit.map"));
    EXPECT_EQ(map.entries[0]->sample->loadState, TAudioFileBuf::kNotFound);

    // The copy still names the sound by its old path, where nothing is left, so the folder of the
    // map has to be tried.
    folder.Write("copy/kit.map", folder.Read("kit.map"));
    Sound("copy\\a.wav");
    map.LoadFile(Name("copy\\kit.map"));
    EXPECT_EQ(PlayedAt(map, 60), "a");
}

TEST_F(SampleMap, FindsEachSoundOfAMapThatHasMovedInItsOwnFolder) {
    TAudioFileMap& map = NewMap();
    for (const char* kit : {"old/808/", "old/909/"}) folder.Write(std::string(kit) + "notes");
    for (const char* name : {"old\\808\\kick.wav", "old\\909\\kick.wav"}) map.AddSampleFile(Sound(name));
    map.SaveFile(Name("old\\kits.map"));
    map.Clear();
    // Seen from the map, the sounds are still in 808 and 909, which is what tells the two kick.wav
    // apart.
    std::filesystem::rename(folder.native + "/old", folder.native + "/new");
    const MessageBoxes boxes({1});  // Cancel
    map.LoadFile(Name("new\\kits.map"));
    EXPECT_EQ(map.entries[0]->sample->fileName, Name("new\\808\\kick.wav"));
    EXPECT_EQ(map.entries[1]->sample->fileName, Name("new\\909\\kick.wav"));
    EXPECT_TRUE(boxes.shown.empty());

    map.Clear();
    std::filesystem::remove_all(folder.native + "/new/808");
    std::filesystem::remove_all(folder.native + "/new/909");
    // A single kick.wav beside the map could be either of the two, so neither zone may take it.
    Sound("new\\kick.wav");
    map.LoadFile(Name("new\\kits.map"));
    for (const auto& zone : map.entries)
        EXPECT_EQ(zone->sample->loadState, TAudioFileBuf::kNotFound) << "which of them?";
}

// In one folder, some sounds of two kits have got other names. Each is asked for unless it can only be one.
TEST_F(SampleMap, SoundsThatWereCollectedTakeNoOthersPlace) {
    // The order counts, since what is settled first narrows what follows. a/Clap.wav needs no
    // question because Clap.wav is there, but b/Clap.wav does, because that file is then taken.
    const struct {
        std::string before, now;
        bool isAskedFor;
    } sounds[] = {
        {"b/Kick.wav", "Kick (1).wav", true}, {"b/Snare.wav", "Snare (1).wav", true},
        {"a/Kick.wav", "kick.wav", true},     {"a/KICK.WAV", "kick.wav", false},
        {"a/Snare.wav", "Snare.wav", false},  {"a/Clap.wav", "Clap.wav", false},
        {"b/Hat.wav", "Hat.wav", true},       {"b/Tom.wav", "Tom.wav", false},
        {"b/Clap.wav", "Clap (1).wav", true},
    };
    TAudioFileMap& map = NewMap();
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
    folder.Write("all/notes");
    std::string expected, asked;
    for (const auto& sound : sounds) {
        // Saves and adds the sound under its present name, then gives it the old one, so that the
        // stream names paths that do not exist.
        map.AddSampleFile(Sound("all\\" + sound.now))->sample->SetFileName(Name(sound.before));
        if (sound.isAskedFor) expected += sound.before + ";";
    }
    map.Write(file, false);
    map.Clear();
    file.Seek(0);
    map.Read(file, false);
    // Plays the user: finds out which sound the question is about, notes it and picks the file
    // that holds it now.
    const auto previous = platform::SetMessageBoxHandler([&](const platform::MessageBoxRequest& question) {
        for (const auto& sound : sounds) {
            if (question.text.find(sound.before) == std::string::npos) continue;
            asked += sound.before + ";";
            doc.host.chosenFile = Name("all\\" + sound.now);
        }
        return kButtonYes;
    });
    ReportSampleLoadProblems(doc.ensemble);
    // The handler refers to local variables, so it must be gone before they are.
    platform::SetMessageBoxHandler(previous);
    EXPECT_EQ(asked, expected);
    for (size_t i = 0; i < std::size(sounds); ++i)
        EXPECT_EQ(map.entries[i]->sample->fileName.AsOnDisk(), Name("all\\" + sounds[i].now));
}

TEST_F(SampleMap, ASampleThatOneSamplerStoresServesAllUntilThatOneIsDeleted) {
    TAudioFileMap &naming = NewMap(), &storing = NewMap();
    storing.owner->mOptionBits |= TSModul::kStoreSamples;
    naming.AddSampleFile(Sound("a.wav"));
    storing.AddSampleFile(Name("a.wav"));
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 10'000, 0);
    // naming is read back first, before the data that storing brings along. By the time of the
    // report both must be served.
    naming.Write(file, false);
    storing.Write(file, true);
    naming.Clear();
    storing.Clear();
    Name("a.wav").Delete();
    file.Seek(0);
    naming.Read(file, false);
    storing.Read(file, false);
    const MessageBoxes boxes;
    ReportSampleLoadProblems(doc.ensemble);
    EXPECT_TRUE(boxes.shown.empty());
    EXPECT_EQ(PlayedAt(naming, 60), "a");

    const TAudioFileBuf& sample = *naming.entries[0]->sample;
    EXPECT_TRUE(sample.IsDataRecoverable(nullptr));
    // With the storing sampler goes the only stored copy, and undo makes it available again.
    doc.Delete(storing.owner);
    EXPECT_FALSE(sample.IsDataRecoverable(nullptr));
    doc.Undo();
    EXPECT_TRUE(sample.IsDataRecoverable(nullptr));
}

// Whatever a map holds, it is read or refused.
TEST_F(SampleMap, SurvivesDamagedStreams) {
    TAudioFileMap& map = NewMap();
    // Twenty frames keep the stream short, because the map is read three times for each byte of
    // it.
    map.AddSampleFile(Sound("a.wav", 0.5f, 20));
    MemoryFile file;
    file.Create(ZA::GP::IStorage::kReadWrite, 2000, 0);
    TAudioFileBuf::ClearWrittenMarks(doc.ensemble);
    map.Write(file, true);
    const std::string good(reinterpret_cast<const char*>(file.GetBuffer()), file.Tell());
    const MessageBoxes boxes;
    for (size_t at = 0; at < good.size(); ++at) {
        for (const char byte : {'\0', '\x7f', '\xff'}) {
            std::string bad = good;
            bad[at] = byte;
            MemoryFile damaged;
            // Attach gets the memory of bad, which outlives damaged because it is declared first.
            damaged.Attach(ZA::GP::IStorage::kRead, bad.data(), static_cast<int64_t>(bad.size()));
            map.Clear();
            try {
                // Read may succeed or throw a logic_error. Any other exception leaves the loop and
                // fails the test.
                map.Read(damaged, false);
            } catch (const std::logic_error&) {
            }
        }
    }
}

}  // namespace
