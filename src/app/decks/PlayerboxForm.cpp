#include "app/decks/PlayerboxForm.h"

#include <algorithm>

#include "app/controller/TKalvoro.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"

using ZA::PVX::ButtonMenuControl;

PlayerboxForm::PlayerboxForm(TKalvoro& app)
    : DeckWindowForm(app, {"Player", FormId::kPlayer, {700, 200}, &WindowLayoutSet::mPlayer}),
      mDeck(*app.GetEnsemble()->mPlayDeck) {
    mDeck.SetListener(this);
}

PlayerboxForm::~PlayerboxForm() {
    mDeck.SetListener(nullptr);
    DeleteWindow();
}

bool PlayerboxForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != ZA::PVX::kChanged) return false;
    const int32_t value = static_cast<const ZA::PVX::SwitchEventData*>(data)->value;
    switch (controlId) {
        case kChooseFile: mDeck.ChooseFile(); break;
        case kFiles: mDeck.SelectFile(value - 1); break;
        case kPlay: mDeck.Play(); break;
        case kPause: mDeck.Pause(); break;
        case kStop: mDeck.Stop(); break;
        case kLoop: mDeck.SetLoop(value != 0); break;
        default: return false;
    }
    ShowStatus();
    return true;
}

void PlayerboxForm::Update(TPlayDeck& /*deck*/, TPlayDeck::Change what) {
    if (!IsOpen()) return;
    if (what == TPlayDeck::kStatus) return ShowStatus();
    if (what == TPlayDeck::kFileList) ShowFileList();
    ShowSelection();
}

void PlayerboxForm::Refresh() {
    mDeck.RescanFolder();  // comes back to Update
    ShowStatus();
}

void PlayerboxForm::ShowStatus() {
    const DeckStatus status = mDeck.GetStatus();
    const bool isActive = status.isPlaying || status.isPaused;
    ShowSwitch(kPlay, isActive);
    ShowSwitch(kPause, status.isPaused);
    ShowSwitch(kStop, !isActive);
    ShowSwitch(kLoop, mDeck.GetLoop());
    ShowTime(kPlayed, status.position);
}

void PlayerboxForm::ShowFileList() {
    auto& files = *GetControlAs<ButtonMenuControl>(kFiles);
    files.SetMenuItems("<No File>");
    for (const ZA::GP::FileName& file : mDeck.GetFiles()) files.GetMenu().AppendItem(file.GetFileName(), 0);
    files.SetEnabled(!mDeck.GetFiles().empty());
}

void PlayerboxForm::ShowSelection() {
    auto& files = *GetControlAs<ButtonMenuControl>(kFiles);
    const auto found = std::ranges::find(mDeck.GetFiles(), mDeck.GetFile());
    const bool hasFile = found != mDeck.GetFiles().end();
    files.SetSelectedIndex(hasFile ? static_cast<int32_t>(found - mDeck.GetFiles().begin()) + 1 : -1);
    files.SetText(mDeck.GetFilePath().empty() ? "Select File" : mDeck.GetFile().GetFileName());
    ShowTime(kLength, mDeck.GetStatus().length);
}
