/*
 * Formats a time in seconds as minutes, seconds and tenths for the displays of the deck windows.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

// "01:15.3"
inline std::string FormatDeckTime(float seconds) {
    const float minutes = std::trunc(seconds / 60);
    char text[96];
    std::snprintf(text, sizeof text, "%02.0f:%04.1f", minutes, std::max(0.0f, seconds - 60 * minutes));
    return text;
}
