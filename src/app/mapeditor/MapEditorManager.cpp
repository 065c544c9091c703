/*
 * Builds a tool window and its four stacked forms on the first opening and keeps them from then
 * on; closing only hides them. Samplers come in through SetModule, which stores the module and
 * hands it to the forms, while ShowCurrentEntry follows the selection inside its map and keeps the
 * preview deck in step. A zone chosen by a played key goes a longer way: QueuePlayedEntry leaves
 * it in an atomic, OnProgramTick takes it out and passes it to the application, and
 * SelectPlayedEntry checks that it still exists.
 */
#include "app/mapeditor/MapEditorManager.h"

#include <algorithm>

#include "app/controller/TKalvoro.h"
#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/WindowLayouts.h"
#include "resources/FormIds.h"
#include "uia/DragDrop.h"
#include "views/editors/MapEditorHeaderForm.h"
#include "views/editors/MapEditorStackedFormBase.h"
#include "views/editors/SampleParamsForm.h"
#include "views/editors/WaveLoopForm.h"

using namespace ZA::UIA;

// The header only declares this type, so the manager's destructor, which frees the unique_ptr to
// it, has to be defined in a place where it is complete.
struct MapEditorManager::Forms {
    Forms(MapEditor& editor, TPreviewPlayDeck& preview)
        : header(editor, preview), zones(editor), parameters(editor), loop(editor) {}

    MapEditorHeaderForm header;
    MapEditorStackedFormBase zones;
    SampleParamsForm parameters;
    WaveLoopForm loop;
};

MapEditorManager::MapEditorManager(TKalvoro& app) : mApp(app) {}

MapEditorManager::~MapEditorManager() {
    mWindow.reset();
    // Has to happen here in the body: mForms is freed right after it, and the base class would
    // keep pointers to dead forms.
    RemoveAllForms();
}

TPreviewPlayDeck& MapEditorManager::GetPreview() const { return *mApp.GetEnsemble()->mPreviewDeck; }

// ---- The window

void MapEditorManager::CreateForms() {
    mForms = std::make_unique<Forms>(*this, GetPreview());
    LoadAndAddForm(&mForms->header, FormId::kMapHeader, true);
    AddFormBelow(&mForms->zones, true);
    mForms->zones.LoadPages();
    SyncFormSize(&mForms->zones);
    LoadAndAddForm(&mForms->parameters, FormId::kSampleParameters, true);
    LoadAndAddForm(&mForms->loop, FormId::kLoopEditor, true);
    mForms->header.GetControl(MapEditorHeaderForm::kListPage)->AddListener(&mForms->zones);
    // Measured once, with all four forms in. The fit below already needs it, as GetSmallestSize
    // takes its width from here.
    mDesignSize = GetFormsExtent();
    FitFormToWindow(mDesignSize, true);
    // mpModule is null already, so this leaves the preview alone and only brings the forms into
    // their empty state.
    SetModule(nullptr);
}

void MapEditorManager::Open(WindowStateRecord place) {
    if (!mWindow) {
        mWindow = std::make_unique<ZA::PVX::Window<PopupWindow>>(nullptr, this);
        SetManagerContainer(mWindow.get());
        mWindow->SetResourceManager(mApp.GetResourceManager());
        CreateForms();
    }
    // A window that exists stays where it is: the place counts only when the system window has to
    // be made.
    if (mWindow->HasWindow()) return;
    WindowParams params;
    params.flags = WindowParams::kParent;
    params.options = WindowParams::kResizable;
    params.parent = mApp.GetMainWindow();
    mApp.PlaceFirstTime(kKind, place);
    params.ApplyState(place);
    params.SetTitle("Sample Map Editor");
    mWindow->Create(params);
    mWindow->AcceptDrops(DragDropData::kFileNames);
}

void MapEditorManager::Show(bool show) {
    if (show) Open(mApp.GetStoredToolLayouts().mMapEditor);
    if (!mWindow) return;
    // Lets go of the sampler before hiding, since only an open editor may have one. Null passes
    // the checks in SetModule whether the window is visible or not.
    if (!show) SetModule(nullptr);
    mWindow->Show(show);
    if (show) mWindow->BringToTop();
}

void MapEditorManager::StoreLayout(WindowLayoutSet& layouts) const {
    if (mWindow && mWindow->HasWindow())
        mWindow->GetState(layouts.mMapEditor);
    else
        layouts.mMapEditor.state = WindowStateRecord::kHidden;
    // -1 stands for no sampler; ApplyLayout looks up only ids from 0 on.
    layouts.mMapEditor.mExtraWord = mpModule ? mpModule.load()->mId : -1;
}

void MapEditorManager::ApplyLayout(const WindowLayoutSet& layouts) {
    ExtendedWindowStateRecord place = layouts.mMapEditor;
    // A layout that hides the editor doesn't create it just for that.
    if (place.state == WindowStateRecord::kHidden && !mWindow) return;
    Open(place);
    // Comes after Open, because mDesignSize is not measured before the first opening.
    if (place.width <= 0 || place.height <= 0) {
        place.width = mDesignSize.width;
        place.height = mDesignSize.height;
    }
    mWindow->SetState(place);
    TSModul* const root = mApp.GetEnsemble()->mRoot;
    // Asked after SetState, which may just have hidden the window. Without a sampler to show, the
    // editor is emptied.
    const bool hasSampler = IsOpen() && root && place.mExtraWord >= 0;
    SetModule(hasSampler ? root->FindById(place.mExtraWord, TSModul::kSamplers) : nullptr);
}

bool MapEditorManager::HandleEvent(int event, void* data) {
    // Mouse, key and drag events are not used up here: they still go on to the base class below.
    if (event == kMouseButton || event == kKeyDown) mApp.FollowSelection();
    if (event == kDragFinished) mWindow->BringToTop();  // the keys are for what was dropped
    if (event == kQueryClose) {
        // Closing is refused and turned into hiding, so the window and its forms are there for the
        // next Show.
        static_cast<QueryEventData*>(data)->allowed = 0;
        Show(false);
    } else if (event == kQuerySizeLimits) {
        auto& limits = *static_cast<SizeLimitsEventData*>(data);
        limits.flags |= SizeLimitsEventData::kMinimum;
        limits.minimumWidth = GetSmallestSize().width;
        limits.minimumHeight = GetSmallestSize().height;
    } else {
        return KalvoroHintFormManager::HandleEvent(event, data);
    }
    return true;
}

int32_t MapEditorManager::GetFixedHeight() const { return GetFormsExtent().height - mForms->zones.GetHeight(); }

MapEditorManager::Size MapEditorManager::GetSmallestSize() const {
    constexpr int32_t kLowestZones = 140;
    return {mDesignSize.width, GetFixedHeight() + kLowestZones};
}

// All forms take the width, the zones what is left of the height.
void MapEditorManager::FitFormToWindow(Size size, bool /*created*/) {
    const int32_t width = std::max(size.width, GetSmallestSize().width);
    // With 300 for the other forms, a window 640 high leaves 340 to the zones; one of 400 counts
    // as 300 + 140 = 440 and leaves them 140. This is worked out before the loop, since
    // GetFixedHeight reads the sizes that the loop changes.
    const int32_t zonesHeight = std::max(size.height, GetSmallestSize().height) - GetFixedHeight();
    for (uint32_t i = 0; i < GetFormCount(); ++i)
        SetFormSize(GetForm(i), width, GetForm(i) == &mForms->zones ? zonesHeight : GetForm(i)->GetHeight());
}

void MapEditorManager::ShowLoopEditor(bool show) { SetFormActive(&mForms->loop, show); }
bool MapEditorManager::IsLoopEditorShown() const { return mForms->loop.IsActive(); }
bool MapEditorManager::IsListShown() const { return mForms->zones.IsListShown(); }

// ---- What it shows

void MapEditorManager::SetModule(TSModul* module) {
    // Null is accepted as soon as the forms exist. A module is accepted only while the window is
    // visible, and only if it is a sampler other than a sample lookup.
    if (!mForms || (module && (!IsOpen() || !module->IsSampler() || module->mType == ModuleType::kSampleLookup)))
        return;
    if (module != mpModule) {
        ReleaseCaptureForm();  // what was dragged or typed counts for the one that goes
        DropKeyboardCapture();
        GetPreview().UnloadModuleSample();
        mpModule = module;
    }
    // Runs for an unchanged module too: OnModuleNameChanged counts on that to have the forms show
    // the new name.
    mForms->loop.SetModule(module);
    mForms->header.SetModule(module);
    mForms->zones.SetModule(module);
    mForms->parameters.SetModule(module);
}

void MapEditorManager::ShowCurrentEntry(bool scroll) {
    mForms->loop.ShowEntry(scroll);
    mForms->zones.ShowEntry(scroll);
    mForms->parameters.ShowEntry(scroll);
    TSModul* const module = mpModule;
    TPreviewPlayDeck& preview = GetPreview();
    // No selected zone empties the preview. A selected one is loaded only if the deck already
    // holds a module or plays samples by itself; otherwise the deck stays as it is.
    if (!module || module->mpSampleMap->currentPosition < 0)
        preview.UnloadModuleSample();
    else if (preview.GetModule() || preview.GetAutoPlay(TPreviewPlayDeck::kSample))
        preview.LoadModuleSample(module);
}

void MapEditorManager::DeleteSelectedSamples() { mForms->header.DeleteMapSamples(); }

void MapEditorManager::OnModuleNameChanged(TSModul* module) {
    if (module == mpModule) SetModule(module);
}

void MapEditorManager::OnModuleDeleted(TSModul* module) {
    if (module == mpModule) SetModule(nullptr);
}

// ---- Selection by the keys that are played

void MapEditorManager::QueuePlayedEntry(TAudioFileMapEntry* entry) {
    // There is room for one entry: of three keys played between two ticks, the last one counts.
    if (entry && mSelectsByKey && entry->map->owner == mpModule) mPlayedEntry = entry;
}

// Not under a drag or a question, which are about the zones that are selected now.
void MapEditorManager::OnProgramTick() {
    // Takes the entry out in one step, so none is handled twice. One that comes during a drag or a
    // question is dropped, not kept for later.
    TAudioFileMapEntry* const entry = mPlayedEntry.exchange(nullptr);
    if (entry && !mCaptureForm && !mForms->header.IsAsking()) mApp.ShowMapEntryInEditor(entry);
}

void MapEditorManager::SelectPlayedEntry(const TAudioFileMapEntry* entry) {
    TAudioFileMap* const map = mpModule ? mpModule.load()->mpSampleMap : nullptr;
    // Compares addresses only. The entry may have been deleted since it was queued, so it must not
    // be read before it is found in the map.
    if (!map || std::ranges::none_of(map->entries, [=](const auto& zone) { return zone.get() == entry; })) return;
    // Playing the zone that is already selected doesn't interrupt what is being typed.
    if (entry->listPosition != map->currentPosition) DropKeyboardCapture();
    SelectOnlyZone(*map, entry->listPosition);
    ShowCurrentEntry(true);
}
