/*
 * These tests drive the sample map editor as a user would, with pointer, keys, menus, dialogs and
 * dropped files on a simulated display, and then compare the map, the document and what the
 * controls show. The fixture builds a sampler with the editor open on it; its helpers turn rows,
 * keys, velocities and frames into screen points, so that a test can speak of zones instead of
 * pixels. Answers to dialogs and menus are queued before the action that opens them. Tick lets the
 * program catch up with input, and Listen runs the sound. Three marks of a change are followed
 * throughout: the map's own flag, the state of the document and the star after the map's name.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "akai/AkaiDiskAccess.h"
#include "app/Folders.h"
#include "app/akai/AkaiImportForm.h"
#include "app/properties/PropertiesProgram.h"
#include "gp/Settings.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TRecordBuffer.h"
#include "media/tables/TRealArray.h"
#include "model/RefreshFlags.h"
#include "model/instruments/TInstr.h"
#include "model/records/ICtrlData.h"
#include "resources/FormIds.h"
#include "support/AkaiImage.h"
#include "support/TestFolder.h"
#include "support/sound/MediaPatch.h"
#include "uia/DragDrop.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/editors/ListMappingForm.h"
#include "views/editors/MapEditorHeaderForm.h"
#include "views/editors/MapEditorListControl.h"
#include "views/editors/MatrixMappingControl.h"
#include "views/editors/MatrixMappingForm.h"
#include "views/editors/SampleParamsForm.h"
#include "views/editors/WaveLoopControl.h"
#include "views/editors/WaveLoopForm.h"
#include "views/samplers/CtrlViewWaveformControl.h"
#include "views/samplers/WaveformView.h"

// GoogleTest finds this printer through the namespace of ZoneRange, so it has to stay outside the
// unnamed namespace below. Without it a failed comparison of ranges would show bytes.
void PrintTo(const ZoneRange& zone, std::ostream* out) {
    *out << "keys " << zone.lowKey << '-' << zone.highKey << ", velocities " << zone.lowVelocity << '-'
         << zone.highVelocity << ", root " << zone.rootKey;
}

namespace {

using platform::DialogRequest;
using testing::ElementsAre;
using Header = MapEditorHeaderForm;
using Zones = MapEditorListControl;

// A sampler that the computer's keys play, with its editor open.
struct MapEditorThreads : testing::Test, PropertiesProgram {
    // Half a second at 44100 frames a second, which the loop editor shows as "500 ms".
    static constexpr int32_t kFrames = 22050;
    static constexpr int32_t kShiftKey = 16;  // as the system numbers it

    // Wires the ports G and A to a gate each and P to a note pitch, so that keys pressed on the
    // display play the sampler. The sampler is selected alone again before the editor opens,
    // because the modules inserted last were its sources.
    MapEditorThreads() {
        Choose(Command::kToggleProperties);
        sampler = Insert(ModuleType::kSamplerLoop);
        Hear(sampler);
        for (int32_t i = 0; i < sampler->mNumInPorts; ++i) {
            const std::string label = sampler->mppInPort[i]->mLabel.Text();
            if (label != "G" && label != "A" && label != "P") continue;
            TSModul* const source = Insert(label == "P" ? ModuleType::kNotePitch : ModuleType::kGate);
            sampler->mppInPort[i]->Connect(source->mppOutPort[0], true);
        }
        sampler->SelectAlone();
        Choose(Command::kToggleMapEditor);
        Tick();
    }

    TAudioFileMap& Map() { return *sampler->mpSampleMap; }
    std::vector<ZoneRange> Ranges() {
        std::vector<ZoneRange> ranges;
        for (const auto& zone : Map().entries) ranges.push_back(GetZoneRange(*zone));
        return ranges;
    }
    // Writes a 441 Hz tone to a file and returns its native path. A name used twice overwrites the
    // earlier file, which is how tests change a sample behind the program's back before they run
    // "Update".
    std::string Sound(const std::string& name, int32_t frames = kFrames) {
        TAudioFile::Save(folder.Path(name + ".wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(441, frames)));
        return folder.native + '/' + name + ".wav";
    }
    // Files are named after the number of zones already in the map, so an empty map gets zone0,
    // zone1 and so on. The map is marked as saved afterwards, and a test starts without marks.
    void AddZones(std::vector<ZoneRange> ranges) {
        for (const ZoneRange& range : ranges)
            AddDroppedZone(Map(), platform::FromNative(Sound("zone" + std::to_string(Map().GetCount()))), range);
        MarkSaved();
    }
    // Clears the map's flag as well as the document's, then hands the sampler to the editor again
    // so that the header is up to date. Clearing just one of them would leave a mark for the next
    // check to find.
    void MarkSaved() {
        Map().modified = false;
        PropertiesProgram::MarkSaved();
        App().SetMapEditorModule(sampler);
        Tick();
    }
    // True when all three marks are there. A false result therefore proves no more than that one
    // of them is missing; tests that need the flags clear one by one read them directly.
    bool IsMarked() {
        return Map().modified && !Document().IsUnmodified() &&
               Read(FormId::kMapHeader, Header::kMapName).ends_with('*');
    }
    void Drop(TPoint point, std::vector<std::string> files) {
        display.DropFiles(point, std::move(files));
        Tick();
    }
    void Run(const std::string& command) { Pick(FormId::kMapHeader, Header::kEditMenu, command); }

    // PointToScreen changes its argument in place, so the point is taken by value and the caller's
    // copy stays as it was.
    static TPoint OnScreen(const ZA::PVX::Control& control, TPoint point) {
        control.PointToScreen(point);
        return point;
    }
    Zones& List() { return *FindControl<Zones>(FormId::kMapList, ListMappingForm::kList); }
    // Row -1 is the header, where a click sorts by the column. The offset moves the point off the
    // cell's corner and into it.
    TPoint Cell(int32_t row, int32_t column) {
        return OnScreen(List(), List().GetRect().GetTopLeft() + List().GetCellOrigin(row, column) + TPoint{10, 6});
    }
    // Works on row 0. Ctrl+A selects the old text so that typing replaces it, and the last key
    // decides whether the entry is taken (Enter) or dropped (Escape).
    void TypeInto(int32_t column, const std::string& text, int32_t lastKey = platform::kEnter) {
        DoubleClick(Cell(0, column));
        Key('A', platform::kCtrlDown);
        Type(text);
        Key(lastKey);
    }
    // Joins the cells in the order shown, each followed by a space, so one comparison checks both
    // the content and the sorting.
    std::string ColumnText(int32_t column) {
        std::string text;
        for (int32_t row = 0; row < List().GetRowCount(); ++row) text += List().GetCellText(row, column) + ' ';
        return text;
    }

    // Turns to the matrix page if it is not open yet. At and OnKey go through here too, so merely
    // asking for a point on the matrix can change the page.
    MatrixMappingControl& Matrix() {
        if (!FindForm(FormId::kMapMatrix)) Press(FormId::kMapHeader, Header::kListPage);
        return *FindControl<MatrixMappingControl>(FormId::kMapMatrix, MatrixMappingForm::kMatrix);
    }
    // A key is 6 pixels wide, so 3 pixels from its left side is the middle. That keeps a press
    // away from the edges, where it would resize a zone instead of moving it.
    TPoint At(int32_t key, int32_t velocity) {
        const TRect cell = Matrix().GetZoneRect({key, key, velocity, velocity});
        return OnScreen(Matrix(), {cell.left + 3, cell.top});
    }
    TPoint OnKey(int32_t key) { return {At(key, 0).x, OnScreen(Matrix(), Matrix().GetKeyStrip().GetTopLeft()).y + 10}; }

    WaveLoopControl& Wave() { return *FindControl<WaveLoopControl>(FormId::kLoopEditor, WaveLoopForm::kWave); }
    TPoint AtFrame(int32_t frame) { return OnScreen(Wave(), {Wave().GetColumn(frame), Wave().GetWaveRect().top + 40}); }

    static WaveformView& ViewOf(const TSModul* module) {
        return dynamic_cast<WaveformView&>(*module->mpCtrlData->GetViewData(1)->mpView);
    }

    TestFolder folder;
    TSModul* sampler;
};

TEST_F(MapEditorThreads, FilesDroppedOnTheListTakeOneKeyEachAndABadOneChangesNothing) {
    MarkSaved();
    folder.Write("bad.wav", "no sound");
    // A file that cannot be read must leave neither a zone nor a mark, so both flags are checked
    // one by one below.
    Drop(Find(&List()), {folder.native + "/bad.wav"});
    EXPECT_THAT(GetMessages(), ElementsAre("Adding sample bad.wav failed!"));
    EXPECT_TRUE(Map().IsEmpty());
    EXPECT_FALSE(Map().modified || Document().mModifiedOutsideHistory);

    AddZones({{0, 126}});
    Drop(Cell(0, Zones::kName), {Sound("a"), Sound("b"), Sound("c")});
    // zone0 leaves just key 127 free, too little for three files at a key each. The new zones take
    // 124, 125 and 126, inside the range of zone0.
    EXPECT_EQ(ColumnText(Zones::kLowKey), "0 124 125 126 ");
    EXPECT_EQ(ColumnText(Zones::kName), "zone0 a b c ");
    EXPECT_EQ(List().GetSingleSelectedRow(), 3);
    EXPECT_EQ(Read(FormId::kMapList, ListMappingForm::kInfo), "c.wav at " + List().GetCellText(3, Zones::kLocation));
    EXPECT_THAT(List().GetCellText(3, Zones::kLocation), testing::StartsWith(folder.native));
    EXPECT_TRUE(IsMarked());
}

TEST_F(MapEditorThreads, ADropAsksOnceWhetherToKeepAnalysisData) {
    // From here on Map() reads the map of the resynthesis module, because the helpers go through
    // this pointer.
    sampler = Insert(ModuleType::kResynth);
    Tick();
    for (const char* name : {"a", "c"}) {
        Drop(Find(&List()), {Sound(name), Sound(name + std::string("b"))});
        EXPECT_EQ(Map().GetCount(), *name == 'a' ? 2 : 4);
        EXPECT_THAT(LastMessage(), testing::StartsWith("Your sound has been analysed."));
    }
    // Two drops of two files each give two messages, so the question comes once per drop and not
    // once per file.
    EXPECT_EQ(GetMessages().size(), 2u);
}

TEST_F(MapEditorThreads, AnAkaiProgramReplacesTheListedZones) {
    AkaiImage image;
    image.AddPartition().AddVolume("KEYS").Add(AkaiImage::Sample{"TONE", AkaiImage::Sine(100, 100000)});
    image.Add(AkaiImage::Program{"ORGAN", {{24, 127, {{"TONE"}}}}});
    folder.Write("keys.iso", image.bytes);
    GlobalSettings().WriteString(AkaiDiskAccess::kImagesSetting, folder.native + "/keys.iso");
    AddZones({{0, 5}, {6, 9}});
    // The steps inside the import form are queued before the menu command runs, since the form
    // they press does not exist until then.
    display.Then([&] {
        Tick(2);
        Press(FormId::kAkaiImport, AkaiImportForm::kLoadSwitch);
        Press(FormId::kAkaiImport, AkaiImportForm::kCloseSwitch);
    });
    Run("Akai Import");
    Tick();
    // The setting is global and would otherwise outlast this test and point to an image in its
    // folder.
    GlobalSettings().DeleteValue(AkaiDiskAccess::kImagesSetting);
    EXPECT_EQ(ColumnText(Zones::kName), "TONE ");
    EXPECT_TRUE(IsMarked());
    EXPECT_EQ(LastMessage(), "");
    // The lookup by key has to follow the import as well: key 60 lies in the program's range of 24
    // to 127.
    EXPECT_EQ(Map().EntryForKeyVelocity(60, 100), Map().GetEntry(0));
}

TEST_F(MapEditorThreads, TypedCellsChangeTheZone) {
    const ZoneRange start = {60, 100, 20, 90, 64};
    AddZones({start});
    // Puts the zone back to the start range before each case, so the cases do not build on each
    // other. An entry that leaves the range as it was must not mark anything, which is why the
    // expected mark is derived from the expected range.
    const auto expect = [&](int32_t column, const char* text, ZoneRange expected, int32_t key = platform::kEnter) {
        SCOPED_TRACE(text);
        SetZoneRange(*Map().GetEntry(0), start);
        Map().EndEdit("Start anew");
        MarkSaved();
        TypeInto(column, text, key);
        EXPECT_THAT(Ranges(), ElementsAre(expected));
        EXPECT_EQ(IsMarked(), expected != start);
        EXPECT_EQ(ColumnText(Zones::kRootKey), std::to_string(expected.rootKey) + ' ');
    };
    // 200 is limited to 127, and the high key, which may not lie below the low one, is taken along
    // from 100 to 127. The next case shows the same the other way round: a high key of 50 pulls
    // the low key down from 60.
    expect(Zones::kLowKey, "200", {127, 127, 20, 90, 64});
    expect(Zones::kHighKey, "50", {50, 50, 20, 90, 64});
    // Transposition is the low key minus the root key, so -10 with a low key of 60 gives a root of
    // 70.
    expect(Zones::kTranspose, "-10", {60, 100, 20, 90, 70});
    expect(Zones::kRootKey, "-5", {60, 100, 20, 90, 0});
    expect(Zones::kLowVelocity, "9", {60, 100, 9, 90, 64});
    // Velocity 8 lies just below the new limit of 9, so the lookup must find no zone there.
    EXPECT_EQ(Map().EntryForKeyVelocity(60, 8), nullptr);
    expect(Zones::kLowVelocity, "95", {60, 100, 95, 95, 64});
    expect(Zones::kHighVelocity, "5", {60, 100, 5, 5, 64});
    // Text that is not wholly a number is refused, and Escape drops a valid one; in both cases the
    // zone stays as it was.
    expect(Zones::kRootKey, "7x", start);
    expect(Zones::kRootKey, "7", start, platform::kEscape);
    Pick(FormId::kMapList, ListMappingForm::kOptions, "auto-move RootKey");
    Pick(FormId::kMapList, ListMappingForm::kOptions, "Single Key Mode");
    // With both options on, the high key joins the low key at 62, and the root key moves by the
    // same two keys, from 64 to 66.
    expect(Zones::kLowKey, "62", {62, 62, 20, 90, 66});
}

TEST_F(MapEditorThreads, TheListSortsNumbersByValueAndKeysStepAndDelete) {
    AddZones({{20, 20, 0, 127, 17}, {21, 21, 0, 127, 26}, {22, 22, 0, 127, 10}, {23, 23, 0, 127, 35}});
    Click(Cell(-1, Zones::kTranspose));
    // The values are low key minus root key, for example 20 - 17 = 3. Sorted as text, 12 would
    // come before 3.
    EXPECT_EQ(ColumnText(Zones::kTranspose), "-12 -5 3 12 ");
    Click(Cell(-1, Zones::kTranspose));
    MarkSaved();
    EXPECT_EQ(ColumnText(Zones::kTranspose), "12 3 -5 -12 ");

    // The answer 1 declines, so all four zones are still there for the steps that follow.
    display.Answer(DialogRequest::kMessage, 1);
    Key(platform::kDelete);
    EXPECT_EQ(LastMessage(), "Delete all 4 Sample(s)?");
    Key(platform::kTab);
    Key(platform::kTab, platform::kShiftDown);
    EXPECT_EQ(Map().currentPosition, 3);
    // Now a single zone is selected, and deleting it asks nothing: the count of messages stays at
    // one.
    Key(platform::kDelete);
    EXPECT_EQ(ColumnText(Zones::kName), "zone2 zone0 zone1 ");
    EXPECT_EQ(GetMessages().size(), 1u);
    EXPECT_TRUE(IsMarked());
}

TEST(MapEditorStartThreads, TheOrderOfTheListComesBack) {
    const auto list = [](RunningProgram& program) {
        program.App().ShowMapEditor(nullptr);
        program.Tick();
        return program.FindControl<Zones>(FormId::kMapList, ListMappingForm::kList);
    };
    Zones::SortKeys keys;
    {
        // The first program lives in its own block, so it has ended before the second one starts
        // with the settings it left. The sort keys are declared outside to outlive it.
        RunningProgram program;
        for (const int32_t column : {Zones::kRootKey, Zones::kRootKey, Zones::kName, Zones::kName})
            list(program)->SetSortColumn(column, -1);
        keys = list(program)->GetSortKeys();
    }
    RunningProgram program(RunningProgram::kWithLastSettings);
    EXPECT_EQ(list(program)->GetSortKeys(), keys);
    EXPECT_EQ(list(program)->GetSortOrder(Zones::kName), -1);
}

TEST_F(MapEditorThreads, WhereFilesLandOnTheMatrixDecidesTheirZones) {
    const std::string a = Sound("a"), b = Sound("b");
    // Empties the map first, so the ranges returned come from this drop alone.
    const auto drop = [&](TPoint point, std::vector<std::string> files) {
        Map().Clear();
        MarkSaved();
        Drop(point, std::move(files));
        EXPECT_TRUE(IsMarked());
        return Ranges();
    };
    // The height of the drop decides how many keys a file gets: one at velocity 2, an octave at
    // 112, and the whole keyboard with root key 60 at 125.
    EXPECT_THAT(drop(At(60, 2), {a, b}), ElementsAre(ZoneRange{60, 60, 0, 127, 60}, ZoneRange{61, 61, 0, 127, 61}));
    EXPECT_THAT(drop(At(40, 112), {a, b}), ElementsAre(ZoneRange{40, 51, 0, 127, 40}, ZoneRange{52, 63, 0, 127, 52}));
    EXPECT_THAT(drop(At(40, 125), {a}), ElementsAre(ZoneRange{0, 127, 0, 127, 60}));
    folder.Write("notes.txt");
    std::vector<std::string> files(6, a);
    files.insert(files.begin(), 2, folder.native + "/notes.txt");  // no sounds, and take no room
    // Six sounds dropped on a key of the strip share its velocities, 22 values each for the first
    // and the last. If the two text files were counted, a share of 128 / 8 = 16 would be left.
    const std::vector<ZoneRange> stack = drop(OnKey(48), files);
    ASSERT_EQ(stack.size(), 6u);
    EXPECT_EQ(stack.front(), (ZoneRange{48, 48, 0, 21, 48}));
    EXPECT_EQ(stack.back(), (ZoneRange{48, 48, 106, 127, 48}));
}

TEST_F(MapEditorThreads, ZonesAreDraggedByBodyEdgeAndRootKey) {
    AddZones({{40, 49, 20, 99, 45}, {50, 59, 20, 99, 55}, {60, 69, 20, 99, 65}});
    const std::vector<ZoneRange> start = Ranges();
    display.Press(At(45, 60));
    // A real drag that ends where it began must leave the ranges untouched.
    for (const int32_t key : {48, 45}) display.Move(At(key, 60));
    display.Release(At(45, 60));
    display.Tick(600);
    EXPECT_EQ(Ranges(), start) << "away and back";

    MarkSaved();
    Drag(At(45, 60), At(35, 60));
    // Ten keys to the left moves the range and the root key together: 40-49 with root 45 becomes
    // 30-39 with root 35.
    EXPECT_EQ(Ranges()[0], (ZoneRange{30, 39, 20, 99, 35}));
    EXPECT_EQ(Map().EntryForKeyVelocity(30, 60), Map().GetEntry(0));
    EXPECT_TRUE(IsMarked());
    Key('Z', platform::kCtrlDown);
    EXPECT_EQ(Ranges(), start);
    // Undo has to take back the marks too, so each flag is asked for itself; IsMarked would be
    // false if just one were clear.
    EXPECT_FALSE(Map().modified || !Document().IsUnmodified());
    Key('Y', platform::kCtrlDown);
    EXPECT_TRUE(IsMarked());

    // With Ctrl the neighbour's border follows, and only that one's, however far it goes.
    constexpr int32_t kCtrlKey = 17;
    // Half a key left of the middle of key 40 is the border after key 39, where the first zone now
    // ends.
    const TPoint edge = At(40, 60) - TPoint{3, 0};
    display.KeyDown(kCtrlKey);
    display.Press(edge);
    // The pointer first goes 35 keys right, past the other zones, and then back to 4. The end
    // result counts: 39 + 4 = 43 for the zone and 50 + 4 = 54 for its neighbour, while the third
    // zone is as at the start.
    for (const int32_t keys : {35, 4}) display.Move(edge + TPoint{keys * 6, 0});
    display.Release(edge + TPoint{4 * 6, 0});
    display.KeyUp(kCtrlKey);
    display.Tick(600);
    EXPECT_THAT(Ranges(), ElementsAre(ZoneRange{30, 43, 20, 99, 35}, ZoneRange{54, 59, 20, 99, 55}, start[2]));

    MarkSaved();
    Drag(OnKey(35), OnKey(38));
    EXPECT_EQ(Ranges()[0].rootKey, 38);
    EXPECT_TRUE(IsMarked());

    // The band starts above velocity 99, where no zone lies, and just has to touch zones to select
    // them. It runs over keys 50 to 65 and so catches 54-59 and 60-69 but not 30-43.
    Drag(At(50, 120), At(65, 90));  // a rubber band, then a corner of both
    EXPECT_EQ(Map().CountSelected(), 2);
    // The corner is held at the right side of key 69, at the low end of the velocities. Two keys
    // to the right and 40 pixels down moves both high keys by 2 and takes both low velocities from
    // 20 to 0.
    Drag(At(69, 20) + TPoint{2, 0}, At(71, 20) + TPoint{2, 40});
    EXPECT_EQ(Ranges()[1], (ZoneRange{54, 61, 0, 99, 55}));
    EXPECT_EQ(Ranges()[2], (ZoneRange{60, 71, 0, 99, 65}));
}

TEST_F(MapEditorThreads, AClickThatSlipsSelectsOneZoneAndChangesNothing) {
    AddZones({{0, 127, 0, 127, 60}, {40, 49, 20, 99, 45}});
    Map().GetEntry(0)->SetLoop(2000, 15000);
    const std::vector<ZoneRange> start = Ranges();
    // Clicks with a pointer that slips by up to 3 pixels on the way, which must count as a click
    // and not as a drag. Returns the current zone and the number of selected ones.
    const auto click = [&](TPoint point) {
        display.Press(point);
        for (const TPoint slip : {TPoint{3, -3}, {-3, 2}}) display.Move(point + slip);
        display.Release(point + TPoint{1, 1});
        display.Tick(600);
        Tick();
        return std::pair(Map().currentPosition, Map().CountSelected());
    };
    EXPECT_EQ(click(At(90, 60)), std::pair(0, 1));
    EXPECT_EQ(click(At(45, 60)), std::pair(1, 1)) << "the small zone inside the selected one";
    for (const auto& zone : Map().entries) zone->selected = true;
    EXPECT_EQ(click(At(90, 60)), std::pair(0, 1)) << "one of several";
    // A drag on the key strip would move the root key, and one inside the loop of 2000 to 15000
    // would move the loop. A slip in either place must do neither.
    click(OnKey(60));
    click(AtFrame(5000));
    EXPECT_EQ(Ranges(), start);
    EXPECT_EQ(Map().GetEntry(0)->loopStart, 2000);
    EXPECT_FALSE(IsMarked());

    // With the main window in front, Ctrl+Z reaches the map only if the drop has brought the
    // editor back to the keys.
    App().GetMainWindow()->BringToTop();
    Drop(At(100, 2), {Sound("new"), Sound("newer")});  // selected without the old ones
    EXPECT_EQ(Map().CountSelected(), 2);
    EXPECT_TRUE(Map().GetEntry(2)->selected && Map().GetEntry(3)->selected);
    Key('Z', platform::kCtrlDown);
    EXPECT_EQ(Ranges(), start) << "the keys are for what was dropped";
}

TEST_F(MapEditorThreads, TheLoopStaysInsideItsSample) {
    AddZones({{}, {}});
    Click(Cell(0, Zones::kName));
    const TAudioFileMapEntry& zone = *Map().GetEntry(0);
    const auto loop = [&] { return std::pair(zone.loopStart, zone.loopEnd); };
    for (const int32_t id : {WaveLoopForm::kLoopStart, WaveLoopForm::kLoopEnd}) {
        Click(FindControl(FormId::kLoopEditor, id));
        EXPECT_EQ(loop(), std::pair(0, 0)) << "a click lays no loop";
    }
    Enter(FormId::kLoopEditor, WaveLoopForm::kLoopStart, "100");
    // A start typed without an end lays the loop up to the end of the sample.
    EXPECT_EQ(loop(), std::pair(100, kFrames));
    Enter(FormId::kLoopEditor, WaveLoopForm::kLoopEnd, "99999");
    Enter(FormId::kLoopEditor, WaveLoopForm::kLoopStart, "22049");
    // An end of 99999 is limited to 22050, and a start of 22049 is pulled back to 22046, because a
    // loop keeps at least 4 frames. The length shown stays that of the whole sample.
    EXPECT_EQ(loop(), std::pair(kFrames - 4, kFrames));
    EXPECT_EQ(Read(FormId::kLoopEditor, WaveLoopForm::kLength), "500 ms");

    MarkSaved();
    display.Press(AtFrame(5000), platform::kRightPointerButton);
    display.Release(AtFrame(5000) + TPoint{1, 9}, platform::kRightPointerButton);  // a click that slips
    display.Tick(600);
    EXPECT_EQ(loop(), std::pair(kFrames - 4, kFrames));
    EXPECT_FALSE(IsMarked());
    display.Press(AtFrame(5000), platform::kRightPointerButton);
    display.Release(AtFrame(10000), platform::kRightPointerButton);
    display.Tick(600);
    // A screen column covers many frames, so a position set with the pointer is exact to a column
    // and not to a frame.
    EXPECT_NEAR(zone.loopStart, 5000, 100);
    EXPECT_NEAR(zone.loopEnd, 10000, 100);
    EXPECT_TRUE(zone.loopOn && IsMarked());
    MarkSaved();
    display.Press(AtFrame(7000));
    display.Move(AtFrame(9000));
    // The selection changes while the button is still down. The drag must end up in the zone where
    // it began, and undo must reach that zone although another one is selected.
    Key(platform::kTab);  // to another zone
    display.Release(AtFrame(9000));
    EXPECT_NEAR(zone.loopStart, 7000, 100);
    EXPECT_TRUE(IsMarked());
    Choose(Command::kUndo);
    EXPECT_NEAR(Map().GetEntry(0)->loopStart, 5000, 100);
    Choose(Command::kRedo);
    Click(Cell(0, Zones::kName));

    const int32_t length = zone.loopEnd - zone.loopStart;
    // Pulled from its inside the loop moves as a whole, so it stops at the end of the sample with
    // its length kept. Pulled by its start, as in the next drag, it shrinks until 4 frames are
    // left.
    Drag(AtFrame(9000), AtFrame(kFrames + 2000));
    EXPECT_EQ(loop(), std::pair(kFrames - length, kFrames));
    Drag(AtFrame(zone.loopStart), AtFrame(kFrames + 2000));
    EXPECT_EQ(loop(), std::pair(kFrames - 4, kFrames));

    // Each zone has its own zoom.
    const int32_t whole = Wave().GetColumn(1000) - Wave().GetColumn(0);
    Wave().OnHorizontalPlus();
    Click(Cell(1, Zones::kName));
    EXPECT_EQ(Wave().GetColumn(1000) - Wave().GetColumn(0), whole);
    Click(Cell(0, Zones::kName));
    EXPECT_NEAR(Wave().GetColumn(1000) - Wave().GetColumn(0), 2 * whole, 3);
    Wave().ScrollToSample(kFrames);
    // The columns of the first and the last frame together fix both zoom and scroll position, so
    // comparing the pair shows that undo and redo leave the view alone.
    const int32_t start = Wave().GetColumn(0), end = Wave().GetColumn(kFrames);
    for (const int32_t command : {Command::kUndo, Command::kRedo}) {
        Choose(command);
        EXPECT_EQ(std::pair(Wave().GetColumn(0), Wave().GetColumn(kFrames)), std::pair(start, end));
    }
}

TEST_F(MapEditorThreads, ASavedMapKeepsSamplesThatHaveNoFile) {
    AddZones({{10, 20, 5, 90, 12}});
    Click(Cell(0, Zones::kName));
    Enter(FormId::kSampleParameters, SampleParamsForm::kTune, "1.5");
    EXPECT_EQ(Read(FormId::kSampleParameters, SampleParamsForm::kGain), " - ");
    EXPECT_TRUE(IsMarked());
    // With the file gone, the sound can come only from memory when the map is saved, and only from
    // the map when it is loaded again.
    std::filesystem::remove(folder.native + "/zone0.wav");
    display.Answer(DialogRequest::kSaveFile, 0, folder.Path("Kit.map"));
    Document().SetModifiedOutsideHistory(false, true);
    Run("Save Map");
    EXPECT_EQ(Read(FormId::kMapHeader, Header::kMapName), "Kit.map");
    EXPECT_TRUE(Document().mModifiedOutsideHistory) << "It holds the map's name.";

    Run("Delete");
    Run("Replace");
    // The list of messages holds this one entry, so saving the map without the sample's file
    // raised no complaint.
    EXPECT_THAT(GetMessages(), ElementsAre("No sample selected to replace!"));
    Drop(Find(&List()), {folder.native + "/Kit.map"});
    EXPECT_THAT(Ranges(), ElementsAre(ZoneRange{10, 20, 5, 90, 12}));
    EXPECT_EQ(ColumnText(Zones::kData), "K-Map ");
    EXPECT_EQ(Map().GetEntry(0)->tune, 1.5f);

    Click(Cell(0, Zones::kName));
    display.Answer(DialogRequest::kSaveFile, 0, folder.Path("again.wav"));
    Run("Save");
    // The full frame count shows that the map carried the sound itself and not just the path of
    // the deleted file.
    EXPECT_EQ(TAudioFile::OpenForRead(folder.Path("again.wav"))->frameCount, kFrames);
}

TEST_F(MapEditorThreads, OnlyWhatChangesTheSavedMapMarksIt) {
    AddZones({{0, 0, 0, 127, 0}, {1, 1, 0, 127, 1}});
    Click(Cell(0, Zones::kName));
    // Runs the edit, reports whether either flag was set and clears both again, so each call
    // judges one edit by itself.
    const auto marks = [&](const std::function<void()>& edit) {
        edit();
        const bool isMarked = Map().modified || Document().mModifiedOutsideHistory;
        MarkSaved();
        return isMarked;
    };
    const auto tune = [&] { Enter(FormId::kSampleParameters, SampleParamsForm::kTune, "1.5"); };
    const auto loop = [&] { Enter(FormId::kLoopEditor, WaveLoopForm::kLoopStart, "100"); };
    const auto save = [&] {
        display.Answer(DialogRequest::kSaveFile, 0, folder.Path("Kit.map"));
        Run("Save Map");
    };
    for (const std::function<void()>& edit : {std::function<void()>(tune), {loop}, {save}}) {
        EXPECT_TRUE(marks(edit));
        // The same value entered twice, or the map saved twice under one name, changes nothing the
        // second time.
        EXPECT_FALSE(marks(edit)) << "again";
    }
    const auto update = [&] { Run("Update"); };
    EXPECT_FALSE(marks(update));
    // The file shrinks from 22050 to 5000 frames under a loop that reached its old end, so
    // updating has to change the loop and with it the saved map.
    Sound("zone0", 5000);
    EXPECT_TRUE(marks(update)) << "the loop is shorter";
    sampler->mpParent->DuplicateSelected(nullptr);
    const TSModul& parent = *sampler->mpParent;
    // The copy is the last child of the parent. This option makes the document store the samples,
    // so from here on a change of the sound alone counts as a change of the document.
    parent.mppChild[parent.mNumChildren - 1]->mOptionBits |= TSModul::kStoreSamples;
    sampler->SelectAlone();
    MarkSaved();
    EXPECT_FALSE(marks(update));
    // The length stays at 5000 frames and just the pitch changes, so the loop is no reason for the
    // mark this time.
    TAudioFile::Save(folder.Path("zone0.wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(882, 5000)));
    EXPECT_TRUE(marks(update)) << "the document holds the sound, for the other sampler";
    std::filesystem::remove(folder.native + "/zone0.wav");
    EXPECT_FALSE(marks(update));
    EXPECT_EQ(GetMessages().size(), 1u);
}

TEST_F(MapEditorThreads, ZonesAreEditedUnderSoundingVoices) {
    AddZones({{0, 20}, {21, 127}});
    // With a loop in each zone the held note goes on for as long as the test needs it. The key Q
    // is pressed once below and never released.
    for (const auto& zone : Map().entries) {
        zone->SetLoop(0, 22000);
        zone->SetLoopOn(true);
    }
    Press(FormId::kMapHeader, Header::kSelectByKey);
    Press(FormId::kMapHeader, Header::kAutoPlay);
    display.KeyDown('Q');
    Tick();
    EXPECT_GT(Listen(), 0.01);
    Tick(2);
    ASSERT_EQ(Map().currentPosition, 1) << "the zone of the key";
    EXPECT_EQ(List().GetSingleSelectedRow(), 1);

    Drag(AtFrame(22000), AtFrame(3000));
    // The loop is now 0 to 3000. Moved by 19500 frames it would end at 22500, past the end of the
    // sample, while a voice may still be reading in the part it has left.
    Drag(AtFrame(1500), AtFrame(21000));
    Drag(At(70, 60), At(50, 60));
    Press(FormId::kLoopEditor, WaveLoopForm::kAlternate);
    EXPECT_GT(Listen(), 0.01);
    for (const int32_t key : {'Z', 'Z', 'Y', 'Y'}) {
        Key(key, platform::kCtrlDown);
        EXPECT_GT(Listen(), 0.01) << "the note sounds on";
    }
    display.Answer(DialogRequest::kOpenFile, 0, platform::FromNative(Sound("short", 300)));
    Run("Replace");
    // Sound runs after each step here, so that the playing voice meets the shorter sample, then
    // the shorter file and at last the deleted zone.
    Listen();
    Sound("short", 50);
    Run("Update");
    // 50 frames at 44100 a second are about 1.1 ms.
    EXPECT_EQ(Read(FormId::kLoopEditor, WaveLoopForm::kLength), "1 ms");
    Listen();
    Run("Delete");
    Listen();
    Tick();
    EXPECT_EQ(Map().GetCount(), 1);
    EXPECT_LT(Listen(), 0.001);
    EXPECT_THAT(GetMessages(), ElementsAre());
}

TEST_F(MapEditorThreads, AKeyThatComesAgainSelectsItsOwnZone) {
    // With two voices the third note has to use one that has played before. The assertion makes
    // sure that the sampler really runs with two.
    instrument->mpInstr->SetVoices(2);
    Document().UpdateModulesFull();
    ASSERT_EQ(sampler->mpMem->mNumVoices, 2);
    std::vector<ZoneRange> zones;
    // Zones of six keys are narrow enough to put the notes of Q and U into different ones.
    for (int32_t key = 0; key < 120; key += 6) zones.push_back({key, key + 5});
    AddZones(zones);
    Press(FormId::kMapHeader, Header::kSelectByKey);
    Click(Cell(0, Zones::kRootKey));
    const auto play = [&](int32_t key) {
        display.KeyDown(key);
        Tick();
        Listen();
        Tick(2);
        return Map().currentPosition;
    };
    const int32_t first = play('Q');
    // Q is still held while U plays, so both voices are in use when Q is released and pressed
    // again.
    EXPECT_NE(play('U'), first);
    display.KeyUp('Q');
    Tick();
    EXPECT_EQ(play('Q'), first);
    Key(platform::kEnter);
    EXPECT_TRUE(List().IsEditingCell());
    EXPECT_EQ(Map().currentPosition, first) << "The list's keys work on it.";
}

TEST_F(MapEditorThreads, TheEditorFollowsSamplersAndLetsGoOfThem) {
    AddZones({{}});
    Click(Cell(0, Zones::kName));
    const auto owner = [&] { return Read(FormId::kMapHeader, Header::kOwnerName); };
    Insert(ModuleType::kSampleLookup);
    // Inserting this module does not take the editor away from the sampler, whereas the grain
    // cloud below does.
    EXPECT_EQ(owner(), sampler->mName.Text());
    TSModul* const cloud = Insert(ModuleType::kGrainCloud);
    EXPECT_EQ(owner(), cloud->mName.Text());
    EXPECT_FALSE(FindControl(FormId::kLoopEditor, WaveLoopForm::kLoopOn)->IsVisible());
    Choose(Command::kUndo);
    // Undo removes the module that the editor was showing, so the editor must let go of it.
    EXPECT_EQ(owner(), " -");

    sampler->SelectAlone();
    Press(FormId::kMapHeader, Header::kPlay);
    EXPECT_EQ(Document().mPreviewDeck->GetModule(), sampler);
    ASSERT_TRUE(SaveAndOpen(folder.Path("kit.ens")));
    Tick();
    // Opening a file replaces the document whose sampler was being played, and the deck may not
    // hold on to it. The test's own pointer is looked up anew for the same reason.
    EXPECT_EQ(Document().mPreviewDeck->GetModule(), nullptr);
    sampler = Root()->FindByType(ModuleType::kSamplerLoop);
    App().ShowMapEditor(sampler);
    EXPECT_EQ(ColumnText(Zones::kName), "zone0 ");
}

TEST_F(MapEditorThreads, PanelsShowSamplesAndTapesAndOfferTheirCommands) {
    Choose(Command::kToggleMapEditor);
    App().ShowEnsemblePanel();
    Tick();
    const std::vector<uint32_t> empty = Look(Find(sampler));
    // The answers are used in order: first the menu that the right click opens, then the file
    // dialog of the chosen command.
    display.Answer(DialogRequest::kMenu, Command::kAddSample);
    display.Answer(DialogRequest::kOpenFile, 0, platform::FromNative(Sound("tone")));
    Click(Find(sampler), platform::kRightPointerButton);
    EXPECT_EQ(ViewOf(sampler).GetShownName(), "tone.wav - tone.wav");
    EXPECT_NE(Look(Find(sampler)), empty);
    const WaveformControl& waveform = *ViewOf(sampler).GetWaveform();
    // The whole sample fits the width of the picture, to within one column.
    EXPECT_NEAR(waveform.GetColumn(kFrames), waveform.GetWaveRect().right, 1);
    DoubleClick(Find(sampler));
    EXPECT_EQ(ColumnText(Zones::kName), "tone ");
    Run("Delete");
    Choose(Command::kToggleMapEditor);
    Root()->DeselectTree();
    Tick(2);
    // After the sample is deleted the panel must look exactly as it did before there was one.
    EXPECT_EQ(Look(Find(sampler)), empty);

    TSModul* const tape = Insert(ModuleType::kMonoTape);
    const std::vector<uint32_t> blank = Look(Find(tape));
    display.Answer(DialogRequest::kMenu, Command::kReplaceSample);
    display.Answer(DialogRequest::kOpenFile, 0, folder.Path("tone.wav"));
    Click(Find(tape), platform::kRightPointerButton);
    EXPECT_EQ(ViewOf(tape).GetShownName(), "tone.wav");
    EXPECT_NE(Look(Find(tape)), blank);
    ChooseAt(Find(tape), Command::kShowWritePosition);
    EXPECT_FALSE(static_cast<WaveformViewData*>(ViewOf(tape).GetViewData())->mShowPosition2);
}

TEST_F(MapEditorThreads, ASoundDroppedOnAPanelReplacesASampleOrAddsARowToATable) {
    AddZones({{0, 127, 0, 127, 60}});
    Choose(Command::kToggleMapEditor);
    ASSERT_TRUE(SaveAndOpen(folder.Path("drop.ens")));
    App().ShowEnsemblePanel();
    Tick(2);
    sampler = Root()->FindByType(ModuleType::kSamplerLoop);
    const auto names = [&] {
        std::string text;
        for (const auto& zone : Map().entries) text += zone->sample->fileName.GetBaseName() + ' ';
        return text;
    };
    Drop(Find(sampler), {Sound("other")});
    EXPECT_EQ(ViewOf(sampler).GetShownName(), "other.wav - other.wav");
    // The first of the three files replaces the current sample and the others are added. All of it
    // is a single step for undo, which brings back "other" at once.
    Drop(Find(sampler), {Sound("a"), Sound("b"), Sound("c")});
    EXPECT_EQ(names(), "a b c ") << "the first takes the place of what was there";
    Choose(Command::kUndo);
    EXPECT_EQ(names(), "other ");
    Choose(Command::kRedo);
    EXPECT_EQ(names(), "a b c ");
    // With Shift held a drop adds its sample and replaces nothing.
    display.KeyDown(kShiftKey);
    Drop(Find(sampler), {Sound("d")});
    display.KeyUp(kShiftKey);
    EXPECT_EQ(names(), "a b c d ");

    Root()->DeselectTree();
    TSModul* const module = Insert(ModuleType::kAudioTable);
    Drop(Find(module), {Sound("short", 100), Sound("long", 300)});
    // Each file becomes a row, and the table is as wide as the longest sound: 300 columns and 2
    // rows from files of 100 and 300 frames.
    EXPECT_EQ(std::pair(module->mpTable->sizeX, module->mpTable->sizeY), std::pair(300, 2));
    Choose(Command::kUndo);
    EXPECT_FALSE(module->mpTable);
    Choose(Command::kRedo);
    folder.Write("steps.txt", "1 2 3");
    Drop(Find(module), {folder.native + "/steps.txt"});
    EXPECT_THAT(module->mpTable->data, ElementsAre(1, 2, 3));
    ChooseAt(Find(module), Command::kTableUndo);
    EXPECT_EQ(module->mpTable->sizeX, 300);
}

TEST_F(MapEditorThreads, EveryTapeHasAFileOfItsOwnInTheUsersFolder) {
    SetUserLibraryFolder(folder.Path());
    TRecordBuffer& first = *Insert(ModuleType::kMonoTape)->mpRecBuffer;
    TSModul* const second = Insert(ModuleType::kMonoTape);
    second->mpRecBuffer->recordedLength = 10;
    EXPECT_TRUE(second->SaveTapeToFile());
    // The first tape has not written its file yet, but the second one must already use another
    // name, or one take would overwrite the other.
    EXPECT_NE(folder.Read("Audio Files/untitled1.wav"), "");

    // With the folder gone, switching the first tape to disk has to create both the folder and the
    // file again.
    std::filesystem::remove_all(folder.native + "/Audio Files");
    ASSERT_TRUE(first.SetOnDisk(true));
    EXPECT_NE(folder.Read("Audio Files/untitled.wav"), "");
    display.Answer(DialogRequest::kSaveFile, 0, folder.Path("take.wav"));
    first.ChooseFile();
    EXPECT_EQ(first.fileName.GetFileName(), "take.wav");
    EXPECT_TRUE(first.fileName.Exists());
    EXPECT_EQ(LastMessage(), "");
}

TEST_F(MapEditorThreads, ADragShowsItsZonesUntilItLeavesOrDrops) {
    // Asking for the first point opens the matrix page, without which the control for the second
    // could not be found. The order of the two matters.
    const TPoint place = At(60, 40), outside = Find(FindControl(FormId::kMapMatrix, MatrixMappingForm::kInfo));
    // Moves the pointer but looks at the same place each time, so a difference in the picture
    // comes from the zones shown for the drag.
    const auto lookFrom = [&](TPoint pointer) {
        display.Move(pointer);
        Tick();
        return Look(place);
    };
    const std::vector<uint32_t> bare = lookFrom(outside);
    ZA::UIA::DragDropFileNameData files;
    files.emplace_back(platform::FromNative(Sound("a"))).DetectKind();
    display.Press(outside);
    Tick();
    ZA::UIA::DragDescription drag;
    // The drag keeps a pointer to the file list, so the list has to stay alive until EndDrag.
    drag.payload = &files;
    ZA::UIA::BeginDrag(drag);
    EXPECT_NE(lookFrom(place), bare);
    EXPECT_EQ(lookFrom(outside), bare);
    lookFrom(place);
    display.Release(place);
    Tick();
    // Velocity 40 gives a file five keys, between the single key at the bottom of the matrix and
    // the octave near its top.
    EXPECT_THAT(Ranges(), ElementsAre(ZoneRange{60, 64, 0, 127, 60}));
    ZA::UIA::EndDrag();
}

TEST_F(MapEditorThreads, EditAsksForTheSampleEditorAndHandsItTheSelectedSample) {
    AddZones({{0, 10}, {11, 20}});
    Click(Cell(1, Zones::kName));
    const std::string editor = folder.native + "/editor", opened = folder.native + "/zone1.wav.opened";
    // The script stands in for an editor: it leaves an empty file named after the path it was
    // given, so the name tells which sample was handed over.
    folder.Write("editor", "#!/bin/sh\n: > \"$1.opened\"\n");
    std::filesystem::permissions(editor, std::filesystem::perms::owner_all);
    App().SetSampleEditor("");
    display.Answer(DialogRequest::kMessage, kButtonYes);
    display.Answer(DialogRequest::kOpenFile, 0, platform::FromNative(editor));
    Run("Edit");
    ASSERT_THAT(GetMessages(), ElementsAre("Is there a sample-editing-application installed?"));
    ASSERT_EQ(App().GetSampleEditor(), platform::FromNative(editor));
    // The script runs as a process of its own, so the test waits for its file in up to 5000 rounds
    // instead of expecting it at once.
    for (int32_t i = 0; i < 5000 && !std::filesystem::exists(opened); ++i) Listen();
    EXPECT_TRUE(std::filesystem::exists(opened));
}

TEST_F(MapEditorThreads, PanelsLoadMapsAndSaveTapesAndDelays) {
    AddZones({{10, 20, 5, 90, 12}});
    display.Answer(DialogRequest::kSaveFile, 0, folder.Path("Kit.map"));
    Run("Save Map");
    Map().Clear();
    Choose(Command::kToggleMapEditor);
    App().ShowEnsemblePanel();
    Tick();
    // Queues the menu choice and the file for the dialog that follows it, then opens the menu with
    // a right click on the module.
    const auto choose = [&](TSModul* module, int32_t command, auto dialog, const std::string& file) {
        display.Answer(DialogRequest::kMenu, command);
        display.Answer(dialog, 0, folder.Path(file));
        Click(Find(module), platform::kRightPointerButton);
    };
    choose(sampler, Command::kLoadMap, DialogRequest::kOpenFile, "Kit.map");
    EXPECT_THAT(Ranges(), ElementsAre(ZoneRange{10, 20, 5, 90, 12}));
    EXPECT_EQ(ViewOf(sampler).GetShownName(), "zone0.wav - Kit.map");

    TSModul* const tape = Insert(ModuleType::kMonoTape);
    choose(tape, Command::kReplaceSample, DialogRequest::kOpenFile, "zone0.wav");
    choose(tape, Command::kExportTapedeckAudio, DialogRequest::kSaveFile, "take.wav");
    EXPECT_EQ(TAudioFile::OpenForRead(folder.Path("take.wav"))->frameCount, kFrames);
    // After the export the tape goes by the name of the file it was written to.
    EXPECT_EQ(ViewOf(tape).GetShownName(), "take.wav");

    TSModul* const delay = Insert(ModuleType::kCloudDelay);
    Hear(delay);
    Tick();
    choose(delay, Command::kSaveDelayBuffer, DialogRequest::kSaveFile, "cloud.aif");
    EXPECT_GT(TAudioFile::OpenForRead(folder.Path("cloud.aif"))->frameCount, 0);
}

TEST_F(MapEditorThreads, ATapeShowsItsTakeAsItGrowsAndMayBeReplacedMeanwhile) {
    Choose(Command::kToggleMapEditor);
    App().ShowEnsemblePanel();
    TSModul *const tape = Insert(ModuleType::kMonoTape), *const gate = Insert(ModuleType::kGate);
    for (int32_t i = 0; i < tape->mNumInPorts; ++i) {
        const std::string label = tape->mppInPort[i]->mLabel.Text();
        // The same gate starts the recording and is the signal that is recorded, so one key does
        // both.
        if (label == "Rec" || label == "In") tape->mppInPort[i]->Connect(gate->mppOutPort[0], true);
    }
    Hear(tape);
    const auto record = [&] {
        // The key may still be down from the call before. Letting it go and running the sound
        // first gives the gate a new rise, without which the second recording would not start.
        display.KeyUp('Q');
        Tick();
        Listen();
        display.KeyDown('Q');
        Tick();
        Listen();
        Tick(2);
        EXPECT_TRUE(tape->mpRecBuffer->HasData());
    };
    TRecordBuffer& take = *tape->mpRecBuffer;
    take.SetLengthMs(60'000);
    Tick(2);
    const WaveformControl& waveform = *ViewOf(tape).GetWaveform();
    const TPoint start = OnScreen(waveform, waveform.GetWaveRect().GetTopLeft() + TPoint{16, 16});
    // Switches the write position off, so that its moving line cannot be mistaken for the take in
    // the picture.
    ChooseAt(Find(tape), Command::kShowWritePosition);
    const std::vector<uint32_t> blank = Look(start);
    record();
    EXPECT_NE(Look(start), blank);

    display.Answer(DialogRequest::kMessage, kButtonYes);  // the take may go
    EXPECT_TRUE(take.SetLengthMs(30'000));
    Tick(2);
    EXPECT_EQ(Look(start), blank);
    record();
    // The key is still down, so the tape is replaced while it records. The queued answer is for
    // the question about the take.
    display.Answer(DialogRequest::kMessage, kButtonNo);
    ASSERT_TRUE(SaveAndOpen(folder.Path("tape.ens")));
    Tick(2);
}

TEST_F(MapEditorThreads, APanelKeepsTheZoomThatWasDragged) {
    constexpr int32_t kCtrlKey = 17;
    AddZones({{}});
    Choose(Command::kToggleMapEditor);
    App().ShowEnsemblePanel();
    Tick();
    auto& record = *static_cast<WaveformViewData*>(ViewOf(sampler).GetViewData());
    record.mHorizontalScrollbar = record.mVerticalScrollbar = true;
    // The scroll bars were switched on directly in the view's data, so the panel has to be laid
    // out again before there is a thumb to drag.
    sampler->RefreshPanelViews(kRefreshAllAndLayout);
    Tick(2);
    const auto waveform = [&]() -> WaveformControl& { return *ViewOf(sampler).GetWaveform(); };
    const auto width = [&] { return waveform().GetColumn(kFrames) - waveform().GetColumn(0); };
    const int32_t whole = width();
    const TPoint thumb = OnScreen(waveform(), {waveform().GetWaveRect().left + 60, waveform().GetRect().bottom - 6});
    MarkSaved();
    display.KeyDown(kCtrlKey);
    Drag(thumb, thumb - TPoint{50, 0});
    display.KeyUp(kCtrlKey);
    EXPECT_FALSE(Document().IsUnmodified());
    // Clears the mark of the horizontal zoom, so the next check shows that the vertical zoom marks
    // the document by itself.
    MarkSaved();
    waveform().OnVerticalPlus();
    EXPECT_FALSE(Document().IsUnmodified());
    const int32_t zoomed = width();
    const float height = waveform().GetVerticalZoomPosition();
    EXPECT_GT(zoomed, whole + 20);
    EXPECT_GT(height, 0);

    ASSERT_TRUE(SaveAndOpen(folder.Path("zoom.ens")));
    App().ShowEnsemblePanel();
    Tick(2);
    sampler = Root()->FindByType(ModuleType::kSamplerLoop);
    EXPECT_EQ(width(), zoomed);
    EXPECT_EQ(waveform().GetVerticalZoomPosition(), height);
    // Restoring the stored zoom is not an edit and must not mark the document.
    EXPECT_TRUE(Document().IsUnmodified()) << "it was only looked at";
}

}  // namespace
