#pragma once

#include "engine/decks/TPreviewPlayDeck.h"
#include "pvx/base/ControlListener.h"
#include "pvx/forms/Form.h"

// The foot of the browser in a folder with sounds: what the selected one is, and the switches to listen to it.
class PreviewPlayForm : public ZA::PVX::Form, public ZA::PVX::ControlListener, public PreviewListener {
public:
    enum ControlId : int32_t {
        kLength = 1,
        kPlayed = 2,
        kVolume = 5,
        kChannels = 8,
        kSampleRate = 9,
        kBits = 11,
        kVolumeText = 13,
        kPlay = 18,
        kAutoPlay = 21
    };

    ~PreviewPlayForm() override;

    void Bind(TPreviewPlayDeck& deck);               // first; the deck outlives the form
    void PreviewFile(const ZA::GP::FileName* file);  // null: none

    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    void OnPreviewStatus(TPreviewPlayDeck& deck) override;
    void OnPreviewChanged(TPreviewPlayDeck& deck) override;

private:
    void ShowText(int32_t id, const std::string& text);

    TPreviewPlayDeck* mpDeck = nullptr;
};
