#include "media/samples/TAudioFileBuf.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <set>

#include "gp/Messages.h"
#include "media/files/MediaErrors.h"
#include "media/files/SharedFiles.h"
#include "media/files/TAudioFile.h"
#include "media/samples/MediaLock.h"
#include "media/samples/TAudioFileMap.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "platform/Files.h"
#include "platform/Programs.h"
#include "tools/TFileName.h"
#include "tools/TMessageText.h"

namespace {

std::unique_ptr<TAudioBuf> NewBuffer(int32_t channels, int32_t rate, int32_t frames) {
    return std::make_unique<TAudioBuf>(true, false, 32, channels, rate, frames, TAudioFileBuf::kMargin);
}

TAudioFileBuf* FindNamed(const ZA::GP::FileName& name, const TEnsemble* ensemble, bool withData = true) {
    return ensemble ? ensemble->mSampleBuffers.Find(name, withData) : nullptr;
}

// Neither is there such a file, nor does a zone wait for one.
bool IsFree(const ZA::GP::FileName& name, const TEnsemble* ensemble) {
    return !FindNamed(name, ensemble) && !FindNamed(name, ensemble, false) && !name.Exists();
}

void ClampLoop(SampleLoop& loop) {
    loop.loopStart = std::max(loop.loopStart, 0);
    loop.loopEnd = std::max(loop.loopEnd, loop.loopStart);
}

}  // namespace

// ---- Sharing

TAudioFileBuf::TAudioFileBuf(const ZA::GP::FileName& name, TEnsemble* ensemble)
    : buffer(NewBuffer(2, 44100, 100)), mEnsemble(ensemble), mFileName(name) {}

TAudioFileBuf::~TAudioFileBuf() {
    if (mEnsemble) mEnsemble->mSampleBuffers.Remove(this);
    if (HasTemporaryCopy()) mTemporaryName.Delete();
}

TAudioFileBuf* TAudioFileBuf::FindShared(const ZA::GP::FileName& name, const TEnsemble* ensemble) {
    return ensemble ? ensemble->mSampleBuffers.FindOfFile(name) : nullptr;
}

void TAudioFileBuf::SetFileName(const ZA::GP::FileName& name) {
    if (isListed) mEnsemble->mSampleBuffers.ForgetPath(this);
    mFileName = name;
    if (isListed) mEnsemble->mSampleBuffers.LearnPath(this);
}

bool TAudioFileBuf::HoldsSame(const TAudioBuf& samples) const {
    const TAudioBuf& own = *buffer;
    if (own.channelCount != samples.channelCount || own.sampleRate != samples.sampleRate ||
        own.length != samples.length)
        return false;
    for (int32_t channel = 0; channel < own.channelCount; ++channel) {
        if (std::memcmp(own.SampleAddress(0, channel), samples.SampleAddress(0, channel), own.length * sizeof(float)))
            return false;
    }
    return true;
}

// Zones that miss the same file wait together: a later one may bring the data, or the user finds the file once for all.
TAudioFileBuf* TAudioFileBuf::GetOrCreate(TAudioFileMapEntry* client, const ZA::GP::FileName& name,
                                          TEnsemble* ensemble) {
    TAudioFileBuf* buffer = FindNamed(name, ensemble);
    if (!buffer) buffer = FindNamed(name, ensemble, false);
    if (!buffer) {
        buffer = new TAudioFileBuf(name, ensemble);
        if (client && ensemble) ensemble->mSampleBuffers.Add(buffer);
    }
    buffer->AddClient(client);
    return buffer;
}

void TAudioFileBuf::AddClient(TAudioFileMapEntry* client) {
    if (client) clients.push_back(client);
}

void TAudioFileBuf::RemoveClient(TAudioFileMapEntry* client) {
    std::erase(clients, client);
    if (clients.empty()) delete this;
}

bool TAudioFileBuf::IsUsed() const {
    return std::ranges::any_of(clients, [](const TAudioFileMapEntry* client) {
        return client->map->owner && client->map->owner->mpSampleMap == client->map;
    });
}

void TAudioFileBuf::ListIfUsed() {
    if (!mEnsemble || IsUsed() == isListed) return;
    SampleList& list = mEnsemble->mSampleBuffers;
    if (isListed) return list.Remove(this);
    // Its file may have been loaded again meanwhile, and have other data now.
    const TAudioFileBuf* const other = location == kNoData ? nullptr : FindNamed(mFileName, mEnsemble);
    if (other && !HoldsSame(*other->buffer)) TakeFreeName();
    list.Add(this);
}

// Else only the history or deleted modules have it.
static bool IsInDocument(const TAudioFileBuf& sample) {
    return sample.isListed && std::ranges::any_of(sample.clients, [](const TAudioFileMapEntry* client) {
               return client->map->owner && client->map->owner->LiesInside(nullptr);
           });
}

int64_t TAudioFileBuf::GetSizeInHistory() const { return isListed ? 0 : buffer->GetStoredSize() / std::ssize(clients); }

// ---- Loading

TAudioFileBuf* TAudioFileBuf::LoadFromFile(TAudioFileMapEntry* client, const ZA::GP::FileName& name,
                                           TEnsemble* ensemble, bool analyse) {
    ZA::GP::FileName known = name;
    try {
        known = FollowChosenFile(name, ensemble);
    } catch (const std::exception&) {  // others go on with what they have
        auto* const failed = new TAudioFileBuf(name, ensemble);
        failed->loadState = kCorrupt;
        failed->AddClient(client);
        return failed;
    }
    TAudioFileBuf* buffer = GetOrCreate(client, known, ensemble);
    try {
        if (buffer->loadState == kNotFound || buffer->loadState == kNotLoadedYet) buffer->LoadData();
    } catch (const std::exception& error) {
        DebugTrace("%s\n", error.what());  // the load state says it too
    }
    if (analyse && !buffer->HasAnalysis() && buffer->location != kNoData) buffer->ComputeAnalysis();
    return buffer;
}

TAudioFileBuf::Source TAudioFileBuf::Source::Of(const ZA::GP::FileName& name) {
    return {platform::ToNative(name.GetPath()), platform::GetFileInfo(name.GetPath())};
}

TAudioFileBuf::FileState TAudioFileBuf::GetFileState() const {
    const Source found = Source::Of(fileName);
    if (!found.file.exists) return kGone;
    if (found.file == mSource.file) return kSame;
    return location == kInOwnFile && found.path != mSource.path ? kGone : kChanged;
}

bool TAudioFileBuf::IsInFile() const {
    if (location == kInOwnFile && GetFileState() != kGone) return true;
    try {
        return HoldsSame(*LoadSoundFile(fileName, kInOwnFile).buffer);
    } catch (const std::exception&) {
        return false;
    }
}

ZA::GP::FileName TAudioFileBuf::FollowChosenFile(const ZA::GP::FileName& name, TEnsemble* ensemble) {
    TAudioFileBuf* shared = FindShared(name, ensemble);
    if (!shared || !name.Exists()) return name;
    const FileState state = shared->GetFileState();
    const bool hasChanged = shared->location == kInOwnFile && state == kChanged && IsInDocument(*shared);
    if (hasChanged) TAudioFileMap::Reload(*shared);
    if (hasChanged || state == kSame) return shared->fileName;
    const Data data = LoadSoundFile(name, kInOwnFile);
    if (!shared->HoldsSame(*data.buffer)) {
        shared->TakeFreeName();
        return name;
    }
    shared->mSource = data.source;
    return shared->fileName;
}

// No file has these data, and a map file has them under the old name.
void TAudioFileBuf::TakeFreeName() {
    SetFileName(FindFreeName(fileName, [this](const auto& name) { return IsFree(name, mEnsemble); }));
    location = kInDocument;
}

TAudioFileBuf* TAudioFileBuf::LoadFromStream(TAudioFileMapEntry* client, TInOut& in, TEnsemble* ensemble) {
    TFileName reference;
    reference.Read(in);
    const ZA::GP::FileName stored = reference.ToFileName();
    const int32_t size = ReadCount(in, 0, INT32_MAX, 1);
    const int64_t end = in.GetStorage()->Tell() + size;
    std::optional<Data> data;
    try {
        if (size) data = ReadData(in, kInDocument);
    } catch (const std::exception& error) {
        DebugTrace("%s\n", error.what());
    }
    in.GetStorage()->Seek(end);

    StreamedFile known = ensemble ? ensemble->mStreamedSamples[stored.GetPath()] : StreamedFile();
    ZA::GP::FileName name = known.name.GetPath().empty() ? stored : known.name;
    const auto isHeldBy = [&](const TAudioFileBuf* shared) { return shared && shared->HoldsSame(*data->buffer); };
    const bool replaces = data && known.isFromFile && !isHeldBy(FindNamed(name, ensemble));
    if (data && !replaces) {
        name = FindFreeName(stored, [&](const ZA::GP::FileName& free) {
            const TAudioFileBuf* shared = FindNamed(free, ensemble);
            return shared ? isHeldBy(shared) : free.Equals(stored) || IsFree(free, ensemble);
        });
    }
    TAudioFileBuf* buffer = GetOrCreate(client, name, ensemble);
    const bool hasNone = buffer->location == kNoData;
    client->isFromStream = (hasNone || replaces) && name.Equals(stored);
    try {
        if (data && (hasNone || replaces)) {
            buffer->Install(std::move(*data));
        } else if (hasNone && !size) {
            buffer->LoadData(client->map);
        }
    } catch (const std::exception& error) {
        DebugTrace("%s\n", error.what());
    }
    if (hasNone && size && !data) buffer->loadState = kCorrupt;
    known.isFromFile = !data && (known.isFromFile || (hasNone && buffer->location == kInOwnFile));
    if (ensemble) {
        ensemble->mStreamedSamples[stored.GetPath()] = {name, known.isFromFile};
        if (data) ensemble->mStreamedSamples[buffer->fileName.GetPath()].isFromFile = false;  // it holds these now
    }
    buffer->isProblemPending |= buffer->location == kNoData;
    return buffer;
}

TAudioFileBuf::Data TAudioFileBuf::LoadData(const TAudioFileMap* map) {
    try {
        if (GetFileState() != kGone) return Install(LoadSoundFile(fileName, kInOwnFile));
        if (HasTemporaryCopy() && mTemporaryName.Exists()) {
            loadState = kNotFound;
            Data former = Install(LoadSoundFile(mTemporaryName, kInTemporaryCopy));
            loadState = kNotFound;  // the copy is all there is
            return former;
        }
        if (map && map->fileName.Exists()) return Install(LoadFromMapFile(*map));
        loadState = kNotFound;
        ThrowError("Couldn't load Audio Data from file!");
    } catch (const std::bad_alloc&) {
        loadState = kOutOfMemory;
        throw;
    } catch (const std::exception&) {
        if (loadState != kNotFound || GetFileState() != kGone) loadState = kCorrupt;
        throw;
    }
}

TAudioFileBuf::Data TAudioFileBuf::LoadSoundFile(const ZA::GP::FileName& name, Location from) {
    const auto file = TAudioFile::OpenForRead(name);
    Data data = {NewBuffer(file->channelCount, file->sampleRate, file->frameCount), std::move(file->analysis), *file,
                 from};
    data.source = Source::Of(name);
    data.bits = file->bitsPerSample;
    if (file->LoadInto(*data.buffer) != file->frameCount) ThrowCorruptFile(file->GetStream());
    return data;
}

TAudioFileBuf::Data TAudioFileBuf::LoadFromMapFile(const TAudioFileMap& map) {
    const auto stream = map.OpenFileAtData(fileName);
    if (!stream) {
        loadState = kNotFound;
        ThrowError("Couldn't load Audio Data from file!");
    }
    return ReadData(*stream, kInMapFile, *this);
}

// A sound file of that name would be read before the map's.
bool TAudioFileBuf::IsInMapFile(const TAudioFileMap& map) const {
    try {
        return location == kInMapFile && GetFileState() == kGone && map.OpenFileAtData(fileName);
    } catch (const std::exception&) {
        return false;
    }
}

// What follows the size in a reference: the samples, loop and root key, the analysis.
TAudioFileBuf::Data TAudioFileBuf::ReadData(TInOut& in, Location from, const SampleLoop& loop) {
    Data data = {NewBuffer(1, 44100, 0), nullptr, loop, from};
    data.buffer->Read(in);
    if (!data.buffer->isFloat) {
        const TAudioBuf& stored = *data.buffer;
        auto floats = NewBuffer(stored.channelCount, stored.sampleRate, stored.length);
        for (int32_t channel = 0; channel < stored.channelCount; ++channel) {
            for (int32_t i = 0; i < stored.length; ++i) floats->SetSample(i, stored.GetSample(i, channel), channel);
        }
        data.buffer = std::move(floats);
    }
    int32_t analysisSize;
    in.ReadInt32(data.loop.loopStart)
        .ReadInt32(data.loop.loopEnd)
        .ReadInt32(data.loop.baseNote)
        .ReadInt32(analysisSize);
    if (analysisSize > 0) data.analysis = TAudioAnalysis::Read(in, data.buffer->length, data.buffer->sampleRate);
    return data;
}

void TAudioFileBuf::TakeData(std::unique_ptr<TAudioBuf> samples, Location from) {
    Install({std::move(samples), nullptr, *this, from});
}

// The audio thread goes on with the old sample until everything that belongs to the new one is in place.
TAudioFileBuf::Data TAudioFileBuf::Install(Data data) {
    ClampLoop(data.loop);
    if (data.loop != *this || !HoldsSame(*data.buffer)) ++dataVersion;
    const bool isStep = location != kNoData;  // only what was missing isn't given back
    // What Undo brings back may stand in no file any more, nor in the document's.
    if (data.location == kInOwnFile && data.source.file != Source::Of(fileName).file) {
        data.location = kInDocument;
        if (mEnsemble) mEnsemble->SetModifiedOutsideHistory(true, true);
    }
    {
        const MediaLock lock(mEnsemble);
        buffer.swap(data.buffer);
        mAnalysis.swap(data.analysis);
        std::swap<SampleLoop>(*this, data.loop);
        std::swap(mFileBits, data.bits);
        std::swap(mSource, data.source);
        std::swap(location, data.location);
        loadState = kLoaded;
        for (TAudioFileMapEntry* client : clients) {
            if (client->sample != this) continue;  // still being read
            const TSModul* const owner = client->map->owner;
            if (mEnsemble && (!owner || (isStep && !owner->LiesInside(nullptr))))
                continue;  // they come back as they were
            client->UpdatePitchFactor();
            client->UpdateBeatSteps();
            client->ClampLoopToSample();
            if (client->map->owner) client->map->owner->SampleMapChanged(false);
        }
    }
    UpdateClients();
    if (!isStep && std::ranges::any_of(clients, &TAudioFileMapEntry::LacksAnalysis)) ComputeAnalysis();
    return data;
}

void TAudioFileBuf::UpdateClients() {
    std::set<TAudioFileMap*> maps;
    for (const TAudioFileMapEntry* client : clients) {
        if (client->sample == this && maps.insert(client->map).second) client->map->NotifyOwnerModule();
    }
}

TAudioFileBuf::Data TAudioFileBuf::Reload(const TAudioFileMap* map) {
    Data former = LoadData(map);
    if (former.analysis && !HasAnalysis()) ComputeAnalysis();
    return former;
}

void TAudioFileBuf::SetLoop(int32_t start, int32_t length) {
    loopOn = length > 10;
    loopAlternate = loopInRelease = false;
    loopStart = start;
    loopEnd = static_cast<int32_t>(std::min<int64_t>(int64_t{start} + length, INT32_MAX));
    ClampLoop(*this);
}

// ---- Analysis

void TAudioFileBuf::ComputeAnalysis() {
    auto analysis = TAudioAnalysis::Create(*buffer);
    {
        const MediaLock lock(mEnsemble);
        mAnalysis.swap(analysis);
    }
    try {
        OfferToKeepAnalysis();
    } catch (const std::exception& error) {
        ShowTextMessageOk("Couldn't save analysis data to Audiofile " + fileName.GetShownPath() + "!\n" + error.what());
    }
}

// Sound files are written with 16 bits: those that have more are better left alone.
void TAudioFileBuf::OfferToKeepAnalysis() {
    if (location != kInOwnFile || GetFileState() != kSame || mFileBits != 16 || clients.empty() || !mEnsemble ||
        mEnsemble->mApp->IsQuiet())
        return;
    const auto user = std::ranges::find_if(clients, [](const auto* client) { return client->map->owner; });
    TAudioFileMap& map = *(user == clients.end() ? clients.front() : *user)->map;
    if (map.keepsAnalysis == TAudioFileMap::kNotAsked) {
        const bool isWanted = ConfirmLoss(
            "Your sound has been analysed. Analysis data can be saved into AIFF or WAV files by overwriting the "
            "soundfile to avoid waiting times when re-loading the file.\n\nWARNING: Header data written by other "
            "programs may be discarded when saving soundfiles. Make sure you have backups of important soundfiles "
            "before saving them.\n\nWould you like to save the analysis data?",
            kButtonsYesNo);
        map.keepsAnalysis = isWanted ? TAudioFileMap::kYes : TAudioFileMap::kNo;
    }
    if (map.keepsAnalysis != TAudioFileMap::kYes) return;
    SaveWithAnalysis(fileName);
    mSource = Source::Of(fileName);
}

void TAudioFileBuf::SaveWithAnalysis(const ZA::GP::FileName& target) {
    TAudioFile::Save(target, *buffer, *this, mAnalysis.get());
}

// ---- The user's sample editor

ZA::GP::FileName TAudioFileBuf::GetEditableFile() {
    if (GetFileState() != kGone) return fileName;
    static int32_t count = 0;
    mTemporaryName.SetPath(platform::GetPrivateTempFolder() + fileName.GetBaseName() + "-" + std::to_string(++count) +
                           ".wav");
    SaveWithAnalysis(mTemporaryName);
    return mTemporaryName;
}

void TAudioFileBuf::EditExternally() {
    try {
        platform::StartProgram(mEnsemble->mApp->GetSampleEditor(), GetEditableFile().GetPath());
    } catch (const std::exception& error) {
        ShowTextMessageOk(error.what());
    }
}

// ---- Documents. A reference: the file's name, the size of the data behind it (0: none), the samples, loop start and
// end, root key, size of the analysis, the analysis.

void TAudioFileBuf::WriteReference(TInOut& out, bool withData) {
    TFileName name;
    name.FromFileName(fileName);
    name.Write(out);
    const int64_t analysisSize = mAnalysis ? mAnalysis->GetStoredSize() : 0;
    const int64_t size = buffer->GetStoredSize() + 16 + analysisSize;
    if (!(withData || mIsStored) || mIsWritten || location == kNoData) {
        out.WriteInt32(0);
        return;
    }
    if (size > INT32_MAX)
        ThrowError("The sample " + fileName.GetFileName() + " is too long to be stored in a document.");
    out.WriteInt32(static_cast<int32_t>(size));
    buffer->Write(out);
    out.WriteInt32(loopStart).WriteInt32(loopEnd).WriteInt32(baseNote).WriteInt32(static_cast<int32_t>(analysisSize));
    if (mAnalysis) mAnalysis->Write(out);
    mIsWritten = true;
}

void TAudioFileBuf::ClearWrittenMarks(const TEnsemble& ensemble) {
    for (TAudioFileBuf* buffer : ensemble.mSampleBuffers) buffer->mIsWritten = buffer->mIsStored = false;
}

bool TAudioFileBuf::IsDataRecoverable(const TSModul* ancestor) const {
    if (location == kNoData) return true;
    bool isUsed = false;
    for (const TAudioFileMapEntry* client : clients) {
        const TSModul* owner = client->map->owner;
        if (!owner || !owner->LiesInside(ancestor)) continue;
        if ((owner->mOptionBits & TSModul::kStoreSamples) || (!client->map->modified && IsInMapFile(*client->map)))
            return true;
        isUsed = true;
    }
    return !isUsed || IsInFile();
}

bool TAudioFileBuf::IsInMapFile(const TSModul* ancestor) const {
    return std::ranges::any_of(clients, [&](const TAudioFileMapEntry* client) {
        const TSModul* owner = client->map->owner;
        return owner && owner->LiesInside(ancestor) && IsInMapFile(*client->map);
    });
}

void TAudioFileBuf::StoreWithModules(const TSModul* ancestor) {
    if (location == kNoData) return;
    for (const TAudioFileMapEntry* client : clients) {
        TSModul* owner = client->map->owner;
        if (owner && owner->LiesInside(ancestor)) owner->mOptionBits |= TSModul::kStoreSamples;
    }
}
