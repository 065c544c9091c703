#pragma once

#include <string>
#include <vector>

#include "engine/decks/DeckStream.h"
#include "gp/FileName.h"
#include "model/Forward.h"

// The player: sound files of one folder, played into the ensemble in place of the device's inputs 1 and 2.
class TPlayDeck {
public:
    enum Change : int32_t { kStatus = 1, kFileList = 2, kSelection = 4 };

    class Listener {
    public:
        virtual ~Listener() = default;
        virtual void Update(TPlayDeck& deck, Change what) = 0;
    };

    explicit TPlayDeck(TEnsemble* ensemble);
    ~TPlayDeck();

    const std::vector<ZA::GP::FileName>& GetFiles() const { return mFiles; }
    const ZA::GP::FileName& GetFile() const { return mFile; }  // the selected one; empty without
    std::string GetFilePath() const { return mFile.GetPath(); }
    const std::string& GetStoredPath() const { return mStored; }  // in documents
    DeckStatus GetStatus() const;
    bool GetLoop() const;

    void Play();
    void Pause();  // and go on
    void Stop();
    void SetLoop(bool on);
    void SelectFile(int32_t index);  // -1: none
    void RescanFolder();
    void SetFolderFromFile(const ZA::GP::FileName& file);
    void ChooseFile();                          // by the user
    void RestoreFile(const std::string& path);  // of a document, which may have moved with its sounds

    void UpdateStatus() { Tell(kStatus); }  // now and then
    void SetListener(Listener* listener) { mListener = listener; }

private:
    EngineDecks& Decks() const;
    void Tell(Change what);

    TEnsemble* mEnsemble;
    ZA::GP::FileName mFolder;
    ZA::GP::FileName mFile;
    std::string mStored;  // other than the file's if that is missing, also while another stands in or plays on
    std::vector<ZA::GP::FileName> mFiles;
    Listener* mListener = nullptr;
};
