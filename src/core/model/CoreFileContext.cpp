/*
 * Wraps the chunks of core structures in blocks with a magic, a version and a length, and turns
 * what goes wrong into an error code. Instruments and modules pass through ReadBlock and
 * WriteBlock, which take the chunk code as a function and hold the packed bytes in memory between
 * the storage and the compressor. Selections have no block and use the caller's stream directly.
 * Each call ends in Finish, which sets the error that GetError returns.
 */
#include "core/model/CoreFileContext.h"

#include <cstring>

#include "core/model/CoreFileFormat.h"
#include "core/model/Instrument.h"
#include "gp/CompressedStorage.h"
#include "gp/MemoryStorage.h"

namespace ZA::SD {

namespace {

// A block is the magic, a chunk stream with the header, and then the packed bytes: another chunk stream, compressed.
constexpr char kBlockMagic[4] = {'K', 'X', 'M', 'F'};
constexpr int32_t kFormatVersion = 1;
enum BlockForm : int32_t { kInstrumentForm = 1, kModuleForm = 2 };

// Stored as it lies in memory, 12 bytes, so the order and size of the fields are part of the
// format.
struct BlockHeader {
    int32_t form, version, packedBytes;
};

// On false the header may not be filled. The magic is compared before a chunk stream touches the
// storage.
bool ReadBlockHeader(GP::IStorage& storage, BlockHeader& header) {
    char magic[4];
    if (storage.Read(magic, sizeof magic) != sizeof magic || std::memcmp(magic, kBlockMagic, sizeof magic))
        return false;
    GP::ChunkStream stream;
    stream.OpenRead(&storage);
    stream.BeginReadChunk(CoreFile::kHeaderTag);
    stream.ReadData(&header, sizeof header);
    stream.EndReadChunk();
    stream.CloseRead();
    return !stream.Failed();
}

bool WriteBlockHeader(GP::IStorage& storage, const BlockHeader& header) {
    storage.Write(kBlockMagic, sizeof kBlockMagic);
    GP::ChunkStream stream;
    stream.OpenWrite(&storage);
    stream.BeginWriteChunk(CoreFile::kHeaderTag);
    stream.WriteData(&header, sizeof header);
    stream.EndWriteChunk();
    stream.CloseWrite();
    return !stream.Failed();
}

bool CreateGrowing(GP::MemoryStorage& memory) { return memory.Create(GP::IStorage::kReadWrite, 4096, 1); }

}  // namespace

template <class Read>
bool CoreFileContext::ReadBlock(GP::IStorage& storage, int32_t form, Read read) {
    BlockHeader header;
    // A storage that is still good held something else; otherwise the reading itself went wrong.
    if (!ReadBlockHeader(storage, header)) return Finish(storage.IsGood() ? kBadFormat : kReadError);
    // A newer version isn't refused outright: a block of version 2 that reads well gives kNoError,
    // and the version only decides which error a failure gets.
    const Error refusal = header.version > kFormatVersion ? kNewerVersion : kBadFormat;
    // Bounds the allocation below by what the storage has left.
    if (header.packedBytes <= 0 || header.packedBytes > storage.GetRemaining()) return Finish(refusal);
    try {
        std::vector<char> packed(header.packedBytes);
        if (storage.Read(packed.data(), header.packedBytes) != header.packedBytes) return Finish(kReadError);
        // Checked after the packed bytes were read, so the storage stands behind the block even if
        // its form is refused.
        if (header.form != form || header.version < 1) return Finish(refusal);
        GP::MemoryStorage memory;
        GP::CompressedStorage plain;
        GP::ChunkStream stream;
        memory.Attach(GP::IStorage::kRead, packed.data(), header.packedBytes);
        plain.Open(&memory, false);
        stream.OpenRead(&plain);
        read(stream);
        stream.CloseRead();
        return Finish(stream.Failed() ? refusal : kNoError);
    } catch (const std::bad_alloc&) {
        return Finish(kReadError);
    }
}

// Packs into memory first, because the header goes in front and needs the packed length. Header
// and bytes are then joined in `block`, so a failure while packing leaves the storage untouched.
template <class Write>
bool CoreFileContext::WriteBlock(GP::IStorage& storage, int32_t form, Write write) {
    GP::MemoryStorage packed, block;
    GP::CompressedStorage plain;
    GP::ChunkStream stream;
    if (!CreateGrowing(packed) || !CreateGrowing(block)) return Finish(kWriteError);
    plain.Open(&packed, false);
    if (!mCompresses) plain.SetMethod(GP::CompressedStorage::kPlain);
    stream.OpenWrite(&plain);
    write(stream);
    stream.CloseWrite();
    // The length is taken after the stream and the compressor are closed, and has to fit the
    // header's int32.
    if (stream.Failed() || !plain.Close() || packed.Tell() > INT32_MAX) return Finish(kWriteError);
    const auto handOver = [](GP::MemoryStorage& from, GP::IStorage& to) {
        return to.Write(from.GetBuffer(), from.Tell()) == from.Tell() && to.IsGood();
    };
    const bool written = WriteBlockHeader(block, {form, kFormatVersion, int32_t(packed.Tell())}) &&
                         handOver(packed, block) && handOver(block, storage);
    return Finish(written ? kNoError : kWriteError);
}

bool CoreFileContext::ReadInstrument(GP::IStorage& storage, const SDI::Instrument& empty) {
    if (!empty) return Finish(kReadError);
    return ReadBlock(storage, kInstrumentForm,
                     [&](GP::ChunkStream& stream) { CoreFile::ReadInstrument(stream, *empty.Get(), mKeepsIds); });
}

bool CoreFileContext::WriteInstrument(GP::IStorage& storage, const SDI::Instrument& instrument) {
    if (!instrument) return Finish(kWriteError);
    return WriteBlock(storage, kInstrumentForm,
                      [&](GP::ChunkStream& stream) { CoreFile::WriteInstrument(stream, *instrument.Get()); });
}

// The caller has to attach the module or destroy it. The structure is dereferenced inside the
// lambda, which doesn't run when the structure is null.
SDI::Module CoreFileContext::ReadModule(GP::IStorage& storage, const SDI::Structure& structure) {
    SDI::Module module;
    const auto read = [&](GP::ChunkStream& stream) { module = CoreFile::ReadModule(stream, *structure.Get()); };
    if (!(structure ? ReadBlock(storage, kModuleForm, read) : Finish(kReadError))) module.Destroy();
    return module;
}

bool CoreFileContext::WriteModule(GP::IStorage& storage, const SDI::Module& module) {
    if (!module) return Finish(kWriteError);
    return WriteBlock(storage, kModuleForm,
                      [&](GP::ChunkStream& stream) { CoreFile::WriteModule(stream, *module.Get()); });
}

bool CoreFileContext::ReadSelectedModules(GP::ChunkStream& stream, const SDI::Structure& structure,
                                          TPoint displacement) {
    // Reset before the checks, so that a call that fails early doesn't show the answer of the one
    // before.
    mHadTooManyPins = false;
    if (!structure) return Finish(kReadError);
    try {
        CoreFile::ReadSelection(stream, *structure.Get(), displacement, mHadTooManyPins);
    } catch (const std::bad_alloc&) {
        return Finish(kReadError);
    }
    return Finish(stream.Failed() ? kBadFormat : kNoError);
}

bool CoreFileContext::WriteSelectedModules(GP::ChunkStream& stream, const SDI::Structure& structure) {
    if (structure) CoreFile::WriteSelection(stream, *structure.Get());
    return Finish(!structure || stream.Failed() ? kWriteError : kNoError);
}

}  // namespace ZA::SD
