// From selecting a module to its page on the screen, for each tab of the properties window. The modules are those of
// the ensemble that the program starts with.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "model/graph/TSModul.h"
#include "pvx/controls/Control.h"
#include "resources/FormIds.h"
#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"
#include "views/properties/PropertiesSelectForm.h"

static void CollectAllModules(TSModul* module, std::vector<TSModul*>& modules) {
    modules.push_back(module);
    for (int32_t i = 0; i < module->mNumChildren; ++i) CollectAllModules(module->mppChild[i], modules);
}

static void PropertiesFollowTheSelection(benchmark::State& state) {
    const TestFolder settings;
    setenv("XDG_CONFIG_HOME", settings.native.c_str(), 1);
    RunningProgram program;
    program.App().ShowProperties();
    program.Click(program.FindControl(FormId::kPropertiesHeader, PropertiesSelectForm::kTabs[state.range(0)]));
    std::vector<TSModul*> modules;
    CollectAllModules(program.Root(), modules);
    size_t next = 0;
    for (auto _ : state) {
        program.App().SelectModule(modules[next++ % modules.size()], false);
        program.Tick();
    }
}
BENCHMARK(PropertiesFollowTheSelection)->DenseRange(0, 3)->ArgName("tab")->Unit(benchmark::kMillisecond);
