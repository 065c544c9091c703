// The audio settings, the preferences and the about box.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"

static const CommandTable kDialogsCommands{
    {Command::kShowAudioMidiSettings, Calls<&TKalvoro::ShowAudioMidiSettings>, NeverEnabled},
    {Command::kShowPreferences, Calls<&TKalvoro::ShowPreferences>, NeverEnabled},
    {Command::kShowPreferencesAlias, Calls<&TKalvoro::ShowPreferences>, NeverEnabled},
    {Command::kShowAbout, Calls<&TKalvoro::ShowAbout>, NeverEnabled},
    {Command::kShowAboutAlias, Calls<&TKalvoro::ShowAbout>, NeverEnabled},
};

void TKalvoro::ShowAudioMidiSettings() {}

void TKalvoro::ShowPreferences() {}

void TKalvoro::ShowAbout() {}
