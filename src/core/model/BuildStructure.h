#pragma once
#include <string>
#include <vector>

#include "core/model/Handles.h"

// Core structures in a line each, for the library and for tests. All of it belongs inside a transaction.
namespace ZA::SD {

SDI::Module AddModule(const SDI::Structure& structure, int32_t type, const std::string& name = "");
bool Connect(const SDI::Module& from, int32_t output, const SDI::Module& to, int32_t input);
void SetNumber(const SDI::Module& module, PropertyId id, double value);

// The modules of the compiler's text form, by its entries. Constants become quick constants.
std::vector<SDI::Module> BuildFromText(const SDI::Structure& structure, const std::string& text, bool isAudio = true);

}  // namespace ZA::SD
