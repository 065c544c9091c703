#pragma once

#include <cstdint>
#include <memory>

#include "uia/Picture.h"

// Pictures of the resources in the colours of instruments, for the controls of panels. Controls that show the same hold
// it together. GUI thread only.
class ColouredPictureCache {
public:
    static std::shared_ptr<ZA::UIA::Picture> GetColouredPicture(uint32_t id, uint32_t colour1, uint32_t colour2);
};
