#pragma once
#include <cstdint>
#include <string>

// Slashes become backslashes; a folder (type 2) gets one at its end.
void NormalizeSeparators(std::string& path, int32_t pathType);

// Takes "\\server\share" off the front of a network path and returns it; other paths stay as they are.
std::string SplitNetworkPrefix(std::string& path);

std::string GetParentFolder(const std::string& path);

int32_t CompareNoCase(const char* a, const char* b);  // 0 when equal
int32_t CompareNames(const char* a, const char* b, bool caseSensitive);
