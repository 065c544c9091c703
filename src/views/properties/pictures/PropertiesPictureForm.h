#pragma once

#include <cstdint>

#include "model/Forward.h"

class PropertiesForm;

bool AskForImageFile(DocumentHost& app, ZA::GP::FileName& file);  // false: cancelled

// Asks for a file and loads it. The caller holds the picture; 0 when it is cancelled, or unreadable, which was told.
int32_t LoadImageFile(const PropertiesForm& page);

// The dialog with a user picture's name, frames and borders; panels show each change at once. With undo, all of them
// are one step. False when it is cancelled or the page loses its module; the picture is as it was then.
bool EditPictureProperties(PropertiesForm& page, int32_t picture, bool withUndo);
