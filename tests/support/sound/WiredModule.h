#pragma once

#include "support/sound/HeardDocument.h"

// A document with one module in an instrument. Each input gets a signal of its own: it moves around the usual value, as
// far as the input's range suggests, and at another speed in each voice. Each output has a listener and a channel.
struct WiredModule {
    // Inputs that take either get events or audio. What plays a sound or reads a table has the file.
    WiredModule(HeardDocument& doc, int32_t type, int32_t voices, bool prefersEvents, const ZA::GP::FileName& sound);
    std::vector<std::vector<float>> Play(int32_t frames);  // for each output the sum of its voices

    HeardDocument& doc;
    TSModul *instrument, *module;
    std::vector<TSModul*> listeners;
    const int32_t voice;  // the one that gets the signals of a single voice

private:
    TSModul* Add(int32_t type) { return doc.Add(type, instrument); }
    void Feed(int32_t index, bool prefersEvents);

    TSModul* mVoiceNumber;
};
