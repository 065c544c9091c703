// The properties window.

#include "app/controller/CommandTable.h"
#include "app/controller/TKalvoro.h"
#include "app/properties/PropertiesManager.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/ICtrlData.h"
#include "model/records/ModViewData.h"
#include "model/records/MultiDisplayData.h"
#include "model/records/ViewParams.h"
#include "views/controls/CtrlView.h"
#include "views/structure/ModView.h"

// Opens, toggles and fills the properties window, which shows a module or a core item, and carries
// news of a changed picture through the module tree. A call that finds no window skips it.
// OpenProperties reaches the window through SelectModule, so the selection moves along with it,
// whereas showing a core item drops the module selection.
static const CommandTable kPropertiesCommands{
    {Command::kToggleProperties, Calls<&TKalvoro::ToggleProperties>, HasToolWindow<ToolWindow::kProperties>, nullptr,
     [](TKalvoro& app) { return ShowOrHide(app, ToolWindow::kProperties, "Properties"); }},
    {Command::kShowProperties, Calls<&TKalvoro::ShowProperties>, HasToolWindow<ToolWindow::kProperties>},
};

void TKalvoro::CreatePropertiesWindow() { AddToolWindow(std::make_unique<PropertiesManager>(*this)); }

void TKalvoro::ShowProperties() {
    if (auto* window = GetToolWindow<PropertiesManager>()) window->Show(true);
}

ZA::UIA::WindowBase* TKalvoro::GetDialogOwner() const {
    // The window is used without a null test because it has just been found open. If it isn't
    // open, the main window owns the dialog.
    return IsToolWindowOpen(ToolWindow::kProperties) ? GetToolWindow<PropertiesManager>()->GetWindow() : mpMainWindow;
}

void TKalvoro::ToggleProperties() {
    if (auto* window = GetToolWindow<PropertiesManager>()) window->Show(!window->IsOpen());
}

void TKalvoro::OpenProperties(TSModul* module) {
    // The audio terminals lead to the audio and MIDI settings instead, and the selection stays as
    // it was.
    if (module->mType == ModuleType::kAudioIn || module->mType == ModuleType::kAudioOut) return ShowAudioMidiSettings();
    SelectModule(module, true);
}

void TKalvoro::RefreshProperties(TSModul* module) {
    if (auto* window = GetToolWindow<PropertiesManager>()) window->Refresh(module);
}

void TKalvoro::ShowCoreItemProperties(const ZA::SDI::PropertySet& item, bool show) {
    mpEnsemble->mRoot->DeselectTree();
    mpSelectedModule = nullptr;
    // Deselecting the tree can set the flag, so it is cleared after that. No module is left for
    // FollowSelection to announce.
    mSelectionChanged = false;
    if (auto* window = GetToolWindow<PropertiesManager>()) window->ShowCoreElement(item);
    if (show) ShowProperties();
}

void TKalvoro::SetPropertiesFallbackControl(ZA::UIA::Dialog* dialog) {
    if (auto* window = GetToolWindow<PropertiesManager>()) window->SetDialog(dialog);
}

// Bitmap parameters decide alone where a module has them. Otherwise a multi display's picture is
// compared, and the cast gives null for other control data and for none, which answers false.
static bool SendsFrameCountOf(const TSModul& module, int32_t picture) {
    if (module.mpBitmapParams) return module.mpBitmapParams->GetPictureId() == picture;
    const auto* display = dynamic_cast<const MultiDisplayData*>(module.mpCtrlData);
    return display && display->GetDisplayPictureId() == picture;
}

// Only the outputs are limited to modules with this picture. The views are told whichever picture
// it is, and get its number to compare.
static void TellViewsOfPicture(TSModul& module, int32_t picture) {
    if (SendsFrameCountOf(module, picture)) module.SendDerivedOutputs(kGuiContext);
    if (module.mpStructView && module.mpStructView->mpBox) module.mpStructView->mpBox->OnUserPictureChanged(picture);
    if (module.mpCtrlData)
        module.mpCtrlData->ForEachView([picture](CtrlView* view) { view->OnUserPictureChanged(picture); });
    for (int32_t i = 0; i < module.mNumChildren; ++i) TellViewsOfPicture(*module.mppChild[i], picture);
}

void TKalvoro::NotifyPictureChanged(int32_t picture) { TellViewsOfPicture(*mpEnsemble->mRoot, picture); }
