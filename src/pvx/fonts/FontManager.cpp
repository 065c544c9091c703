/*
 * Loads fonts by id and binds them to the pictures and to the cached TrueType faces, which are
 * loaded after the font map and cleared after the fonts.
 */
#include "pvx/fonts/FontManager.h"

namespace ZA::PVX {

bool FontManager::Load(uint32_t mapId) {
    if (!ResourceManagerBase::Load(mapId)) return false;
    mFaceData.Load(0);
    mFaces.Load(0);
    return true;
}

void FontManager::Clear() {
    ResourceManagerBase::Clear();  // the fonts hold faces
    // Each face holds its data, so the faces go first.
    mFaces.Clear();
    mFaceData.Clear();
}

std::unique_ptr<Font> FontManager::LoadResource(Entry& /*entry*/, uint32_t id, bool /*option*/) {
    if (!mPictures) return nullptr;
    const auto stream = DETAIL::OpenProgramResource(id, "FNT");
    if (!stream) return nullptr;
    auto font = std::make_unique<Font>();
    if (!font->ReadResource(*stream)) return nullptr;
    font->Bind(mPictures, this);
    return font;
}

}  // namespace ZA::PVX
