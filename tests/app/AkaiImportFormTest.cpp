/*
 * Plays a user in the AKAI import dialog and checks what arrives in the sample map of a document.
 * The fixture builds a small disk image, writes it to the test folder and names it in a setting,
 * where the dialog finds it. Use() runs the dialog with a script that clicks controls by their
 * ids; the lists, the status label and the message boxes tell what happened. The map outlives the
 * dialog, so it can be inspected afterwards and filled again by a second one.
 */
#include "app/akai/AkaiImportForm.h"

#include "akai/AkaiDiskAccess.h"
#include "gp/Settings.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "platform/Drives.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/lists/ListControl.h"
#include "support/AkaiImage.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/TestForms.h"
#include "support/sound/TestDocument.h"

namespace {

struct AkaiDialog : FormsTest {
    using enum AkaiImportForm::ControlId;

    AkaiDialog() {
        CreateSettingsStore("Product");
        NameImages({"drums.iso"});
        AkaiImage image;
        image.AddPartition().AddVolume("DRUMS").Add(AkaiImage::Sample{"KICK"}).Add(AkaiImage::Sample{"SNARE"});
        // TORN is listed like the other samples, but reading its data fails, which the program
        // DAMAGED depends on.
        image.Add(AkaiImage::Sample{"TORN"}).Put(image.file + 26, 0, 4);
        image.Add(AkaiImage::Program{"KIT", {{36, 36, {{"KICK"}}}, {38, 38, {{"SNARE"}}}}});
        // GONE is the name of no sample in the volume. Here and in DAMAGED only the second zone
        // fails, so a partial load can be told from none.
        image.Add(AkaiImage::Program{"LACKING", {{36, 36, {{"KICK"}}}, {38, 38, {{"GONE"}}}}});
        image.Add(AkaiImage::Program{"DAMAGED", {{36, 36, {{"SNARE"}}}, {38, 38, {{"TORN"}}}}});
        image.AddVolume("EMPTY").AddPartition();
        folder.Write("drums.iso", image.bytes);
    }
    ~AkaiDialog() override {
        GlobalSettings().DeleteValue(AkaiDiskAccess::kImagesSetting);
        DestroySettingsStore();
    }
    void SetUp() override {
        for (const platform::Drive& drive : platform::GetDrives())
            if (drive.type == platform::DriveType::kCdRom) GTEST_SKIP() << "this machine's CD drive would be listed";
    }

    void NameImages(const std::vector<std::string>& names) {
        std::string setting;
        for (const std::string& name : names) setting += folder.native + "/" + name + "; ";
        GlobalSettings().WriteString(AkaiDiskAccess::kImagesSetting, setting);
    }
    // Opens the dialog, plays the user, and closes it.
    void Use(const std::function<void()>& script) {
        AkaiImportForm opened(map, &resources);
        // Points to a local object, so the helpers that use it work only inside the script.
        // Played() reads just the map and also works afterwards.
        dialog = &opened;
        bool hasRun = false;
        // Queued before Run(), which returns only after the script has pushed the close switch.
        program->display.Then([&] {
            Tick(2);
            script();
            hasRun = true;
            Push(kCloseSwitch);
        });
        opened.Run(&program->frame);
        EXPECT_TRUE(hasRun);
    }
    void ClickInto(const TRect& rect) {
        TPoint point = {rect.left + 6, (rect.top + rect.bottom) / 2};
        dialog->PointToScreen(point);
        Do([&](auto& display) { display.Click(point); });
    }
    void Push(int32_t id) { ClickInto(dialog->GetControl(id)->GetRect()); }
    void Choose(int32_t id, int32_t row) { ClickInto(List(id).GetCellRect(row, 0)); }
    ZA::PVX::ListControl& List(int32_t id) { return *dialog->GetControlAs<ZA::PVX::ListControl>(id); }
    // Walks the ids from kDriveList to kSampleList, which have to be consecutive. Each list ends
    // with a bar, so "A,B,||||" means two partitions and three empty lists after them.
    std::string Lists() {
        std::string text;
        for (int32_t id = kDriveList; id <= kSampleList; ++id, text += "|")
            for (int32_t row = 0; row < List(id).GetRowCount(); ++row) text += List(id).GetCellText(row, 0) + ",";
        return text;
    }
    std::string Status() { return dialog->GetControlAs<ZA::PVX::LabelControl>(kStatusLabel)->GetText(); }
    std::string Played() {
        std::string names;
        for (const int32_t key : {36, 38}) {
            const TAudioFileMapEntry* entry = map.EntryForKeyVelocity(key, 100);
            names += entry ? entry->sample->fileName.GetBaseName() + " " : "- ";
        }
        return names;
    }

    TestFolder folder;
    TestDocument doc;
    // Refers into doc and must stay declared after it.
    TAudioFileMap& map = *doc.Add("Sampler")->mpSampleMap;
    AkaiImportForm* dialog = nullptr;
};

TEST_F(AkaiDialog, BrowsesADiskAndLoadsAProgram) {
    const MessageBoxes boxes;
    map.SetMono(true);
    Use([&] {
        EXPECT_EQ(Lists(), "CD drums.iso,|A,B,|DRUMS,EMPTY,|KIT,LACKING,DAMAGED,|KICK,SNARE,TORN,|");
        // An empty volume and then a partition without volumes: with no program to load, the
        // switch leaves the map empty and raises no message.
        Choose(kVolumeList, 1);
        Push(kLoadSwitch);
        Choose(kPartitionList, 1);
        Push(kLoadSwitch);
        EXPECT_EQ(Lists(), "CD drums.iso,|A,B,||||");
        EXPECT_TRUE(map.IsEmpty());
        Choose(kPartitionList, 0);
        Push(kLoadSwitch);
        EXPECT_EQ(Status(), "KIT is loaded: 2 zones.");
    });
    EXPECT_EQ(Played(), "KICK SNARE ");
    EXPECT_TRUE(map.IsMono());
    EXPECT_TRUE(map.modified && !doc.ensemble.IsUnmodified());
    EXPECT_TRUE(boxes.shown.empty());

    Use([&] { Push(kLoadSwitch); });
    EXPECT_EQ(map.GetCount(), 2);
    EXPECT_EQ(Played(), "KICK SNARE ");
    EXPECT_EQ(doc.host.suspended, 0);
}

TEST_F(AkaiDialog, KeepsTheMapUntilAProgramHasArrived) {
    // Answers are used in order, first for the question about changes, then for the failure.
    // Cancel there keeps KIT, while Ok goes on without the sample: DAMAGED leaves SNARE on key 36
    // and nothing on key 38.
    const struct {
        int32_t program;
        std::deque<int32_t> answers;
        const char *lastMessage, *played;
    } cases[] = {
        {2, {kButtonNo}, "Are you sure you want to discard changes", "KICK SNARE "},
        {1, {kButtonYes, kButtonCancel}, "Failure while reading AKAI-Sample data of sample GONE.", "KICK SNARE "},
        {2, {kButtonYes, kButtonCancel}, "Failure while reading AKAI-Sample data of sample TORN.", "KICK SNARE "},
        {2, {kButtonYes, kButtonOk}, "Failure while reading", "SNARE - "},
    };
    Use([&] {
        // Gives the cases something to lose. They share the map, so the one that replaces it comes
        // last.
        Push(kLoadSwitch);
        for (const auto& c : cases) {
            const MessageBoxes boxes(c.answers);
            Choose(kProgramList, c.program);
            Push(kLoadSwitch);
            EXPECT_TRUE(boxes.LastText().starts_with(c.lastMessage)) << boxes.LastText();
            EXPECT_EQ(Played(), c.played);
            EXPECT_EQ(doc.host.suspended, 0);
        }
    });
}

TEST_F(AkaiDialog, SaysWhatIsWrongWithTheDrives) {
    const MessageBoxes boxes;
    NameImages({});
    folder.Write("photos.iso", std::string(100000, 'x'));
    Use([&] {
        EXPECT_EQ(Status(), "There is no CD drive, and the setting \"AkaiImages\" names no disk image.");
        Push(kLoadSwitch);
        NameImages({"photos.iso", "drums.iso"});
        Push(kReloadSwitch);
        EXPECT_EQ(Lists(), "CD photos.iso,CD drums.iso,|||||");
        Choose(kDriveList, 0);
        // One box in all: neither the load without a program nor the reload raised one.
        EXPECT_EQ(boxes.shown.size(), 1u);
        EXPECT_EQ(boxes.LastText(), "Error - Can not access AKAI CD!");

        Choose(kDriveList, 1);
        EXPECT_EQ(List(kProgramList).GetRowCount(), 3);
        // Choosing a volume reads the disk again, finds the image gone and clears all lists but
        // that of the drives.
        std::filesystem::remove(folder.native + "/drums.iso");
        Choose(kVolumeList, 1);
        EXPECT_EQ(boxes.LastText(), "Error while reading from AKAI-Disk:\nDevice not ready or changed!");
        EXPECT_EQ(Lists(), "CD photos.iso,CD drums.iso,|||||");
    });
}

}  // namespace
