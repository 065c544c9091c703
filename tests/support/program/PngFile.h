#pragma once

#include <string>

#include "uia/Picture.h"

// Colours only; what is read is opaque.
void WritePng(const std::string& file, const ZA::UIA::Picture& picture);  // throws when it can't
void ReadPng(const std::string& file, ZA::UIA::Picture& picture);         // empty when there is no such file
