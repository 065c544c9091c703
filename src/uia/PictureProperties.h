#pragma once
#include <cstdint>

namespace ZA::GP {
class BinaryStream;
}

namespace ZA::UIA {

// How a picture is drawn: its frames, its transparency and the borders that stay whole when it is stretched.
class PictureProperties {
public:
    enum Orientation : int32_t { kStacked = 1, kSideBySide = 2 };
    enum Option : uint32_t { kResizeVertically = 1, kResizeHorizontally = 2 };

    bool alpha = false;
    int32_t orientation = kStacked;
    uint32_t frameCount = 0;  // 0 and 1 both mean the whole picture
    uint32_t options = 0;
    int32_t borderTop = 0;
    int32_t borderBottom = 0;
    int32_t borderLeft = 0;
    int32_t borderRight = 0;

    virtual ~PictureProperties() = default;

    virtual void SetAlpha(bool on) { alpha = on; }
    virtual void SetHorizontalFrames(bool on) { orientation = on ? kSideBySide : kStacked; }
    virtual void SetOrientation(int32_t value) { orientation = value; }
    virtual void SetFrameCount(int32_t count) { frameCount = static_cast<uint32_t>(count); }
    virtual void SetVerticalResize(bool on) { SetOption(kResizeVertically, on); }
    virtual void SetHorizontalResize(bool on) { SetOption(kResizeHorizontally, on); }
    virtual void SetBorderTop(int32_t height) { borderTop = height; }
    virtual void SetBorderBottom(int32_t height) { borderBottom = height; }
    virtual void SetBorderLeft(int32_t width) { borderLeft = width; }
    virtual void SetBorderRight(int32_t width) { borderRight = width; }

    // A record of 33 bytes; the stream's state tells whether it was whole.
    virtual bool Read(ZA::GP::BinaryStream& stream);
    virtual bool Write(ZA::GP::BinaryStream& stream) const;

private:
    void SetOption(uint32_t bit, bool on) { options = on ? options | bit : options & ~bit & 3u; }
};

}  // namespace ZA::UIA
