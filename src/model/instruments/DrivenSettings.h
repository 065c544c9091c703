#pragma once

#include <vector>

#include "model/Forward.h"
#include "model/instruments/BaseCommand.h"

// Some modules set the tuning, level, channels or limits of their instrument by events, in place of what the user had
// set. A step that lets one of them do so keeps that, and undo gives it back.
class DrivenSettings {
public:
    void Keep(const TInPort& input);
    void Keep(const TSModul& module);  // for all that is in it
    void GiveBack() const;
    bool IsEmpty() const { return mKept.empty(); }

private:
    struct Kept {
        TInstr* instrument;
        int32_t handlerId;
        float value;
    };
    std::vector<Kept> mKept;
};

// Stands before the commands of such a step.
class KeepSettingsCommand : public BaseCommand {
public:
    explicit KeepSettingsCommand(DrivenSettings settings) : mSettings(std::move(settings)) {}
    void Do() override {}
    void Undo() override { mSettings.GiveBack(); }

private:
    DrivenSettings mSettings;
};
