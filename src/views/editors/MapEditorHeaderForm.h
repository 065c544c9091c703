/*
 * Declares the form that takes control events, runs the edit commands for a sample list, and shows
 * the state of a preview deck. Both deck callbacks lead to UpdatePreviewDisplay, so the display is
 * refreshed in one place whatever changed. Listening is inherited privately, which leaves handing
 * this object to the deck to the form itself.
 */
#pragma once

#include "engine/decks/TPreviewPlayDeck.h"
#include "views/editors/SamplerClient.h"

// The head of the sample map editor: whose map it is, the commands, and the preview player.
class MapEditorHeaderForm : public SamplerClient, private PreviewListener {
public:
    enum ControlId : int32_t {
        kFunctions = 1,
        kEditMenu = 2,
        kMapName = 5,
        kOwnerName = 8,
        kVolume = 11,
        kVolumeText = 13,
        kPlay = 18,
        kAutoPlay = 21,
        kSelectByKey = 28,
        kListPage = 30,
        kLoopEditor = 31
    };

    MapEditorHeaderForm(MapEditor& editor, TPreviewPlayDeck& preview);
    ~MapEditorHeaderForm() override;

    void SetModule(TSModul* module) override;
    bool OnControlEvent(int32_t id, int32_t event, void* data) override;
    void DeleteMapSamples();
    bool IsAsking() const { return mIsAsking; }  // a command waits for the user

private:
    void OnLoaded() override;
    void OnPreviewStatus(TPreviewPlayDeck&) override { UpdatePreviewDisplay(); }
    void OnPreviewChanged(TPreviewPlayDeck&) override { UpdatePreviewDisplay(); }
    void UpdatePreviewDisplay();
    void Preview(bool on);
    void RunFunction(int32_t item);

    // The menu "Edit Sample List"
    struct MenuEntry;
    static const MenuEntry kMenuEntries[];
    bool ChooseFile(const std::string& title, ZA::GP::FileKindGroup* filter, ZA::GP::FileName& file, bool toSave);
    void AddSample();
    void ReplaceSample();
    void SaveSample();
    void EditSamples();
    void UpdateSamples();
    void LoadMap();
    void SaveMap();
    void ImportFromAkaiDisk();

    // Held by reference, so the deck must outlive the form.
    TPreviewPlayDeck& mPreview;
    // Lets others learn through IsAsking that a command is still open.
    bool mIsAsking = false;
};
