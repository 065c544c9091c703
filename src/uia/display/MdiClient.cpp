/*
 * Manages the document windows inside one child window of the frame: their places, their states,
 * which of them is active, and their lines in the window menu. GetDocuments reads the stacking
 * order from the child list, topmost first, and activation, tiling and the choice of a successor
 * build on it; mNumbered keeps the order of creation for the menu. A change of state goes through
 * SetDocumentState and ends in ShowInFrame, which tells the frame whose buttons to show. When the
 * client window is gone, mWindow is null and GetDocuments answers an empty list.
 */
#include "uia/display/MdiClient.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "uia/display/Desktop.h"
#include "uia/display/Look.h"
#include "uia/display/MenuText.h"

namespace platform {

namespace {

constexpr int32_t kCascadeStep = 26;
constexpr TPoint kFirstPlace = {16, 14};
constexpr int32_t kMinimizedWidth = 180;
constexpr int32_t kMinimizedHeight = look::kTitleHeight + 2;

bool IsTool(const SystemWindow* window) { return window->GetStyle() & SystemWindow::kTool; }

// Tools are left out, so that a maximised tool neither maximises nor restores the others.
bool IsMaximizedDocument(const SystemWindow* window) {
    return window->GetState() == WindowState::kMaximized && !IsTool(window);
}

}  // namespace

// The client window and the frame both point back here before the window is shown. The frame's
// pointer is cleared again on kGone.
MdiClient::MdiClient(SystemWindow& frame, const TRect& rect, SystemMenu* windowMenu, int32_t firstId)
    : mFrame(&frame), mWindowMenu(windowMenu), mFirstId(firstId) {
    SystemWindow::Params params;
    params.style = SystemWindow::kChild;
    params.parent = &frame;
    params.rect = rect;
    mWindow = SystemWindow::Create(params, *this);
    mWindow->mMdiClient = this;
    frame.mMdiClient = this;
    mWindow->Show(true);
}

// Minimised documents count as long as they are visible; hidden ones do not.
std::vector<SystemWindow*> MdiClient::GetDocuments() const {
    std::vector<SystemWindow*> documents;
    if (!mWindow) return documents;
    for (SystemWindow* child : mWindow->GetChildren()) {
        if (child->IsVisible()) documents.push_back(child);
    }
    return documents;
}

SystemWindow* MdiClient::CreateDocument(SystemWindow::Params params, bool sized, WindowClient& client) {
    const Desktop::Hold hold;
    const int32_t width = mWindow->GetClientWidth();
    const int32_t height = mWindow->GetClientHeight();
    if (!sized) {
        params.rect.SetWidth(std::max(width * 3 / 4, 200));
        params.rect.SetHeight(std::max(height * 3 / 4, 150));
    }
    if (!params.placed) {
        // With no document on view, the cascade starts again at its first place.
        if (GetDocuments().empty()) mNextPlace = 0;
        // The number of steps that fit, at least 1 so that the modulo below has no zero divisor.
        // In a client area of 800 x 600, a document of 600 x 450 leaves min(200, 150) / 26 + 1 = 6
        // steps: offsets run from 0 to 130, then start over.
        const int32_t room =
            std::max(1, std::min(width - params.rect.GetWidth(), height - params.rect.GetHeight()) / kCascadeStep + 1);
        const int32_t offset = mNextPlace++ % std::min(room, 10) * kCascadeStep;
        // The first place shrinks with the spare room: with 10 pixels left in width, x is 10
        // instead of 16, and a document wider than the area starts at 0.
        const TPoint first = {std::clamp(width - params.rect.GetWidth(), 0, kFirstPlace.x),
                              std::clamp(height - params.rect.GetHeight(), 0, kFirstPlace.y)};
        // Subtracting the present corner turns the offset into an absolute place.
        params.rect.Offset(first + TPoint{offset, offset} - params.rect.GetTopLeft());
    }
    params.style |= SystemWindow::kChild | SystemWindow::kDocument;
    params.parent = mWindow;
    SystemWindow* const document = SystemWindow::Create(params, client);
    if (!document) return nullptr;
    mNumbered.push_back(document);
    document->Show(true);
    // Showing can run message handlers that destroy the document; the caller then gets null
    // instead of a dead window.
    return document->IsDestroyed() ? nullptr : document;
}

// Null deactivates: the former document is redrawn as inactive and none takes its place. A
// document that is already active or destroyed changes nothing.
void MdiClient::Activate(SystemWindow* document) {
    if (document == mActive || (document && document->IsDestroyed())) return;
    const Desktop::Hold hold;
    // mActive changes before any window is told, so handlers that ask for the active document get
    // the new one.
    SystemWindow* const before = std::exchange(mActive, document);
    if (before) before->FrameChanged();
    if (!document) {
        ShowInFrame();
        return;
    }
    Desktop::Get().Raise(*document);
    // Asked before the document itself changes: one maximised document is enough for the new one
    // to follow.
    if (std::ranges::any_of(GetDocuments(), IsMaximizedDocument)) MaximizeToo(*document);
    ShowInFrame();
    document->FrameChanged();
    document->Send(MessageKind::kActivated);
    // The handler of kActivated may have activated another document, which must then keep the
    // focus.
    if (mActive == document) Desktop::Get().SetFocus(document);
}

// Forwards, A B C (top first) becomes B A C by the activation and B C A by the rotation, so the
// next call reaches C. Backwards raises the bottom one, C A B, which undoes a forward step.
void MdiClient::ActivateNext(bool backwards) {
    const std::vector<SystemWindow*> documents = GetDocuments();
    if (documents.size() < 2) return;
    if (backwards) {
        Activate(documents.back());
    } else {
        // The present one goes to the bottom, so that each gets its turn.
        Activate(documents[1]);
        auto& children = mWindow->mChildren;
        // Searched for anew, since the activation has reordered the children.
        const auto old = std::find(children.begin(), children.end(), documents[0]);
        if (old != children.end()) std::rotate(old, old + 1, children.end());
        mWindow->FrameChanged();
        // The rotation may have put another maximised document on top.
        ShowInFrame();
    }
}

// The document's frame is pushed outside the client area, so that its content alone fills it. A
// frame of 4, 22, 4, 4 in 800 x 600 gives -4, -22, 804, 604.
TRect MdiClient::GetMaximizedRect(const SystemWindow& document) const {
    const TRect frame = document.GetFrame();
    return {-frame.left, -frame.top, mWindow->GetClientWidth() + frame.right,
            mWindow->GetClientHeight() + frame.bottom};
}

// A position with both coordinates negative asks for the first free slot; any other is used as it
// is. Slots fill rows from the left, starting at the bottom edge. At 800 x 600 there are 4
// columns, so slot 5 lies in column 1 of the second row, at 180, 552.
void MdiClient::PlaceMinimized(SystemWindow& document) {
    TPoint place = document.mMinimizedPosition;
    if (place.x < 0 && place.y < 0) {
        const int32_t columns = std::max(1, mWindow->GetClientWidth() / kMinimizedWidth);
        int32_t slot = 0;
        const auto at = [&] {
            return TPoint{slot % columns * kMinimizedWidth,
                          mWindow->GetClientHeight() - (slot / columns + 1) * kMinimizedHeight};
        };
        const auto taken = [&](const SystemWindow* other) {
            return other != &document && other->GetState() == WindowState::kMinimized &&
                   other->GetRect().GetTopLeft() == at();
        };
        while (std::any_of(mWindow->mChildren.begin(), mWindow->mChildren.end(), taken)) ++slot;
        place = at();
    }
    document.ApplyRect({place.x, place.y, place.x + kMinimizedWidth, place.y + kMinimizedHeight},
                       WindowState::kMinimized);
}

// A minimised document stays minimised, even when it is activated among maximised ones.
void MdiClient::MaximizeToo(SystemWindow& document) {
    if (document.GetState() == WindowState::kNormal && !IsTool(&document))
        SetDocumentState(document, WindowState::kMaximized);
}

void MdiClient::SetDocumentState(SystemWindow& document, WindowState state) {
    const Desktop::Hold hold;
    // Saved only when leaving the normal state; going from minimised to maximised must not
    // overwrite it with an icon's rectangle.
    if (document.mState == WindowState::kNormal) document.mNormalRect = document.mRect;
    // Must be read before ApplyRect below changes the state.
    const bool restoresAll = IsMaximizedDocument(&document) && state == WindowState::kNormal;
    switch (state) {
        case WindowState::kMinimized: {
            // Comes before the search, so that the search passes over this document. When all
            // others are minimised too, it stays the active one.
            PlaceMinimized(document);
            const std::vector<SystemWindow*> documents = GetDocuments();
            const auto next = std::find_if(documents.begin(), documents.end(), [](const SystemWindow* other) {
                return other->GetState() != WindowState::kMinimized;
            });
            if (mActive == &document && next != documents.end()) Activate(*next);
            break;
        }
        case WindowState::kMaximized: document.ApplyRect(GetMaximizedRect(document), state); break;
        case WindowState::kNormal: document.ApplyRect(document.mNormalRect, state); break;
    }
    if (restoresAll) {
        for (SystemWindow* other : GetDocuments()) {
            // ApplyRect is called directly, since going through this method would start the same
            // loop again for each document.
            if (IsMaximizedDocument(other)) other->ApplyRect(other->mNormalRect, WindowState::kNormal);
        }
    }
    ShowInFrame();
}

// The topmost maximised window has its buttons in the frame's menu bar, also while a smaller one lies in front of it.
void MdiClient::ShowInFrame() {
    const std::vector<SystemWindow*> documents = GetDocuments();
    // Compares the state alone, so a maximised tool counts here as well.
    const auto found = std::ranges::find(documents, WindowState::kMaximized, &SystemWindow::GetState);
    SystemWindow* const shown = found == documents.end() ? nullptr : *found;
    if (mFrame->mMaximizedDocument == shown) return;
    mFrame->mMaximizedDocument = shown;
    mFrame->FrameChanged();
}

void MdiClient::Cascade() {
    const Desktop::Hold hold;
    std::vector<SystemWindow*> documents = GetDocuments();
    // From the bottom up, so that each window lies further down and right than those behind it,
    // and their title bars stay visible.
    std::reverse(documents.begin(), documents.end());
    int32_t offset = 0;
    for (SystemWindow* document : documents) {
        if (document->GetState() == WindowState::kMinimized) continue;
        // State before rectangle, so that a return to the normal state cannot put the old size
        // back over the new one.
        document->SetState(WindowState::kNormal);
        const int32_t width = std::max(200, mWindow->GetClientWidth() * 3 / 4);
        const int32_t height = std::max(150, mWindow->GetClientHeight() * 3 / 4);
        document->SetRect({offset, offset, offset + width, offset + height});
        // Wraps after a quarter of the height: at 600 the offsets are 0, 26, 52, 78, 104, 130,
        // then 156 % 150 = 6. The lower bound of one step keeps the divisor above zero in a flat
        // window.
        offset = (offset + kCascadeStep) % std::max(kCascadeStep, mWindow->GetClientHeight() / 4);
    }
}

void MdiClient::Tile(bool horizontally) {
    const Desktop::Hold hold;
    std::vector<SystemWindow*> documents = GetDocuments();
    std::erase_if(documents, [](const SystemWindow* d) { return d->GetState() == WindowState::kMinimized; });
    if (documents.empty()) return;
    // Horizontally: wide windows above each other; vertically: high ones side by side.
    const int32_t count = int32_t(documents.size());
    // The root rounds down: 3 documents share one lane, 4 to 8 use two.
    const int32_t lanes = std::max(1, int32_t(std::sqrt(double(count))));
    const int32_t width = mWindow->GetClientWidth();
    const int32_t height = mWindow->GetClientHeight();
    for (int32_t lane = 0, index = 0; lane < lanes; ++lane) {
        // The last lanes take the remainder. Of 5 documents in 2 lanes, the first lane gets 2 and
        // the second 3.
        const int32_t inLane = count / lanes + (lane >= lanes - count % lanes);
        for (int32_t i = 0; i < inLane; ++i, ++index) {
            SystemWindow& document = *documents[size_t(index)];
            document.SetState(WindowState::kNormal);
            // Multiplying before dividing makes neighbours share an edge and the last one reach
            // the border: 1000 split in 3 gives edges at 333, 666 and 1000.
            const TRect rect = horizontally ? TRect{width * lane / lanes, height * i / inLane,
                                                    width * (lane + 1) / lanes, height * (i + 1) / inLane}
                                            : TRect{width * i / inLane, height * lane / lanes, width * (i + 1) / inLane,
                                                    height * (lane + 1) / lanes};
            document.SetRect(rect);
        }
    }
}

void MdiClient::ArrangeIcons() {
    const Desktop::Hold hold;
    for (SystemWindow* document : GetDocuments()) {
        // All icons are first moved out of the way, otherwise their old places would count as
        // taken in PlaceMinimized.
        if (document->GetState() == WindowState::kMinimized)
            document->ApplyRect({-1000, -1000, -800, -900}, document->mState);
    }
    for (SystemWindow* document : GetDocuments()) {
        if (document->GetState() != WindowState::kMinimized) continue;
        document->mMinimizedPosition = {-1, -1};
        PlaceMinimized(*document);
    }
}

// UpdateMenu numbers this list and HandleCommand indexes it, so both must go on using the same
// one.
std::vector<SystemWindow*> MdiClient::GetNumbered() const {
    std::vector<SystemWindow*> shown = mNumbered;
    std::erase_if(shown, [](const SystemWindow* d) { return !d->IsVisible(); });
    return shown;
}

void MdiClient::UpdateMenu(const SystemMenu& opening) {
    if (&opening != mWindowMenu) return;
    // Drops the lines of the last opening. The separator carries the same flag, so it goes with
    // them.
    std::erase_if(mWindowMenu->items, [](const SystemMenu::Item& item) { return item.listsDocument; });
    const std::vector<SystemWindow*> documents = GetNumbered();
    if (documents.empty()) return;
    SystemMenu::Item& line = mWindowMenu->items.emplace_back();
    line.separator = line.listsDocument = true;
    int32_t number = 0;
    for (const SystemWindow* document : documents) {
        SystemMenu::Item& item = mWindowMenu->items.emplace_back();
        item.listsDocument = true;
        // The id counts from 0, the text from 1: the first document has id mFirstId and the text
        // "&1  " with its title. From the tenth on there is no marked digit.
        item.id = mFirstId + number++;
        item.text = (number < 10 ? "&" : "") + std::to_string(number) + "  " + EscapeMenuText(document->GetTitle());
        item.checked = document == mActive;
    }
}

bool MdiClient::HandleCommand(int32_t command) {
    const int32_t index = command - mFirstId;
    const std::vector<SystemWindow*> documents = GetNumbered();
    // Ids outside the list are left to others.
    if (index < 0 || size_t(index) >= documents.size()) return false;
    SystemWindow* const document = documents[size_t(index)];
    if (document->GetState() == WindowState::kMinimized) document->SetState(WindowState::kNormal);
    Activate(document);
    return true;
}

bool MdiClient::HandleKey(const Message& key) {
    constexpr int32_t kTab = 9, kF4 = 115, kF6 = 117;
    const uint32_t modifiers = Desktop::Get().GetDisplay().GetModifiers();
    if (key.kind != MessageKind::kKeyDown || !(modifiers & kCtrlDown) || modifiers & kAltDown || !mActive) return false;
    if (key.number == kF4) {
        // A key held down closes one document only, as its repeats are swallowed.
        if (!key.repeated && mActive->GetStyle() & SystemWindow::kCloseBox) mActive->Close();
        return true;
    }
    if (key.number != kF6 && key.number != kTab) return false;
    ActivateNext(modifiers & kShiftDown);
    return true;
}

// Expects the document to be hidden already, since GetDocuments could otherwise offer it as its
// own successor. The topmost document that is no tool inherits the maximised state.
void MdiClient::DocumentHidden(SystemWindow& document) {
    const std::vector<SystemWindow*> documents = GetDocuments();
    const auto next = std::ranges::find_if_not(documents, IsTool);
    if (IsMaximizedDocument(&document) && next != documents.end()) MaximizeToo(**next);
    if (mActive == &document) {
        // Cleared first, so that Activate does not redraw the hidden window as the former one.
        mActive = nullptr;
        if (!documents.empty())
            Activate(documents.front());
        else if (mWindow)
            Desktop::Get().SetFocus(mWindow);
    }
    ShowInFrame();
}

bool MdiClient::OnMessage(Message& message) {
    switch (message.kind) {
        case MessageKind::kSized:
            // The message can come while the constructor is still creating the window.
            if (!mWindow) break;
            for (SystemWindow* document : GetDocuments()) {
                if (document->GetState() == WindowState::kMaximized)
                    document->ApplyRect(GetMaximizedRect(*document), document->mState);
                // Slots are counted from the bottom edge, so they move with the size.
                if (document->GetState() == WindowState::kMinimized) PlaceMinimized(*document);
            }
            return true;
        case MessageKind::kMouseButton: {
            // A click on the ground ends what is being typed in a document, which keeps the keyboard.
            SystemWindow* const focus = Desktop::Get().GetFocus();
            return focus && message.action != MouseAction::kRelease && focus->Send(MessageKind::kFocusLost);
        }
        case MessageKind::kGone:
            mFrame->mMdiClient = nullptr;
            mFrame->mMaximizedDocument = nullptr;
            mWindow = nullptr;
            mActive = nullptr;
            return true;
        default: break;
    }
    return false;
}

}  // namespace platform
