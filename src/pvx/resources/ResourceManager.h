#pragma once
#include <memory>

#include "pvx/fonts/FontManager.h"
#include "pvx/resources/PictureManager.h"

namespace ZA::PVX {

// Where the forms of a window find their resources, pictures and fonts. Deinit before it goes.
class ResourceManager {
public:
    ResourceManager() = default;
    ResourceManager(const ResourceManager&) = delete;
    ResourceManager& operator=(const ResourceManager&) = delete;
    virtual ~ResourceManager() = default;

    virtual std::unique_ptr<ZA::GP::BinaryStream> OpenResource(uint32_t id, const char* type);
    virtual bool Init(uint32_t pictureMapId, uint32_t fontMapId);
    virtual bool AddMaps(uint32_t pictureMapId, uint32_t fontMapId);  // 0: none of this kind
    virtual void Deinit();

    PictureManager* GetPictureManager() const { return mPictureManager.get(); }
    FontManager* GetFontManager() const { return mFontManager.get(); }

protected:
    virtual PictureManager* CreatePictureManager();
    virtual FontManager* CreateFontManager(PictureManager* pictures);

private:
    bool mInitialised = false;
    std::unique_ptr<PictureManager> mPictureManager;
    std::unique_ptr<FontManager> mFontManager;
};

}  // namespace ZA::PVX
