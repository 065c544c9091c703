/*
 * Arranges a tool bar and the document client within a frame, and lets the active document see
 * menu and application events before the frame does. Dispatch offers such an event to the document
 * and falls back to the base class; DefaultProc handles sizing and the window-arranging commands.
 * CreateClient has to run first, as mClient is null until then and there is neither a layout nor a
 * document.
 */
#include "uia/MDIFrameImpl.h"

#include <algorithm>

#include "uia/HMenu.h"

namespace ZA::UIA {

using platform::Message;
using platform::MessageKind;
using platform::SystemWindow;

void MDIFrameImpl::CreateClient(MenuHandle windowMenu, int32_t firstChildId) {
    const TRect area{0, 0, mHandle->GetClientWidth(), mHandle->GetClientHeight()};
    mClient = std::make_unique<platform::MdiClient>(*mHandle, area, windowMenu, firstChildId);
    Layout();
}

void MDIFrameImpl::SetToolbar(WindowBase* bar) {
    mToolbar = bar;
    Layout();
}

void MDIFrameImpl::Layout() {
    // The frame can be sized or given a bar before the client exists; nothing is moved then, and
    // CreateClient lays out later.
    if (!mClient || !mClient->GetWindow()) return;
    const int32_t width = mHandle->GetClientWidth();
    int32_t top = 0;
    if (mToolbar && mToolbar->IsVisible()) {
        top = mToolbar->GetHwnd()->GetClientHeight();
        mToolbar->GetHwnd()->SetRect({0, 0, width, top});
    }
    // With a client area 20 high and a bar 30 high the bottom becomes 30, so the height is 0 and
    // not negative.
    mClient->GetWindow()->SetRect({0, top, width, std::max(top, mHandle->GetClientHeight())});
}

WindowImpl* MDIFrameImpl::GetDocument() const {
    SystemWindow* const active = mClient ? mClient->GetActive() : nullptr;
    auto* const document = active ? dynamic_cast<WindowImpl*>(active->GetClient()) : nullptr;
    // OfferToDocument sends events through the owner, so a document that has none counts as no
    // document.
    return document && document->GetOwner() ? document : nullptr;
}

void MDIFrameImpl::Zoom() {
    if (WindowImpl* const document = GetDocument()) document->Zoom();
}

bool MDIFrameImpl::OfferToDocument(int event, void* data) {
    WindowImpl* const document = GetDocument();
    // This item is settled here even without a document: it is disabled, and the frame's own
    // handlers aren't asked.
    if (event == kUpdateMenuItem && static_cast<MenuItemEventData*>(data)->command == kCommandZoomWindow) {
        SetMenuItemEnabled(*static_cast<MenuItemEventData*>(data), document && document->IsNormal());
        return true;
    }
    if (!document) return false;
    if (event == kCommand && static_cast<CommandEventData*>(data)->command == kCommandZoomWindow) {
        document->Zoom();
        return false;  // others may want to know
    }
    return document->GetOwner()->SendEvent(event, data);
}

bool MDIFrameImpl::Dispatch(int event, void* data, bool bubble) {
    const bool isForDocument =
        (event >= kMenuFirst && event <= kMenuLast) || (event >= kApplicationFirst && event <= kApplicationLast);
    return (isForDocument && OfferToDocument(event, data)) || NormalWindowImpl::Dispatch(event, data, bubble);
}

bool MDIFrameImpl::DefaultProc(Message& message) {
    if (message.kind == MessageKind::kSized) {
        if (message.number != int32_t(platform::WindowState::kMinimized)) Layout();
        return true;
    }
    if (!mClient) return false;
    if (message.kind == MessageKind::kMenuOpening) {
        mClient->UpdateMenu(*message.menu);
        return true;
    }
    if (message.kind != MessageKind::kCommand) return false;
    switch (message.number) {
        case kCommandCascade: mClient->Cascade(); return true;
        case kCommandArrangeIcons: mClient->ArrangeIcons(); return true;
        case kCommandTileHorizontally: mClient->Tile(true); return true;
        case kCommandTileVertically: mClient->Tile(false); return true;
        default: return mClient->HandleCommand(message.number);
    }
}

}  // namespace ZA::UIA
