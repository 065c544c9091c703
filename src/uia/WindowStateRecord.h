#pragma once
#include <cstdint>
#include <string>

namespace ZA::GP {
class BinaryStream;
}

// Where a window stood: kept in settings and in document files.
struct WindowStateRecord {
    enum State : int32_t { kHidden, kNormal, kMinimized, kMaximized };
    enum Layer : int32_t { kOrdinary = 0, kMdiChild = 3, kTopmost = 4, kToolWindow = 5, kPassiveToolWindow = 10 };
    static constexpr int32_t kNotPlaced = -10000;

    int32_t state = kHidden;
    int32_t left = kNotPlaced;
    int32_t top = kNotPlaced;
    int32_t width = 0;  // of the client area
    int32_t height = 0;
    int32_t minimizedLeft = kNotPlaced;
    int32_t minimizedTop = kNotPlaced;
    int32_t layer = kOrdinary;
    int32_t zPosition = 0;

    bool operator==(const WindowStateRecord&) const = default;

    void Reset() { *this = {}; }

    // False for another version or a failed stream; fields read before the failure stay.
    bool ReadFields(ZA::GP::BinaryStream& stream);
    void WriteFields(ZA::GP::BinaryStream& stream) const;

    // Nine numbers in the settings store, each named by the key and the field ("Toolbar Left").
    void LoadSettings(const std::string& key);
    void SaveSettings(const std::string& key) const;
};
