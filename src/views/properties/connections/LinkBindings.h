#pragma once

#include "views/properties/ControlEventHandler.h"

// The controls by which the connection pages make, show and break links without wires.

enum LinkKinds : int32_t { kInternalLinks = 1, kOscLinks = 2 };

// The list of the module's links with the button that deletes the selected ones, and the line that says where their
// other ends are.
ControlEventHandler BindLinkList(int32_t list, int32_t deleteButton, int32_t pathLabel, int32_t kinds);

// A pair of switches for one parameter. The first that is pressed waits for the opposite one, on any page.
ControlEventHandler BindLearning(int32_t asSource, int32_t asTarget, TSrcVar* TSModul::*parameter, const char* name);

// An instrument is offered the addresses that carry MIDI; anything else its own name and all that are known.
ControlEventHandler BindOscSources(int32_t menu);
ControlEventHandler BindOscTargets(int32_t menu);
