/*
 * Reads the parts that form records share, a counted text and a version, and holds the format that
 * writers aim at.
 */
#include "pvx/base/Records.h"

namespace ZA::PVX {

uint32_t gTargetFormat = kNewestFormat;

std::string ReadText(ZA::GP::BinaryStream& stream) {
    const uint32_t length = stream.ReadUInt32();
    if (!IsGood(stream)) return {};
    // Tested before the text is allocated, so a damaged length of 0xffffffff doesn't ask for 4 GB.
    if (length > stream.GetStorage()->GetRemaining()) {
        stream.GetStorage()->SetFailed();
        return {};
    }
    std::string text(length, '\0');
    if (length) stream.ReadBytes(text.data(), length);
    return text;
}

uint32_t ReadVersion(ZA::GP::BinaryStream& stream, uint32_t newest, const char* kind, const char* file, int32_t line) {
    const uint32_t version = stream.ReadUInt32();
    if (version > newest) {
        FatalError(file, line, ("Invalid " + std::string(kind) + " resource version!").c_str());
    }
    // Older versions are returned for the caller to tell apart.
    return version;
}

}  // namespace ZA::PVX
