#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

class TAudioBuf;
class TInOut;

// Where a sample's waveform repeats itself. Grains that start and end at these markers join without clicks and keep
// the pitch. The table has one entry for every 5 ms: the marker that holds there, a frame position.
class TAudioAnalysis {
public:
    // Takes a while: about 1100 multiplications per frame.
    static std::unique_ptr<TAudioAnalysis> Create(const TAudioBuf& floatSamples);

    int32_t GetHopFrames() const { return mHopFrames; }
    int32_t GetLongestStep() const { return 7 * mHopFrames; }  // from a place to the marker behind its own
    int32_t GetLength() const { return static_cast<int32_t>(mMarkers.size()); }
    const std::vector<int32_t>& GetMarkers() const { return mMarkers; }

    // Moves a frame position to its marker and returns the marker's entry.
    int32_t FindMarker(int32_t& position) const;
    // Moves a grain to markers and returns the entry of its start. It is never empty.
    int32_t SnapGrain(int32_t& start, float& length) const;
    // The first and the last marker that were found by what lies in a part of the sample alone. It may have one or
    // none: then the last isn't behind the first.
    std::pair<int32_t, int32_t> GetMarkersIn(int32_t start, int32_t end) const;

    void Write(TInOut& out) const;
    int32_t GetStoredSize() const { return 24 + 4 * GetLength(); }
    // Null when what was stored doesn't fit the sample. Throws std::logic_error when it is cut short.
    static std::unique_ptr<TAudioAnalysis> Read(TInOut& in, int32_t sampleFrames, int32_t sampleRate);

private:
    void AddUpTo(int32_t entry, int32_t marker);
    bool Fits(int32_t sampleFrames) const;

    int32_t mHopFrames = 0;
    std::vector<int32_t> mMarkers;  // the last is the sample's length
};
