/*
 * Writes documents in old file formats and opens them in the running program. Two damaged ones
 * must be refused and leave the open document with its modules and its undo step; then a whole one
 * must open, sound, show its envelope and count as unmodified. The damaged ones have to come
 * first, because a successful open replaces the document whose history is checked.
 */
#include <gtest/gtest.h>

#include "model/records/ICtrlData.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "support/sound/OldFile.h"
#include "support/sound/TestDocument.h"
#include "views/Command.h"

TEST(OldDocumentsInProgramThreads, OpenAndSoundOrCostNothing) {
    const TestFolder folder;
    {
        TestDocument doc;
        doc.Add(ModuleType::kEnvelopeADSR, doc.Add(ModuleType::kInstrument));
        doc.Wire(doc.Add(ModuleType::kSineCosine), 1, doc.Add(ModuleType::kAudioOut), 0);
        OldFile file(300);
        file.looks[doc.Root()->FindByType(ModuleType::kEnvelopeADSR)] = {.code = 600, .size = {80, 40}};
        folder.Write("Old.ens", file.Write(doc.Root()));
        doc.Add(ModuleType::kFader);
        for (const int32_t version : {300, 426}) {
            const std::string bytes = OldFile(version).Write(doc.Root());
            // Just the last byte is changed, so the damage lies at the very end, behind nearly all
            // of the content.
            folder.Write("Damaged " + std::to_string(version) + ".ens", bytes.substr(0, bytes.size() - 1) + '?');
        }
    }
    RunningProgram program;
    CommandManager& history = *program.Document().mCommandManager;
    // Gives the open document something to lose: a module, and a step that can be undone.
    program.App().InsertModule(Command::Insert(ModuleType::kSawtooth), program.Root(), ViewHost::kInStructure);
    history.MarkSaved();
    const std::string before = TestDocument::Describe(program.Root());
    for (const char* name : {"Damaged 300.ens", "Damaged 426.ens"}) {
        SCOPED_TRACE(name);
        EXPECT_FALSE(program.App().OpenDocument(folder.Path(name)));
        EXPECT_NE(program.LastMessage().find("Not a valid Kalvoro file !"), std::string::npos);
        EXPECT_TRUE(history.CanUndo());
        EXPECT_EQ(TestDocument::Describe(program.Root()), before);
    }

    ASSERT_TRUE(program.App().OpenDocument(folder.Path("Old.ens")));
    program.Tick();
    EXPECT_GT(program.Listen(), 0.1);
    EXPECT_NE(program.Root()->FindByType(ModuleType::kEnvelopeADSR)->mpCtrlData->GetViewData(1)->mpView, nullptr);
    EXPECT_TRUE(program.Document().IsUnmodified());
}
