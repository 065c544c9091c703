/*
 * Turns each kind of sound file failure into a resource error, whose message id is chosen here and
 * whose text gets the name of the stream's file.
 */
#include "media/files/MediaErrors.h"

#include "gp/FileStorage.h"
#include "resources/MessageIds.h"
#include "tools/TMessageText.h"

namespace {

// The path when the stream is a file; samples also lie in memory.
TStr NameOf(TInOut& stream) {
    // The cast gives null for any other kind of storage, and the name is then empty.
    const auto* file = dynamic_cast<const ZA::GP::FileStorage*>(stream.GetStorage());
    return file ? TStr(file->GetFileName().GetShownPath()) : TStr();
}

}  // namespace

void ThrowCorruptFile(TInOut& file) { ThrowResourceError(MessageId::kCorruptFile, NameOf(file)); }
void ThrowUnsupportedFormat(TInOut& file) { ThrowResourceError(MessageId::kUnsupportedFormat, NameOf(file)); }
void ThrowNoValidWaveFile(TInOut& file) { ThrowResourceError(MessageId::kNotAWaveFile, NameOf(file)); }
void ThrowNotEnoughSpace(TInOut& file) { ThrowResourceError(MessageId::kNotEnoughSpace, NameOf(file)); }
