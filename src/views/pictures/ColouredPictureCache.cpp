/*
 * Loads pictures from the program's resources, tints them with two colours and shares each result
 * among callers who ask for the same id and colours.
 */
#include "views/pictures/ColouredPictureCache.h"

#include <map>
#include <tuple>

#include "gp/BinaryStream.h"
#include "uia/AppModule.h"

using ZA::UIA::Picture;

static std::shared_ptr<Picture> MakePicture(uint32_t id, uint32_t colour1, uint32_t colour2) {
    auto picture = std::make_shared<Picture>();
    auto* module = ZA::UIA::AppModule::GetMain();
    const auto stream = module ? module->OpenResourceStream(static_cast<int32_t>(id), "PICTURE", 1) : nullptr;
    // If the resource can't be read, the picture stays empty, but the caller still doesn't get
    // null.
    if (stream && picture->ReadTga(*stream, true)) picture->Colorize(colour2 | 0xFF000000, colour1 | 0xFF000000);
    return picture;
}

std::shared_ptr<Picture> ColouredPictureCache::GetColouredPicture(uint32_t id, uint32_t colour1, uint32_t colour2) {
    static std::map<std::tuple<uint32_t, uint32_t, uint32_t>, std::weak_ptr<Picture>> pictures;
    // Weak pointers keep no picture alive; entries without a holder are swept at each call.
    std::erase_if(pictures, [](const auto& entry) { return entry.second.expired(); });
    std::weak_ptr<Picture>& known = pictures[{id, colour1, colour2}];
    std::shared_ptr<Picture> picture = known.lock();
    if (!picture) known = picture = MakePicture(id, colour1, colour2);
    return picture;
}
