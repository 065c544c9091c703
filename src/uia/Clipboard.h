#pragma once
#include <cstddef>
#include <cstdint>
#include <string>

namespace ZA::GP {
class MemoryStorage;
}

namespace ZA::UIA {

struct ClipboardFormat {
    static constexpr int32_t kText = 1;

    int32_t number = 0;

    // The same name gives the same number, also in another running copy of the program.
    static ClipboardFormat Register(const char* name, uint32_t typeCode);
};

// New data joins what the clipboard holds in other formats. False when there is nothing, or the clipboard is busy.
class Clipboard {
public:
    static bool SetData(int32_t format, const void* data, size_t size);
    static bool SetText(const char* text);
    static bool SetStorage(ClipboardFormat format, const ZA::GP::MemoryStorage& storage);
    static bool GetText(std::string& text);  // lines end in \n
    static bool GetStorage(ClipboardFormat format, ZA::GP::MemoryStorage& storage);
    static bool HasText();
    static bool HasFormat(ClipboardFormat format);
};

}  // namespace ZA::UIA
