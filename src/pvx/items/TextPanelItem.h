#pragma once
#include "pvx/items/PanelItem.h"
#include "pvx/items/TextItem.h"

namespace ZA::PVX::DETAIL {

// A background with a text inside its margins.
class TextPanelItem : public PanelItem {
public:
    bool ReadResource(ZA::GP::BinaryStream& stream) override;
    bool WriteResource(ZA::GP::BinaryStream& stream) const override;

    bool LoadResources(PictureManager* pictures, FontManager* fonts, bool option = false);
    void ReleaseResources(PictureManager* pictures, FontManager* fonts);

    int32_t GetPreferredHeight() const;
    TRect GetTextRect(const TRect& itemRect) const;

    // Null draws the item's own text.
    void Draw(ZA::UIA::Picture& picture, const TRect& itemRect, int32_t frame, const TRect& clipRect,
              const char* overrideText = nullptr, bool highlighted = false) const;
    // As a disabled control shows it: the text fades into what lies beneath it.
    void DrawFaded(ZA::UIA::Picture& picture, const TRect& itemRect, int32_t frame) const;

    TextItem text;
    int32_t marginLeft = 1;
    int32_t marginRight = 1;
    int32_t marginTop = 1;
    int32_t marginBottom = 1;
};

}  // namespace ZA::PVX::DETAIL
