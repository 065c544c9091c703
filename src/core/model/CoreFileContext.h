#pragma once
#include "core/model/Handles.h"

namespace ZA::GP {
class ChunkStream;
class IStorage;
}  // namespace ZA::GP

namespace ZA::SD {

// Reads and writes core structures: a cell's block in a document, a module in a file of its own, a selection on the
// clipboard. Nothing throws, and what can't be read whole adds nothing.
class CoreFileContext {
public:
    enum Error : int32_t { kNoError, kReadError, kNewerVersion, kBadFormat, kWriteError };

    // Whole documents keep the ids of their structures, which the window layouts name. Copies get new ones.
    explicit CoreFileContext(bool keepsIds = false, bool compresses = true)
        : mKeepsIds(keepsIds), mCompresses(compresses) {}

    // At the storage's position. Reading leaves it behind the block.
    bool ReadInstrument(GP::IStorage& storage, const SDI::Instrument& empty);
    bool WriteInstrument(GP::IStorage& storage, const SDI::Instrument& instrument);
    SDI::Module ReadModule(GP::IStorage& storage, const SDI::Structure& structure);  // detached; null: see the error
    bool WriteModule(GP::IStorage& storage, const SDI::Module& module);

    // One chunk. Constants, pickups and quick buses that feed the selection come along. What is read becomes selected;
    // a quick bus of the same name and type is shared, and what the structure doesn't allow is left out.
    bool ReadSelectedModules(GP::ChunkStream& stream, const SDI::Structure& structure, TPoint displacement);
    bool WriteSelectedModules(GP::ChunkStream& stream, const SDI::Structure& structure);
    bool HadTooManyPins() const { return mHadTooManyPins; }  // those beyond the limit were left out

    Error GetError() const { return mError; }  // of the last call

private:
    template <class Read>
    bool ReadBlock(GP::IStorage& storage, int32_t form, Read read);
    template <class Write>
    bool WriteBlock(GP::IStorage& storage, int32_t form, Write write);
    bool Finish(Error error) { return (mError = error) == kNoError; }

    bool mKeepsIds, mCompresses;
    bool mHadTooManyPins = false;
    Error mError = kNoError;
};

}  // namespace ZA::SD
