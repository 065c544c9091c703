#include "media/samples/TAudioFileMap.h"

#include <algorithm>
#include <cstring>
#include <set>
#include <utility>

#include "engine/decks/TPreviewPlayDeck.h"
#include "gp/FileKind.h"
#include "media/samples/MediaLock.h"
#include "media/samples/TAudioFileBuf.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "tools/Scopes.h"
#include "tools/TFile.h"
#include "tools/TMessageText.h"
#include "tools/TSaveFile.h"

namespace {

constexpr int32_t kLastKey = 127;

}  // namespace

TEnsemble* TAudioFileMap::GetEnsemble() const { return owner ? owner->mpEnsemble : nullptr; }

// ---- Look-up

TAudioFileMapEntry* TAudioFileMap::EntryForKeyVelocity(int32_t key, int32_t velocity) const {
    const auto fold = [](int32_t value) { return value == INT32_MIN ? kLastKey : std::min(std::abs(value), kLastKey); };
    TAudioFileMapEntry* entry = mGrid[fold(key)][fold(velocity)];
    return entry && entry->sample->location != TAudioFileBuf::kNoData ? entry : nullptr;
}

bool TAudioFileMap::HasMultiChannelSample() const {
    return !mIsMono && std::any_of(entries.begin(), entries.end(),
                                   [](const auto& entry) { return entry->sample->buffer->channelCount > 1; });
}

TAudioFileMapEntry* TAudioFileMap::GetEntry(int32_t position) const {
    return position >= 0 && position < GetCount() ? entries[position].get() : nullptr;
}

TAudioFileMapEntry* TAudioFileMap::GetShownEntry() const {
    TAudioFileMapEntry* entry = owner ? owner->mpCurEntry : nullptr;
    if (!entry) entry = GetEntry(currentPosition);
    return entry ? entry : GetEntry(0);
}

TAudioFileMapEntry* TAudioFileMap::FindToReplace() const {
    const bool isInEditor = owner && GetEnsemble()->mApp->GetMapEditorModule() == owner;
    TAudioFileMapEntry* const chosen = isInEditor ? GetEntry(currentPosition) : nullptr;
    return chosen ? chosen : GetShownEntry();
}

int32_t TAudioFileMap::CountSelected() const {
    return static_cast<int32_t>(
        std::count_if(entries.begin(), entries.end(), [](const auto& e) { return e->selected; }));
}

void TAudioFileMap::ClearSelection() {
    for (const auto& entry : entries) entry->selected = false;
}

std::string TAudioFileMap::GetDisplayName() const {
    if (entries.empty()) return "empty";
    if (!fileName.GetFileName().empty()) return fileName.GetFileName();
    return entries.size() == 1 ? entries.front()->sample->fileName.GetFileName() : "untitled Map";
}

void TAudioFileMap::SetMono(bool on) {
    mIsMono = on;
    NotifyOwnerModule();
}

void TAudioFileMap::NotifyOwnerModule() {
    if (owner) owner->SampleMapChanged(true);
}

void TAudioFileMap::RefreshEditor() {
    if (owner) GetEnsemble()->mApp->SetMapEditorModule(owner);
}

void TAudioFileMap::ForgetAnswers() { keepsAnalysis = kNotAsked; }

// ---- The grid. Where zones overlap the later one plays.

void TAudioFileMap::RebuildGrid() {
    const MediaLock lock(GetEnsemble());
    std::memset(mGrid, 0, sizeof mGrid);
    for (int32_t position = 0; position < GetCount(); ++position) PutIntoGrid(position);
}

void TAudioFileMap::PutIntoGrid(int32_t position) {
    TAudioFileMapEntry& entry = *entries[position];
    entry.listPosition = position;
    const int32_t low = std::max(entry.lowVelocity, 0), high = std::min(entry.highVelocity, kLastKey);
    for (int32_t key = std::max(entry.lowKey, 0); key <= std::min(entry.highKey, kLastKey); ++key)
        for (int32_t velocity = low; velocity <= high; ++velocity) mGrid[key][velocity] = &entry;
}

// Each zone reaches from its low key up to the next; the first also plays everything below.
void TAudioFileMap::BuildKeySplitGrid() {
    int32_t highest = kLastKey;
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        if ((*entry)->highKey < 0) (*entry)->highKey = highest;
        (*entry)->lowKey = std::clamp((*entry)->lowKey, 0, kLastKey);
        highest = std::min(highest, (*entry)->lowKey - 1);
    }
    if (!entries.empty()) entries.front()->lowKey = 0;
    RebuildGrid();
}

// ---- Adding

std::unique_ptr<TAudioFileMapEntry> TAudioFileMap::NewEntry(const ZA::GP::FileName& name, bool logs) {
    auto entry = std::make_unique<TAudioFileMapEntry>(this);
    entry->LoadSampleFile(name);
    if (entry->sample->location != TAudioFileBuf::kNoData) return entry;
    const std::string message = "Adding sample " + name.GetFileName() + " failed!";
    DocumentHost* app = owner ? GetEnsemble()->mApp : nullptr;
    if (logs && app && app->IsQuiet()) {
        app->WriteLog("\tWARNING: " + message);
        app->MarkWarningsLogged();
    } else {
        ShowTextMessageOk(message);
    }
    return nullptr;
}

// A new sample takes the keys above the others: half of them are left to the zone that ended there.
void TAudioFileMap::ChooseKeys(TAudioFileMapEntry& entry) {
    constexpr int32_t kMiddle = 60;
    entry.rootKey = kMiddle;
    const auto last = std::max_element(entries.begin(), entries.end(),
                                       [](const auto& a, const auto& b) { return a->lowKey < b->lowKey; });
    if (last == entries.end()) {
        entry.lowKey = 0;
        entry.highKey = kLastKey;
    } else if ((*last)->lowKey >= kLastKey) {
        entry.lowKey = entry.highKey = kMiddle;
    } else {
        TAudioFileMapEntry& below = **last;
        const bool hadKeys = below.highKey >= below.lowKey;
        below.highKey = below.lowKey < kMiddle ? std::min(below.highKey, kMiddle) : below.lowKey;
        if (!hadKeys) RebuildGrid();  // else it only gives some to the new one
        entry.lowKey = entry.rootKey = below.highKey + 1;
        entry.highKey = kLastKey;
    }
}

TAudioFileMapEntry* TAudioFileMap::AddEntry(std::unique_ptr<TAudioFileMapEntry> entry) {
    const TAudioFileBuf& sample = *entry->sample;
    entry->loopOn = sample.loopOn;
    entry->loopAlternate = sample.loopAlternate;
    entry->loopInRelease = sample.loopInRelease;
    entry->UpdatePitchFactor();
    TAudioFileMapEntry* added = entry.get();
    {
        const MediaLock lock(GetEnsemble());
        entries.push_back(std::move(entry));
        PutIntoGrid(GetCount() - 1);  // over the others
    }
    added->SetPhaseAlign(mPhaseAlignDefault && (!owner || owner->mType != ModuleType::kBeatLoop));
    return added;
}

TAudioFileMapEntry* TAudioFileMap::AddSampleFile(const ZA::GP::FileName& name) {
    auto entry = NewEntry(name, true);
    if (!entry) return nullptr;
    ChooseKeys(*entry);
    modified = true;
    return AddEntry(std::move(entry));
}

TAudioFileMapEntry* TAudioFileMap::AddSampleFileAt(const ZA::GP::FileName& name, int32_t lowKey, int32_t highKey,
                                                   int32_t lowVelocity, int32_t highVelocity, int32_t rootKey) {
    auto entry = NewEntry(name, false);
    if (!entry) return nullptr;
    entry->lowKey = lowKey;
    entry->highKey = highKey;
    entry->lowVelocity = lowVelocity;
    entry->highVelocity = highVelocity;
    entry->rootKey = rootKey;
    return AddEntry(std::move(entry));
}

// ---- Removing

// What goes is deleted only when no voice plays it any more.
void TAudioFileMap::Remove(bool selectedOnly) {
    if (owner && GetEnsemble()->mPreviewDeck) GetEnsemble()->mPreviewDeck->StopIfPlayingModule(owner);
    std::vector<std::unique_ptr<TAudioFileMapEntry>> removed;
    const MediaLock lock(GetEnsemble());
    const auto first = std::stable_partition(entries.begin(), entries.end(),
                                             [&](const auto& entry) { return selectedOnly && !entry->selected; });
    std::move(first, entries.end(), std::back_inserter(removed));
    entries.erase(first, entries.end());
    currentPosition = -1;
    RebuildGrid();
    if (entries.empty()) fileName.Clear();
    if (owner && !removed.empty()) owner->SampleMapChanged(false);
}

void TAudioFileMap::RemoveSamples(bool selectedOnly) {
    Remove(selectedOnly);
    NotifyOwnerModule();
}

void TAudioFileMap::Clear() { Remove(false); }

// ---- Files

bool TAudioFileMap::ConfirmDiscard() const {
    if (entries.empty() || !modified) return true;
    const std::string question =
        "Are you sure you want to discard changes made to the map \n   \"" + GetDisplayName() + "\" ?";
    return ConfirmLoss(question, kButtonsYesNo);
}

bool TAudioFileMap::LoadFile(const ZA::GP::FileName& name, bool ignoreRootKey) {
    if (!ConfirmDiscard()) return false;
    ForgetAnswers();
    if (name.GetKind() && name.GetKind() == FindFileKindByExtension("map")) {
        LoadMapFile(name);
    } else {
        auto entry = NewEntry(name, true);
        if (!entry) return false;
        BeginEdit();
        Clear();
        ChooseKeys(*entry);
        if (!ignoreRootKey) entry->rootKey = std::clamp(entry->sample->baseNote, 0, kLastKey);
        AddEntry(std::move(entry));
        EndEdit("Load Samples");
    }
    modified = false;
    RefreshEditor();
    return true;
}

// Every sample once, however many zones share it, and one message for all that fail. True when one sounds otherwise.
template <class Test>
bool TAudioFileMap::ReloadWhere(const Test& isMeant) const {
    std::set<const TAudioFileBuf*> seen;
    std::string names, reason;
    int32_t failed = 0;
    bool hasChanged = false;
    const auto reload = [&] {
        for (const auto& entry : entries) {
            if (!isMeant(*entry) || !seen.insert(entry->sample).second) continue;
            try {
                hasChanged |= Reload(*entry->sample, this);
            } catch (const std::exception& error) {
                if (failed++) continue;
                reason = error.what();
                names = entry->sample->fileName.GetBaseName();
            }
        }
    };
    if (owner)
        RunGroup(*GetEnsemble()->mCommandManager, "Update Samples", reload);
    else
        reload();
    if (failed > 1) reason += "\n" + names + " and " + std::to_string(failed - 1) + " more";
    if (failed) ShowTextMessageOk("Reloading failed!\n" + reason);
    return hasChanged;
}

// The old zones play on until the new ones are whole.
void TAudioFileMap::LoadMapFile(const ZA::GP::FileName& name) {
    TFile file;
    file.OpenRead(name);
    const auto loaded = std::make_unique<TAudioFileMap>(owner, mPhaseAlignDefault);
    if (owner) {
        // Samples that go with the old zones must not stand in for the file's own.
        TEnsemble& ensemble = *GetEnsemble();
        const ChangeScope stream(ensemble.mStreamedSamples, StreamedFiles());
        std::vector<TAudioFileBuf*> leaving;
        std::ranges::copy_if(ensemble.mSampleBuffers, std::back_inserter(leaving), [this](const TAudioFileBuf* sample) {
            return std::ranges::all_of(
                sample->clients, [this](const auto* client) { return client->map == this || !client->map->owner; });
        });
        for (TAudioFileBuf* sample : leaving) ensemble.mSampleBuffers.Remove(sample);
        try {
            loaded->Read(file, true);
        } catch (...) {
            for (TAudioFileBuf* sample : leaving) ensemble.mSampleBuffers.Add(sample);
            throw;
        }
    } else {
        loaded->Read(file, true);
    }
    loaded->ReloadWhere([](const TAudioFileMapEntry& entry) {
        return entry.sample->location == TAudioFileBuf::kInOwnFile &&
               entry.sample->GetFileState() == TAudioFileBuf::kChanged;
    });
    loaded->fileName = name;
    BeginEdit();
    Exchange(*loaded);
    EndEdit("Load Samples");
    if (owner) ReportSampleLoadProblems(*GetEnsemble(), name.GetFolder());
}

void TAudioFileMap::SaveFile(const ZA::GP::FileName& name) {
    const bool withData = (owner->mOptionBits & TSModul::kStoreSamples) ||
                          std::ranges::any_of(entries, [](const auto& e) { return !e->sample->IsInFile(); });
    const ZA::GP::FileName former = std::exchange(fileName, name);
    try {
        TSaveFile file(name);
        TAudioFileBuf::ClearWrittenMarks(*GetEnsemble());
        Write(file, withData);
        file.Commit();
    } catch (...) {
        fileName = former;
        throw;
    }
    modified = false;
    ++numSaved;
}

void TAudioFileMap::EditSamplesExternally(bool selectedOnly) {
    if (!owner) return;
    DocumentHost& app = *GetEnsemble()->mApp;
    if (!ZA::GP::FileName(app.GetSampleEditor()).Exists()) {
        if (ShowTextMessage("Is there a sample-editing-application installed?", kButtonsYesNo) != kButtonYes) return;
        ZA::GP::FileName program;
        if (!app.RunOpenFileDialog("Please locate sample-editing application", program, nullptr)) return;
        app.SetSampleEditor(program.GetPath());
    }
    for (const auto& entry : entries) {
        const bool hasData = entry->sample->location != TAudioFileBuf::kNoData;
        if (hasData && (!selectedOnly || entry->selected)) entry->sample->EditExternally();
    }
}

// ---- Edits as steps of the history

namespace {

bool IsSameZone(const std::unique_ptr<TAudioFileMapEntry>& a, const std::unique_ptr<TAudioFileMapEntry>& b) {
    return a->sample == b->sample && static_cast<ZoneSettings&>(*a) == *b;
}

// Holds the zones as they are on its other side, but for those at both ends of the list that are the same there. They
// belong to no module, and only keep their samples.
class SampleMapCommand : public BaseCommand {
public:
    SampleMapCommand(const char* name, TAudioFileMap& map, std::unique_ptr<TAudioFileMap> other)
        : BaseCommand(name, kUpdateProperties | kUpdateMapEditor),
          mMap(map),
          mOther(std::move(other)),
          mNumSaved(map.numSaved),
          mRenames(!(mMap.fileName == mOther->fileName)) {
        auto& zones = mOther->entries;
        mSelection = GetSelection(*mOther);
        mFirst = std::ranges::mismatch(zones, map.entries, IsSameZone).in1 - zones.begin();
        mLast = std::mismatch(zones.rbegin(), zones.rend() - mFirst, map.entries.rbegin(), map.entries.rend() - mFirst,
                              IsSameZone)
                    .first -
                zones.rbegin();
        zones.erase(zones.end() - mLast, zones.end());
        zones.erase(zones.begin(), zones.begin() + mFirst);
    }
    void Do() override {
        mMap.EndEdit("");                                 // nothing is recorded now
        if (!mRenames) mOther->fileName = mMap.fileName;  // it may have been saved since
        const bool isModified = mMap.modified;
        const std::vector<bool> selection = std::exchange(mSelection, GetSelection(mMap));
        const size_t end = mMap.entries.size() - mLast;
        for (size_t i = 0; i < mOther->entries.size() && mFirst + i < end; ++i) {  // the loop editor's view stays
            const TAudioFileMapEntry& zone = *mMap.entries[mFirst + i];
            if (zone.sample == mOther->entries[i]->sample) static_cast<ZoneView&>(*mOther->entries[i]) = zone;
        }
        mMap.Exchange(*mOther, mFirst, mLast);
        for (size_t i = 0; i < selection.size(); ++i) mMap.entries[i]->selected = selection[i];
        mMap.modified = mOther->modified || std::exchange(mNumSaved, mMap.numSaved) != mMap.numSaved;
        mOther->modified = isModified;
    }
    void Undo() override { Do(); }
    int64_t GetSize() const override {
        int64_t size = sizeof *mOther;
        for (const auto& zone : mOther->entries) size += sizeof *zone + zone->sample->GetSizeInHistory();
        return size;
    }

private:
    static std::vector<bool> GetSelection(const TAudioFileMap& map) {
        std::vector<bool> selection;
        for (const auto& zone : map.entries) selection.push_back(zone->selected);
        return selection;
    }

    TAudioFileMap& mMap;
    std::unique_ptr<TAudioFileMap> mOther;
    std::vector<bool> mSelection;  // of all zones on the other side
    int32_t mNumSaved;
    bool mRenames;
    int64_t mFirst, mLast;  // so many stay
};

// Holds what a sample has on its other side, and a zone that keeps the sample.
class SampleDataCommand : public BaseCommand {
public:
    SampleDataCommand(TAudioFileBuf& sample, TAudioFileBuf::Data data)
        : BaseCommand("Update Samples", kUpdateProperties | kUpdateMapEditor),
          mData(std::move(data)),
          mKeeper(&GetNoMap()) {
        mKeeper.sample = &sample;
        sample.AddClient(&mKeeper);
    }
    void Do() override { mData = mKeeper.sample->Install(std::move(mData)); }
    void Undo() override { Do(); }
    int64_t GetSize() const override { return mData.buffer->GetStoredSize(); }

private:
    static TAudioFileMap& GetNoMap() {
        static TAudioFileMap map(nullptr, false);
        return map;
    }

    TAudioFileBuf::Data mData;
    TAudioFileMapEntry mKeeper;
};

}  // namespace

std::unique_ptr<TAudioFileMap> TAudioFileMap::Copy() const {
    auto copy = std::make_unique<TAudioFileMap>(nullptr, mPhaseAlignDefault);
    static_cast<MapSettings&>(*copy) = *this;
    copy->modified = modified;
    for (const auto& entry : entries) {
        auto& zone = *copy->entries.emplace_back(std::make_unique<TAudioFileMapEntry>(copy.get()));
        static_cast<ZoneSettings&>(zone) = *entry;
        static_cast<ZoneView&>(zone) = *entry;
        zone.sample = entry->sample;
        zone.sample->AddClient(&zone);
    }
    return copy;
}

static void ListUsedSamples(const TAudioFileMap& map) {
    std::set<TAudioFileBuf*> samples;  // many zones may share one
    for (const auto& zone : map.entries) samples.insert(zone->sample);
    for (TAudioFileBuf* sample : samples) sample->ListIfUsed();
}

void TAudioFileMap::BeginEdit() {
    if (!mBefore) mBefore = Copy();
}

void TAudioFileMap::EndEdit(const char* step) {
    auto before = std::exchange(mBefore, nullptr);
    if (!before || (before->fileName == fileName && before->mIsMono == mIsMono && before->mSettings == mSettings &&
                    std::ranges::equal(before->entries, entries, IsSameZone)))
        return;
    modified = true;
    ListUsedSamples(*before);
    if (owner) GetEnsemble()->mCommandManager->Register(new SampleMapCommand(step, *this, std::move(before)));
}

// What plays goes on at the same place of the sample that its key has now.
void TAudioFileMap::Exchange(TAudioFileMap& other, int64_t firstToStay, int64_t lastToStay) {
    if (owner && GetEnsemble()->mPreviewDeck) GetEnsemble()->mPreviewDeck->StopIfPlayingModule(owner);
    modified = true;
    {
        const MediaLock lock(GetEnsemble());
        const auto first = entries.begin() + firstToStay, last = entries.end() - lastToStay;
        std::vector<std::unique_ptr<TAudioFileMapEntry>> leaving(std::make_move_iterator(first),
                                                                 std::make_move_iterator(last));
        entries.insert(entries.erase(first, last), std::make_move_iterator(other.entries.begin()),
                       std::make_move_iterator(other.entries.end()));
        other.entries = std::move(leaving);
        std::swap<MapSettings>(*this, other);
        for (const auto& zone : other.entries) zone->map = &other;
        for (const auto& zone : entries) {
            if (std::exchange(zone->map, this) == this) continue;
            zone->UpdatePitchFactor();
            zone->UpdateBeatSteps();
            zone->ClampLoopToSample();
        }
        RebuildGrid();
        if (owner) owner->SampleMapChanged(false);
    }
    other.RebuildGrid();
    ListUsedSamples(other);
    ListUsedSamples(*this);
    NotifyOwnerModule();
}

bool TAudioFileMap::Reload(TAudioFileBuf& sample, const TAudioFileMap* from) {
    std::map<TAudioFileMap*, bool> maps;  // a sample that is shorter now shortens the loops of all its zones
    for (const TAudioFileMapEntry* zone : sample.clients)
        if (const TSModul* user = zone->map->owner; user && user->mpSampleMap == zone->map && user->LiesInside(nullptr))
            maps.emplace(zone->map, zone->map->mBefore != nullptr);
    for (const auto& [map, isInEdit] : maps) map->BeginEdit();
    const int32_t version = sample.dataVersion;
    TAudioFileBuf::Data former = sample.Reload(from);
    const bool hasChanged = sample.dataVersion != version;
    if (maps.empty()) return hasChanged;
    TEnsemble& ensemble = *maps.begin()->first->GetEnsemble();
    RunGroup(*ensemble.mCommandManager, "Update Samples", [&] {
        for (const auto& [map, isInEdit] : maps) map->EndEdit("");
        if (hasChanged && former.location != TAudioFileBuf::kNoData)
            ensemble.mCommandManager->Register(new SampleDataCommand(sample, std::move(former)));
        else if (hasChanged)
            ensemble.MarkChanged();  // it was missing: nobody wants that back
    });
    for (const auto& [map, isInEdit] : maps)
        if (isInEdit) map->BeginEdit();
    return hasChanged;
}

void TAudioFileMap::ReloadSamples(bool selectedOnly) {
    ForgetAnswers();
    modified |= ReloadWhere([=](const TAudioFileMapEntry& entry) { return !selectedOnly || entry.selected; });
}

// ---- Edits of all zones

void TAudioFileMap::SpreadOverKeys(int32_t startKey) {
    if (entries.empty()) return;
    if (startKey < 0) startKey = GetEntry(currentPosition) ? GetEntry(currentPosition)->lowKey : 0;
    int32_t key = startKey > kLastKey ? 0 : startKey;
    std::vector<TAudioFileMapEntry*> ordered;
    for (const auto& entry : entries) ordered.push_back(entry.get());
    std::stable_sort(ordered.begin(), ordered.end(),
                     [](const auto* a, const auto* b) { return a->lowKey < b->lowKey; });
    for (TAudioFileMapEntry* entry : ordered) {
        entry->lowKey = entry->highKey = key;
        entry->lowVelocity = 0;
        entry->highVelocity = kLastKey;
        key = (key + 1) % (kLastKey + 1);
    }
    RebuildGrid();
    NotifyOwnerModule();
    RefreshEditor();
}

void TAudioFileMap::SetRootKeysFromLowKeys(int32_t offset) {
    for (const auto& entry : entries) {
        const MediaLock lock(GetEnsemble());
        entry->rootKey = entry->lowKey - offset;
        entry->UpdatePitchFactor();
    }
    NotifyOwnerModule();
    RefreshEditor();
}

void TAudioFileMap::UpdateAllEntries() {
    for (const auto& entry : entries) entry->Refresh();
}
