#include <cstdio>
#include <exception>
#include <filesystem>
#include <string>

#include "Recipes.h"
#include "gp/FileName.h"
#include "gp/Init_GP.h"
#include "model/files/EnsembleFile.h"
#include "platform/Files.h"
#include "pvx/base/Init_PVX.h"
#include "views/FileKinds.h"
#include "views/pictures/KalvoroResourceManager.h"
#include "views/pictures/SharedFonts.h"

// Makes the ensembles of the factory library: library_compiler FOLDER

namespace {

struct Entry {
    const char* name;
    void (*make)(Recipe&);
};
constexpr Entry kEntries[] = {
    {"Ensembles/Bass", MakeBass},   {"Ensembles/Pad", MakePad}, {"Ensembles/Bells", MakeBell},
    {"Ensembles/Drums", MakeDrums}, {"New", MakePolyLead},  // the last one tells the build that all are there
};

void MakeAll(const std::filesystem::path& folder, const ZA::UIA::Picture& pocket) {
    for (const Entry& entry : kEntries) {
        Recipe recipe(pocket);
        entry.make(recipe);
        recipe.Finish();
        const std::filesystem::path path = folder / (std::string(entry.name) + ".ens");
        std::filesystem::create_directories(path.parent_path());
        ZA::GP::FileName file(platform::FromNative(path.string()));
        file.SetKind(GetProgramFileKind(kEnsembleKind));
        WriteEnsembleFile(recipe.mEnsemble, file);
    }
}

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
        ZA::PVX::PictureRef pocket;
        pocket.SetId(kPocket, resources.GetPictureManager());
        MakeAll(argv[1], *pocket.Get());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        result = 1;
    }
    ReleaseSharedFonts(resources);
    resources.Deinit();
    UnregisterProgramFileKinds();
    ZA::PVX::Deinit();
    ShutdownGeneralLibrary();
    return result;
}
