#pragma once

#include "pvx/resources/ResourceManager.h"
#include "views/pictures/KalvoroPictureManager.h"

// Where all windows of the program find their pictures and fonts.
class KalvoroResourceManager : public ZA::PVX::ResourceManager {
public:
    KalvoroPictureManager* GetPictures() const { return static_cast<KalvoroPictureManager*>(GetPictureManager()); }

protected:
    ZA::PVX::PictureManager* CreatePictureManager() override { return new KalvoroPictureManager; }
};
