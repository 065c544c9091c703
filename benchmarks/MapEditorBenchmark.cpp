// The sample map editor with 1,000 zones and with ten minutes of stereo sound: a repaint takes less than 8 ms.
#include <benchmark/benchmark.h>

#include "app/StartToolkit.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/resources/ResourceManager.h"
#include "resources/FormIds.h"
#include "support/sound/MediaPatch.h"
#include "views/editors/ListMappingForm.h"
#include "views/editors/MatrixMappingForm.h"
#include "views/editors/WaveLoopControl.h"
#include "views/editors/WaveLoopForm.h"

namespace {

// Hosts one page of the map editor without a window and paints it into a picture. It stands in for
// the editor that the page expects, so the overrides do nothing or report the list and loop editor
// as shown.
template <class Page>
struct EditorPage : MapEditor {
    EditorPage(int32_t formId, int32_t zones) {
        StartToolkit();
        resources.Init(1, 1);
        page.SetResourceManager(&resources);
        page.Load(formId);
        // Only the width is chosen here; the height is the one that the form was loaded with. The
        // picture takes its size afterwards.
        page.SetSize({800, page.GetHeight()});
        picture.Resize(page.GetWidth(), page.GetHeight());
        for (int32_t i = 0; i < zones; ++i) {
            // Eight velocity layers per key, each 16 wide: zone 13 is on key 1 with velocities 80
            // to 95. 1000 zones fill keys 0 to 124.
            const int32_t key = i / 8, velocity = i % 8 * 16;
            SetZoneRange(*patch.AddSample(MediaPatch::Tone(440, 100)), {key, key, velocity, velocity + 15, key});
        }
        SelectOnlyZone(*patch.module->mpSampleMap, 0);
        // Comes last, so that the page finds the zones and the selection complete.
        page.SetModule(patch.module);
    }
    ~EditorPage() override {
        // The page gives up its controls before the resources and the toolkit end. The members are
        // destroyed only after this body.
        page.RemoveAllControls();
        resources.Deinit();
        ZA::PVX::Deinit();
    }
    void Paint() { page.Paint(picture, ZA::GP::Region(TRect{0, 0, picture.width, picture.height})); }

    void SetModule(TSModul*) override {}
    void ShowCurrentEntry(bool) override {}
    void DeleteSelectedSamples() override {}
    void ShowLoopEditor(bool) override {}
    bool IsLoopEditorShown() const override { return true; }
    bool IsListShown() const override { return true; }
    void SetSelectByKey(bool) override {}

    MediaPatch patch{ModuleType::kSamplerLoop};
    ZA::PVX::ResourceManager resources;
    // Declared after the resources, and so destroyed before them.
    Page page{*this};
    ZA::UIA::Picture picture;
};

// As after an edit.
void MapEditorMatrix(benchmark::State& state) {
    EditorPage<MatrixMappingForm> editor(FormId::kMapMatrix, 1000);
    for (auto _ : state) {
        RemapZones(*editor.patch.module->mpSampleMap);
        editor.Paint();
    }
}
BENCHMARK(MapEditorMatrix)->Unit(benchmark::kMillisecond);

void MapEditorList(benchmark::State& state) {
    EditorPage<ListMappingForm> editor(FormId::kMapList, 1000);
    for (auto _ : state) {
        // Setting the same module again makes the page take in its zones anew, which is timed with
        // the painting.
        editor.page.SetModule(editor.patch.module);
        editor.Paint();
    }
}
BENCHMARK(MapEditorList)->Unit(benchmark::kMillisecond);

// While it scrolls, at so many frames per pixel. Up to 2,559 every frame is read.
void MapEditorWaveform(benchmark::State& state) {
    constexpr int32_t kFrames = 600 * 44100;
    // The one zone provides the entry whose sound is replaced below.
    EditorPage<WaveLoopForm> editor(FormId::kLoopEditor, 1);
    auto sound = std::make_unique<TAudioBuf>(true, false, 32, 2, 44100, kFrames, TAudioFileBuf::kMargin);
    // A ramp from -1 to 0.99 that repeats every 200 frames, so there is something to draw at any
    // position.
    for (int32_t i = 0; i < kFrames; ++i) sound->SetSample(i, static_cast<float>(i % 200 - 100) / 100, -1);
    editor.patch.module->mpSampleMap->GetEntry(0)->sample->TakeData(std::move(sound), TAudioFileBuf::kInDocument);
    auto& wave = *editor.page.GetControlAs<WaveLoopControl>(WaveLoopForm::kWave);
    // The sound was exchanged behind the control's back, so it has to look at the entry again
    // before zoom and position are set.
    wave.FollowEntry();
    wave.SetZoom(static_cast<float>(state.range(0)));
    int32_t frame = 0;
    for (auto _ : state) {
        // Jumps by more than a quarter of the sound and wraps at its end, so neighbouring rounds
        // show different parts.
        wave.ScrollToSample(frame = (frame + 7654321) % kFrames);
        wave.InvalidateSamples();
        editor.Paint();
    }
}
BENCHMARK(MapEditorWaveform)
    ->Arg(1)
    ->Arg(100)
    ->Arg(2559)
    ->Arg(4300)
    ->Arg(8200)
    ->Arg(33000)
    ->Unit(benchmark::kMillisecond);

}  // namespace
