#pragma once

#include <string>

#include "model/Forward.h"

// What the document's file would hold, but for the places of the program's windows and the sizes that follow them.
std::string GetDocumentBytes(TEnsemble& ensemble);
