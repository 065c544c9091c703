#pragma once
#include <algorithm>
#include <cstdint>
#include <string>

#include "pvx/items/TextItem.h"
#include "uia/Keys.h"

namespace ZA::PVX {

inline constexpr int32_t kKeypadEnter = 159;
constexpr bool IsEnter(uint32_t key) {
    const uint32_t plain = key & 0xffff;
    return plain == ZA::UIA::kKeyEnter || plain == kKeypadEnter;
}

// Caret and selection in a text, and the one line that shows them. Positions are bytes.
class LineEditor {
public:
    enum KeyResult { kIgnored, kTaken, kMoved };

    int32_t caret = -1;
    int32_t anchor = -1;  // -1: no selection
    int32_t end = -1;
    int32_t firstVisible = 0;
    std::string takenBack;  // by Ctrl+Z

    // The place one letter on or back; some letters take several bytes.
    static int32_t GetNext(const std::string& text, int32_t position);
    static int32_t GetPrevious(const std::string& text, int32_t position);

    bool HasSelection() const { return anchor >= 0 && anchor != end; }
    int32_t GetStart() const { return std::min(anchor, end); }
    int32_t GetEnd() const { return std::max(anchor, end); }
    std::string GetSelected(const std::string& text) const;

    void SelectAll(const std::string& text);
    void ClearSelection() { anchor = end = -1; }
    void BeginSelection(bool shift);      // before the caret moves
    void ExtendSelection(bool shift);     // and after
    void Limit(const std::string& text);  // after the text was changed from outside
    void Reset() { *this = {}; }

    bool DeleteSelection(std::string& text);
    void Insert(std::string& text, const std::string& inserted);  // in place of the selection
    bool Backspace(std::string& text);
    bool Delete(std::string& text);
    KeyResult MoveByKey(int32_t key, bool shift, const std::string& text);  // left, right, home, end

    // rect is that of the text, inside the margins.
    void PlaceCaret(int32_t x, const DETAIL::TextItem& item, const TRect& rect, const std::string& text);
    void Draw(ZA::UIA::Picture& picture, const DETAIL::TextItem& item, const TRect& rect, const std::string& text,
              bool follows, bool showsCaret);

private:
    int32_t GetAlignOffset(const DETAIL::TextItem& item, const TRect& rect, const std::string& text) const;
    void ScrollToCaret(const Font& font, int32_t width, const std::string& text);
    void MoveTo(int32_t position, bool shift);
};

}  // namespace ZA::PVX
