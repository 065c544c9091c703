#pragma once

#include "model/instruments/TEnsemble.h"

// Old files hold structures that the program builds with further modules today. Their readers note the places in the
// ensemble's lists; when the whole tree stands, the modules are added, without history.
// Their panels are laid out and their snapshot ids made unique here too.
void ApplyLoadFixups(TEnsemble& ensemble, TSModul* top);  // the top's own ports lead outside and are left out

void ResolveMergeFixup(const TEnsemble::MergeFixup& fixup);  // a Merge collects the sources of one input
void ApplyStepFilterFixup(TSModul* module);                  // a Step Filter drops equal values behind a module
void InsertValueModuleFixup(TSModul* module);                // a Value takes the place of a module with one input

// Instruments hear no MIDI while they are read, since the others may be playing. This lets those of a tree begin.
void JoinChannelLists(TSModul* module);
