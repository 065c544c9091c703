/*
 * Declares the player's window, which is a deck window and the play deck's listener at once.
 */
#pragma once

#include "app/decks/DeckWindowForm.h"
#include "engine/decks/TPlayDeck.h"

// The player's window.
class PlayerboxForm final : public DeckWindowForm, public TPlayDeck::Listener {
public:
    static constexpr Kind kKind = kPlayer;
    // These ids must match the controls of the loaded form. They share it with TimeId in the base
    // class, so 1 and 2 are taken.
    enum ControlId : int32_t {
        kFiles = 10,
        kOpenFiles = 11,
        kPlay = 18,
        kStop = 19,
        kPause = 20,
        kLoop = 21,
        kChooseFile = 26
    };

    explicit PlayerboxForm(TKalvoro& app);
    ~PlayerboxForm() override;

    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    void Update(TPlayDeck& deck, TPlayDeck::Change what) override;

private:
    void Refresh() override;
    void ShowStatus();
    void OfferFiles();
    void ShowSelection();

    TPlayDeck& mDeck;
};
