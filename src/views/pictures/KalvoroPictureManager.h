#pragma once

#include <list>
#include <map>
#include <string>

#include "pvx/resources/PictureManager.h"

namespace ZA::GP {
class FileName;
}
namespace ZA::PVX {
class PopupMenu;
}

// The program's pictures: those of its resources, copies of them in the colours of a panel, and the pictures that
// people load. Pictures belong to the manager; every one that it hands out wants its release.
class KalvoroPictureManager : public ZA::PVX::PictureManager {
public:
    using Picture = ZA::UIA::Picture;

    // What the properties of a user picture show and edit.
    struct UserPictureProperties : ZA::UIA::PictureProperties {
        std::string name;

        bool Differs(const UserPictureProperties& other) const;
    };

    // A picture of the resources whose green parts take the first colour and whose blue parts the second.
    Picture* GetProcessedPicture(uint32_t id, uint32_t colour1, uint32_t colour2);
    void ReleaseProcessedPicture(uint32_t id, uint32_t colour1, uint32_t colour2);

    // Null when the file can't be read; a message has said why.
    Picture* LoadUserPicture(const ZA::GP::FileName& file, int32_t& id);
    Picture* AcquireUserPicture(int32_t id);
    void ReleaseUserPicture(int32_t id);
    bool SwapUserPictures(int32_t a, int32_t b);  // what the numbers show; names and references stay
    void HideUserPicture(int32_t id);             // from menus
    void FillUserPictureMenu(ZA::PVX::PopupMenu& menu, int32_t selected) const;
    bool GetUserPictureProperties(int32_t id, UserPictureProperties& properties) const;
    void SetUserPictureProperties(int32_t id, const UserPictureProperties& properties);
    std::string GetUserPictureName(int32_t id) const;
    void SetUserPictureName(int32_t id, const std::string& name);

    void Clear() override;

private:
    struct Variant {
        uint32_t colour1, colour2;
        ZA::PVX::DETAIL::PictureEntry entry;
    };

    Variant* FindVariant(uint32_t id, uint32_t colour1, uint32_t colour2);

    std::map<uint32_t, std::list<Variant>> mProcessed;
};

// A bitmap or a TGA file. Null when it can't be read, which the user was told.
std::unique_ptr<ZA::UIA::Picture> ReadPictureFile(const ZA::GP::FileName& file);
