#pragma once
#include <filesystem>

// Writes the headers that give the program a name for every picture, font, form and message: `knob-large` becomes
// PictureId::kKnobLarge. Only the lists are read, nothing is drawn. A header whose text stays the same isn't touched.
void WriteIdHeaders(const std::filesystem::path& source, const std::filesystem::path& folder);
