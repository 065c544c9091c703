#pragma once
#include <cstdint>

namespace ZA::UIA {

struct PenSpec {
    enum Mix : int32_t { kCopy, kInvert, kXor };  // inverting ignores the colour

    uint32_t colour = 0;  // 0x00RRGGBB
    int32_t width = 1;
    int32_t mix = kCopy;
};

// What a DrawContext draws lines with: nothing until it is realised, then always the same until it is released.
class Pen {
public:
    void Realize(const PenSpec& spec) {
        if (mRealized) return;
        mSpec = spec;
        mRealized = true;
    }
    bool Release() {
        const bool was = mRealized;
        mRealized = false;
        return was;
    }

    bool IsRealized() const { return mRealized; }
    const PenSpec& GetSpec() const { return mSpec; }

private:
    PenSpec mSpec;
    bool mRealized = false;
};

}  // namespace ZA::UIA
