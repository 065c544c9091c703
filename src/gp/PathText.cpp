/*
 * Rewrites and splits path texts and compares names. GetParentFolder looks for backslashes only,
 * so paths with slashes need NormalizeSeparators first.
 */
#include "gp/PathText.h"

#include <algorithm>
#include <cstring>

#include "platform/Text.h"

void NormalizeSeparators(std::string& path, int32_t pathType) {
    std::replace(path.begin(), path.end(), '/', '\\');
    if (pathType == 2 && !path.empty() && path.back() != '\\') path += '\\';
}

std::string SplitNetworkPrefix(std::string& path) {
    const auto isSeparator = [](char letter) { return letter == '\\' || letter == '/'; };
    if (path.size() < 2 || !isSeparator(path[0]) || !isSeparator(path[1])) return "";
    // A missing separator counts as the end of the text: \\srv\share\dir leaves \dir, while \\srv
    // is taken whole and leaves nothing.
    const size_t server = std::min(path.find_first_of("\\/", 2), path.size());
    const size_t share = std::min(path.find_first_of("\\/", server + 1), path.size());
    const std::string prefix = path.substr(0, share);
    path.erase(0, share);
    return prefix;
}

std::string GetParentFolder(const std::string& path) {
    if (path.empty()) return path;
    const size_t last = path.back() == '\\' ? path.size() - 1 : path.size();
    const size_t separator = last == 0 ? std::string::npos : path.rfind('\\', last - 1);
    return separator == std::string::npos ? path.substr(0, last) : path.substr(0, separator + 1);
}

int32_t CompareNoCase(const char* a, const char* b) { return platform::CompareNoCase(a, b); }

int32_t CompareNames(const char* a, const char* b, bool caseSensitive) {
    if (!caseSensitive) return CompareNoCase(a, b);
    const int difference = std::strcmp(a, b);
    // strcmp promises only a sign, so the result is reduced to -1, 0 or 1.
    return (difference > 0) - (difference < 0);
}
