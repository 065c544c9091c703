/*
 * Saves a document with a core cell in legacy mode and opens it in the running program, which must
 * question that mode, switch it off and play the cell.
 */
#include <gmock/gmock.h>

#include "core/bridge/K5XUndoManager.h"
#include "model/files/EnsembleFile.h"
#include "model/graph/K5XData.h"
#include "support/MessageBoxes.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "support/sound/CoreStructures.h"
#include "support/sound/TestDocument.h"
#include "views/FileKinds.h"

TEST(CoreCellDocumentThreads, ACellSoundsOnceItIsOpenedAndLegacyModeIsQuestioned) {
    const TestFolder folder;
    RunningProgram program;
    {
        TestDocument doc;
        doc.ensemble.mLegacyModeOff = 0;
        TSModul* cell = doc.Add(ModuleType::kAudioCoreCell);
        TestCore::Gesture(*cell->mpK5XData->mpUndoManager, [&] {
            // The phase p grows by 440 / SR per sample, about 0.01 at 44100 Hz, and wraps at 1.
            // Less 0.5 this is a 440 Hz saw between -0.5 and 0.5.
            TestCore::BuildFromText(
                cell->mpK5XData->mInstrument.GetRootStructure(),
                "p = Modulo (Add (Unit Delay (p), Divide (440, SR.R)), 1)  Out (Subtract (p, 0.5))");
        });
        cell->SetMono();
        doc.Wire(cell, 0, doc.Add(ModuleType::kAudioOut), 0);
        ZA::GP::FileName file(folder.Path("Saw.ens"));
        file.SetKind(GetProgramFileKind(kEnsembleKind));
        WriteEnsembleFile(doc.ensemble, file);
    }
    const MessageBoxes boxes;
    program.App().OpenDocument(folder.Path("Saw.ens"));
    EXPECT_THAT(boxes.LastText(), testing::HasSubstr("it also contains Core Cell Modules"));
    EXPECT_TRUE(program.Document().mLegacyModeOff);
    // Switching the mode off changed the document that was just opened.
    EXPECT_FALSE(program.Document().IsUnmodified());
    EXPECT_GT(program.Listen(), 0.1);
}
