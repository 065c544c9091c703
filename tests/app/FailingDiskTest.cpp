/*
 * Runs commands and recordings of the program against disks that fail or don't answer, and checks
 * what is left behind. The fixture builds a folder of files once and keeps their bytes; Reset
 * brings folder and document back to that point. GetState sums up document, files and loaded
 * sounds, so that a command's outcome can be compared with the state before it and with that of an
 * undisturbed run. The last test leaves a take unfinished in a child process and looks at the file
 * from the parent.
 */
#include <gtest/gtest.h>

#include "app/properties/PropertiesProgram.h"
#include "engine/AudioEngine.h"
#include "engine/decks/EngineDecks.h"
#include "engine/decks/TPlayDeck.h"
#include "engine/decks/TRecordDeck.h"
#include "gp/Settings.h"
#include "media/files/TAudioFile.h"
#include "media/samples/TAudioFileMap.h"
#include "media/samples/TRecordBuffer.h"
#include "media/tables/TRealArray.h"
#include "model/instruments/TInstr.h"
#include "platform/SettingsFile.h"
#include "resources/FormIds.h"
#include "support/program/FailingDisk.h"
#include "support/sound/MediaPatch.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/editors/MapEditorHeaderForm.h"

using platform::DialogRequest;

namespace {

// A document with unsaved work, and all that a command could damage.
class FailingDiskThreads : public testing::Test {
protected:
    using Files = std::map<std::string, std::string>;

    // The order decides what the files hold: Start.ens is saved while the sampler has only
    // Tone.wav, whereas Other.map and Another.ens come after Other.wav was added. Opening
    // Another.ens or loading Other.map over Start.ens therefore makes a difference that GetState
    // can see.
    FailingDiskThreads() {
        GlobalSettings().WriteString("Kept", "yes");
        TAudioFile::Save(program.folder.Path("Tone.wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(441, 5000)));
        TAudioFile::Save(program.folder.Path("Other.wav"), *MediaPatch::ToBuffer(MediaPatch::Tone(220, 3000)));
        program.Insert(ModuleType::kSampler)->SamplerAddSample(program.folder.Path("Tone.wav"));
        program.Insert(ModuleType::kMonoTape);
        program.instrument->mpInstr->AppendSnapshot(0, "Loud", kGuiContext);
        program.Insert(ModuleType::kEventTable);
        SaveAs("Start.ens");
        program.display.Answer(DialogRequest::kSaveFile, 0, program.folder.Path("Some.ssf"));
        program.App().SnapBankFileCommand(program.instrument->mpInstr, true);
        Find(ModuleType::kSampler)->SamplerAddSample(program.folder.Path("Other.wav"));
        RunForMap("Save Map", DialogRequest::kSaveFile, "Other.map");
        SaveAs("Another.ens");
        // Must come before Reset, which removes what mStart doesn't list: with an empty map it
        // would clear the whole folder.
        mStart = ReadFiles();
        Reset();
    }

    void SaveAs(const char* name) {
        program.display.Answer(DialogRequest::kSaveFile, 0, program.folder.Path(name));
        program.Choose(Command::kSaveAs);
    }
    Files ReadFiles() {
        Files files;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(program.folder.native)) {
            // The extra 1 skips the separator, so names are relative to the folder, as Read and
            // Write take them.
            const std::string name = entry.path().string().substr(program.folder.native.size() + 1);
            if (entry.is_regular_file()) files[name] = program.folder.Read(name);
        }
        return files;
    }
    // Files that a command added are removed, the others get their first bytes back. Only then is
    // Start.ens opened, since a command may have overwritten it. MarkSaved comes before the
    // opening so that no question about unsaved work gets in the way, and the layout is toggled
    // after it, because opening would discard that change.
    void Reset() {
        for (const auto& [name, bytes] : ReadFiles())
            if (!mStart.contains(name)) std::filesystem::remove(program.folder.native + '/' + name);
        for (const auto& [name, bytes] : mStart) program.folder.Write(name, bytes);
        program.MarkSaved();
        program.App().OpenDocument(program.folder.Path("Start.ens"));
        program.Choose(Command::kToggleAutomaticLayout);
    }
    TSModul* Find(int32_t type) { return program.Root()->FindByType(type); }

    // The document with its name and its mark, and how long everything is: numbers in it count on with every opening.
    struct State {
        // Being defaulted, the comparison takes in a newly added field by itself.
        bool operator==(const State&) const = default;
        std::string name;
        bool isUnmodified;
        size_t length;
        std::map<std::string, size_t> files;
        std::string sounds;
    };
    State GetState() {
        State state = {program.App().mDocumentName.GetPath(),
                       program.Document().IsUnmodified(),
                       program.GetBytes().size(),
                       {},
                       {}};
        for (const auto& [name, bytes] : ReadFiles()) state.files[name] = bytes.size();
        const TAudioFileMap& map = *Find(ModuleType::kSampler)->mpSampleMap;
        const TRealArray* const table = Find(ModuleType::kEventTable)->mpTable;
        // The event table has no table until one is loaded, so mpTable may be null here and then
        // adds nothing to the text.
        state.sounds = std::to_string(Find(ModuleType::kInstrument)->mpInstr->LastUsedSnapshot()) +
                       map.GetDisplayName() + (table ? table->fileName.GetFileName() : "");
        for (const auto& zone : map.entries) state.sounds += ' ' + zone->sample->fileName.GetFileName();
        return state;
    }
    // A command of the map editor's menu.
    void RunForMap(const char* command, DialogRequest::Kind dialog, const char* file) {
        program.App().ShowMapEditor(Find(ModuleType::kSampler));
        // The answer has to be ready before Pick, as the dialog is asked for while the command
        // runs.
        program.display.Answer(dialog, 0, program.folder.Path(file));
        Find(ModuleType::kSampler)->mpSampleMap->currentPosition = 0;
        program.Pick(FormId::kMapHeader, MapEditorHeaderForm::kEditMenu, command);
    }

    PropertiesProgram program;
    Files mStart;
};

}  // namespace

// Whichever call fails: a command is done as a whole, or it says so and leaves everything as it was.
TEST_F(FailingDiskThreads, CommandsAreDoneOrSaidToHaveFailed) {
    const auto path = [&](const char* name) { return program.folder.Path(name); };
    const auto answerSave = [&](const char* name) {
        program.display.Answer(DialogRequest::kSaveFile, 0, program.folder.Path(name));
    };
    // The commands capture by reference and look their modules up with Find when they run, because
    // Reset opens the document again and pointers kept from before would be stale.
    const std::pair<const char*, std::function<void()>> commands[] = {
        {"save", [&] { program.Key('S', platform::kCtrlDown); }},
        {"save as", [&] { SaveAs("New.ens"); }},
        {"open",
         [&] {
             // The document has unsaved work, so opening another asks first; No lets it go.
             program.display.Answer(DialogRequest::kMessage, kButtonNo);
             program.App().OpenDocument(path("Another.ens"));
         }},
        {"save an instrument",
         [&] {
             answerSave("Lead.ism");
             program.App().SaveModuleAs(Find(ModuleType::kInstrument));
         }},
        {"save a bank",
         [&] {
             answerSave("Bank.ssf");
             program.App().SnapBankFileCommand(Find(ModuleType::kInstrument)->mpInstr, true);
         }},
        {"load a sample", [&] { Find(ModuleType::kSampler)->SamplerLoadMap(path("Other.wav"), false); }},
        {"add a sample", [&] { Find(ModuleType::kSampler)->SamplerAddSample(path("Other.wav")); }},
        {"load a bank",
         [&] {
             program.display.Answer(DialogRequest::kOpenFile, 0, path("Some.ssf"));
             program.App().SnapBankFileCommand(Find(ModuleType::kInstrument)->mpInstr, false);
         }},
        {"save a map", [&] { RunForMap("Save Map", DialogRequest::kSaveFile, "New.map"); }},
        {"load a map", [&] { RunForMap("Load Map", DialogRequest::kOpenFile, "Other.map"); }},
        {"replace a sample", [&] { RunForMap("Replace", DialogRequest::kOpenFile, "Other.wav"); }},
        {"save a sample", [&] { RunForMap("Save", DialogRequest::kSaveFile, "New.wav"); }},
        {"load a table",
         [&] {
             ZA::GP::FileName sound = path("Other.wav");
             sound.DetectKind();
             TRealArray::LoadForModule(sound, Find(ModuleType::kEventTable));
         }},
        {"load a tape", [&] { Find(ModuleType::kMonoTape)->TapedeckLoadAudioFile(path("Other.wav")); }}};
    for (const auto& [name, run] : commands) {
        SCOPED_TRACE(name);
        State before = GetState();
        int32_t numCalls = 0;
        {
            // Calls are numbered from 1, so 0 makes none fail: this run only counts them and shows
            // what the finished command looks like.
            const FailingDisk disk(0);
            run();
            numCalls = disk.CountCalls();
        }
        const State after = GetState();
        // If the command changed nothing, before and after would be equal and the loop below
        // couldn't tell done from undone.
        EXPECT_NE(after, before);
        Reset();
        constexpr int32_t kTries = 10;
        for (int32_t i = 0; i < std::min(numCalls, kTries); ++i) {
            // Up to ten calls are all tried. Of more, ten are spread evenly with the first and the
            // last among them: 28 calls give 1 + i * 27 / 9, which is 1, 4, 7 and so on up to 28.
            const int32_t call = numCalls <= kTries ? i + 1 : 1 + i * (numCalls - 1) / (kTries - 1);
            SCOPED_TRACE("call " + std::to_string(call));
            // Taken anew for this try, since the document was opened again or has been through a
            // failed command.
            before = GetState();
            // Otherwise a message from an earlier try could pass for this one's.
            program.display.asked.clear();
            {
                const FailingDisk disk(call);
                run();
            }
            // Read after the failing disk is gone, because GetState itself reads the files.
            const State now = GetState();
            // An unchanged state needs a message; a changed one must equal that of the undisturbed
            // run. Anything halfway fails.
            EXPECT_TRUE(now == before ? program.LastMessage() != "" : now == after);
            if (now != before) Reset();
        }
        // The settings file lies outside the folder that Reset restores, so the entry written by
        // the constructor must have survived the failed calls by itself.
        const std::string settings = platform::ToNative(platform::UserSettingsPath());
        std::stringstream text;
        text << std::ifstream(settings).rdbuf();
        EXPECT_NE(text.str().find("Kept = \"yes\""), std::string::npos);
    }
}

TEST_F(FailingDiskThreads, ATakeIsLeftToADiskThatDoesntAnswer) {
    TRecordDeck& recorder = *program.Document().mRecordDeck;
    THDStreaming& stream = program.Document().mAudioEngine->mpDecks->recorder.stream;
    // Without patience the stream gives up on the silent disk at once, and the test needn't wait.
    stream.mPatience = {};
    ZA::GP::FileName take(program.folder.Path("Take.wav"));
    take.SetKindFromExtension();
    recorder.SetTargetFile(take);
    recorder.Record();
    recorder.Pause();
    {
        const SilentDisk disk;
        program.Listen();
        recorder.Stop();
        // Stop has reported the disk by now. The count shows that a Tick doesn't repeat the
        // message, while a new attempt to record adds exactly one.
        const size_t told = program.GetMessages().size();
        EXPECT_NE(program.LastMessage().find("doesn't answer"), std::string::npos) << program.LastMessage();
        program.Tick();
        EXPECT_EQ(program.GetMessages().size(), told);
        recorder.Record();
        EXPECT_EQ(program.GetMessages().size(), told + 1) << "It says why it can't.";
        EXPECT_EQ(stream.GetMode(), THDStreaming::kStuck);
    }
    while (stream.GetMode() != THDStreaming::kIdle) program.Tick();
    // The take is opened only after the loop has seen the stream idle again, when the disk answers
    // and the rest could be written.
    EXPECT_GT(TAudioFile::OpenForRead(take)->frameCount, 1000);
    recorder.UpdateStatus();
    EXPECT_GT(recorder.GetStatus().length, 0);
}

TEST(FailingDisk, TheProgramEndsWhenItsTakesAreComplete) {
    RegisterStandardFileKinds();
    const TestFolder folder;
    ZA::GP::FileName take(folder.Path("Take.wav"));
    take.SetKindFromExtension();
    // Static, so that the handler given to atexit can reach it: that must be a plain function, and
    // a lambda becomes one only without captures.
    static SilentDisk* disk;
    const auto leave = [&] {
        THDStreaming& stream = *new THDStreaming;
        stream.mPatience = {};
        stream.StartRecording(take, 16, 2, 44100, true);
        disk = new SilentDisk;
        std::vector<float> sound(44100);
        stream.WriteClipped(44100, sound.data(), sound.data(), 0);
        stream.Release();
        // Exit handlers run in reverse order of registration. This one is registered last, so the
        // disk answers again before the earlier handlers run, and the take can still be completed
        // during the exit.
        std::atexit([] { delete disk; });
        std::exit(0);
    };
    // EXPECT_EXIT runs leave in a child process, so the exit doesn't end the test program, and the
    // parent can then count the frames: all 44100 must be there.
    EXPECT_EXIT(leave(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(TAudioFile::OpenForRead(take)->frameCount, 44100);
}
