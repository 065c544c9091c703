// Sounds, tables and pictures that other programs write anew, shorten and delete while documents use them.
#include <gtest/gtest.h>

#include <random>

#include "gp/FileStream.h"
#include "media/files/TAudioFile.h"
#include "media/files/THDStreaming.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TRecordBuffer.h"
#include "media/tables/TArrayModParams.h"
#include "media/tables/TRealArray.h"
#include "media/tables/TableStep.h"
#include "model/instruments/CommandManager.h"
#include "model/records/ICtrlData.h"
#include "model/records/SkinableViewData.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/sound/HeardDocument.h"

namespace {

using ZA::GP::FileName;

// Plays a user and another program that work on the same folder, in an order that depends only on
// the seed. Step does one random thing, outside remembers the bytes that the other program wrote,
// and DescribeStored puts into words what the document must keep by itself. The tests compare the
// folder with outside and the descriptions from before and after opening.
struct UsersFiles {
    explicit UsersFiles(uint32_t seed) : random(seed) {
        // The kinds have to be known before any file is picked, because SetKindFromExtension looks
        // them up by the ending.
        RegisterStandardFileKinds();
        const auto scope = BeginFileKindScope();
        RegisterFileKind("Table File", "Table Files", "ztf");
        RegisterFileKind("Text File", "Text Files", "txt");
        EndFileKindScope(scope);
        for (const int32_t type : {ModuleType::kSampler, ModuleType::kSamplerLoop, ModuleType::kAudioTable,
                                   ModuleType::kEventTable, ModuleType::kMonoTape, ModuleType::kFader})
            doc.Add(type);
    }
    ~UsersFiles() { UnregisterFileKinds(); }

    // Gives a number from 0 to count - 1, so !Pick(8) is true about once in eight times. The count
    // must not be 0, as it is the divisor.
    int32_t Pick(int32_t count) { return static_cast<int32_t>(random() % count); }
    FileName PickFile(std::initializer_list<const char*> names) {
        FileName file(folder.Path(names.begin()[Pick(static_cast<int32_t>(names.size()))]));
        file.SetKindFromExtension();
        return file;
    }
    // Two of the names differ only in case, so a mix-up of such files would show as changed bytes
    // or a wrong sound.
    FileName PickSound() { return PickFile({"a.wav", "b.wav", "A.wav"}); }

    // The files of some sounds: each is written only once, since that waits for the disk.
    static const std::vector<std::string>& GetSounds() {
        // Only the bytes are kept for the whole run; the folder they were made in goes when this
        // first call returns.
        static std::vector<std::string> made;
        if (!made.empty()) return made;
        const TestFolder folder;
        FileName file(folder.Path("made.wav"));
        file.SetKindFromExtension();
        for (int32_t n = 0; n < 10; ++n) {  // two of each length, which differ on the right only
            // The division comes first, so n = 4 and n = 5 both give 1 + 2 * 12 = 25 frames. The
            // left channel depends on the length alone and the right one on n, so the two can be
            // told apart only by the right channel.
            const int32_t length = 1 + n / 2 * 12;
            TAudioBuf samples(true, false, 32, 2, 44100, length, 0);
            for (int32_t i = 0; i < length; ++i) {
                samples.SetSample(i, static_cast<float>((i + length) % 9) / 10, 0);
                samples.SetSample(i, static_cast<float>(n) / 10, 1);
            }
            TAudioFile::Save(file, samples, {.loopEnd = length % 4 ? length : 0});
            made.push_back(folder.Read("made.wav"));
        }
        return made;
    }

    // ---- What another program does

    void WriteFromOutside() {
        const FileName file = PickFile({"a.wav", "b.wav", "A.wav", "a.txt", "A.txt", "a.bmp"});
        const std::string name = file.GetFileName();
        // The entry goes together with the file. If the file isn't written again, which happens
        // once in five times, there is nothing to compare and the document has to cope with its
        // absence.
        outside.erase(name);
        std::remove((folder.native + '/' + name).c_str());  // not one whose letters differ in case
        const int32_t length = 1 + Pick(50);
        if (!Pick(5)) return;
        if (name.ends_with("wav")) {
            const std::vector<std::string>& sounds = GetSounds();
            folder.Write(name, sounds[Pick(static_cast<int32_t>(sounds.size()))]);
        } else if (name.ends_with("txt")) {
            std::string numbers;
            for (int32_t i = 0; i < length; ++i) numbers += std::to_string(Pick(100)) + ' ';
            folder.Write(name, numbers);
        } else {
            // Every pixel byte has the same random value. Byte 22 takes the height, which is at
            // most 50 and so fits into one char.
            std::string bitmap(54 + 4 * length, static_cast<char>(Pick(256)));
            const std::string header{'B', 'M', 0, 0, 0, 0, 0, 0, 0, 0, 54, 0,  0, 0, 40, 0, 0,
                                     0,   1,   0, 0, 0, 0, 0, 0, 0, 1, 0,  32, 0, 0, 0,  0, 0};
            bitmap.replace(0, header.size(), header);
            bitmap[22] = static_cast<char>(length);
            folder.Write(name, bitmap);
        }
        // From now on the program must leave these bytes alone, until this function writes or
        // deletes the file again.
        outside[name] = folder.Read(name);
    }

    // ---- What the user does

    void UseSampler(TSModul& sampler) {
        TAudioFileMap& map = *sampler.mpSampleMap;
        // Without zones this is null. Replacing a sample is tried even then, while setting a loop
        // needs a zone.
        TAudioFileMapEntry* const zone = map.IsEmpty() ? nullptr : map.GetEntry(Pick(map.GetCount()));
        // Every case has to end with break, since a return would leave the edit open and EndEdit
        // uncalled.
        map.BeginEdit();
        switch (Pick(6)) {
            case 0: sampler.mOptionBits ^= TSModul::kStoreSamples; break;
            case 1: map.ReloadSamples(false); break;
            case 2: sampler.SamplerReplaceSample(PickSound(), zone); break;
            case 3:
                // The start is 0 to 19 and the end 20 to 49, so the loop is never reversed, but it
                // can reach past the end of a short sound.
                if (zone) zone->SetLoop(Pick(20), 20 + Pick(30));
                break;
            case 4: map.Clear(); break;
            default: sampler.SamplerAddSample(PickSound());
        }
        map.EndEdit("Edit");
    }

    void UseTable(TSModul& module) {
        TRealArray* const table = module.mpTable;
        // Any of these files may be missing at this moment, so failed loads are part of what is
        // tried.
        const FileName file = PickFile({"a.txt", "A.txt", "a.wav", "drawn.ztf"});
        // The switch below needs a table, so a module without one always loads.
        if (!table || !Pick(4)) {
            TRealArray::LoadForModule(file, &module);
            return;
        }
        switch (Pick(8)) {
            case 0: module.mpArrayParams->Undo(); break;
            case 1: module.mpArrayParams->ReleaseTable(); break;
            case 2: table->AppendRows(file); break;
            case 3: table->Reload(&module); break;
            // Only names that WriteFromOutside never uses are saved to; otherwise a proper save
            // would look like damage to someone else's file.
            case 4: table->SaveToFile(PickFile({"drawn.ztf", "other.ztf"})); break;
            case 5: module.mpArrayParams->backupData = Pick(2); break;
            default: {
                // The step must live until the cells are filled, so that the change happens within
                // it. Drawing has two of the eight numbers, 6 and 7.
                const TableStep step(*table, "Draw");
                table->Fill(static_cast<float>(Pick(100)), 0, 1, 0, 1);
            }
        }
    }

    void UseTape(TSModul& module) {
        TRecordBuffer& tape = *module.mpRecBuffer;
        switch (Pick(4)) {
            case 0: tape.SetOnDisk(!tape.isOnDisk); break;
            case 1: module.TapedeckLoadAudioFile(PickSound()); break;
            default: {  // as the deck does
                if (!tape.isOnDisk) break;
                module.mpStreaming->CloseJob(true);
                // The recording goes to the tape's own file name. If that were still a sound
                // loaded from outside, the comparison of the bytes would show it.
                module.mpStreaming->StartRecording(tape.fileName, 16, 1, 44100, true);
                module.mpStreaming->StopRecording(true);
            }
        }
    }

    void UsePicture(TSModul& fader) {
        ZA::GP::FileStream stream;
        auto picture = std::make_unique<ZA::UIA::Picture>();
        if (!stream.Open(PickFile({"a.bmp"}), ZA::GP::IStorage::kRead) || !picture->ReadBmp(stream)) return;
        UserPictureRef loaded;
        // The reference holds the picture until the fader's view has been given its number.
        loaded.Take(GetUserPictures().Add(std::move(picture), "a"));
        ViewOf(fader).SetPictureId(loaded.GetId());
    }
    static SkinableViewData& ViewOf(const TSModul& fader) {
        // The cast to a reference throws if the view is of another class, so a wrong view ends the
        // test instead of giving a null pointer.
        return dynamic_cast<SkinableViewData&>(*fader.mpCtrlData->GetViewData(1));
    }

    // About a third of the steps belong to the other program. The rest undo, redo, duplicate or
    // use one module.
    void Step() {
        if (!Pick(3)) return WriteFromOutside();
        CommandManager& history = *doc.ensemble.mCommandManager;
        // Undoing may remove the module picked here, so the steps through the history return at
        // once and don't touch it again.
        TSModul* const module = doc.Root()->mppChild[Pick(doc.Root()->mNumChildren)];
        if (!Pick(8) && history.CanUndo()) return doc.Undo();
        if (!Pick(8) && history.CanRedo()) return doc.Redo();
        // The limit of 20 children keeps the document small over hundreds of steps.
        if (!Pick(8) && doc.Root()->mNumChildren < 20 && module->mType != ModuleType::kAudioOut)
            return doc.Duplicate(module);
        if (module->mpSampleMap) UseSampler(*module);
        if (module->mpArrayParams) UseTable(*module);
        if (module->mpRecBuffer) UseTape(*module);
        if (module->mType == ModuleType::kFader) UsePicture(*module);
    }

    // Zones without a sound may have one when the document is opened again.
    void RemoveMissingSamples() {
        for (int32_t i = 0; i < doc.Root()->mNumChildren; ++i) {
            TAudioFileMap* const map = doc.Root()->mppChild[i]->mpSampleMap;
            if (!map) continue;
            // The assignment also deselects the zones that have their sound, so an earlier
            // selection doesn't get them removed too.
            for (const auto& zone : map->entries) zone->selected = zone->sample->location == TAudioFileBuf::kNoData;
            map->RemoveSamples(true);
        }
    }

    // Samples and tables that several modules share are there for all of them when one stores them.
    bool IsStored(const TAudioFileBuf& sample) {
        return std::ranges::any_of(sample.clients, [&](const TAudioFileMapEntry* client) {
            const TSModul* const owner = client->map->owner;
            // Clients outside the root don't count, since their settings are not saved with the
            // document. If a sampler that doesn't store shares a sample with one that does, the
            // sample counts as stored for both.
            return doc.Root()->IndexOfChild(owner) >= 0 && owner->mOptionBits & TSModul::kStoreSamples;
        });
    }
    bool IsStored(const TRealArray& table) {
        // Cells that no file could give back count as stored whatever the modules have chosen. For
        // the others, one module in the document with backupData is enough.
        return table.unsaved || table.changed || !table.HasItsFile() ||
               std::ranges::any_of(table.clients, [&](const TSModul* client) {
                   return doc.Root()->IndexOfChild(client) >= 0 && client->mpArrayParams->backupData;
               });
    }

    // What the document itself holds: it opens as it was, whatever has become of the files.
    std::string DescribeStored() {
        std::string text;
        for (int32_t i = 0; i < doc.Root()->mNumChildren; ++i) {
            const TSModul& module = *doc.Root()->mppChild[i];
            const auto add = [&](float value) { text += std::to_string(value) + ' '; };
            // Each module has its own line with its index, so a failed comparison shows which one
            // differs.
            text += "\n" + std::to_string(i) + ": ";
            if (module.mpSampleMap) {
                for (const auto& zone : module.mpSampleMap->entries) {
                    const TAudioFileBuf& sample = *zone->sample;
                    // What is left out here depends on the files and may rightly change when they
                    // do.
                    if (!IsStored(sample)) continue;
                    for (int32_t frame = 0; frame < sample.buffer->length; ++frame)
                        for (int32_t c = 0; c < sample.buffer->channelCount; ++c)
                            add(sample.buffer->GetSample(frame, c));
                    text += std::to_string(zone->loopStart) + "-" + std::to_string(zone->loopEnd) + "; ";
                }
            }
            if (module.mpTable && IsStored(*module.mpTable))
                for (const float cell : module.mpTable->data) add(cell);
            if (module.mType != ModuleType::kFader) continue;
            // Faders without a picture add nothing. The height and the first pixel are enough to
            // tell the pictures of WriteFromOutside apart.
            if (const auto* picture = GetUserPictures().Find(ViewOf(module).GetPictureId()))
                text += std::to_string(picture->picture->height) + " x " + std::to_string(picture->picture->pixels[0]);
        }
        return text;
    }

    MessageBoxes boxes;
    TestFolder folder;
    // Declared after the folder, so it is destroyed first and lets go of its files before the
    // folder is removed.
    HeardDocument doc;
    std::mt19937 random;
    std::map<std::string, std::string> outside;  // the files that the program didn't make, and their bytes
};

}  // namespace

TEST(UsersFiles, AreNotNeededByThoseWhoShareThemWithAModuleThatStoresThem) {
    UsersFiles use(1);
    // Looks the module up anew each time, as those from before Open are not to be used after it.
    const auto find = [&](int32_t type) { return use.doc.Root()->FindByType(type); };
    use.folder.Write("a.wav", UsersFiles::GetSounds().back());
    const FileName file = use.PickFile({"a.wav"});
    for (const int32_t type : {ModuleType::kSampler, ModuleType::kSamplerLoop}) find(type)->SamplerAddSample(file);
    // Of the two samplers only this one stores the sample; of the two tables, only the event table
    // keeps its backup.
    find(ModuleType::kSamplerLoop)->mOptionBits |= TSModul::kStoreSamples;
    for (const int32_t type : {ModuleType::kAudioTable, ModuleType::kEventTable})
        TRealArray::LoadForModule(file, find(type));
    find(ModuleType::kAudioTable)->mpArrayParams->backupData = false;
    const std::string before = use.DescribeStored();
    const std::string bytes = use.doc.Save();
    // With the file gone, the modules that don't store can get their data only through the ones
    // that do.
    file.Delete();
    use.doc.Open(bytes);
    EXPECT_EQ(use.DescribeStored(), before);
    // Getting the cells from the other module's backup must not switch on the backup of this one.
    EXPECT_FALSE(find(ModuleType::kAudioTable)->mpArrayParams->backupData);
}

TEST(UsersFiles, StayAsTheyAreAndDocumentsKeepWhatTheyStore) {
    for (uint32_t seed = 1; seed <= 6; ++seed) {
        UsersFiles use(seed);
        for (int32_t i = 0; i < 400; ++i) {
            use.Step();
            // Checked after each step, so a failure names the very step that changed a file.
            for (const auto& [name, bytes] : use.outside)
                ASSERT_EQ(use.folder.Read(name), bytes) << name << ", seed " << seed << ", step " << i;
            // Opening again is tried at steps 0, 20, 40 and so on, 20 times for each seed.
            if (i % 20) continue;
            // This and the confirmation below change what the document stores, so both must come
            // before it is described and saved.
            use.RemoveMissingSamples();
            use.doc.ensemble.ConfirmSampleMapStorage(nullptr);  // the user keeps what no file has
            const std::string before = use.DescribeStored();
            const std::string bytes = use.doc.Save();
            // None to three files change between saving and opening, which must make no difference
            // to what is stored.
            for (int32_t k = use.Pick(4); k > 0; --k) use.WriteFromOutside();
            use.doc.Open(bytes);
            ASSERT_EQ(use.DescribeStored(), before) << "seed " << seed << ", step " << i;
        }
    }
}
