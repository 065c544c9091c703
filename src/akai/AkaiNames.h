#pragma once

#include <algorithm>
#include <string>
#include <string_view>

// The halves of a stereo sample are two samples whose names fill all twelve characters and end in "-L" and "-R".
enum AkaiStereoHalf { kNoHalf, kLeftHalf, kRightHalf };

inline AkaiStereoHalf IsAkaiStereoHalf(std::string_view name) {
    if (name.size() < 12 || name[10] != '-') return kNoHalf;
    return name[11] == 'L' ? kLeftHalf : name[11] == 'R' ? kRightHalf : kNoHalf;
}

inline bool IsAkaiStereoPair(std::string_view a, std::string_view b) {
    return IsAkaiStereoHalf(a) && IsAkaiStereoHalf(b) && a.substr(0, 10) == b.substr(0, 10);
}

inline std::string MakeFileSafeName(std::string text) {
    constexpr std::string_view kUnsafe = " */:<>?\\|";
    std::ranges::replace_if(
        text, [&](char c) { return kUnsafe.find(c) != std::string_view::npos; }, '_');
    return text;
}
