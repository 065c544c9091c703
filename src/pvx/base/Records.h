#pragma once
#include <cstdint>
#include <string>

#include "gp/BinaryStream.h"
#include "gp/Messages.h"

// Helpers for the readers and writers of form resources.
namespace ZA::PVX {

inline bool IsGood(const ZA::GP::BinaryStream& stream) { return stream.GetStorage()->IsGood(); }

// A length and its bytes. A length that the rest of the resource can't hold fails the stream and gives no text.
std::string ReadText(ZA::GP::BinaryStream& stream);
inline void WriteText(ZA::GP::BinaryStream& stream, const std::string& text) { stream.WriteString(text); }

// Reads the version that starts a record; one from a newer program is fatal.
uint32_t ReadVersion(ZA::GP::BinaryStream& stream, uint32_t newest, const char* kind, const char* file, int32_t line);
#define READ_VERSION(stream, newest, kind) ::ZA::PVX::ReadVersion(stream, newest, kind, __FILE__, __LINE__)

// Resources are written for the newest program unless this names an older one.
enum TargetFormat : uint32_t { kFormat30 = 0x3000000, kFormat304 = 0x3000004, kNewestFormat = 0x7ffff000 };
extern uint32_t gTargetFormat;

}  // namespace ZA::PVX
