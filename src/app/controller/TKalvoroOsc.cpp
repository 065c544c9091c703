// The network.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"

static const CommandTable kOscCommands{
    {Command::kShowOscSettings, Calls<&TKalvoro::ShowOscSettings>, NeverEnabled},
};

void TKalvoro::ShowOscSettings() {}
