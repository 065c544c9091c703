#pragma once
#include <cstdint>

#include "uia/Keys.h"

namespace platform {
struct Message;
}

namespace ZA::UIA {

struct TranslatedKey {
    uint32_t code = uint32_t(kKeyNone);  // key number, keypad bit and modifiers
    uint32_t physicalKey = uint32_t(kKeyNone);
};
TranslatedKey TranslateKey(const platform::Message& message);

}  // namespace ZA::UIA
