/*
 * Joins the player's window to the ensemble's play deck. Switches become calls to the deck,
 * followed by ShowStatus, while the deck reports its own changes through Update. These are ignored
 * as long as the window is closed, so Refresh rescans the folder and shows the status when it
 * opens. The deck is held by reference and must outlive the form.
 */
#include "app/decks/PlayerboxForm.h"

#include "app/ChoiceMenu.h"
#include "app/controller/TKalvoro.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "resources/FormIds.h"

using ZA::PVX::ButtonMenuControl;

PlayerboxForm::PlayerboxForm(TKalvoro& app)
    : DeckWindowForm(app, {"Player", FormId::kPlayer, kKind, &WindowLayoutSet::mPlayer}),
      mDeck(*app.GetEnsemble()->mPlayDeck) {
    mDeck.SetListener(this);
}

PlayerboxForm::~PlayerboxForm() {
    // The deck outlives the form, so it must let go of the listener before the window and the form
    // are destroyed.
    mDeck.SetListener(nullptr);
    DeleteWindow();
}

bool PlayerboxForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != ZA::PVX::kChanged) return false;
    // Read before the id is known, so every kChanged event that arrives here must carry
    // SwitchEventData.
    const int32_t value = static_cast<const ZA::PVX::SwitchEventData*>(data)->value;
    switch (controlId) {
        case kChooseFile: mDeck.ChooseFile(); break;
        case kOpenFiles: OfferFiles(); break;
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
    what == TPlayDeck::kStatus ? ShowStatus() : ShowSelection();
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

// The window is too low to hold the list, so a switch lies over the field and opens a menu of its own.
void PlayerboxForm::OfferFiles() {
    std::vector<std::string> names = {"<No File>"};
    int32_t present = 0;
    for (const ZA::GP::FileName& file : mDeck.GetFiles()) {
        // Entry 0 is already taken, so the first file gets 1, the second 2. If no file matches,
        // present stays 0 and the menu marks no file.
        if (file == mDeck.GetFile()) present = static_cast<int32_t>(names.size());
        names.push_back(file.GetFileName());
    }
    const int32_t chosen = AskWhich(*this, GetControl(kFiles)->GetRect(), names, present);
    // Undoes the shift by one: entry 3 selects file 2, and entry 0 passes -1 for no file. A
    // negative answer leaves the selection as it is.
    if (chosen >= 0) mDeck.SelectFile(chosen - 1);
}

void PlayerboxForm::ShowSelection() {
    for (const ControlId id : {kFiles, kOpenFiles}) GetControl(id)->SetEnabled(!mDeck.GetFiles().empty());
    auto& files = *GetControlAs<ButtonMenuControl>(kFiles);
    files.SetText(mDeck.GetFilePath().empty() ? "Select File" : mDeck.GetFile().GetFileName());
    ShowTime(kLength, mDeck.GetStatus().length);
}
