/*
 * Sets the head's caption, whose font depends on whether the text fits its place, and turns on the
 * switch of the given tab while the others go off.
 */
#include "views/properties/PropertiesSelectForm.h"

#include "pvx/controls/LabelControl.h"
#include "pvx/controls/SwitchControl.h"
#include "resources/FontIds.h"

void PropertiesSelectForm::ShowCaption(const std::string& text) {
    ZA::PVX::LabelControl& caption = *GetControlAs<ZA::PVX::LabelControl>(kCaption);
    caption.SetText(text);
    caption.SetFont(FontId::kHeading);
    const ZA::PVX::Font* font = caption.GetFont();
    // The width is measured in the heading font, so that font must be set first.
    if (font && font->GetTextWidth(text) > caption.GetItem().GetTextRect(caption.GetRect()).GetWidth())
        caption.SetFont(FontId::kField);  // isn't bold
}

void PropertiesSelectForm::ShowTab(int32_t tab) {
    for (const int32_t id : kTabs) GetControlAs<ZA::PVX::SwitchControl>(id)->SetValue(id == tab);
}
