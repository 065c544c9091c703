/*
 * Moves text and blocks of bytes between the program and the display's clipboard. Callers name a
 * format by number, the display by string, and one map shared by all calls joins the two. Text
 * goes out as UTF-8 and is converted back on the way in, cut at the first null both times; other
 * formats pass unchanged.
 */
#include "uia/Clipboard.h"

#include <map>

#include "gp/MemoryStorage.h"
#include "platform/Text.h"
#include "uia/display/Desktop.h"

namespace ZA::UIA {

using GP::IStorage;
using GP::MemoryStorage;

namespace {

std::map<int32_t, std::string>& GetNames() {
    static std::map<int32_t, std::string> names{{ClipboardFormat::kText, "text"}};
    return names;
}

// Looking up an unknown number enters it with an empty name, which SetData and HasFormat take as a
// refusal.
const std::string& GetName(int32_t format) { return GetNames()[format]; }

platform::Display& GetDisplay() { return platform::Desktop::Get().GetDisplay(); }

}  // namespace

ClipboardFormat ClipboardFormat::Register(const char* name, uint32_t /*typeCode*/) {
    for (const auto& [number, known] : GetNames()) {
        if (known == name) return {number};
    }
    // Counts on from the highest number in the map, so the first new name after "text" gets 2.
    const int32_t number = GetNames().rbegin()->first + 1;
    GetNames()[number] = name;
    return {number};
}

bool Clipboard::SetData(int32_t format, const void* data, size_t size) {
    std::string block(static_cast<const char*>(data), size);
    // The size may include the closing null, as it does from SetText; without a null the whole
    // block is text.
    if (format == ClipboardFormat::kText) block = platform::ToUtf8(block.substr(0, block.find('\0')));
    return !GetName(format).empty() && GetDisplay().SetClipboard(GetName(format), block);
}

bool Clipboard::SetText(const char* text) {
    return SetData(ClipboardFormat::kText, text, std::char_traits<char>::length(text) + 1);
}

bool Clipboard::SetStorage(ClipboardFormat format, const MemoryStorage& storage) {
    auto& readable = const_cast<MemoryStorage&>(storage);  // asking for the size changes nothing
    return SetData(format.number, storage.GetBuffer(), size_t(std::max<int64_t>(0, readable.GetSize())));
}

bool Clipboard::GetText(std::string& text) {
    std::string utf8;
    if (!GetDisplay().GetClipboard(GetName(ClipboardFormat::kText), utf8)) return false;
    text = platform::FromUtf8(utf8.substr(0, utf8.find('\0')));
    // Turns "a\r\nb" into "a\nb".
    std::erase(text, '\r');
    return true;
}

bool Clipboard::GetStorage(ClipboardFormat format, MemoryStorage& storage) {
    std::string block;
    if (!GetDisplay().GetClipboard(GetName(format.number), block) || block.empty()) return false;
    // Only reached with data in hand, so a failed read leaves the caller's storage as it was.
    storage.Close();
    if (!storage.CreateStepped(IStorage::kReadWrite, int64_t(block.size()) + 10, 1024)) return false;
    storage.Write(block.data(), int64_t(block.size()));
    storage.Seek(0);
    return true;
}

bool Clipboard::HasText() { return GetDisplay().HasClipboard(GetName(ClipboardFormat::kText)); }

bool Clipboard::HasFormat(ClipboardFormat format) {
    return !GetName(format.number).empty() && GetDisplay().HasClipboard(GetName(format.number));
}

}  // namespace ZA::UIA
