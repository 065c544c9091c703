/*
 * Shows the sound file held by one side of the preview deck and passes the user's switches on to
 * that deck. A control event changes the deck first, and the controls are then redrawn from what
 * the deck reports, so the state lives in the deck and the form keeps just a pointer to it. As the
 * deck's listener the form has a short refresh for the status and a full one for changes. Bind has
 * to come before PreviewFile and before control events, which use the deck unchecked.
 */
#include "app/browser/PreviewPlayForm.h"

#include "app/decks/DeckTime.h"
#include "media/files/TAudioFile.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/SelectorControl.h"
#include "pvx/controls/SwitchControl.h"

using namespace ZA::PVX;

static constexpr TPreviewPlayDeck::Side kFileSide = TPreviewPlayDeck::kFile;

PreviewPlayForm::~PreviewPlayForm() {
    // The deck outlives the form and would otherwise keep a pointer to a dead listener; a form
    // that was never bound has no deck to tell.
    if (mpDeck) mpDeck->SetListener(kFileSide, nullptr);
}

void PreviewPlayForm::Bind(TPreviewPlayDeck& deck) {
    mpDeck = &deck;
    deck.SetListener(kFileSide, this);
    for (const int32_t id : {kPlay, kAutoPlay, kVolume}) GetControl(id)->AddListener(this);
    OnPreviewChanged(deck);
}

// The deck would tell of a damaged file in a message box, which is too much for a row that is only passed by.
static bool IsSoundReadable(const ZA::GP::FileName& file) {
    try {
        return TAudioFile::OpenForRead(file, 1) != nullptr;
    } catch (const std::exception&) {
        return false;
    }
}

void PreviewPlayForm::PreviewFile(const ZA::GP::FileName* file) {
    // An unreadable file unloads the deck just as null does, so the sound of the row before
    // doesn't stay behind the new one.
    if (file && IsSoundReadable(*file))
        mpDeck->LoadFile(*file);
    else
        mpDeck->UnloadFile();
}

bool PreviewPlayForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (event != kChanged) return false;
    // The id decides how data is read, as SelectorEventData for the volume and as SwitchEventData
    // for the rest. Any id not named here counts as kPlay, so another control that is listened to
    // needs a branch of its own.
    if (controlId == kVolume)
        mpDeck->SetVolume(kFileSide, static_cast<const SelectorEventData*>(data)->value);
    else if (controlId == kAutoPlay)
        mpDeck->SetAutoPlay(kFileSide, static_cast<const SwitchEventData*>(data)->value != 0);
    else if (static_cast<const SwitchEventData*>(data)->value)
        mpDeck->Play(kFileSide);
    else
        mpDeck->StopSide(kFileSide);
    // Puts the play switch back when the deck reports that it isn't playing after all.
    OnPreviewChanged(*mpDeck);
    return true;
}

void PreviewPlayForm::ShowText(int32_t id, const std::string& text) { GetControlAs<LabelControl>(id)->SetText(text); }

void PreviewPlayForm::OnPreviewStatus(TPreviewPlayDeck& deck) {
    const DeckStatus status = deck.GetStatus(kFileSide);
    GetControlAs<SwitchControl>(kPlay)->SetValue(status.isPlaying);
    ShowText(kPlayed, FormatDeckTime(status.position));
}

void PreviewPlayForm::OnPreviewChanged(TPreviewPlayDeck& deck) {
    const DeckStatus status = deck.GetStatus(kFileSide);
    const auto showNumber = [&](int32_t id, int32_t number) {
        ShowText(id, status.isLoaded ? std::to_string(number) : "-");
    };
    ShowText(kLength, status.isLoaded ? FormatDeckTime(status.length) : "--:--.-");
    showNumber(kChannels, status.channels);
    showNumber(kSampleRate, status.sampleRate);
    showNumber(kBits, status.bits);
    OnPreviewStatus(deck);

    GetControlAs<SwitchControl>(kAutoPlay)->SetValue(deck.GetAutoPlay(kFileSide));
    auto& slider = *GetControlAs<SelectorControl>(kVolume);
    const float volume = deck.GetVolume(kFileSide);
    // After the user's own move the slider already stands at the deck's volume, and is then left
    // alone.
    if (slider.GetValue() != volume) slider.SetValue(volume);
    char text[48];
    std::snprintf(text, sizeof text, "%3.1f", volume);
    ShowText(kVolumeText, text);
}
