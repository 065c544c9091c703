/*
 * Builds the library folder from recipes held in code: instruments, macros, core cells, core
 * macros and ensembles. An entry is made in a Recipe of its own, then saved under a path that
 * Prepare clears and adds to mWritten. The order in WriteAll counts, because the last path in that
 * list becomes the target of the make rule beside the folder, and those before it its
 * prerequisites. main sets up the libraries and pictures, runs the writer once, takes all down
 * again and turns an exception into exit code 1.
 */
#include <algorithm>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <fstream>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "CoreLibrary.h"
#include "Recipes.h"
#include "core/bridge/K5XUndoManager.h"
#include "core/model/BuildStructure.h"
#include "core/model/CoreFileContext.h"
#include "gp/FileName.h"
#include "gp/Init_GP.h"
#include "model/files/EnsembleFile.h"
#include "model/graph/K5XData.h"
#include "model/graph/TSModul.h"
#include "model/records/CtrlViewData.h"
#include "model/records/ICtrlData.h"
#include "platform/Files.h"
#include "pvx/base/Init_PVX.h"
#include "tools/TSaveFile.h"
#include "views/FileKinds.h"
#include "views/pictures/KalvoroResourceManager.h"
#include "views/pictures/SharedFonts.h"

// Makes the factory library: library_compiler FOLDER

namespace {

// Titles of sections whose macro goes straight into Macros. Several ensembles may write the same
// one; as Prepare removes the file that is there, the last one written stays.
constexpr const char* kCommonSections[] = {"Amplifier", "Effects", "Play", "Scope", "Sweep", "Vibrato"};

class LibraryWriter {
public:
    LibraryWriter(std::filesystem::path folder, const ZA::UIA::Picture& pocket)
        : mFolder(std::move(folder)), mPocket(pocket) {}

    void WriteAll() {
        Make(MakeEmptyInstrument, [&](TSModul& made) { Save(made, "Instruments/Empty Instrument"); });
        // The macro is the first child of the module that Make hands over, so MakeEmptyMacro must
        // put it there.
        Make(MakeEmptyMacro, [&](TSModul& made) { Save(*made.mppChild[0], "Macros/Empty Macro"); });
        Make(MakeMixer, [&](TSModul& made) { Save(made, "Instruments/Mixer"); });
        // The files go by the names of the children, so of two with one name only the later would
        // stay.
        Make(MakeEffectMacros, [&](TSModul& made) {
            for (TSModul* effect : std::span(made.mppChild, made.mNumChildren))
                Save(*effect, "Macros/" + std::string(effect->mName.Text()));
        });
        for (const CoreRecipe& cell : GetCoreCells()) WriteCoreCell(cell);
        for (const CoreRecipe& macro : GetCoreMacros()) WriteCoreMacro(macro);
        WriteCoreCell(GetStringCell());
        WriteEnsemble(MakeStrings, "Ensembles/Strings");
        WriteEnsemble(MakeBass, "Ensembles/Bass");
        WriteEnsemble(MakePad, "Ensembles/Pad");
        WriteEnsemble(MakeBell, "Ensembles/Bells");
        WriteEnsemble(MakeDrums, "Ensembles/Drums");
        WriteEnsemble(MakeGrains, "Ensembles/Grains");
        WriteEnsemble(MakeLooper, "Ensembles/Looper");
        WriteEnsemble(MakePolyLead, "New");  // the last one tells the build that all are there
        WriteDependencies();
    }

private:
    // Runs Finish before use, and hands over the last child of the root, which therefore must have
    // one. The recipe ends with this call, so use has to save what it wants before it returns.
    void Make(void (*make)(Recipe&), const std::function<void(TSModul& instrument)>& use) {
        Recipe recipe(mPocket);
        make(recipe);
        recipe.Finish();
        TSModul& root = *recipe.mEnsemble.mRoot;
        use(*root.mppChild[root.mNumChildren - 1]);
    }

    // With its instrument, and that one's sections as macros. Those that every instrument has are kept once.
    void WriteEnsemble(void (*make)(Recipe&), const std::string& path) {
        Make(make, [&](TSModul& instrument) {
            const std::string name = instrument.mName.Text();
            Save(instrument, "Instruments/" + name);
            for (int32_t i = 0; i < instrument.mNumChildren; ++i) {
                TSModul& section = *instrument.mppChild[i];
                if (!section.IsMacro() || !section.mpCtrlData->GetViewData(1)->IsVisible()) continue;
                const std::string title = section.mName.Text();
                // In an instrument called Slow Tide, Waves becomes Macros/Slow Tide/Waves, while
                // Sweep, a common section, becomes Macros/Sweep.
                Save(section, "Macros/" + (std::ranges::count(kCommonSections, title) ? "" : name + "/") + title);
            }
            // Only now: an instrument file that said so would take that place in every ensemble that it enters.
            instrument.mpEnsemble->mApp->SetSnapMasterInstrument(instrument.mpInstr);
            instrument.mpEnsemble->mRoot->SetInfo(instrument.mInfo.Text());
            WriteEnsembleFile(*instrument.mpEnsemble, Prepare(path + ".ens", kEnsembleKind));
        });
    }

    void WriteCoreCell(const CoreRecipe& cell) {
        Recipe recipe(mPocket);
        // The nameless instrument only houses the cell while it is built; the file is saved from
        // the cell's own module.
        TSModul* module = recipe.AddInstrument("", 1, "").AddCell(cell).module;
        module->SaveToFile(Prepare("Core Cells/" + std::string(cell.path) + ".kcc", kCoreCellKind));
    }

    void WriteCoreMacro(const CoreRecipe& macro) {
        Recipe recipe(mPocket);
        // A core macro needs a structure to stand in, so an empty audio core cell lends its own.
        // The changes to it lie inside one transaction, closed before the macro is written.
        K5XData& cell = *recipe.AddInstrument("", 1, "").Add(ModuleType::kAudioCoreCell).module->mpK5XData;
        cell.mpUndoManager->BeginTransaction();
        const ZA::SDI::Module module = ZA::SD::AddModule(cell.mInstrument.GetRootStructure(), ZA::SD::IM::kMacro);
        BuildCoreRecipe(macro, module.GetInnerStructure());
        cell.mpUndoManager->CommitTransaction("");
        TSaveFile file(Prepare("Core Macros/" + std::string(macro.path) + ".kcm", kCoreCellKind));
        if (!ZA::SD::CoreFileContext().WriteModule(*file.GetStorage(), module)) throw std::logic_error(macro.path);
        // Comes after the check, so a macro that could not be written leaves by the throw and is
        // not committed.
        file.Commit(false);
    }

    void Save(TSModul& module, const std::string& path) {
        module.SaveToFile(module.IsMacro() ? Prepare(path + ".mdl", kMacroKind)
                                           : Prepare(path + ".ism", kInstrumentKind));
    }

    // What an earlier build made goes first, so that no backup of it is kept.
    ZA::GP::FileName Prepare(const std::string& name, ProgramFileKind kind) {
        const std::filesystem::path path = mFolder / name;
        std::filesystem::create_directories(path.parent_path());
        // Nothing there to remove is no error; a real failure throws and ends the run through
        // main.
        std::filesystem::remove(path);
        mWritten.push_back(path.string());
        ZA::GP::FileName file(platform::FromNative(path.string()));
        file.SetKind(GetProgramFileKind(kind));
        return file;
    }

    // For the build, which makes the library anew when one of its files has changed or is gone.
    void WriteDependencies() const {
        std::ofstream rule(mFolder.string() + ".d");
        rule << mWritten.back() << ':';
        // Leaves out the last path, which is the target written above. There must be at least one
        // entry.
        for (const std::string& path : std::span(mWritten).first(mWritten.size() - 1)) {
            rule << " \\\n ";
            for (const char letter : path) rule << (letter == ' ' ? "\\ " : std::string(1, letter));
        }
        rule << '\n';
    }

    std::filesystem::path mFolder;
    // Held by reference, so the picture must outlive the writer.
    const ZA::UIA::Picture& mPocket;
    std::vector<std::string> mWritten;
};

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "usage: %s FOLDER\n", argv[0]);
        return 2;
    }
    InitGeneralLibrary();
    ZA::PVX::Init();
    RegisterProgramFileKinds();
    KalvoroResourceManager resources;
    resources.Init(1, 1);
    LoadSharedFonts(resources);
    int result = 0;
    try {
        constexpr uint32_t kPocket = 50;
        // Declared inside the try block, so that it is gone, after an exception too, before the
        // resources are taken down.
        ZA::PVX::PictureRef pocket;
        pocket.SetId(kPocket, resources.GetPictureManager());
        LibraryWriter(argv[1], *pocket.Get()).WriteAll();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        result = 1;
    }
    // Reached after a failure as well; the order is the setup's in reverse.
    ReleaseSharedFonts(resources);
    resources.Deinit();
    UnregisterProgramFileKinds();
    ZA::PVX::Deinit();
    ShutdownGeneralLibrary();
    return result;
}
