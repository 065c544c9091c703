#include "pvx/resources/PictureManager.h"

namespace ZA::PVX {

using ZA::UIA::Picture;
using ZA::UIA::PictureProperties;

namespace DETAIL {

void PictureEntry::SetResource(std::unique_ptr<Picture> picture) {
    ResourceEntry::SetResource(std::move(picture));
    ApplyProperties();
}

void PictureEntry::ApplyProperties() {
    if (!resource) return;
    static_cast<PictureProperties&>(*resource) = static_cast<const PictureProperties&>(*this);
}

bool PictureEntry::ReadProperties(ZA::GP::BinaryStream& stream) {
    hasDefaultProperties = false;
    return PictureProperties::Read(stream) && IsGood(stream);
}

bool PictureEntry::WriteProperties(ZA::GP::BinaryStream& stream) const { return PictureProperties::Write(stream); }

void PictureEntry::SetAlpha(bool on) {
    PictureProperties::SetAlpha(on);
    ApplyProperties();
}
void PictureEntry::SetHorizontalFrames(bool on) {
    PictureProperties::SetHorizontalFrames(on);
    ApplyProperties();
}
void PictureEntry::SetOrientation(int32_t value) {
    PictureProperties::SetOrientation(value);
    ApplyProperties();
}
void PictureEntry::SetFrameCount(int32_t count) {
    PictureProperties::SetFrameCount(count);
    ApplyProperties();
}
void PictureEntry::SetVerticalResize(bool on) {
    PictureProperties::SetVerticalResize(on);
    ApplyProperties();
}
void PictureEntry::SetHorizontalResize(bool on) {
    PictureProperties::SetHorizontalResize(on);
    ApplyProperties();
}
void PictureEntry::SetBorderTop(int32_t height) {
    PictureProperties::SetBorderTop(height);
    ApplyProperties();
}
void PictureEntry::SetBorderBottom(int32_t height) {
    PictureProperties::SetBorderBottom(height);
    ApplyProperties();
}
void PictureEntry::SetBorderLeft(int32_t width) {
    PictureProperties::SetBorderLeft(width);
    ApplyProperties();
}
void PictureEntry::SetBorderRight(int32_t width) {
    PictureProperties::SetBorderRight(width);
    ApplyProperties();
}

}  // namespace DETAIL

std::unique_ptr<Picture> PictureManager::LoadPicture(DETAIL::PictureEntry& entry, uint32_t id, bool /*option*/) {
    const auto stream = DETAIL::OpenProgramResource(id, "PICTURE");
    if (!stream) return nullptr;
    auto picture = std::make_unique<Picture>();
    if (!picture->ReadTga(*stream, entry.hasDefaultProperties)) return nullptr;
    if (entry.hasDefaultProperties) {
        entry.SetAlpha(picture->alpha);
        entry.hasDefaultProperties = false;
    }
    return picture;
}

}  // namespace ZA::PVX
