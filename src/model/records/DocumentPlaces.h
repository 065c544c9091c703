#pragma once

#include <optional>
#include <vector>

#include "model/Forward.h"
#include "model/instruments/DrivenSettings.h"
#include "model/records/DocumentSelection.h"
#include "tools/TPoint.h"
#include "tools/TRect.h"

constexpr TPoint kNoCell = {-1, -1};

// Where a module stands: on both panels and in its structure. An instrument stands on the ensemble's panel only, in one
// of its rows, and counts the numbers that it gives. What holds others knows how far these were shifted together.
struct ModulePlaces {
    TRect panels[2];
    TPoint box, cell = kNoCell;
    TPoint structureShift, panelShift;
    int32_t lastAutomationId = 0, lastSendId = 0;
    bool operator==(const ModulePlaces&) const = default;
};

// What a step of the history has moved, with all that moved along, the settings that modules have made during it, and
// what was selected before. Every step has this from the history itself, so whoever moves something needs no command
// for that.
class MovedModules {
public:
    void PutBack(const TSModul& root) const;
    const std::optional<DocumentSelection>& GetSelection() const { return mSelection; }  // none: the same as afterwards
    bool IsEmpty() const { return mMoves.empty() && mSettings.states.empty(); }

private:
    friend class DocumentPlaces;
    struct Move {
        int32_t moduleId;
        std::optional<ModulePlaces> before, after;  // none: it was not there
    };
    using Cells = std::vector<std::pair<int32_t, TPoint>>;  // by the module's id; kNoCell is left out

    const Move* FindMove(const TSModul& module) const;
    bool IsRearranged(const TSModul& root) const;
    void InsertRows(const TSModul& root) const;
    void PutInstrument(const TSModul& module, const Move& move, TPoint shifted, bool isRearranged) const;

    std::vector<Move> mMoves;  // by the module's id
    DrivenSettings::Changes mSettings;
    std::optional<DocumentSelection> mSelection;

    // Instruments are also dragged between the steps. This tells which: how far the panel was shifted before and after
    // the step, and how it has left the rows, if it has changed them.
    TPoint mShiftBefore, mShiftAfter;
    Cells mCells;
};

// Notes where everything stands, and what is selected.
class DocumentPlaces {
public:
    explicit DocumentPlaces(const TSModul& root) : DocumentPlaces(root, DrivenSettings(root)) {}
    MovedModules FindMoved(const TSModul& root) const;    // since then
    MovedModules FindChanges(const TSModul& root) const;  // also settings
    const DocumentSelection& GetSelection() const { return mSelection; }
    DrivenSettings GiveBackSettings(const MovedModules& step, const TSModul& root) const {
        return mSettings.GiveBack(step.mSettings, root);
    }

private:
    DocumentPlaces(const TSModul& root, DrivenSettings settings);
    MovedModules FindMoved(const DocumentPlaces& now) const;

    struct Entry {
        int32_t moduleId;
        ModulePlaces places;
    };
    std::vector<Entry> mEntries;  // by the module's id
    TPoint mPanelShift;
    DrivenSettings mSettings;
    DocumentSelection mSelection;
};
