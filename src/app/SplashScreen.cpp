/*
 * Shows one form in a borderless window, centred in the work area, with a resource manager of its
 * own. The form is loaded on construction; the window exists only from Show to Hide.
 */
#include "app/SplashScreen.h"

#include "resources/FormIds.h"
#include "uia/WindowImpl.h"

using namespace ZA::UIA;

static constexpr uint32_t kSplashMap = 10000;

SplashScreen::SplashScreen(WindowBase* owner) : mpOwner(owner) {
    mResources.Init(kSplashMap, kSplashMap);
    mWindow.SetResourceManager(&mResources);
    mWindow.GetFormManager()->LoadAndAddForm(&mForm, FormId::kSplash, true);
}

SplashScreen::~SplashScreen() {
    Hide();
    // The form leaves before the resources it was loaded from are shut down.
    mWindow.GetFormManager()->RemoveForm(&mForm);
    mResources.Deinit();
}

void SplashScreen::Show() {
    const Size size = mForm.GetSize();
    const TRect area = GetWorkArea();
    WindowParams params;
    params.flags |= WindowParams::kSize | WindowParams::kPosition | WindowParams::kParent;
    params.options = WindowParams::kBorderless;
    params.parent = mpOwner;
    // A form 400 wide in an area of 1920 starts 760 from its left edge.
    params.rect.left = area.left + (area.GetWidth() - size.width) / 2;
    params.rect.top = area.top + (area.GetHeight() - size.height) / 2;
    params.rect.SetWidth(size.width);
    params.rect.SetHeight(size.height);
    mWindow.Create(params);
    mWindow.Show(true);
    mWindow.Update();
}
