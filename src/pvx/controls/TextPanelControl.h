/*
 * Keeps text, font, background and margins in one item and passes each change on to it. Where the
 * item can tell that nothing changed, Report stops there; otherwise OnLookChanged fits the control
 * to its background and redraws it. Derived classes override OnLookChanged to add their own work.
 * Font and picture are loaded for the item when the control joins a form and released before it
 * leaves.
 */
#pragma once
#include "pvx/controls/Control.h"
#include "pvx/items/TextPanelItem.h"

namespace ZA::PVX {

// A control that shows a text on a background: what labels, switches and edit fields share. Setters answer whether
// something changed.
template <class Base>
class TextPanelControl : public Base {
public:
    const std::string& GetText() const { return mItem.text.GetText(); }
    Font* GetFont() const { return mItem.text.GetFont(); }
    DETAIL::TextPanelItem& GetItem() { return mItem; }
    const DETAIL::TextPanelItem& GetItem() const { return mItem; }

    bool SetText(const std::string& text) { return Report(mItem.text.SetText(text)); }
    bool SetFont(uint32_t id) { return Report(this->SetItemFont(mItem.text, id)); }
    bool SetHorizontalAlign(uint32_t align) { return Report(mItem.text.SetHorizontalAlign(align)); }
    bool SetVerticalAlign(uint32_t align) { return Report(mItem.text.SetVerticalAlign(align)); }
    bool SetBackgroundKind(uint32_t kind) { return Report(mItem.SetKind(kind)); }
    bool SetBackgroundColour(uint32_t argb) { return Report(mItem.SetColour(argb)); }
    bool SetBackgroundPicture(uint32_t id) { return Report(this->SetItemPicture(mItem, id)); }
    // There is no comparison here: even the same picture again leads to a new fit and a redraw.
    void SetLoadedPicture(ZA::UIA::Picture* picture) {  // one that the caller holds
        mItem.SetLoadedPicture(picture);
        OnLookChanged();
    }
    void SetMarginLeft(int32_t pixels) { SetMargin(mItem.marginLeft, pixels); }
    void SetMarginRight(int32_t pixels) { SetMargin(mItem.marginRight, pixels); }
    void SetMarginTop(int32_t pixels) { SetMargin(mItem.marginTop, pixels); }
    void SetMarginBottom(int32_t pixels) { SetMargin(mItem.marginBottom, pixels); }

    bool IsTransparent() const override { return mItem.IsTransparent(); }
    void SetEnabled(bool enabled) override {
        if (enabled == this->mEnabled) return;
        Base::SetEnabled(enabled);
        this->Invalidate();
    }
    void AttachToForm(Form* form) override {
        Base::AttachToForm(form);
        // The base class goes first, then the item is loaded, and only then can the control take
        // its size from the picture. DetachFromForm goes the opposite way.
        this->LoadItem(mItem);
        FitToBackground();
    }
    void DetachFromForm() override {
        this->ReleaseItem(mItem);
        Base::DetachFromForm();
    }

protected:
    virtual void OnLookChanged() {
        FitToBackground();
        this->Invalidate();
    }

    void DrawItem(ZA::UIA::Picture& picture, int32_t frame) const {
        if (this->mEnabled) {
            mItem.Draw(picture, this->mRect, frame, this->mRect);
        } else {
            mItem.DrawFaded(picture, this->mRect, frame);
        }
    }

    // A picture gives the control its size, but for the sides that stretch.
    void FitToBackground() {
        // A copy is fitted, so that the change of size goes through SetRect and not past it.
        TRect rect = this->mRect;
        mItem.FitRect(rect);
        this->SetRect(rect);
    }

    DETAIL::TextPanelItem mItem;

private:
    bool Report(bool changed) {
        if (changed) OnLookChanged();
        return changed;
    }
    // The reference points into mItem, so the margin is set before OnLookChanged measures. An
    // equal value also counts as a change.
    void SetMargin(int32_t& margin, int32_t pixels) {
        margin = pixels;
        OnLookChanged();
    }
};

}  // namespace ZA::PVX
