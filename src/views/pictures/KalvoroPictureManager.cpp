/*
 * Manages tinted copies of pictures and the pictures that people load. Copies are counted per id
 * and pair of colours, and go with their last release. Loaded pictures live in the store behind
 * GetUserPictures, where the methods here look them up by id; most of them do nothing for an
 * unknown id. ReadPictureFile reads the files and tells the user when that fails.
 */
#include "views/pictures/KalvoroPictureManager.h"

#include <algorithm>

#include "gp/FileStream.h"
#include "gp/Messages.h"
#include "model/records/UserPictures.h"
#include "pvx/menus/PopupMenu.h"

using ZA::UIA::Picture;
using ZA::UIA::PictureProperties;

// Files contain this name too, so a different one would bring pictures that were hidden in them
// back into the menu.
static constexpr char kHiddenName[] = "-#?$-hIdDeNiTeM-$?#-";  // also in files

// ---- Copies in the colours of a panel

KalvoroPictureManager::Variant* KalvoroPictureManager::FindVariant(uint32_t id, uint32_t colour1, uint32_t colour2) {
    // find is used because the index operator would add an empty list for each unknown id.
    const auto found = mProcessed.find(id);
    if (found == mProcessed.end()) return nullptr;
    for (Variant& variant : found->second)
        if (variant.colour1 == colour1 && variant.colour2 == colour2) return &variant;
    return nullptr;
}

Picture* KalvoroPictureManager::GetProcessedPicture(uint32_t id, uint32_t colour1, uint32_t colour2) {
    Variant* variant = FindVariant(id, colour1, colour2);
    if (!variant) {
        // The variant is stored before the picture is loaded, so a failure is remembered as well:
        // later calls return null without another attempt. Such a call still counts as a reference
        // and needs its release.
        variant = &mProcessed[id].emplace_front();
        variant->colour1 = colour1;
        variant->colour2 = colour2;
        ZA::PVX::DETAIL::PictureEntry& entry = variant->entry;
        if (const auto* original = static_cast<const ZA::PVX::DETAIL::PictureEntry*>(FindEntry(id))) {
            // The copy takes over the original's properties before loading, as LoadPicture is
            // given this entry.
            static_cast<PictureProperties&>(entry) = *original;
            entry.hasDefaultProperties = original->hasDefaultProperties;
        }
        if (auto picture = LoadPicture(entry, id, false)) {
            picture->alpha = entry.alpha;  // transparent pixels keep their colour
            picture->Colorize(colour2, colour1);
            entry.SetResource(std::move(picture));
        }
    }
    ++variant->entry.references;
    return variant->entry.resource.get();
}

void KalvoroPictureManager::ReleaseProcessedPicture(uint32_t id, uint32_t colour1, uint32_t colour2) {
    Variant* variant = FindVariant(id, colour1, colour2);
    // A release for an unknown variant is ignored. With two references the first release only
    // lowers the count to 1; the second removes the variant, and its picture must not be used any
    // more.
    if (!variant || --variant->entry.references > 0) return;
    // The variant is found by its address. An emptied list stays under its id, which FindVariant
    // treats like an unknown one.
    mProcessed[id].remove_if([=](const Variant& v) { return &v == variant; });
}

void KalvoroPictureManager::Clear() {
    // The counts are not considered here: pointers from GetProcessedPicture end with this call.
    // Releases that come later find no variant and do nothing.
    mProcessed.clear();
    PictureManager::Clear();
}

// ---- Pictures that people load

std::unique_ptr<Picture> ReadPictureFile(const ZA::GP::FileName& file) {
    const std::string path = "<" + file.GetShownPath() + ">";
    ZA::GP::FileStream stream;
    if (!stream.Open(file, ZA::GP::IStorage::kRead)) {
        ShowMessageBox(("Cannot open " + path + " for reading.").c_str());
        return nullptr;
    }
    auto picture = std::make_unique<Picture>();
    // The kind of the file decides the reader, not its content: whatever isn't a bitmap is read as
    // TGA.
    const bool isBitmap = file.GetKind() == GetStandardFileKind(ZA::GP::kBitmapKind);
    if (isBitmap ? picture->ReadBmp(stream) : picture->ReadTga(stream, false)) return picture;
    ShowMessageBox(isBitmap ? ("Error reading BMP file " + path +
                               ".\nFile format must be uncompressed 24 bit, with sides of at most 65535 pixels.")
                                  .c_str()
                            : ("Error reading TGA file " + path +
                               ".\nFile format must be uncompressed 32-bit (24-bit colour + alpha channel).")
                                  .c_str());
    return nullptr;
}

Picture* KalvoroPictureManager::LoadUserPicture(const ZA::GP::FileName& file, int32_t& id) {
    auto picture = ReadPictureFile(file);
    if (!picture) return nullptr;
    // Properties set while reading are put back to their defaults before the picture enters the
    // store.
    static_cast<PictureProperties&>(*picture) = PictureProperties();
    id = GetUserPictures().Add(std::move(picture), GetPictureNameFromPath(file.GetPath()));
    // The store owns the picture and the caller gets a plain pointer. On failure id keeps its old
    // value.
    return GetUserPictures().Find(id)->picture.get();
}

Picture* KalvoroPictureManager::AcquireUserPicture(int32_t id) { return GetUserPictures().Acquire(id); }
void KalvoroPictureManager::ReleaseUserPicture(int32_t id) { GetUserPictures().Release(id); }

bool KalvoroPictureManager::SwapUserPictures(int32_t a, int32_t b) {
    UserPictures::Entry *first = GetUserPictures().Find(a), *second = GetUserPictures().Find(b);
    if (!first || !second) return false;
    // Only the picture and its source path change places. Ids and names stay, so whoever uses id a
    // now finds the picture that was under b.
    std::swap(first->picture, second->picture);
    std::swap(first->sourcePath, second->sourcePath);
    return true;
}

// Hiding replaces the name, so the former one is lost, but the picture can still be found by its
// id.
void KalvoroPictureManager::HideUserPicture(int32_t id) { SetUserPictureName(id, kHiddenName); }

void KalvoroPictureManager::FillUserPictureMenu(ZA::PVX::PopupMenu& menu, int32_t selected) const {
    for (const auto& [id, entry] : GetUserPictures().GetAll()) {
        if (entry.name == kHiddenName) continue;
        // Hidden pictures take no place in the menu, so the index can't be derived from the id and
        // is taken from the new item. If the selected picture is hidden, no item is marked.
        const int32_t index = menu.AppendItem(entry.name, id);
        if (id == selected) menu.SetSelectedIndex(index);
    }
}

std::string KalvoroPictureManager::GetUserPictureName(int32_t id) const {
    const UserPictures::Entry* entry = GetUserPictures().Find(id);
    return entry ? entry->name : std::string();
}

void KalvoroPictureManager::SetUserPictureName(int32_t id, const std::string& name) {
    if (UserPictures::Entry* entry = GetUserPictures().Find(id)) entry->name = name;
}

bool KalvoroPictureManager::GetUserPictureProperties(int32_t id, UserPictureProperties& properties) const {
    const UserPictures::Entry* entry = GetUserPictures().Find(id);
    if (!entry) return false;
    // This copies the properties alone, not the pixels; SetUserPictureProperties does the same in
    // the other direction.
    static_cast<PictureProperties&>(properties) = *entry->picture;
    properties.name = entry->name;
    return true;
}

void KalvoroPictureManager::SetUserPictureProperties(int32_t id, const UserPictureProperties& properties) {
    UserPictures::Entry* entry = GetUserPictures().Find(id);
    if (!entry) return;
    static_cast<PictureProperties&>(*entry->picture) = properties;
    entry->name = properties.name;
}

bool KalvoroPictureManager::UserPictureProperties::Differs(const UserPictureProperties& other) const {
    // The fields are compared one by one, so a property added later has to be added here too, or a
    // change to it would go unnoticed.
    return name != other.name || alpha != other.alpha || orientation != other.orientation ||
           frameCount != other.frameCount || options != other.options || borderTop != other.borderTop ||
           borderBottom != other.borderBottom || borderLeft != other.borderLeft || borderRight != other.borderRight;
}
