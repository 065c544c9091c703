/*
 * Describes a background by a kind, a colour and a picture reference, all kept at once, so that
 * changing the kind loses neither of the other two. The kind alone decides which of them is drawn.
 */
#pragma once
#include "pvx/resources/PictureManager.h"

namespace ZA::PVX::DETAIL {

// A background: nothing, a colour or a picture.
class PanelItem {
public:
    // The numbers are written to resources, so existing values must keep their meaning.
    enum Kind : uint32_t { kNone, kColour, kPicture, kScaledPicture };

    virtual ~PanelItem() = default;

    virtual bool ReadResource(ZA::GP::BinaryStream& stream);
    virtual bool WriteResource(ZA::GP::BinaryStream& stream) const;

    uint32_t GetKind() const { return mKind; }
    uint32_t GetColour() const { return mColour; }
    uint32_t GetPictureId() const { return mPicture.GetId(); }
    // Null as long as no picture is loaded, even if the id is set.
    ZA::UIA::Picture* GetPicture() const { return mPicture.Get(); }

    // Setters answer whether something changed.
    bool SetKind(uint32_t kind);
    bool SetColour(uint32_t argb);
    bool SetPictureId(uint32_t id, PictureManager* manager, bool option = false) {
        return mPicture.SetId(id, manager, option);
    }
    void SetLoadedPicture(ZA::UIA::Picture* picture) { mPicture.SetLoaded(picture); }
    bool LoadPicture(PictureManager* manager, bool option = false) { return mPicture.Load(manager, option); }
    bool ReleasePicture(PictureManager* manager) { return mPicture.Release(manager); }
    void ForgetPicture() { mPicture.Forget(); }

    bool IsTransparent() const;
    void FitRect(TRect& rect) const;  // to one frame of the picture, on the sides that don't stretch
    // Not virtual: TextPanelItem has a Draw of its own that hides this one and calls it by its
    // qualified name.
    void Draw(ZA::UIA::Picture& picture, const TRect& itemRect, int32_t frame, const TRect& clipRect) const;

private:
    PictureRef mPicture;
    // Held as a plain number, so a value read from a resource is written back unchanged even if
    // Kind lacks it.
    uint32_t mKind = kNone;
    uint32_t mColour = 0xffb0b0b0;
};

}  // namespace ZA::PVX::DETAIL
