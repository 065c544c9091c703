#pragma once

#include "tools/TInOut.h"

// Errors of sound files. All throw std::logic_error with a text that names the file.
[[noreturn]] void ThrowCorruptFile(TInOut& file);
[[noreturn]] void ThrowUnsupportedFormat(TInOut& file);
[[noreturn]] void ThrowNoValidWaveFile(TInOut& file);
[[noreturn]] void ThrowNotEnoughSpace(TInOut& file);
