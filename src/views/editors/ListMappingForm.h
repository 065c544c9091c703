/*
 * Declares the list page of the sample map editor. SetModule fills the rows, ShowEntry brings the
 * zones' selection to them, and OnRowSelected takes it back. Since rows can be sorted, the
 * handlers reach a zone through GetZone and not by row number.
 */
#pragma once

#include "gp/FileName.h"
#include "views/editors/SamplerClient.h"
#include "views/editors/Zones.h"

class MapEditorListControl;

// The page of the sample map editor with a row for each zone. A row's data is its zone's position in the map.
class ListMappingForm : public SamplerClient {
public:
    enum ControlId : int32_t { kOptions = 2, kList, kInfo };

    using SamplerClient::SamplerClient;
    ~ListMappingForm() override;

    void SetModule(TSModul* module) override;
    void ShowEntry(bool scroll) override;
    bool HandleEvent(int event, void* data) override;
    bool OnControlEvent(int32_t id, int32_t event, void* data) override;

private:
    // In the order of the texts that OnLoaded adds.
    enum Option : int32_t { kAutoMoveRootKey, kIgnoreRootKey, kSingleKeyMode };

    void OnLoaded() override;
    void FillRows(const TAudioFileMap* map);
    TAudioFileMapEntry* GetZone(int32_t row) const;
    void OnRowSelected(int32_t row, bool selected);
    void OnCellEdited(int32_t row, int32_t column);
    ZoneRange EditZone(ZoneRange zone, int32_t column, int32_t typed) const;
    bool OnDrag(const ZA::UIA::DragEventData& drag, bool drops, int32_t row);
    void DropAudioFiles(const ZA::GP::FileNameColl& files, int32_t row);

    // Null until OnLoaded has run.
    MapEditorListControl* mpList = nullptr;
    // Makes the root key follow when an edit moves the low key.
    bool mAutoMovesRootKey = false;
    bool mSingleKeyMode = false;
};
