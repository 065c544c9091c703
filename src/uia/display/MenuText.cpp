/*
 * Takes menu texts apart for measuring, drawing and choosing by key: Parse yields the visible
 * label and the place of its marked letter, GetShortcutText the part behind the tab, and
 * EscapeMenuText prepares a name so that Parse gives it back unchanged.
 */
#include "uia/display/MenuText.h"

#include <cctype>

#include "uia/display/Look.h"

namespace platform {

namespace {

struct Label {
    std::string text;
    size_t mnemonic = std::string::npos;
};

// "&Save && Quit\tF2" becomes "Save & Quit" with the mnemonic at 0. Of several marks the last one
// counts, and a '&' at the very end stays as it is.
Label Parse(std::string_view text) {
    Label label;
    text = text.substr(0, text.find('\t'));
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '&' && i + 1 < text.size()) {
            if (text[++i] != '&') label.mnemonic = label.text.size();
        }
        label.text += text[i];
    }
    return label;
}

}  // namespace

int32_t GetMenuTextWidth(std::string_view text) { return look::GetTextWidth(Parse(text).text); }

void DrawMenuText(ZA::UIA::Picture& picture, int32_t x, int32_t y, std::string_view text, uint32_t colour,
                  bool showMnemonic) {
    const Label label = Parse(text);
    look::DrawText(picture, x, y, label.text, colour);
    if (!showMnemonic || label.mnemonic == std::string::npos) return;
    const std::string_view shown = label.text;
    // The mnemonic is an index into the label without its marks, so the width in front of it is
    // where the line starts.
    const int32_t start = look::GetTextWidth(shown.substr(0, label.mnemonic));
    picture.DrawHLine(x + start, y + look::kBaseline + 1, look::GetTextWidth(shown.substr(label.mnemonic, 1)) - 1,
                      colour);
}

char GetMnemonic(std::string_view text) {
    const Label label = Parse(text);
    return label.mnemonic == std::string::npos ? '\0' : char(std::toupper(uint8_t(label.text[label.mnemonic])));
}

std::string EscapeMenuText(std::string_view name) {
    std::string text;
    for (const char letter : name) text.append(letter == '&' ? 2 : 1, letter);
    return text;
}

std::string_view GetShortcutText(std::string_view text) {
    const size_t tab = text.find('\t');
    return tab == std::string_view::npos ? std::string_view() : text.substr(tab + 1);
}

}  // namespace platform
