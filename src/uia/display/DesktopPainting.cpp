// From the buffers of the windows to the pixels of the desktop.
#include <algorithm>

#include "uia/display/Desktop.h"
#include "uia/display/Look.h"

namespace platform {

using ZA::UIA::Picture;

// A hidden window ends the walk for its whole subtree; what is dirty in there stays dirty until a
// later pass finds it visible. A parent is painted before its children.
void Desktop::PaintTree(SystemWindow& window, bool& painted) {
    if (!window.mVisible) return;
    if (!window.mDirty.IsEmpty() && window.IsSeen()) {
        window.PaintNow();
        painted = true;
        // Painting can end with the window destroyed, and then its children are no longer looked
        // at.
        if (window.mDestroyed) return;
    }
    // Walks a copy, because painting may add or remove children and would invalidate iterators
    // into the real list. Whatever is destroyed on the way is skipped by its flag.
    const std::vector<SystemWindow*> children = window.mChildren;
    for (SystemWindow* child : children) {
        if (!child->mDestroyed) PaintTree(*child, painted);
    }
}

// Every window once, so that one that always asks again doesn't keep the loop.
bool Desktop::PaintPending() {
    bool painted = false;
    const std::vector<SystemWindow*> topLevels = mTopLevels;
    for (SystemWindow* window : topLevels) {
        if (!window->mDestroyed) PaintTree(*window, painted);
    }
    if (painted) Present();
    return painted;
}

// Climbs to the top level, shifting the rectangle into the coordinates of each parent and cutting
// it to that parent's client area. For example, {0, 0, 5, 5} in a child at (10, 20), whose
// parent's client area starts at (104, 130), becomes {114, 150, 119, 155}; with the host at (100,
// 100) it is stored as {14, 50, 19, 55}. A hidden window on the way means nothing on the screen
// changed.
void Desktop::MarkChanged(const SystemWindow& window, const TRect& outerRect) {
    const SystemWindow* top = &window;
    TRect rect = outerRect;
    rect.Offset(window.mRect.GetTopLeft());
    for (; top->mParent; top = top->mParent) {
        if (!top->mVisible) return;
        const TRect client = top->mParent->GetClientRect();
        rect.Offset(client.GetTopLeft());
        rect = Intersection(rect, client);
    }
    // A top level without a native window of its own is drawn into the pixels of its host, so the
    // host has to remember the change.
    SystemWindow* const host = top->mNative ? const_cast<SystemWindow*>(top) : top->mHost;
    if (!top->mVisible || !host) return;
    rect = Intersection(rect, host->mRect);
    rect.Offset({-host->mRect.left, -host->mRect.top});
    host->mNativeDirty.Add(rect);
}

void Desktop::Present() {
    for (size_t i = 0; i < mTopLevels.size(); ++i) {
        SystemWindow& window = *mTopLevels[i];
        // Take() empties the list, so it comes after the checks: a window that isn't seen keeps
        // its changes for later.
        if (window.mNative && !window.mNativeDirty.IsEmpty() && window.IsSeen())
            Compose(window, window.mNativeDirty.Take());
    }
}

// Draws from the front to the back and leaves out what is covered, so each pixel is written once. Translucent windows
// follow at the end.
void Desktop::Compose(SystemWindow& host, std::vector<TRect> area) {
    Picture& canvas = host.mNative->GetCanvas();
    const TRect all{0, 0, canvas.width, canvas.height};
    for (TRect& rect : area) rect = Intersection(rect, all);
    std::erase_if(area, [](const TRect& rect) { return rect.IsEmpty(); });
    if (area.empty()) return;

    // The opaque windows use up `rest` as they are drawn, while `area` stays whole for the
    // translucent ones and for the final Present.
    std::vector<TRect> rest = area;
    std::vector<SystemWindow*> translucent;
    for (SystemWindow* window : mTopLevels) {
        if (window->mHost != &host || !window->mVisible) continue;
        if (window->mStyle & SystemWindow::kTranslucent) {
            translucent.push_back(window);
        } else {
            ComposeWindow(*window, window->mRect.GetTopLeft() - host.mRect.GetTopLeft(), all, rest, canvas);
        }
    }
    // Nothing opaque lies behind a translucent host, so what is still uncovered gets a plain
    // ground first. The host goes to the end of the list as the rearmost one.
    if (host.mStyle & SystemWindow::kTranslucent) {
        for (const TRect& rect : rest)
            canvas.FillRect(rect.left, rect.top, rect.GetWidth(), rect.GetHeight(), look::kFrame);
        translucent.push_back(&host);
    } else {
        ComposeWindow(host, {0, 0}, all, rest, canvas);
    }
    // Backwards, from the rearmost to the front, since these are laid over what is already there.
    // The clip keeps the blit of the whole buffer within the changed rectangles; pixels outside
    // them would get the same layer a second time.
    for (auto window = translucent.rbegin(); window != translucent.rend(); ++window) {
        const TPoint at = (*window)->mRect.GetTopLeft() - host.mRect.GetTopLeft();
        const Picture& buffer = (*window)->mBuffer;
        for (const TRect& rect : area) {
            canvas.SetClipRect(rect);
            canvas.Blit(at.x, at.y, buffer.width, buffer.height, buffer, 0, 0);
        }
        canvas.ResetClip();
    }
    host.mNative->Present(area);
}

// Draws the part of `area` that this window covers and takes it out of `area`, so whatever comes
// later can't overwrite it. `at` is the outer top left corner on the canvas. Children come first,
// then the window's own buffer, then its frame.
void Desktop::ComposeWindow(SystemWindow& window, TPoint at, const TRect& clip, std::vector<TRect>& area,
                            Picture& canvas) {
    const TRect outer =
        Intersection(clip, {at.x, at.y, at.x + window.mRect.GetWidth(), at.y + window.mRect.GetHeight()});
    if (std::none_of(area.begin(), area.end(), [&](const TRect& rect) { return rect.Intersects(outer); })) return;
    // The client rectangle is in the same coordinates as mRect, so this shift brings it onto the
    // canvas.
    TRect client = window.GetClientRect();
    client.Offset(at - window.mRect.GetTopLeft());
    const TRect inner = Intersection(client, outer);
    // A child earlier in the list covers later ones, because those get only what it has left over.
    for (SystemWindow* child : window.mChildren) {
        if (child->mVisible)
            ComposeWindow(*child, client.GetTopLeft() + child->mRect.GetTopLeft(), inner, area, canvas);
    }
    for (const TRect& rect : area) {
        const TRect part = Intersection(rect, inner);
        if (part.IsEmpty()) continue;
        const Picture& buffer = window.mBuffer;
        // A buffer smaller than the client area doesn't reach everywhere; without the fill, old
        // canvas pixels would remain there.
        if (buffer.width < client.GetWidth() || buffer.height < client.GetHeight()) {
            canvas.FillRect(part.left, part.top, part.GetWidth(), part.GetHeight(), window.mBackground);
        }
        canvas.Blit(part.left, part.top, part.GetWidth(), part.GetHeight(), buffer, part.left - client.left,
                    part.top - client.top);
    }
    // From here on, what `area` still shares with `outer` is frame and nothing else.
    SubtractRect(area, inner);
    if (inner == outer) return;
    for (const TRect& rect : area) {
        const TRect part = Intersection(rect, outer);
        if (part.IsEmpty()) continue;
        // DrawFrame gets no rectangle to keep to, so the clip protects the client area and the
        // windows in front, which are already drawn.
        canvas.SetClipRect(part);
        window.DrawFrame(canvas, at);
        canvas.ResetClip();
    }
    SubtractRect(area, outer);
}

}  // namespace platform
