#pragma once
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

// The forms, pictures, fonts and texts that are built into the program.
namespace platform {

struct Resource {
    std::string_view type;  // "FRM", "PICTURE", "PM", "FM", "FNT", "TTFd"
    int32_t id;
    std::span<const uint8_t> data;
};
struct ResourceText {
    int32_t id;
    const char* text;  // Windows-1252
};

// The tables are not copied. A later table's entry hides an earlier one of the same id.
void AddResources(std::span<const Resource> table);
void AddTexts(std::span<const ResourceText> table);

std::span<const uint8_t> FindResource(std::string_view type, int32_t id);  // data() is null when there is none
const char* GetText(int32_t id);                                           // empty when there is none

}  // namespace platform
