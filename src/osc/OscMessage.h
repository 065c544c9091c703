#pragma once
#include <string_view>

#include "osc/OscNetAddress.h"
#include "osc/OscWire.h"

// One received message. It points into its packet; a copy reads the arguments by itself.
class OscMessage {
public:
    void Decode(std::string_view bytes);

    int32_t ArgumentCount() const { return mArgumentCount; }
    char NextTag() const { return mTags.empty() ? 0 : mTags.front(); }

    // The readers throw OSC::TParseError where these say no. Throwing allocates, so the audio thread asks first.
    bool NextIsNumber() const;
    bool NextIsString() const;
    float ReadNumber();  // 'i' or 'f'
    int32_t ReadInteger();
    std::string_view ReadString();

    OscTimeTag mTimeTag = 0;
    OscNetAddress mSender;
    double mArrival = 0;        // at this machine, by the wall clock
    std::string_view mBytes;    // all of it
    std::string_view mAddress;  // empty when the message is malformed

private:
    int32_t mArgumentCount = 0;
    std::string_view mTags, mData;  // what hasn't been read yet
};
