#include "pvx/resources/ResourceManager.h"

namespace ZA::PVX {

std::unique_ptr<ZA::GP::BinaryStream> ResourceManager::OpenResource(uint32_t id, const char* type) {
    return DETAIL::OpenProgramResource(id, type);
}

bool ResourceManager::Init(uint32_t pictureMapId, uint32_t fontMapId) {
    if (mInitialised) return true;
    mInitialised = true;
    mPictureManager.reset(CreatePictureManager());
    if (mPictureManager && mPictureManager->Load(pictureMapId)) {
        mFontManager.reset(CreateFontManager(mPictureManager.get()));
        if (mFontManager && mFontManager->Load(fontMapId)) return true;
    }
    Deinit();
    return false;
}

bool ResourceManager::AddMaps(uint32_t pictureMapId, uint32_t fontMapId) {
    if (!mInitialised || (pictureMapId == 0 && fontMapId == 0)) return false;
    const bool pictures = pictureMapId == 0 || mPictureManager->AddMap(pictureMapId);
    const bool fonts = fontMapId == 0 || mFontManager->AddMap(fontMapId);
    return pictures && fonts;
}

void ResourceManager::Deinit() {
    if (!mInitialised) return;
    // Fonts release their pictures when they go.
    if (mFontManager) mFontManager->Clear();
    mFontManager.reset();
    if (mPictureManager) mPictureManager->Clear();
    mPictureManager.reset();
    mInitialised = false;
}

PictureManager* ResourceManager::CreatePictureManager() { return new PictureManager; }

FontManager* ResourceManager::CreateFontManager(PictureManager* pictures) { return new FontManager(pictures); }

}  // namespace ZA::PVX
