// The browser opens a folder of 20,000 files.
#include <benchmark/benchmark.h>

#include "app/Folders.h"
#include "app/browser/BrowserForm.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "views/Command.h"

namespace {

void OpenLargeFolder(benchmark::State& state) {
    const TestFolder folder;
    setenv("XDG_CONFIG_HOME", folder.native.c_str(), 1);
    for (uint32_t i = 0; i < 20000; ++i) folder.Write("Instruments/Sample " + std::to_string(i * 2654435761u) + ".wav");
    RunningProgram program;
    program.Choose(Command::kToggleAudio);
    SetSystemLibraryFolder(folder.Path());
    program.Choose(Command::kToggleBrowser);
    for (auto _ : state) {
        program.App().RefreshBrowser();  // reads it for the tree and for the list
        program.Tick();
    }
}

}  // namespace

BENCHMARK(OpenLargeFolder)->Unit(benchmark::kMillisecond);
