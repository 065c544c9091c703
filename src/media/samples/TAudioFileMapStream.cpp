// The form of sample maps in documents and map files: byte order, version, "ZAMapFile", the map's file name, "mapp"
// with its settings, the number of groups (none) and of zones, and the zones.

#include <algorithm>
#include <cmath>

#include "media/files/SharedFiles.h"
#include "media/samples/MediaLock.h"
#include "media/samples/TAudioFileBuf.h"
#include "media/samples/TAudioFileMap.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "resources/MessageIds.h"
#include "tools/TFile.h"
#include "tools/TFileName.h"
#include "tools/TMessageText.h"

namespace {

constexpr int32_t kFirstWithTags = 316;
constexpr int32_t kSmallestEntry = 44;

// Reads exactly as many bytes as the tag has, since no length or terminator is stored with it. A
// mismatch throws, so nothing behind a damaged tag is taken for settings or zones.
void ExpectTag(TInOut& in, std::string_view expected) {
    std::string tag(expected.size(), '\0');
    in.RawRead(tag.data(), static_cast<int64_t>(tag.size()));
    if (tag != expected) ThrowError("Sample-Map is corrupt.");
}

// The first word tells the byte order; streams of the first versions start with the version itself.
int32_t ReadVersion(TInOut& in) {
    int32_t word;
    in.SetByteOrder(0);
    in.ReadInt32(word);
    // The flag is read before the byte order is known, so a 1 can also arrive as 0x01000000. Both
    // select order 1.
    if (word == 1 || word == 0x01000000) in.SetByteOrder(1);
    // After a flag the version is the next word. Any other first word, such as 190, already is the
    // version, and a second read would eat the zone count behind it.
    if (word == 0 || in.GetByteOrder() == 1) in.ReadInt32(word);
    if (word > TAudioFileMap::kVersion) ThrowResourceError(MessageId::kNewerData);
    return word;
}

}  // namespace

void TAudioFileMap::Write(TInOut& out, bool withData) const {
    TFileName name;
    name.FromFileName(fileName);
    out.WriteInt32(out.GetByteOrder() == 1).WriteInt32(kVersion);
    out.RawWrite("ZAMapFile", 9);
    name.Write(out);
    out.RawWrite("mapp", 4);
    // ReadHeader discards the 12 and the 1, takes the settings and the mono flag, and refuses a
    // number of groups above 0. What is added here needs a matching read there, behind a test of
    // the version.
    out.WriteInt32(12).WriteInt32(1).WriteInt32(mSettings).WriteInt32(mIsMono);
    out.WriteInt32(0).WriteInt32(GetCount());
    for (const auto& entry : entries) entry->Write(out, withData);
}

// Leaves the stream at the first zone and its byte order set for the rest. It also overwrites the
// name and settings of the map it is called on.
TAudioFileMap::Header TAudioFileMap::ReadHeader(TInOut& in) {
    Header header = {ReadVersion(in), 0};
    const auto readName = [&] {
        TFileName name;
        name.Read(in);
        // An empty stored name leaves the map's present one alone.
        if (!name.GetFullName().IsEmpty()) name.ToFileName(fileName);
    };
    int32_t word;
    if (header.version < kFirstWithTags) {
        // In the untagged form the count comes first, ahead of the settings and the name.
        header.count = ReadCount(in, 0, INT32_MAX, kSmallestEntry);
        in.ReadInt32(word);
        ReadSettings(in);
        if (header.version > 190) readName();
        return header;
    }
    ExpectTag(in, "ZAMapFile");
    readName();
    ExpectTag(in, "mapp");
    in.ReadInt32(word);
    if (header.version >= 424) in.ReadInt32(word);
    ReadSettings(in);
    in.ReadInt32(word);
    if (word > 0) ThrowError("Sample-Map contains Groups which is not supported in this Version");
    header.count = ReadCount(in, 0, INT32_MAX, kSmallestEntry);
    return header;
}

void TAudioFileMap::ReadSettings(TInOut& in) {
    int32_t mono;
    in.ReadInt32(mSettings).ReadInt32(mono);
    mIsMono = mono != 0;
}

void TAudioFileMap::Read(TInOut& in, bool fromMapFile) {
    // ReadVersion switches the stream to the map's byte order. The surrounding data may use
    // another, so the old order returns after the last zone.
    const int32_t orderBefore = in.GetByteOrder();
    const Header header = ReadHeader(in);
    for (int32_t i = 0; i < header.count; ++i) {
        auto entry = std::make_unique<TAudioFileMapEntry>(this);
        entry->Read(in, header.version);
        // The entry is read completely before the lock is taken, so slow file access doesn't hold
        // up the audio thread. Only the growth of the list needs the lock.
        const MediaLock lock(GetEnsemble());
        entries.push_back(std::move(entry));
    }
    in.SetByteOrder(orderBefore);
    if (header.version < kFirstWithTags) {
        BuildKeySplitGrid();
    } else {
        RebuildGrid();
    }
    modified = false;
    SetStorageKinds(fromMapFile);
    NotifyOwnerModule();
}

// Remembers what kind of file brought the samples in.
void TAudioFileMap::SetStorageKinds(bool fromMapFile) {
    const int32_t operation = owner ? GetEnsemble()->mApp->GetFileOperation() : 0;
    // A map file outranks the running operation. Whatever is neither an ensemble nor an instrument
    // counts as a macro, also for a map without an owner.
    const auto kind = fromMapFile                       ? TAudioFileBuf::kInMapFile
                      : operation == kReadingEnsemble   ? TAudioFileBuf::kInEnsemble
                      : operation == kReadingInstrument ? TAudioFileBuf::kInInstrument
                                                        : TAudioFileBuf::kInMacro;
    for (const auto& entry : entries) {
        TAudioFileBuf& sample = *entry->sample;
        // Relies on the order of the enumerators: from kInDocument up to, but without, kInMapFile.
        // Samples elsewhere keep their location, and so do those that another entry brought in.
        const bool isEmbedded =
            sample.location >= TAudioFileBuf::kInDocument && sample.location < TAudioFileBuf::kInMapFile;
        if (entry->isFromStream && isEmbedded) sample.location = kind;
    }
}

// Returns the map file positioned at the data of one sample, or null when the file holds none
// under that name.
std::unique_ptr<TFile> TAudioFileMap::OpenFileAtData(const ZA::GP::FileName& sampleName) const {
    auto file = std::make_unique<TFile>();
    file->OpenRead(fileName);
    // The header is read even when the list is already known, because this also sets the byte
    // order of the file that the caller gets. A temporary map takes the name and settings, so this
    // one stays as it is.
    const Header header = TAudioFileMap(nullptr, false).ReadHeader(*file);
    const platform::FileInfo info = platform::GetFileInfo(fileName.GetPath());
    if (info != mFileContents.file) {
        // Offsets only fit the file they were taken from, so a changed file starts with an empty
        // list.
        mFileContents = {info, {}};
        if (header.version >= kFirstWithTags) ListData(*file, header);  // earlier ones hold no samples
    }
    const auto found = mFileContents.data.find(sampleName.GetPath());
    if (found == mFileContents.data.end()) return nullptr;
    file->GetStorage()->Seek(found->second);
    return file;
}

void TAudioFileMap::ListData(TInOut& in, const Header& header) const {
    ZA::GP::IStorage& storage = *in.GetStorage();
    try {
        for (int32_t i = 0; i < header.count; ++i) {
            TFileName name;
            name.Read(in);
            const int32_t size = ReadCount(in, 0, INT32_MAX, 1);
            // The offset is that of the data itself, behind its size. With a size of 1000 that
            // ends at offset 200, 200 is stored and the zone's fields start at 1200. Zones without
            // data are left out, and of equal names the first stays.
            if (size) mFileContents.data.try_emplace(name.ToFileName().GetPath(), storage.Tell());
            storage.Seek(size, ZA::GP::IStorage::kFromHere);
            TAudioFileMapEntry::SkipFields(in, header.version);
        }
    } catch (const std::exception& error) {  // what lies before the damage is still good
        DebugTrace("%s\n", error.what());
    }
}

// ---- Samplers from before there were maps: a root key, a length, and the sample itself or the path of its file

void TAudioFileMap::ReadOlderMapRecord(TInOut& in) {
    int32_t rootKey;
    float length;
    in.ReadInt32(rootKey).ReadFloat(length);
    if (owner && (owner->mOptionBits & TSModul::kStoreSamples)) {
        // The length counts 16-bit frames, so 1000 frames need 2000 more bytes. Testing this
        // before the conversion to an integer keeps damaged values, NaN included, from becoming a
        // size.
        const bool isPossible = length >= 0 && length * 2 <= static_cast<float>(in.GetStorage()->GetRemaining());
        if (!isPossible) ThrowError("Sample-Map is corrupt.");
        ReadEmbeddedSample(in, static_cast<int32_t>(length), rootKey);
    } else if (length == 0) {
        TStr path;
        in.ReadStr(path);
        ZA::GP::FileName name(path.Text());
        name.DetectKind();
        try {
            LoadFile(name);
        } catch (const std::exception&) {
            // A file that can't be loaded doesn't end the reading of the document; the sampler
            // just stays without it.
            if (!GetEnsemble()->mApp->IsQuiet()) ShowTextMessageOk("Could not read older Map-File " + path + "!");
        }
        modified = false;
    }
}

void TAudioFileMap::ReadEmbeddedSample(TInOut& in, int32_t frames, int32_t rootKey) {
    int32_t rate;
    in.ReadInt32(rate);
    std::vector<int16_t> stored(frames);
    in.ReadInt16Array(stored.data(), frames);
    // Returns only after the rate and samples are read, so that the stream stands behind the
    // record in any case.
    if (!frames || rate < 1) return;
    auto samples = std::make_unique<TAudioBuf>(true, false, 32, 1, rate, frames, 4);
    // Maps 16-bit values to -1 up to just below 1: -32768 becomes -1, and 16384 becomes 0.5.
    for (int32_t i = 0; i < frames; ++i) samples->SetSample(i, static_cast<float>(stored[i]) / 32768, 0);

    auto entry = std::make_unique<TAudioFileMapEntry>(this);
    // Samples of one name would be one sample when they are read again.
    const auto isFree = [this](const auto& name) { return !TAudioFileBuf::FindShared(name, GetEnsemble()); };
    const ZA::GP::FileName name = FindFreeName("c:\\unnamed.map", isFree);
    entry->SetSample(TAudioFileBuf::GetOrCreate(entry.get(), name, GetEnsemble()));
    entry->sample->TakeData(std::move(samples), TAudioFileBuf::kInDocument);
    entry->isFromStream = true;
    entries.push_back(std::move(entry));
    entries.back()->SetRootKey(rootKey);
    BuildKeySplitGrid();
    // Needs isFromStream and the kInDocument set above; only with both does the sample get the
    // kind of the file being read.
    SetStorageKinds(false);
}
