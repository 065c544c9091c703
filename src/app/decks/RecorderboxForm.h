/*
 * Declares a deck window that is also a listener of the record deck it shows. What the user does
 * comes in through OnControlEvent, what the deck does through Update, and both concern the one
 * deck behind mDeck, which the form refers to but doesn't own.
 */
#pragma once

#include "app/decks/DeckWindowForm.h"
#include "engine/decks/TRecordDeck.h"

// The recorder's window.
class RecorderboxForm final : public DeckWindowForm, public TRecordDeck::Listener {
public:
    static constexpr Kind kKind = kRecorder;
    enum ControlId : int32_t {
        kDirectory = 5,
        kFileName = 7,
        kPlay = 18,
        kStop = 19,
        kPause = 20,
        kRecord = 21,
        kLoop = 22,
        kChooseFile = 26,
        kSettings = 27,
        kNewFile = 28
    };

    explicit RecorderboxForm(TKalvoro& app);
    ~RecorderboxForm() override;

    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    void Update(TRecordDeck& deck, TRecordDeck::Change what) override;

private:
    void Refresh() override;
    void ShowStatus();
    void ShowFile();
    void Rename();
    void PrepareFolder();

    TRecordDeck& mDeck;
};
