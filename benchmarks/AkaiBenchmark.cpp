// A program with 100 samples of a megabyte each, imported from a disk image that lies in the cache; beside it, only
// reading the image.
#include <benchmark/benchmark.h>

#include "akai/AkaiDiskAccess.h"
#include "akai/TAkaiDevice.h"
#include "akai/TSampleFilter.h"
#include "gp/Settings.h"
#include "media/samples/TAudioFileMap.h"
#include "support/AkaiImage.h"
#include "support/TestFolder.h"
#include "support/sound/TestDocument.h"

namespace {

constexpr uint8_t kAkaiSamples = 100;

// Returns the size of the image in bytes, which the plain read needs for its buffer.
size_t WriteLargeVolume(const TestFolder& folder) {
    AkaiImage image;
    image.AddPartition(13000).AddVolume("LARGE");
    // Half a million frames at two bytes each make the megabyte. The name is filled in below, once
    // per copy.
    AkaiImage::Sample sample = {"", AkaiImage::Sine(100, 500000)};
    AkaiImage::Program program = {"ALL", {}};
    for (uint8_t key = 0; key < kAkaiSamples; ++key) {
        sample.name = std::to_string(key);
        image.Add(sample);
        // One group for each sample, from key to key, so that no sample can be left out of the
        // import as unused.
        program.groups.push_back({key, key, {{sample.name}}});
    }
    folder.Write("large.img", image.Add(program).bytes);
    return image.bytes.size();
}

void AkaiImport(benchmark::State& state) {
    const TestFolder folder;
    WriteLargeVolume(folder);
    // Set before the store is created, so that the settings land in the temporary folder and not
    // among the user's own.
    setenv("XDG_CONFIG_HOME", folder.native.c_str(), 1);
    CreateSettingsStore("Product");
    GlobalSettings().WriteString(AkaiDiskAccess::kImagesSetting, folder.native + "/large.img");
    TestDocument doc;
    TAudioFileMap& map = *doc.Add(ModuleType::kSampler)->mpSampleMap;
    for (auto _ : state) {
        TAkaiDevice device;
        device.Scan(-1);
        device.SelectDrive(static_cast<int32_t>(device.GetDrives().size()) - 1);  // behind the machine's own
        device.GetPartition(0)->GetBank(0)->GetProgram(0)->ImportIntoMap(map, folder.Path(), {});
        if (map.GetCount() != kAkaiSamples) state.SkipWithError("samples are missing");
        // Without this the second round would count 200 entries, and the check above would fail.
        map.Clear();
    }
    DestroySettingsStore();
}
BENCHMARK(AkaiImport)->Unit(benchmark::kMillisecond);

void AkaiImageReadPlainly(benchmark::State& state) {
    const TestFolder folder;
    const size_t size = WriteLargeVolume(folder);
    for (auto _ : state) {
        // Left uninitialised on purpose: zeroing some hundred megabytes would be timed along with
        // the reading.
        const auto bytes = std::make_unique_for_overwrite<char[]>(size);
        std::ifstream(folder.native + "/large.img", std::ios::binary).read(bytes.get(), std::streamsize(size));
        // Using the last byte keeps the compiler from dropping the buffer.
        benchmark::DoNotOptimize(bytes[size - 1]);
    }
}
BENCHMARK(AkaiImageReadPlainly)->Unit(benchmark::kMillisecond);

}  // namespace
