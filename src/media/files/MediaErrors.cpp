#include "media/files/MediaErrors.h"

#include "gp/FileStorage.h"
#include "tools/TMessageText.h"

namespace {

// The path when the stream is a file; samples also lie in memory.
TStr NameOf(TInOut& stream) {
    const auto* file = dynamic_cast<const ZA::GP::FileStorage*>(stream.GetStorage());
    return file ? TStr(file->GetFileName().GetPath()) : TStr();
}

}  // namespace

void ThrowCorruptFile(TInOut& file) { ThrowResourceError(20090, NameOf(file)); }
void ThrowUnsupportedFormat(TInOut& file) { ThrowResourceError(20088, NameOf(file)); }
void ThrowNoValidWaveFile(TInOut& file) { ThrowResourceError(20168, NameOf(file)); }
void ThrowNotEnoughSpace(TInOut& file) { ThrowResourceError(20095, NameOf(file)); }
