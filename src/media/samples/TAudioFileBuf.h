#pragma once

#include <memory>
#include <string>
#include <vector>

#include "gp/FileName.h"
#include "media/files/SampleLoop.h"
#include "media/samples/TAudioAnalysis.h"
#include "media/samples/TAudioBuf.h"
#include "model/Forward.h"
#include "platform/Files.h"

// The sample of one sound file, shared by all zones of an ensemble that refer to it: they are its clients, and the
// last to leave destroys it. The file's own loop and root key come with it.
//
// The audio thread reads the buffer, the loop and the analysis of samples whose location isn't kNoData; all three are
// only exchanged while no block is computed. Everything else belongs to the GUI thread.
class TAudioFileBuf : public SampleLoop {
public:
    enum LoadState : int32_t { kLoaded, kNotFound, kOutOfMemory, kCorrupt, kNotLoadedYet };
    enum Location : int32_t {
        kNoData,
        kInDocument,
        kInEnsemble,
        kInInstrument,
        kInMacro,
        kInMapFile,
        kInOwnFile,
        kInTemporaryCopy,
        kFromAkaiDisk
    };
    // Of the file since it was read. Another's name may differ only in the letters' case: then it is gone too.
    enum FileState : int32_t { kSame, kChanged, kGone };

    static constexpr int32_t kMargin = 4;  // of every buffer

    // The file that the data were read from, as it was then.
    struct Source {
        std::string path;
        platform::FileInfo file;
        static Source Of(const ZA::GP::FileName& name);
    };
    struct Data {
        std::unique_ptr<TAudioBuf> buffer;
        std::unique_ptr<TAudioAnalysis> analysis;
        SampleLoop loop;
        Location location = kNoData;
        int32_t bits = 32;  // of the file
        Source source = {};
    };

    // Found, or made without data. A null client gets a buffer of its own, and deletes it.
    static TAudioFileBuf* GetOrCreate(TAudioFileMapEntry* client, const ZA::GP::FileName& name, TEnsemble* ensemble);
    // The same, with the data of the file. What goes wrong stands in the load state.
    static TAudioFileBuf* LoadFromFile(TAudioFileMapEntry* client, const ZA::GP::FileName& name, TEnsemble* ensemble,
                                       bool analyse);
    // By the reference in a document, and from the data behind it if there are any. Throws std::logic_error for a
    // damaged reference; a file that can't be loaded is reported by ReportSampleLoadProblems.
    static TAudioFileBuf* LoadFromStream(TAudioFileMapEntry* client, TInOut& in, TEnsemble* ensemble);
    static TAudioFileBuf* FindShared(const ZA::GP::FileName& name, const TEnsemble* ensemble);
    // Before the user's choice is attached: when the file has changed it is read again, and all zones of it follow.
    // Other data of that name that only a document holds take a free one. Returns the name under which the file is
    // shared or will be. Throws std::logic_error.
    static ZA::GP::FileName FollowChosenFile(const ZA::GP::FileName& name, TEnsemble* ensemble);
    ~TAudioFileBuf();
    TAudioFileBuf(const TAudioFileBuf&) = delete;

    const ZA::GP::FileName& fileName = mFileName;
    void SetFileName(const ZA::GP::FileName& name);
    std::unique_ptr<TAudioBuf> buffer;  // never null; floats, one block per channel
    LoadState loadState = kNotLoadedYet;
    Location location = kNoData;
    bool isProblemPending = false;  // not yet reported
    bool isListed = false;          // among the ensemble's samples
    int32_t dataVersion = 0;        // another one for other data
    std::vector<TAudioFileMapEntry*> clients;

    void AddClient(TAudioFileMapEntry* client);
    void RemoveClient(TAudioFileMapEntry* client);  // may delete the buffer
    // What only the history has is in no list, so that nothing shares, saves or looks for it.
    void ListIfUsed();
    int64_t GetSizeInHistory() const;  // a client's share

    // From its file, else from the copy made for the sample editor, else from the map file. Throws std::logic_error;
    // the old data stay then.
    Data LoadData(const TAudioFileMap* map = nullptr);
    Data Reload(const TAudioFileMap* map = nullptr);  // and analyses it again, if it was
    Data Install(Data data);                          // brings all clients up to date, and answers what was there
    FileState GetFileState() const;
    bool IsInFile() const;  // so that its name is enough to find the data again
    bool HoldsSame(const TAudioBuf& samples) const;
    void SetLoop(int32_t start, int32_t length);
    // For importers: the buffer takes over samples that no file holds.
    void TakeData(std::unique_ptr<TAudioBuf> samples, Location from);

    // Null until somebody computed it.
    const TAudioAnalysis* GetAnalysis() const { return mAnalysis.get(); }
    bool HasAnalysis() const { return mAnalysis != nullptr; }
    // Takes a while, then offers to keep the result in the sound file.
    void ComputeAnalysis();
    void SaveWithAnalysis(const ZA::GP::FileName& target);
    void EditExternally();

    // The reference, and the data when they are wanted and not in the stream yet.
    void WriteReference(TInOut& out, bool withData);
    static void ClearWrittenMarks(const TEnsemble& ensemble);
    void MarkStored() { mIsStored = true; }  // until then: a module wants the data there

    // Before saving what lies below a module (null: everything): could the data be found again? And what to do if not.
    // Once a map was edited, its file counts no longer; the data may still be in it.
    bool IsDataRecoverable(const TSModul* ancestor) const;
    bool IsInMapFile(const TSModul* ancestor) const;
    void StoreWithModules(const TSModul* ancestor);

private:
    TAudioFileBuf(const ZA::GP::FileName& name, TEnsemble* ensemble);

    bool IsUsed() const;  // by a module, also by a deleted one
    static Data LoadSoundFile(const ZA::GP::FileName& name, Location from);
    Data LoadFromMapFile(const TAudioFileMap& map);
    bool IsInMapFile(const TAudioFileMap& map) const;  // as the map remembers it
    static Data ReadData(TInOut& in, Location from, const SampleLoop& loop = {});
    void TakeFreeName();
    void UpdateClients();
    void OfferToKeepAnalysis();
    bool HasTemporaryCopy() const { return mTemporaryName.GetType() == ZA::GP::FileName::kFile; }
    ZA::GP::FileName GetEditableFile();

    TEnsemble* mEnsemble;  // null for samples outside a document
    std::unique_ptr<TAudioAnalysis> mAnalysis;
    ZA::GP::FileName mTemporaryName;
    ZA::GP::FileName mFileName;
    Source mSource;
    int32_t mFileBits = 32;
    bool mIsWritten = false, mIsStored = false;  // in the stream that is being written; a module wants them there
};

// Once a document, a file or a map has been read: tells the user which samples are missing and helps to find them,
// first in a folder if there is one. True when some were found elsewhere, which no file knows yet.
bool ReportSampleLoadProblems(TEnsemble& ensemble, const std::string& folder = {});
