#pragma once
#include "core/model/Handles.h"
#include "core/model/Structure.h"
#include "gp/ChunkStream.h"

// The chunks of core structures. Numbers are int32 unless said otherwise.
//
//   INS   IHD {kind}, PRP, STR
//   STR   SHD {id, locked, has a rectangle, left, top, right, bottom, modules}, MOD ..., CON
//   MOD   MHD {type, x, y}, PRP, and STR for a macro. Input pins come first, then output pins, then the rest.
//   PRP   count; each {property, value type, bytes, value}. Floats have 64 bits. A table is {kind, precision, count,
//         elements}, an icon {width, height, honours alpha, pixels}.
//   CON   count; each {destination, input, source, output, terminal offset}; modules by their place in the structure
//   SEL   like STR

namespace ZA::SD::CoreFile {

constexpr uint32_t Tag(const char (&name)[4], bool isData) {
    return 1u << 25 | uint32_t{isData} << 24 | name[2] << 16 | name[1] << 8 | name[0];
}

constexpr uint32_t kHeaderTag = Tag("HDR", true);
constexpr uint32_t kInstrumentTag = Tag("INS", false), kInstrumentHeadTag = Tag("IHD", true);
constexpr uint32_t kStructureTag = Tag("STR", false), kStructureHeadTag = Tag("SHD", true);
constexpr uint32_t kModuleTag = Tag("MOD", false), kModuleHeadTag = Tag("MHD", true);
constexpr uint32_t kPropertiesTag = Tag("PRP", true), kWiresTag = Tag("CON", true), kSelectionTag = Tag("SEL", false);

constexpr int32_t kAudioKind = 524, kEventKind = 525;

struct StructureHead {
    int32_t id = 0, isLocked = 0, hasRect = 0;
    TRect rect = {};
    int32_t numModules = 0;
};
struct ModuleHead {
    int32_t type, x, y;
};
struct PropertyHead {
    int32_t id, type, bytes;
};
struct TableHead {
    int32_t kind, precision, count;
};
struct IconHead {
    int32_t width, height, alpha;
};
struct Wire {
    int32_t destination, input, source, output, terminalOffset;
};

void WriteInstrument(GP::ChunkStream& stream, Instrument& instrument);
void WriteModule(GP::ChunkStream& stream, Module& module);
void WriteSelection(GP::ChunkStream& stream, Structure& structure);

// What they don't accept marks the stream as failed.
void ReadInstrument(GP::ChunkStream& stream, Instrument& instrument, bool keepsIds);
SDI::Module ReadModule(GP::ChunkStream& stream, Structure& structure);
void ReadSelection(GP::ChunkStream& stream, Structure& structure, TPoint displacement, bool& hadTooManyPins);

}  // namespace ZA::SD::CoreFile
