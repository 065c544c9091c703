#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "model/Forward.h"

struct ToolWindowLayout;

// Where one instrument's view stands in a panel set: a place in the layout grid when the set was captured with
// automatic layout, else the view's corner in pixels.
struct PanelsetEntry {
    int32_t x = 0, y = 0;
    int32_t panelWord = 1;  // 1 or 2, with the top bit while the view is minimised
    bool operator==(const PanelsetEntry&) const = default;
};

// A layout of the ensemble's panel. Instruments without an entry are hidden.
struct Panelset {
    std::map<int32_t, PanelsetEntry> entries;  // by module id
    std::string name;
    int32_t number = -1;
    bool automaticLayout = false;

    void SetEntry(const TSModul* instrument, const PanelsetEntry& entry);
    void RemoveEntry(const TSModul* instrument);
    const PanelsetEntry* FindEntry(const TSModul* instrument) const;
};

// The ensemble's panel sets. The views capture and apply them; the panel window's lists show them.
class PanelsetStore {
public:
    explicit PanelsetStore(TEnsemble* ensemble) : mEnsemble(ensemble) {}

    int32_t CreatePanelset(const std::string& name);  // its number
    void DeletePanelset(int32_t slot);                // leaves the slot empty until Compact
    void RenamePanelset(int32_t slot, const std::string& name);
    void StorePanelset(int32_t slot);
    void RecallPanelset(int32_t slot);
    void SoloInstrument(TSModul* instrument);
    void EndSolo(bool apply);
    bool IsSolo() const { return mSoloBackup != nullptr; }

    Panelset* GetPanelset(int32_t slot) const;
    std::vector<Panelset*> CollectPanelsets() const;
    int32_t GetPanelsetNumber(int32_t n) const;  // of the n-th existing set; -1 none
    int32_t GetCurrent() const { return mCurrent; }
    bool IsDirty() const;  // the panel isn't as the current set has left it, whatever has changed it
    void Compact();
    void Clear();
    void Reset();  // for the next document

    void Read(TInOut& stream);
    void Write(TInOut& stream) const;
    // Old files keep each instrument's entries with the instrument, in up to four groups. They join their sets once
    // the whole file is read, when the instruments have their ids.
    void ImportLegacyEntry(TSModul* instrument, int32_t group, int32_t index, int32_t entriesPerGroup,
                           const ToolWindowLayout& old);
    void RemapAfterLoad();

private:
    struct LegacyEntry {
        Panelset* set;
        TSModul* instrument;
        PanelsetEntry entry;
    };

    bool IsPanelAs(const Panelset& set) const;
    void MarkModified();
    void RefreshLists();

    TEnsemble* mEnsemble;
    std::vector<std::unique_ptr<Panelset>> mSlots;
    std::vector<LegacyEntry> mLegacyEntries;
    std::unique_ptr<Panelset> mSoloBackup;
    int32_t mCurrent = -1;
    Panelset mCurrentPanel;  // the panel as the current set has left it
    int32_t mRecallDepth = 0;
};
