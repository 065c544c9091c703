#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "gp/FileName.h"
#include "media/samples/TAudioFileMapEntry.h"
#include "model/Forward.h"
#include "platform/Files.h"

class TFile;

// What a map has beside its zones.
struct MapSettings {
    ZA::GP::FileName fileName;
    int32_t currentPosition = -1;  // the editor's entry

protected:
    bool mIsMono = false;
    int32_t mSettings = 1;  // stored and read back
};

// Which sample a sampler plays for a note: a list of zones, and a grid of 128 keys by 128 velocities that finds the
// zone with one look. The audio thread reads grid and zones: they change under the document's lock, and
// zones are only deleted when no voice has them any more.
class TAudioFileMap : public MapSettings {
public:
    static constexpr int32_t kVersion = 426;

    // Without an owner the map is only for import or preview.
    TAudioFileMap(TSModul* owner, bool phaseAlignDefault) : owner(owner), mPhaseAlignDefault(phaseAlignDefault) {}
    ~TAudioFileMap() { Clear(); }
    TAudioFileMap(const TAudioFileMap&) = delete;

    // Null where no zone lies, and for samples without data.
    TAudioFileMapEntry* EntryForKeyVelocity(int32_t key, int32_t velocity) const;
    bool HasMultiChannelSample() const;

    TSModul* const owner;
    std::vector<std::unique_ptr<TAudioFileMapEntry>> entries;
    std::atomic<int32_t> lastPlayed = 0;  // the position of the zone whose sound started last
    bool modified = false;
    int32_t numSaved = 0;  // times, to a map file
    enum Answer : int8_t { kNotAsked, kYes, kNo };
    Answer keepsAnalysis = kNotAsked;  // the user's answer holds for all sounds of one drop or command

    TEnsemble* GetEnsemble() const;
    TAudioFileMapEntry* GetEntry(int32_t position) const;
    TAudioFileMapEntry* GetShownEntry() const;  // on the panel: the one that was played last, or else the editor's
    TAudioFileMapEntry* FindToReplace() const;  // while the editor shows the map: the one chosen there
    int32_t GetCount() const { return static_cast<int32_t>(entries.size()); }
    bool IsEmpty() const { return entries.empty(); }
    int32_t CountSelected() const;
    void ClearSelection();
    std::string GetDisplayName() const;
    bool IsMono() const { return mIsMono; }
    void SetMono(bool on);
    bool AlignsPhasesByDefault() const { return mPhaseAlignDefault; }

    // Null when the sample can't be loaded: the user is told.
    TAudioFileMapEntry* AddSampleFile(const ZA::GP::FileName& name);
    TAudioFileMapEntry* AddSampleFileAt(const ZA::GP::FileName& name, int32_t lowKey, int32_t highKey,
                                        int32_t lowVelocity, int32_t highVelocity, int32_t rootKey);
    TAudioFileMapEntry* AddEntry(std::unique_ptr<TAudioFileMapEntry> entry);
    // The zones, and what a map's file sets. Its own first and last ones may stay.
    void Exchange(TAudioFileMap& other, int64_t firstToStay = 0, int64_t lastToStay = 0);
    bool ConfirmDiscard() const;  // asks when there are changes to lose
    void RemoveSamples(bool selectedOnly);
    void Clear();
    // A map file or a single sound file takes the place of everything. False, or std::logic_error for a damaged map:
    // everything is as it was. A sound file's own root key may count.
    bool LoadFile(const ZA::GP::FileName& name, bool ignoreRootKey = true);
    // With the samples if its owner stores them, or if one has no file. Throws std::logic_error.
    void SaveFile(const ZA::GP::FileName& name);

    // An edit is a step of the history if it changes what is saved. One that goes on for a while begins before the
    // first change; what never ends belongs to the next.
    void BeginEdit();
    void EndEdit(const char* step);
    void SpreadOverKeys(int32_t startKey);  // one key each
    void SetRootKeysFromLowKeys(int32_t offset);
    void ReloadSamples(bool selectedOnly);
    // A step, too; edits that have begun go on behind it. True when the sample sounds otherwise. Throws
    // std::logic_error.
    static bool Reload(TAudioFileBuf& sample, const TAudioFileMap* from = nullptr);
    void EditSamplesExternally(bool selectedOnly);
    void UpdateAllEntries();   // after a change of the engine's sample rate
    void RebuildGrid();        // after a change of keys or velocities
    void BuildKeySplitGrid();  // for old maps, whose zones reach from their low key to the next
    void NotifyOwnerModule();
    void ForgetAnswers();  // when the user starts something that may need analysis data

    // As documents and map files hold it. Reading adds to the map; it throws std::logic_error.
    void Write(TInOut& out, bool withData) const;
    void Read(TInOut& in, bool fromMapFile);
    void ReadOlderMapRecord(TInOut& in);  // of samplers that had a single sample
    // Opens the map's file where the data of this sample start; null when it doesn't hold them.
    std::unique_ptr<TFile> OpenFileAtData(const ZA::GP::FileName& sampleName) const;

private:
    struct Header {
        int32_t version = 0;
        int32_t count = 0;
    };

    std::unique_ptr<TAudioFileMapEntry> NewEntry(const ZA::GP::FileName& name, bool logs);
    void ChooseKeys(TAudioFileMapEntry& entry);
    void PutIntoGrid(int32_t position);
    void Remove(bool selectedOnly);
    void LoadMapFile(const ZA::GP::FileName& name);
    template <class Test>
    bool ReloadWhere(const Test& isMeant) const;
    void RefreshEditor();
    std::unique_ptr<TAudioFileMap> Copy() const;
    Header ReadHeader(TInOut& in);
    void ListData(TInOut& in, const Header& header) const;
    void ReadSettings(TInOut& in);
    void ReadEmbeddedSample(TInOut& in, int32_t frames, int32_t rootKey);
    void SetStorageKinds(bool fromMapFile);

    TAudioFileMapEntry* mGrid[128][128] = {};  // by key and velocity
    bool mPhaseAlignDefault;
    std::unique_ptr<TAudioFileMap> mBefore;  // the edit that goes on

    // Where the data of each sample lay in the map's file, by the sample's path.
    struct FileContents {
        platform::FileInfo file;
        std::map<std::string, int64_t> data;
    };
    mutable FileContents mFileContents;
};
