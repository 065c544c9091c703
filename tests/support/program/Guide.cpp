#include "support/program/Guide.h"

#include <gtest/gtest.h>
#include <png.h>

#include "pvx/controls/Control.h"
#include "support/ProjectFiles.h"
#include "uia/display/MenuTracker.h"
#include "uia/display/VirtualKey.h"

namespace guide {

static std::string GetWords(const platform::SystemMenu::Item& item) {
    std::string words = item.text.substr(0, item.text.find('\t'));
    std::erase(words, '&');
    return words;
}

// Scripts the cursor keys that lead there. False when the menu has no such entry.
static bool WalkTo(platform::MemoryDisplay& display, const platform::SystemMenu* menu,
                   const std::vector<std::string>& words) {
    for (const std::string& word : words) {
        if (!menu) return false;
        const auto found = std::ranges::find(menu->items, word, GetWords);
        if (found == menu->items.end() || found->disabled) return false;
        display.Key(platform::kHome);
        for (auto item = menu->items.begin(); item != found; ++item)
            if (!item->separator) display.Key(platform::kDown);
        if ((menu = found->submenu.get())) display.Key(platform::kRight);
    }
    return true;
}

void ChooseByWords(RunningProgram& program, TPoint point, const std::vector<std::string>& words,
                   const std::function<void()>& look) {
    platform::MemoryDisplay& display = program.display;
    bool isFound = false;
    display.Then([&] { isFound = WalkTo(display, platform::MenuTracker::GetOpenMenu(), words); });
    display.Then([&] {
        if (look) look();
        display.Key(isFound ? platform::kEnter : platform::kF10);
    });
    program.Click(point, platform::kRightPointerButton);
    if (!isFound) throw std::runtime_error("No menu offers " + words.back() + ".");
}

void Enter(RunningProgram& program, int32_t form, int32_t control, const std::string& text) {
    program.DoubleClick(program.Find(program.FindControl(form, control)));
    program.Type(text);
    program.Key(platform::kEnter);
}

TRect GetScreenRect(const platform::SystemWindow* window) {
    if (!window) throw std::runtime_error("The window isn't on the screen.");
    const TRect& rect = window->GetRect();
    const TPoint corner = window->ClientToScreen(rect.GetTopLeft() - window->GetClientRect().GetTopLeft());
    return {corner.x, corner.y, corner.x + rect.GetWidth(), corner.y + rect.GetHeight()};
}

void TakePicture(RunningProgram& program, const std::string& name, const TRect& onScreen) {
    const ZA::UIA::Picture& screen = program.display.GetScreen();
    const TRect whole = {0, 0, screen.width, screen.height};
    ASSERT_EQ(onScreen.United(whole), whole) << name;
    if (!std::getenv("WRITE_DOCS")) return;
    std::vector<uint8_t> colours;
    for (int32_t y = onScreen.top; y < onScreen.bottom; ++y)
        for (int32_t x = onScreen.left; x < onScreen.right; ++x)
            for (const int32_t shift : {16, 8, 0}) colours.push_back(screen.GetPixel(x, y) >> shift);
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = onScreen.GetWidth();
    png.height = onScreen.GetHeight();
    png.format = PNG_FORMAT_RGB;
    const std::string file = SourceFile("docs/" + name + ".png");
    EXPECT_TRUE(png_image_write_to_file(&png, file.c_str(), 0, colours.data(), 0, nullptr)) << png.message;
}

}  // namespace guide
