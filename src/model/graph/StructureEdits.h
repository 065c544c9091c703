#pragma once

#include "model/Forward.h"

// What a user does to a structure, whichever window it is done in. A refused edit changes nothing.

bool HasRoomForModule(const TSModul& structure, int32_t type);  // false, with a message, when the structure is full
// A new module, shown in the open views; part of the caller's step of the history.
TSModul* InsertShownModule(TSModul& structure, int32_t type, int32_t placement);

// Gives a control its range and a value, which becomes its default. Round values stay round and can be met with the
// mouse.
void SetControlRange(TSModul& control, double min, double max, double step, double value);

// Each of these is one step of the history, or none.
bool CanCreateControlFor(const TInPort& input);
void CreateControlFor(TInPort& input);
void CreateConstantFor(TInPort& input);
void DeleteWire(Wire& wire);
bool HasSomethingToDelete(const TSModul& structure);  // a selected module or wire
void DeleteSelection(TSModul& structure);
void DeselectLooseWires(TSModul& structure);  // those at no selected module

bool HasSelectedModule(const TSModul& structure);
bool RefuseAudioInOut(const TSModul& structure);    // true, with a message, when one of them is selected
bool CopySelectionToClipboard(TSModul& structure);  // false: nothing was copied
bool CanPasteInto(const TSModul& structure);
