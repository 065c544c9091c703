/*
 * Builds AKAI disks in memory, reads them through TAkaiDevice and imports their programs into
 * sample maps. A test describes partitions, volumes and files in image, Insert writes them to a
 * file and selects it as a drive, and Import puts the first program of a volume into a new sampler
 * of doc. A later change to image reaches the device only through another Insert. The tests go
 * from directories and block chains to pitch, loops, stereo, names and saving, and end with random
 * damage.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "akai/AkaiAccess.h"
#include "akai/AkaiDiskAccess.h"
#include "akai/TAkaiDevice.h"
#include "akai/TSampleFilter.h"
#include "gp/Settings.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/files/EnsembleFile.h"
#include "support/AkaiImage.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/TestDocument.h"
#include "tools/MemoryFile.h"
#include "tools/TMessageText.h"

namespace {

using Program = AkaiImage::Program;
using Sample = AkaiImage::Sample;
using Zone = AkaiImage::Zone;

struct AkaiImport : testing::Test {
    AkaiImport() {
        CreateSettingsStore("Product");
        // The device learns of image files from this setting, so the store has to exist first and
        // the value must be there before Insert scans.
        GlobalSettings().WriteString(AkaiDiskAccess::kImagesSetting, folder.native + "/disk.img");
        image.AddPartition().AddVolume("FIRST");
    }
    ~AkaiImport() override {
        GlobalSettings().DeleteValue(AkaiDiskAccess::kImagesSetting);
        DestroySettingsStore();
    }

    AkaiResult Insert() {
        folder.Write("disk.img", image.bytes);
        device.Scan(-1);
        return device.SelectDrive(static_cast<int32_t>(device.GetDrives().size()) - 1);  // behind the machine's own
    }
    // Both must exist: a partition without volumes answers null for its bank, which this would
    // dereference.
    TAkaiBank& Volume(int32_t partition = 0, int32_t volume = 0) {
        return *device.GetPartition(partition)->GetBank(volume);
    }
    // Each call adds a sampler, so maps imported earlier stay in the document and keep their
    // samples alive beside the new one.
    TAudioFileMap& Import(TAkaiBank& bank, const TSampleFilter& filter = {}) {
        TAudioFileMap& map = *doc.Add("Sampler")->mpSampleMap;
        bank.GetProgram(0)->ImportIntoMap(map, folder.Path(), filter);
        map.RebuildGrid();
        map.NotifyOwnerModule();
        return map;
    }
    static std::vector<int16_t> Words(TAkaiBank& bank, const std::string& name) {
        std::vector<int16_t> words;
        const AkaiSampleHeader* header = bank.GetSampleByName(name).GetHeader();
        EXPECT_TRUE(header && ALLoadSample(*header, words) == kAkaiOk) << name;
        return words;
    }
    static std::string Names(const TAudioFileMap& map) {
        // One name for each zone, with a space after it. A sample used by two zones appears twice,
        // and the expected strings end in a space.
        std::string names;
        for (const auto& entry : map.entries) names += entry->sample->fileName.GetBaseName() + " ";
        return names;
    }

    TestFolder folder;
    TestDocument doc;
    AkaiImage image;
    TAkaiDevice device;
};

TEST_F(AkaiImport, FindsPartitionsVolumesAndFiles) {
    image.Add(Sample{"GONE"}).Add(Sample{"KICK 1"}).AddFile("EFFECTS", 'x', "echo").AddFile("SETUP", 0xED, "multi");
    image.Add(Program{"KIT #+-.", {{0, 127, {{"KICK 1"}}}}}).AddFile("CUES", 0xE8, "1 2 3").Add(Sample{"LAST"});
    // Deletes the first sample and the second volume, which leaves unused places in both
    // directories: FIRST counts two samples, and EMPTY moves up to index 1.
    image.DeleteFile(0).AddVolume("GONE").AddVolume("EMPTY").DeleteVolume(1);
    image.AddPartition().AddPartition().AddVolume("LATE").Add(Sample{.name = "OLD", .words = {4, 5, 6}, .start = 1});
    // From here on files are written in the other format, so the volume LATE holds one of each.
    image.isS3000 = true;
    image.Add(Sample{"NEW", {1, 2, 3}});
    image.AddPartition();
    image.bytes.resize(image.partition);  // the last one is cut off
    ASSERT_EQ(Insert(), kAkaiOk);

    EXPECT_EQ(device.GetDriveName(device.GetSelectedDrive()), "HD disk.img");
    EXPECT_EQ(device.GetPartitionCount(), 3);
    EXPECT_EQ(device.GetPartition(0)->GetVolumeCount(), 2);
    EXPECT_EQ(Volume(0, 1).GetInfo().name, "EMPTY");
    // A partition without volumes still counts, or LATE wouldn't be found at index 2.
    EXPECT_EQ(device.GetPartition(1)->GetBank(0), nullptr);
    EXPECT_EQ(Volume().GetInfo().numSamples, 2);
    EXPECT_EQ(Volume().GetSample(0)->GetDisplayName(), "KICK_1");
    EXPECT_EQ(Volume().GetSample(1)->GetDisplayName(), "LAST");
    EXPECT_EQ(Volume().GetProgram(0)->GetName(), "KIT #+-.");
    EXPECT_EQ(Words(Volume(2), "NEW"), (std::vector<int16_t>{1, 2, 3}));
    // The sample starts at word 1, so the 4 before it isn't loaded.
    EXPECT_EQ(Words(Volume(2), "OLD"), (std::vector<int16_t>{5, 6}));

    for (size_t i = 1; i <= 5; ++i) {
        // The damage adds up, since image keeps the earlier changes: four wrong bytes are still
        // accepted, the fifth makes the disk unknown.
        image.bytes[20 * i] ^= 1;
        EXPECT_EQ(Insert(), i <= 4 ? kAkaiOk : kAkaiNoMedia) << i << " wrong bytes in the signature";
    }
}

TEST_F(AkaiImport, FindsEverythingOnAFullDisk) {
    image.AddPartition(800);
    for (int32_t i = 1; i <= 98; ++i) image.AddVolume("V" + std::to_string(i));
    const auto fill = [&](int32_t count) {
        // Each sample holds its own number as its single word, so a mixed-up directory entry shows
        // in the sound.
        for (int32_t i = 1; i <= count; ++i) image.Add(Sample{"S" + std::to_string(i), {int16_t(i)}});
    };
    image.AddVolume("S1000");
    fill(126);
    image.DeleteVolume(0).isS3000 = true;  // whose place is the first half of the next directory
    image.AddVolume("S3000").AddVolume("THE LAST");
    // The directory of S3000 takes two blocks, number 3 and the one chained to it, and the files
    // have to be entered in both.
    image.directory = {3, image.GetNext(3)};
    fill(510);
    ASSERT_EQ(Insert(), kAkaiOk);

    ASSERT_EQ(device.GetPartition(1)->GetVolumeCount(), 100);
    EXPECT_EQ(Volume(1, 0).GetInfo().name, "S3000");
    EXPECT_EQ(Volume(1, 99).GetInfo().name, "THE LAST");
    // V1 is gone and S3000 sits in its place at index 0, so S1000 keeps index 98 behind V2 to V98.
    for (const auto& [volume, count] : {std::pair{98, 126}, {0, 510}}) {
        ASSERT_EQ(Volume(1, volume).GetInfo().numSamples, count);
        for (int32_t i = 1; i <= count; ++i)
            ASSERT_EQ(Words(Volume(1, volume), "S" + std::to_string(i)), std::vector<int16_t>{int16_t(i)});
    }
}

// A hard disk that has been worked with: what is new fills the gaps.
TEST_F(AkaiImport, FollowsFilesFromBlockToBlock) {
    std::vector<int16_t> ramp(20000);
    std::iota(ramp.begin(), ramp.end(), 0);
    Program big = {"BIG", {}};
    // One keygroup for each of 60 keys makes the program long, and all of them use the same
    // sample.
    for (uint8_t key = 0; key < 60; ++key) big.groups.push_back({key, key, {{"LONG"}}});
    for (const bool isS3000 : {false, true}) {
        image.isS3000 = isS3000;
        image.AddPartition().AddVolume("USED");
        for (const char* name : {"A", "B", "C", "D", "E"}) image.Add(Sample{name});
        // The numbers are places in the directory, which don't move up: A, C and D go and B and E
        // stay. The program and the long sample then have to use the freed blocks, so their chains
        // jump.
        image.DeleteFile(0).DeleteFile(2).Add(big).DeleteFile(3).Add(Sample{"LONG", ramp});
    }
    ASSERT_EQ(Insert(), kAkaiOk);
    for (const int32_t partition : {1, 2}) {
        EXPECT_EQ(Words(Volume(partition), "LONG"), ramp);
        // E lies among the reused blocks and must not have been overwritten.
        EXPECT_EQ(Words(Volume(partition), "E"), Sample().words);
        const TAudioFileMap& map = Import(Volume(partition));
        ASSERT_EQ(map.GetCount(), 60);
        EXPECT_EQ(map.GetEntry(59)->lowKey, 59);
    }

    const std::string sound = image.bytes;
    // The file added last is LONG in partition 2. Its block number is counted from the start of
    // the partition, as in the table of next blocks.
    const size_t first = (image.file - image.partition) / AkaiImage::kBlock, second = image.GetNext(first);
    // Bad successors for the second block: first and second make the chain run in circles, and
    // kFileEnd ends it too early. Each has to end in a failure, not in an endless loop or a
    // shortened sample.
    for (const size_t next : {size_t{0}, size_t{2}, first, second, size_t{40}, size_t{AkaiImage::kFileEnd}}) {
        image.bytes = sound;
        image.SetNext(second, next);
        Insert();
        const MessageBoxes boxes({kButtonOk});
        EXPECT_TRUE(Import(Volume(2)).IsEmpty()) << next;
        EXPECT_EQ(boxes.shown.size(), 1u) << "asked once, not for each key";
        EXPECT_TRUE(boxes.LastText().starts_with("Failure while reading AKAI-Sample data of sample LONG."));
    }
}

TEST_F(AkaiImport, PlaysTheRightSampleAtItsPitchOnEveryKey) {
    constexpr int32_t kNoteOn = 1;
    // Key 69 is 440 Hz, and twelve keys double the frequency.
    const auto hertz = [](double key) { return 440 * std::exp2((key - 69) / 12); };
    image.isS3000 = true;
    // The second was recorded at half the rate, which its header makes up for.
    image.Add(Sample{"LOW", AkaiImage::Sine(44100 / hertz(48), 40000, 8000), 48});
    // The tuning of -12 is the rate's own offset, 12 * log2(22050 / 44100), so the note still
    // sounds at key 72. The amplitude, twice that of LOW, tells later which of the two is heard.
    image.Add(Sample{"HIGH", AkaiImage::Sine(22050 / hertz(72), 40000, 16000), 72, 0, {}, 22050, -12});
    image.Add(Program{
        "PIANO", {{36, 59, {{"LOW"}}}, {60, 84, {{"HIGH"}}}, {86, 90, {{.sample = "LOW", .constantPitch = true}}}}});
    ASSERT_EQ(Insert(), kAkaiOk);
    TSModul* sampler = Import(Volume()).owner;
    // The samples exist only in the document, so they have to be stored in the ensemble for the
    // copies opened below to play.
    sampler->mOptionBits |= TSModul::kStoreSamples;
    TSModul* gate = doc.Add(ModuleType::kGate);
    doc.Wire(doc.Add(ModuleType::kNotePitch), 0, sampler, 0);
    for (const int32_t input : {1, 2}) doc.Wire(gate, 0, sampler, input);  // trigger and level
    doc.Wire(sampler, 0, doc.Add("Audio Out"), 0);
    MemoryFile saved;
    saved.Create(MemoryFile::kReadWrite, 1024, 1);
    WriteEnsemble(doc.ensemble, saved);

    for (int32_t key = 35; key <= 91; ++key) {
        TestDocument opened;
        // A fresh copy for each key, so that no earlier note is still sounding.
        opened.ensemble.Clear();
        saved.Seek(0);
        ReadEnsemble(opened.ensemble, saved);
        opened.ensemble.UpdateModulesFull();
        opened.Play(64);
        opened.ensemble.DispatchMidiIn(0, kNoteOn, 0, key, 127, kGuiContext);
        const std::vector<float> sound = opened.Play(8820);
        const bool isConstant = key >= 86 && key <= 90;
        // Keys 35, 85 and 91 lie outside the three groups and have to stay silent.
        const float level = key >= 60 && key <= 84 ? 16000 : isConstant || (key >= 36 && key < 60) ? 8000 : 0;
        EXPECT_NEAR(*std::max_element(sound.begin(), sound.end()) * 32767, level, 200) << key;
        std::vector<double> rises;
        for (size_t i = 100; i < sound.size(); ++i)
            if (sound[i - 1] < 0 && sound[i] >= 0) rises.push_back(i - sound[i] / (sound[i] - sound[i - 1]));
        if (level == 0 || rises.empty()) continue;
        // Whole periods divided by the time they take give the frequency; 0.001 allows less than
        // two hundredths of a semitone. With constant pitch each key sounds like key 48.
        EXPECT_NEAR(44100 * (rises.size() - 1) / (rises.back() - rises[0]) / hertz(isConstant ? 48 : key), 1, 0.001)
            << key;
    }
}

TEST_F(AkaiImport, TakesOverTuningsLoopsAndModes) {
    // A loop is given as its last frame and its length: 1999 and 100 become 1900 to 2000, with the
    // end excluded. Lengths are rounded, so 20.5 starts at 979 and 20.49 at 980. The zone's play
    // mode outranks the sample's: the fourth case turns a loop on, the fifth turns one off. 32000
    // Hz has its own offset, 12 * log2(32000 / 44100) = -5.55, which leaves no tuning.
    const struct {
        Sample sample;
        Zone zone;
        double tuning;
        bool loopOn, loopInRelease;
        int32_t loopStart, loopEnd;
    } cases[] = {
        {{.loops = {{1999, 100}}}, {.tuning = 0.5}, 0.5, true, true, 1900, 2000},
        {{.loops = {{999, 20.5}}, .tuning = 1.99, .playMode = 1}, {.tuning = -0.07}, 1.92, true, false, 979, 1000},
        {{.loops = {{999, 20.49}}, .playMode = 2}, {.tuning = -50}, -50, false, false, 980, 1000},
        {{.loops = {{999, 20}}, .playMode = 3}, {.playMode = 1}, 0, true, true, 980, 1000},
        {{.loops = {{999, 20}}, .playMode = 0}, {.playMode = 4}, 0, false, false, 980, 1000},
        {{.rate = 32000, .tuning = -5.55}, {}, 0, false, true, 0, 0},
        {{.rate = 0, .tuning = 0.99}, {}, 0.99, false, true, 0, 0},
    };
    Program all = {"ALL", {}};
    for (uint8_t key = 0; const auto& c : cases) {
        Sample sample = c.sample;
        Zone zone = c.zone;
        zone.sample = sample.name = "S" + std::to_string(key);
        image.Add(sample);
        // The position in the table is the key and also the sample's name, so each case can be
        // looked up by its key.
        all.groups.push_back({key, key, {zone}});
        ++key;
    }
    image.Add(all);
    ASSERT_EQ(Insert(), kAkaiOk);
    const TAudioFileMap& map = Import(Volume());
    for (int32_t key = 0; const auto& c : cases) {
        const TAudioFileMapEntry& entry = *map.EntryForKeyVelocity(key, 100);
        EXPECT_NEAR(entry.transpose + entry.tune, c.tuning, 0.005) << key;
        // Whole semitones go to transpose and the rest to tune: 1.92 is 2 and -0.08.
        EXPECT_LE(std::abs(entry.tune), 0.5) << key;
        EXPECT_EQ(std::tuple(entry.loopOn, entry.loopInRelease, entry.loopStart, entry.loopEnd),
                  std::tuple(c.loopOn, c.loopInRelease, c.loopStart, c.loopEnd))
            << key;
        ++key;
    }
}

TEST_F(AkaiImport, TakesOverZonesAndStereoPairs) {
    // The first loop has 0 as its third value and is passed over. The second ends at 1000 + 1 -
    // 100 = 901, counted from the sample's start, and begins 200 earlier at 701. The first would
    // begin at 701 too, so the end tells them apart.
    image.Add(Sample{.name = "SOFT", .start = 100, .loops = {{1064, 264, 0}, {1000, 200}}});
    // The length wraps around 32 bits: 101 less 2^32 - 10 is 111, behind the loop's end at 101.
    // The loop is then expected to reach to the end of the sample, 2000.
    image.Add(Sample{.name = "LOUD", .loops = {{100, UINT32_MAX - 9}}, .rate = 0});
    image.Add(Sample{"STRINGS   -L", {100, 100}}).Add(Sample{"STRINGS   -R", {-200, -200, -200}});
    image.Add(Program{"ALL",
                      {{0, 59, {{"SOFT", 0, 63, -25, 1}, {"LOUD", 64, 255, 127, 3}, {"MISSING", 0, 0}}},
                       {60, 200, {{"STRINGS   -R", 0, 127, 50}, {""}, {"STRINGS   -L", 0, 127, -50}}}}});
    ASSERT_EQ(Insert(), kAkaiOk);
    const TAudioFileMap& map = Import(Volume());
    // The missing sample and the zone without a name are left out, and the two halves become one
    // entry.
    ASSERT_EQ(Names(map), "SOFT LOUD STRINGS___ ");

    const TAudioFileMapEntry& soft = *map.EntryForKeyVelocity(59, 63);
    EXPECT_EQ(std::tuple(soft.loopStart, soft.loopEnd, soft.sampleEnd), std::tuple(701, 901, 1900));
    // A pan of 50 is the full width, so -25 gives -0.5, and the 127 of the other zone is limited
    // to 1.
    EXPECT_EQ(std::tuple(soft.pan, soft.rootKey), std::tuple(-0.5f, 60));
    const TAudioFileMapEntry& loud = *map.EntryForKeyVelocity(59, 64);
    EXPECT_EQ(std::tuple(loud.loopStart, loud.loopEnd), std::tuple(111, 2000));
    EXPECT_EQ(std::tuple(loud.highVelocity, loud.pan, loud.rootKey, loud.GetSampleRate()),
              std::tuple(127, 1, 60, 44100));
    const TAudioFileMapEntry& strings = *map.EntryForKeyVelocity(127, 1);
    const TAudioBuf& both = *strings.sample->buffer;
    // The pair is as long as its longer half, and its zones' pans of 50 and -50 end in the middle.
    // Key 200 is limited to 127.
    EXPECT_EQ(std::tuple(both.channelCount, both.length, strings.pan, strings.highKey), std::tuple(2, 3, 0, 127));
    // Left comes first although the program names the right half first, and its missing third
    // frame is silence.
    EXPECT_TRUE(both.GetSample(1, 0) > 0 && both.GetSample(2, 0) == 0 && both.GetSample(2, 1) < 0);

    EXPECT_EQ(Names(Import(Volume(), {.minVelocity = 64, .names = TSampleFilter::kNoHalves})), "LOUD ");
    EXPECT_EQ(Names(Import(Volume(), {.minKey = 60})), "STRINGS___ ");
    EXPECT_EQ(Names(Import(Volume(), {.names = TSampleFilter::kRightHalves})), "");

    // The program is the last file, in records of 150 bytes with its header first, so this is the
    // start of its second keygroup. The first one is still imported.
    image.Put(image.file + 2 * 150, 0, 1);  // the second record is no keygroup
    Insert();
    EXPECT_EQ(Names(Import(Volume())), "SOFT LOUD ");
}

TEST_F(AkaiImport, SharesANameOnlyWithTheSameSound) {
    const Program kit = {"KIT", {{0, 60, {{"KICK 1.5"}}}, {61, 127, {{"KICK 1.5"}}}}};
    image.Add(Sample{"KICK 1.5", {1, 2}}).Add(kit).AddVolume("SECOND").Add(Sample{"KICK 1.5", {3, 4}}).Add(kit);
    // The file takes the name ending in _2, so the second sound has to go on to _3.
    folder.Write("KICK_1.5_2.wav", "a document would play this in its place");
    ASSERT_EQ(Insert(), kAkaiOk);
    EXPECT_EQ(Names(Import(Volume(0, 0))), "KICK_1.5 KICK_1.5 ");
    EXPECT_EQ(Names(Import(Volume(0, 1))), "KICK_1.5_3 KICK_1.5_3 ");
    // The same sound is recognised under the name it got before and isn't added again, which
    // leaves two buffers in all.
    EXPECT_EQ(Names(Import(Volume(0, 1))), "KICK_1.5_3 KICK_1.5_3 ");
    EXPECT_EQ(doc.ensemble.mSampleBuffers.size(), 2u);
}

TEST_F(AkaiImport, IsNotLostBySavingUnlessTheUserWasTold) {
    image.Add(Sample{"KICK"}).Add(Sample{"SNARE"}).Add(Program{"KIT", {{36, 36, {{"KICK"}}}, {38, 38, {{"SNARE"}}}}});
    ASSERT_EQ(Insert(), kAkaiOk);
    Import(Volume());
    TSModul* second = Import(Volume()).owner;
    const MessageBoxes boxes({kButtonCancel});
    EXPECT_FALSE(doc.ensemble.ConfirmSampleMapStorage(nullptr));
    EXPECT_TRUE(
        boxes.LastText().ends_with("There is no sound file for the sample KICK and 1 more. If you choose 'No', they "
                                   "will be missing when the file is opened again."));

    second->mOptionBits |= TSModul::kStoreSamples;  // which serves the first one too
    // Both maps share their samples, so storing them once is enough and no further question is
    // asked.
    EXPECT_TRUE(doc.ensemble.ConfirmSampleMapStorage(nullptr));
    MemoryFile saved;
    saved.Create(MemoryFile::kReadWrite, 1024, 1);
    WriteEnsemble(doc.ensemble, saved);
    saved.Seek(0);
    doc.ensemble.Clear();
    ReadEnsemble(doc.ensemble, saved);
    EXPECT_EQ(boxes.shown.size(), 1u) << boxes.LastText();
    // The first sampler doesn't store samples itself, yet finds the ones stored by the second.
    EXPECT_EQ(doc.Root()->mppChild[0]->mpSampleMap->EntryForKeyVelocity(38, 100)->sample->buffer->length, 2000);
    EXPECT_EQ(doc.ensemble.mSampleBuffers.size(), 2u);
}

TEST_F(AkaiImport, SurvivesAnyDamage) {
    const MessageBoxes boxes;
    // Offsets where damage can do harm: directories, the table of blocks, file entries, and the
    // headers of samples, program and zones.
    std::vector<size_t> places = {AkaiImage::kVolumes, AkaiImage::kNextBlocks, 2 * AkaiImage::kBlock + 1280,
                                  image.EntryByte(0, 0), image.EntryByte(2, 0)};
    for (const char* name : {"PAD       -L", "PAD       -R"}) {
        image.Add(Sample{.name = name, .loops = {{1000, 200}}});
        places.insert(places.end(), {image.file, image.file + 100});
    }
    image.Add(Program{"PAD", {{0, 127, {{"PAD       -L"}, {"PAD       -R"}}}}});
    places.insert(places.end(), {image.file, image.file + 150, image.file + 184});
    image.bytes.resize(image.file + AkaiImage::kBlock);
    const std::string sound = image.bytes;
    TAudioFileMap& map = *doc.Add("Sampler")->mpSampleMap;
    // A fixed seed, so that a round named in a failure can be run again with the same build.
    std::mt19937 random(1);
    int32_t zones = 0;
    for (int32_t round = 0; round < 1500; ++round) {
        image.bytes = sound;
        for (int32_t i = 0; i < 3; ++i)
            image.Put(places[random() % places.size()] + random() % 48, random() % 2 ? random() : 0xFF, 1);
        if (round % 10 == 0) image.bytes.resize(random() % sound.size());
        // A disk that is refused, or has lost its partition or volume, counts as handled.
        if (Insert() != kAkaiOk || !device.GetPartition(0) || !device.GetPartition(0)->GetBank(0)) continue;
        try {
            Volume().GetProgram(0)->ImportIntoMap(map, folder.Path(), {});
        } catch (const std::runtime_error&) {
        }
        for (const auto& zone : map.entries) {
            ++zones;
            // These bounds must hold whatever the headers said, or playing the loop would read
            // outside the buffer.
            ASSERT_TRUE(0 <= zone->loopStart && zone->loopStart <= zone->loopEnd) << round;
            ASSERT_TRUE(zone->loopEnd <= zone->sample->buffer->length && std::isfinite(zone->pitchFactor)) << round;
        }
        map.Clear();
    }
    // Makes sure that enough rounds got as far as zones, as the checks above pass on an empty map.
    EXPECT_GT(zones, 100);
}

}  // namespace
