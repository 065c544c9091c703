/*
 * Loads a sample's headers and copies its 16-bit words into an audio buffer, one channel for each
 * name. ReadInto and GetHeader both go through LoadHeader, which keeps the headers so that later
 * calls don't read them again. The words aren't kept: each ReadInto loads them anew and hands them
 * to the entry. A result other than kAkaiOk ends the work at once and is passed up to the caller.
 */
#include "akai/TAkaiSample.h"

#include <algorithm>
#include <cstring>

#include "akai/AkaiAccess.h"
#include "akai/AkaiNames.h"
#include "gp/Messages.h"
#include "media/samples/TAudioBuf.h"
#include "media/samples/TAudioFileMapEntry.h"

// What doesn't fit into the buffer is left out, what the sample lacks stays silent.
static AkaiResult LoadAkaiSampleWords(const AkaiSampleHeader& header, TAudioBuf& buffer, int32_t channel) {
    std::vector<int16_t> words;
    if (const AkaiResult result = ALLoadSample(header, words)) {
        DebugTrace("\nALLoadSample error = %d", result);
        return result;
    }
    const size_t count = std::min<size_t>(words.size(), buffer.length);
    // Copied in one run, so a channel's samples have to lie side by side in the buffer.
    std::memcpy(buffer.SampleAddress(0, channel), words.data(), count * sizeof(int16_t));
    return kAkaiOk;
}

TAkaiSample::TAkaiSample(const AkaiLocation& location, const std::string& title, std::vector<std::string> names)
    : mLocation(location), mDisplayName(MakeFileSafeName(title)), mNames(std::move(names)) {}

AkaiResult TAkaiSample::LoadHeader() {
    if (!mHeaders.empty()) return kAkaiOk;
    // Gathered in a local vector, so that a failure at the second name leaves mHeaders empty and
    // the next call starts again from the first.
    std::vector<AkaiSampleHeader> headers(mNames.size());
    for (size_t i = 0; i < mNames.size(); ++i) {
        if (const AkaiResult result = ALGetSample(mLocation, mNames[i], headers[i])) {
            DebugTrace("\nALGetSample error = %d", result);
            return result;
        }
    }
    mHeaders = std::move(headers);
    return kAkaiOk;
}

const AkaiSampleHeader* TAkaiSample::GetHeader() { return LoadHeader() == kAkaiOk ? &mHeaders.front() : nullptr; }

AkaiResult TAkaiSample::ReadInto(TAudioFileMapEntry& entry, const ZA::GP::FileName& name) {
    if (const AkaiResult result = LoadHeader()) return result;
    const AkaiSampleHeader& header = mHeaders.front();
    const int32_t channels = static_cast<int32_t>(mHeaders.size());
    const int32_t rate = header.sampleRate ? header.sampleRate : header.nominalRate;
    try {
        // Made for the longer half: with 1000 words on the left and 1200 on the right it holds
        // 1200. With one name front and back are the same header.
        TAudioBuf words(false, false, 16, channels, rate, std::max(header.length, mHeaders.back().length), 0);
        for (int32_t channel = 0; channel < channels; ++channel) {
            if (const AkaiResult result = LoadAkaiSampleWords(mHeaders[channel], words, channel)) return result;
        }
        entry.LoadRawSampleData(words, name);
        entry.SetLoopFromSource(header.loopStart,
                                std::min<uint32_t>(header.loopLength, words.length - header.loopStart));
    } catch (const std::exception& error) {
        DebugTrace("\nAudioBuf create failed!\n%s", error.what());
        return kAkaiNoMemory;
    }
    return kAkaiOk;
}
