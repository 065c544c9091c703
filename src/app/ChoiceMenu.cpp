/*
 * Builds a popup menu from the texts, opens it below the field and turns the chosen command back
 * into an index.
 */
#include "app/ChoiceMenu.h"

#include <algorithm>

#include "pvx/forms/FormContainer.h"
#include "pvx/forms/ManagerContainer.h"
#include "uia/HMenu.h"

int32_t AskWhich(ZA::PVX::Form& form, const TRect& field, const std::vector<std::string>& texts, int32_t checked) {
    if (texts.empty()) return -1;
    ZA::UIA::HPopupMenu menu;
    menu.CreatePopup();
    for (int32_t i = 0; i < std::ssize(texts); ++i) {
        std::string text;
        for (const char letter : texts[i]) text.append(letter == '&' ? 2 : 1, letter);  // no access key
        menu.InsertItem(-1, text.c_str(), i + 1, i == checked ? ZA::UIA::HMenu::kChecked : 0);
    }
    TPoint below = {field.left, field.bottom};
    form.PointToScreen(below);
    ZA::UIA::WindowBase* const window = form.GetHost()->GetManagerContainer()->GetWindow();
    // Commands are index plus one, which leaves 0 free for no choice: 3 answers index 2, while 0
    // or less answers -1.
    return std::max(menu.TrackPopup(nullptr, window, false, &below, field.GetHeight()) - 1, -1);
}
