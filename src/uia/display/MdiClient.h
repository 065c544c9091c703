#pragma once
#include <vector>

#include "uia/display/SystemWindow.h"

namespace platform {

// The area of the main window that holds the document windows. They are maximised and restored together,
// but for the tools among them, which keep their own size.
class MdiClient final : public WindowClient {
public:
    // windowMenu lists the documents, with command ids from firstId on.
    MdiClient(SystemWindow& frame, const TRect& rect, SystemMenu* windowMenu, int32_t firstId);
    MdiClient(const MdiClient&) = delete;
    MdiClient& operator=(const MdiClient&) = delete;

    SystemWindow* GetWindow() const { return mWindow; }
    SystemWindow* GetFrame() const { return mFrame; }
    SystemWindow* GetActive() const { return mActive; }

    // The new window becomes the active one, and maximised when the others are.
    SystemWindow* CreateDocument(SystemWindow::Params params, bool sized, WindowClient& client);
    void Activate(SystemWindow* document);
    void ActivateNext(bool backwards);
    void SetDocumentState(SystemWindow& document, WindowState state);
    void Cascade();
    void Tile(bool horizontally);
    void ArrangeIcons();

    // Items of the window menu. True when the command was one of them.
    void UpdateMenu(const SystemMenu& opening);
    bool HandleCommand(int32_t command);
    // Ctrl+F4, Ctrl+F6, Ctrl+Tab.
    bool HandleKey(const Message& key);

    bool OnMessage(Message& message) override;

private:
    friend class Desktop;

    std::vector<SystemWindow*> GetDocuments() const;  // the top one first
    std::vector<SystemWindow*> GetNumbered() const;   // as the window menu lists them
    void DocumentHidden(SystemWindow& document);
    TRect GetMaximizedRect(const SystemWindow& document) const;
    void PlaceMinimized(SystemWindow& document);
    void MaximizeToo(SystemWindow& document);
    void ShowInFrame();

    SystemWindow* mFrame;
    SystemWindow* mWindow = nullptr;
    SystemWindow* mActive = nullptr;
    SystemMenu* mWindowMenu;
    int32_t mFirstId;
    int32_t mNextPlace = 0;                // of the cascade
    std::vector<SystemWindow*> mNumbered;  // in the order of their creation
};

}  // namespace platform
