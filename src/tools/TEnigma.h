#pragma once

#include <cstdint>

// Opens the enciphered part of a stream: every byte is combined with one of a pseudo-random sequence that two words
// in the stream start. Nothing is written enciphered.
class TEnigma {
public:
    // The two words as they stand in the stream; a seed from the other platform has its bytes reversed.
    void Begin(uint32_t counterWord, uint32_t seedWord, bool reverseSeed);
    void SetActive(bool active) { mActive = active; }
    bool IsActive() const { return mActive; }

    void Decipher(void* bytes, int64_t count);

private:
    uint8_t NextKey();

    bool mActive = false;
    uint32_t mCounter = 0;
    uint32_t mState = 0;
};
