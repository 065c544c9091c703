// 100 MB through the typed streams, beside a plain copy of the same bytes. All files stay in the disk cache.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <vector>

#include "gp/FileKind.h"
#include "media/files/TAudioFile.h"
#include "platform/Files.h"
#include "tools/TFile.h"

namespace {

constexpr int64_t kBytes = 100'000'000;
// 25,000,000 numbers of four bytes, which an int32_t can still count.
constexpr int64_t kNumbers = kBytes / 4;

// Owns the folder on the disk and the registered file kinds for as long as it lives: both are set
// up in the constructor and removed in the destructor, with all files that the benchmarks left.
class Folder {
public:
    Folder() : mPath(std::filesystem::temp_directory_path() / "streams-benchmark") {
        std::filesystem::create_directories(mPath);
        RegisterStandardFileKinds();
    }
    ~Folder() {
        std::filesystem::remove_all(mPath);
        UnregisterFileKinds();
    }
    std::string Native(const char* name) const { return (mPath / name).string(); }
    // The kind is looked up among the standard ones, which are registered by then, since a Folder
    // must exist for this to be called.
    ZA::GP::FileName Name(const char* name) const {
        ZA::GP::FileName result(platform::FromNative(Native(name)));
        result.SetKind(GetStandardFileKind(ZA::GP::kWavKind));
        return result;
    }

private:
    std::filesystem::path mPath;
};

const Folder& TheFolder() {
    // Made at the first call and destroyed when the program ends, so that all benchmarks share one
    // folder.
    static const Folder folder;
    return folder;
}

// Writes the 100 MB that a benchmark is going to read. It is called before the timed loop, and
// each reader fills its own file, so the benchmarks can run in any order or one by one.
void FillFile(const char* name) {
    const std::vector<int32_t> numbers(kNumbers, 0x01020304);
    TFile file;
    file.OpenWrite(TheFolder().Name(name));
    file.WriteInt32Array(numbers.data(), kNumbers);
}

void PlainCopy(benchmark::State& state) {
    FillFile("source.wav");
    for (auto _ : state) {
        // From the second round on the copy exists already, and without overwrite_existing
        // copy_file would throw.
        std::filesystem::copy_file(TheFolder().Native("source.wav"), TheFolder().Native("copy.wav"),
                                   std::filesystem::copy_options::overwrite_existing);
    }
    // Takes the total over all rounds, not the bytes of one. All benchmarks here report the same
    // kBytes a round, so their rates can be compared.
    state.SetBytesProcessed(state.iterations() * kBytes);
}

void WriteNumbers(benchmark::State& state) {
    for (auto _ : state) {
        // A new TFile for each round, so opening the file is part of the time.
        TFile file;
        file.OpenWrite(TheFolder().Name("numbers.wav"));
        // The 0 or 1 comes from the Arg calls at the end, so each typed benchmark runs once for
        // either byte order.
        file.SetByteOrder(static_cast<int32_t>(state.range(0)));
        for (int32_t i = 0; i < kNumbers; ++i) file.WriteInt32(i);
    }
    state.SetBytesProcessed(state.iterations() * kBytes);
}

void ReadNumbers(benchmark::State& state) {
    FillFile("numbers.wav");
    for (auto _ : state) {
        TFile file;
        file.OpenRead(TheFolder().Name("numbers.wav"));
        file.SetByteOrder(static_cast<int32_t>(state.range(0)));
        int32_t number, sum = 0;
        for (int32_t i = 0; i < kNumbers; ++i) {
            file.ReadInt32(number);
            sum += number;
        }
        benchmark::DoNotOptimize(sum);
    }
    state.SetBytesProcessed(state.iterations() * kBytes);
}

void WriteArray(benchmark::State& state) {
    // Built once before the loop, so that only the writing is timed.
    const std::vector<int32_t> numbers(kNumbers, 1);
    for (auto _ : state) {
        TFile file;
        file.OpenWrite(TheFolder().Name("array.wav"));
        file.SetByteOrder(static_cast<int32_t>(state.range(0)));
        file.WriteInt32Array(numbers.data(), kNumbers);
    }
    state.SetBytesProcessed(state.iterations() * kBytes);
}

void ReadArray(benchmark::State& state) {
    FillFile("array.wav");
    // One buffer serves all rounds, which keeps its allocation out of the time.
    std::vector<int32_t> numbers(kNumbers);
    for (auto _ : state) {
        TFile file;
        file.OpenRead(TheFolder().Name("array.wav"));
        file.SetByteOrder(static_cast<int32_t>(state.range(0)));
        file.ReadInt32Array(numbers.data(), kNumbers);
    }
    state.SetBytesProcessed(state.iterations() * kBytes);
}

void LoadSample(benchmark::State& state) {
    const ZA::GP::FileName name = TheFolder().Name("sample.wav");
    // Saved once; the rounds only open and load it.
    TAudioFile::Save(name, TAudioBuf(true, false, 32, 2, 44100, kNumbers, 0));
    for (auto _ : state) {
        const auto file = TAudioFile::OpenForRead(name);
        // Sized by the frame count of the opened file, so that LoadInto has room for all of it.
        // Unlike in ReadArray, making the buffer is timed here.
        TAudioBuf sample(true, false, 32, 2, 44100, file->frameCount, 0);
        file->LoadInto(sample);
    }
    state.SetBytesProcessed(state.iterations() * kBytes);
}

BENCHMARK(PlainCopy)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadNumbers)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteNumbers)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadArray)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteArray)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadSample)->Unit(benchmark::kMillisecond);

}  // namespace
