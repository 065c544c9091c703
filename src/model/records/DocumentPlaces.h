#pragma once

#include <optional>
#include <vector>

#include "model/Forward.h"
#include "model/instruments/DrivenSettings.h"
#include "tools/TPoint.h"
#include "tools/TRect.h"

// Where a module stands: on both panels and in its structure. An instrument stands on the ensemble's panel only, in one
// of its rows, and counts the numbers that it gives. What holds others knows how far these were shifted together.
struct ModulePlaces {
    TRect panels[2];
    TPoint box, cell;
    TPoint structureShift, panelShift;
    int32_t lastAutomationId = 0, lastSendId = 0;
    bool operator==(const ModulePlaces&) const = default;
};

// What a step of the history has moved, with all that moved along, and the settings that it has let modules replace.
// Every step has this from the history itself, so whoever moves something needs no command for that.
class MovedModules {
public:
    void PutBack(const TSModul& root) const;
    bool IsEmpty() const { return mMoves.empty() && mReplaced.IsEmpty(); }

private:
    friend class DocumentPlaces;
    struct Move {
        int32_t moduleId;
        std::optional<ModulePlaces> before, after;  // none: it was not there
    };

    std::vector<Move> mMoves;  // by the module's id
    DrivenSettings mReplaced;
};

// Notes where everything stands.
class DocumentPlaces {
public:
    explicit DocumentPlaces(const TSModul& root);
    MovedModules FindMoved(const TSModul& root) const;    // since then
    MovedModules FindChanges(const TSModul& root) const;  // also settings

private:
    struct Entry {
        int32_t moduleId;
        ModulePlaces places;
    };
    std::vector<Entry> mEntries;  // by the module's id
    DrivenSettings mSettings;
};
