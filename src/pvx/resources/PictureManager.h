#pragma once
#include "pvx/resources/ResourceManagerBase.h"
#include "uia/Picture.h"

namespace ZA::PVX {

namespace DETAIL {

// A picture and how it is drawn. What is set here also reaches the picture while it is loaded.
struct PictureEntry : ResourceEntry<ZA::UIA::Picture>, ZA::UIA::PictureProperties {
    void SetResource(std::unique_ptr<ZA::UIA::Picture> picture) override;
    bool ReadProperties(ZA::GP::BinaryStream& stream) override;
    bool WriteProperties(ZA::GP::BinaryStream& stream) const override;

    void SetAlpha(bool on) override;
    void SetHorizontalFrames(bool on) override;
    void SetOrientation(int32_t value) override;
    void SetFrameCount(int32_t count) override;
    void SetVerticalResize(bool on) override;
    void SetHorizontalResize(bool on) override;
    void SetBorderTop(int32_t height) override;
    void SetBorderBottom(int32_t height) override;
    void SetBorderLeft(int32_t width) override;
    void SetBorderRight(int32_t width) override;

    bool hasDefaultProperties = true;  // no map names the picture: its pixels tell whether it is transparent

private:
    void ApplyProperties();
};

}  // namespace DETAIL

// The pictures of the program's resources.
class PictureManager : public DETAIL::ResourceManagerBase<ZA::UIA::Picture> {
protected:
    std::unique_ptr<Entry> CreateEntry() override { return std::make_unique<DETAIL::PictureEntry>(); }
    std::unique_ptr<ZA::UIA::Picture> LoadResource(Entry& entry, uint32_t id, bool option) override {
        return LoadPicture(static_cast<DETAIL::PictureEntry&>(entry), id, option);
    }
    std::unique_ptr<ZA::UIA::Picture> LoadPicture(DETAIL::PictureEntry& entry, uint32_t id, bool option);
    const char* GetMapType() const override { return "PM"; }
};

using PictureRef = DETAIL::ResourceRef<ZA::UIA::Picture, PictureManager>;

}  // namespace ZA::PVX
