#pragma once

#include <atomic>
#include <memory>

#include "app/KalvoroHintFormManager.h"
#include "app/ToolWindow.h"
#include "pvx/forms/Window.h"
#include "uia/PopupWindow.h"
#include "uia/WindowStateRecord.h"
#include "views/editors/SamplerClient.h"

class TKalvoro;

// The window of the sample map editor: its head, the zones as a list or a matrix, their tuning, and the loop editor.
// It has a sampler only while it is open.
class MapEditorManager : public KalvoroHintFormManager, public MapEditor, public ToolWindow {
public:
    static constexpr Kind kKind = kMapEditor;

    explicit MapEditorManager(TKalvoro& app);
    ~MapEditorManager() override;

    void Show(bool show);
    void QueuePlayedEntry(TAudioFileMapEntry* entry);         // any thread
    void SelectPlayedEntry(const TAudioFileMapEntry* entry);  // it may be gone

    TSModul* GetModule() const { return mpModule; }
    void SetModule(TSModul* module) override;  // what has no map to edit leaves the editor as it is
    void ShowCurrentEntry(bool scroll) override;
    void DeleteSelectedSamples() override;
    void ShowLoopEditor(bool show) override;
    bool IsLoopEditorShown() const override;
    bool IsListShown() const override;
    void SetSelectByKey(bool on) override { mSelectsByKey = on; }

    bool IsOpen() const override { return mWindow && mWindow->IsVisible(); }
    void StoreLayout(WindowLayoutSet& layouts) const override;
    void ApplyLayout(const WindowLayoutSet& layouts) override;
    void OnProgramTick() override;
    void OnEnsembleClearing() override { SetModule(nullptr); }
    void OnModuleSelected(TSModul* module) override { SetModule(module); }
    void OnModuleNameChanged(TSModul* module) override;
    void OnModuleDeleted(TSModul* module) override;

    bool HandleEvent(int event, void* data) override;
    void FitFormToWindow(Size size, bool created) override;

private:
    struct Forms;

    void Open(WindowStateRecord place);
    void CreateForms();
    int32_t GetFixedHeight() const;  // of all but the zones
    Size GetSmallestSize() const;
    TPreviewPlayDeck& GetPreview() const;

    TKalvoro& mApp;
    std::atomic<TSModul*> mpModule = nullptr;
    std::atomic<bool> mSelectsByKey = false;
    std::atomic<TAudioFileMapEntry*> mPlayedEntry = nullptr;
    Size mDesignSize;
    std::unique_ptr<Forms> mForms;  // from the first opening on, like the window
    std::unique_ptr<ZA::PVX::Window<ZA::UIA::PopupWindow>> mWindow;
};
