#pragma once

#include "pvx/forms/Window.h"
#include "pvx/resources/ResourceManager.h"
#include "uia/PopupWindow.h"

// What is seen while the program starts: a picture in the middle of the desktop.
class SplashScreen {
public:
    explicit SplashScreen(ZA::UIA::WindowBase* owner);
    ~SplashScreen();

    void Show();
    void Hide() { mWindow.Destroy(); }

private:
    ZA::PVX::ResourceManager mResources;  // its pictures are needed only here
    ZA::PVX::Form mForm;
    ZA::PVX::Window<ZA::UIA::PopupWindow> mWindow;
    ZA::UIA::WindowBase* mpOwner;
};
