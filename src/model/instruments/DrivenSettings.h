#pragma once

#include <map>
#include <vector>

#include "model/Forward.h"

struct DrivenSetting;

// Some modules set by events what the user had set: the tuning, level, channels or limits of their instrument, how it
// morphs and randomizes, the macro that a stack shows, the part of a table or display that is seen, a Snap Value, or
// controls that are connected to them. This notes how all of that stands, and what the modules say that set it. Undo
// makes one rule of it: a setting stands where it stood before the step, or where it was set since, unless its source
// says something else now.
class DrivenSettings {
public:
    using Numbers = std::vector<float>;
    struct State {
        Numbers numbers, heard;
        bool operator==(const State&) const = default;
    };
    struct Change {
        State before, after;
    };
    using Key = std::pair<TSModul*, const DrivenSetting*>;
    struct Changes {
        std::map<Key, Change> states;
        int64_t time = 0;  // what was said later was said after the step
    };

    DrivenSettings() = default;
    explicit DrivenSettings(const TSModul& root);
    Changes FindChanges(const DrivenSettings& later) const;
    // Undoes a step's changes, but not what was set between it and now; this tells how all stands then.
    DrivenSettings GiveBack(const Changes& step, const TSModul& root) const;
    void Keep(const TSModul& root) const;  // after modules have told their values again
    // After a document was started: where several sources say something else, the one that was heard last counts.
    void KeepSaved(const TSModul& root) const;

private:
    State& Note(TSModul& holder, const DrivenSetting& setting);
    void Collect(TSModul& module);
    bool KeepOnce(const TSModul& root) const;  // whether others may hear something else now

    std::map<Key, State> mStates;
    int64_t mTime = 0;  // as of outputs (TOutPort::mSpokenAt)
};
