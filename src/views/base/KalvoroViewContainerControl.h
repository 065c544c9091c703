/*
 * Adds the role of a container to the view class given as View. Children become controls of the
 * inner form, while the base class keeps their list and order. Gestures, menus and delete requests
 * climb from container to container through mContainer, and end without effect where there is
 * none.
 */
#pragma once

#include "views/base/KalvoroViewControl.h"

// A view that holds others: they stand in its inner form, and what concerns the whole window goes on to the container
// around it.
template <class View>
class KalvoroViewContainerControl : public View, public KalvoroViewContainer {
public:
    using Size = ZA::UIA::Size;
    using View::View;

    KalvoroViewContainer* GetViewContainer() override { return this; }

    void AddView(KalvoroViewControl* view, bool relayout) override {
        // The id has to be set before the form takes the view, as RemoveView deletes by it. Ids
        // count up from 1001 and aren't reused. The form also comes before the base call, which
        // can only restack a view that has an owner form.
        view->SetId(++mLastViewId);
        if (this->mSubForm) this->mSubForm->AddControl(view);
        KalvoroViewContainer::AddView(view, relayout);
    }
    void RemoveView(KalvoroViewControl* view, bool relayout) override {
        // The base call detaches the view while it still exists; after DeleteControl the pointer
        // must not be used.
        KalvoroViewContainer::RemoveView(view, relayout);
        if (this->mSubForm) this->mSubForm->DeleteControl(view->GetId());
    }

    void MoveSelectionBy(TPoint delta, bool final) override {
        if (this->mContainer) this->mContainer->MoveSelectionBy(delta, final);
    }
    void EndMoveGesture() override {
        if (this->mContainer) this->mContainer->EndMoveGesture();
    }
    void BeginSelectionGesture() override {
        if (this->mContainer) this->mContainer->BeginSelectionGesture();
    }
    void OpenMenuOnRelease(bool ofBackground) override {
        if (this->mContainer) this->mContainer->OpenMenuOnRelease(ofBackground);
    }
    void RequestDelete(bool on) override {
        if (this->mContainer) this->mContainer->RequestDelete(on);
    }
    int32_t TrackPopupMenu(ZA::UIA::HMenu& menu, KalvoroViewControl* view, int32_t x, int32_t y) override {
        if (!this->mContainer) return -1;
        // Each level adds its own origin: (10, 5) in a container at (100, 40) becomes (110, 45) in
        // the one around it. A point with a negative coordinate is passed on as it is.
        const TPoint origin = x >= 0 && y >= 0 ? GetContentOrigin() : TPoint{};
        return this->mContainer->TrackPopupMenu(menu, view, x + origin.x, y + origin.y);
    }
    void BringContainerToFront() override {
        this->BringToFront();
        this->Invalidate();
        if (this->mContainer) this->mContainer->BringContainerToFront();
    }

    TPoint GetContentOrigin() const override { return this->mRect.GetTopLeft(); }

    bool SelectByRect(const TRect& rect, std::vector<TSModul*>& kept) override {
        TRect inner = rect;
        // Turns the rectangle into inner coordinates: a left edge at 120 is at 20 in a container
        // that starts at 100.
        inner.Offset(TPoint{} - GetContentOrigin());
        return KalvoroViewContainer::SelectByRect(inner, kept);
    }

private:
    static constexpr int32_t kFirstViewId = 1000;  // below are the view's own controls

    int32_t mLastViewId = kFirstViewId;
};
