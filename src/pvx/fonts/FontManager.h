#pragma once
#include "pvx/fonts/Font.h"
#include "pvx/fonts/TrueTypeFaces.h"

namespace ZA::PVX {

// The fonts of the program's resources. They draw from the pictures of the manager given, which must outlive them.
class FontManager : public DETAIL::ResourceManagerBase<Font> {
public:
    explicit FontManager(PictureManager* pictures) : mPictures(pictures), mFaces(mFaceData) {}
    ~FontManager() override { FontManager::Clear(); }

    bool Load(uint32_t mapId) override;
    void Clear() override;

    TrueTypeFace* AcquireFace(uint32_t faceId, uint32_t pixelSize) {
        return mFaces.Acquire(FaceCache::MakeKey(faceId, pixelSize));
    }
    void ReleaseFace(uint32_t faceId, uint32_t pixelSize) { mFaces.Release(FaceCache::MakeKey(faceId, pixelSize)); }

protected:
    std::unique_ptr<Font> LoadResource(Entry& entry, uint32_t id, bool option) override;
    const char* GetMapType() const override { return "FM"; }

private:
    PictureManager* mPictures;
    FaceDataCache mFaceData;
    FaceCache mFaces;
};

using FontRef = DETAIL::ResourceRef<Font, FontManager>;

}  // namespace ZA::PVX
