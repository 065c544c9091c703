/*
 * Keeps the list of sound files in one folder and the one selected, and drives the engine's player
 * stream with it. RescanFolder fills the list and SelectFile loads an entry by its index; a file
 * given by path or dialog goes through SetFolderFromFile, which does both. The stored path is held
 * apart from the selection, so that a document keeps the name of a file that is missing. The
 * listener hears of new lists and selections.
 */
#include "engine/decks/TPlayDeck.h"

#include "engine/AudioEngine.h"
#include "engine/decks/EngineDecks.h"
#include "gp/DirectoryIterator.h"
#include "gp/Settings.h"
#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"

TPlayDeck::TPlayDeck(TEnsemble* ensemble) : mEnsemble(ensemble) {
    std::string folder;
    GlobalSettings().ReadString("PlayDeckDirectory", "", folder);
    if (!folder.empty()) mFolder.SetPathChecked(folder);
}

TPlayDeck::~TPlayDeck() { Stop(); }

EngineDecks& TPlayDeck::Decks() const { return *mEnsemble->mAudioEngine->mpDecks; }
DeckStatus TPlayDeck::GetStatus() const { return Decks().player.GetStatus(); }
bool TPlayDeck::GetLoop() const { return mEnsemble->mAudioEngine->mPlayerLoop; }

void TPlayDeck::Tell(Change what) {
    if (mListener) mListener->Update(*this, what);
}

// ---- Transport

void TPlayDeck::Play() {
    DeckStream& player = Decks().player;
    // Refused while the recorder plays back.
    if (Decks().recorder.IsPlaying()) return;
    // An active stream only has its pause lifted; it isn't started anew.
    if (player.IsActive())
        player.SetPaused(false);
    else
        player.Start();
}

void TPlayDeck::Pause() { Decks().player.SetPaused(!Decks().player.IsPaused()); }
void TPlayDeck::Stop() { Decks().player.Stop(); }
void TPlayDeck::SetLoop(bool on) {
    if (on != GetLoop()) mEnsemble->MarkChanged();
    mEnsemble->mAudioEngine->SetPlayerLoop(on);
}

// ---- Files

void TPlayDeck::RescanFolder() {
    // SelectFile's indices refer to this list, AIFF files first, then WAV, so older ones no longer
    // hold after a scan.
    mFiles.clear();
    for (const int32_t kind : {ZA::GP::kAiffKind, ZA::GP::kWavKind}) {
        ZA::GP::DirectoryIterator files(GetStandardFileKind(kind), mFolder, false);
        for (ZA::GP::FileName file; files.Next(file);) mFiles.push_back(file);
    }
    Tell(kFileList);
}

void TPlayDeck::SelectFile(int32_t index) {
    // Taken before the load, so that a file chosen while another plays starts too.
    const bool wasActive = Decks().player.IsActive();
    mFile.Clear();
    if (index >= 0 && index < static_cast<int32_t>(mFiles.size())) {
        GlobalSettings().WriteString("PlayDeckLastFileName", mFiles[index].GetFileName());
        if (Decks().player.Load(mFiles[index], GetLoop())) mFile = mFiles[index];
        if (wasActive) Play();
    } else {
        Decks().player.Unload();
    }
    // Choosing the file that the document already names marks no change.
    if (mStored != GetFilePath()) mEnsemble->MarkChanged();
    mStored = GetFilePath();
    mEnsemble->mAudioEngine->UpdateAudioPorts();
    if (mEnsemble->mAudioInModule) mEnsemble->mAudioInModule->RefreshStructView(kRefreshAll);
    Tell(kSelection);
}

void TPlayDeck::SetFolderFromFile(const ZA::GP::FileName& file) {
    // A copy, as file may be an element of mFiles, which RescanFolder clears.
    const std::string name = file.GetFileName();
    mFolder.SetPath(file.GetFolder());
    RescanFolder();
    if (mFiles.empty()) SelectFile(-1);
    // Without a match in a folder that has files, the former selection stays.
    for (size_t i = 0; i < mFiles.size(); ++i) {
        if (ZA::GP::FileName(mFiles[i].GetFileName()).ComparePath(name) != 0) continue;
        SelectFile(static_cast<int32_t>(i));
        break;
    }
    GlobalSettings().WriteString("PlayDeckDirectory", mFolder.GetFolder());
}

void TPlayDeck::ChooseFile() {
    if (!mFolder.IsFolder()) mFolder.SetPath(mEnsemble->mApp->GetAudioFilesFolder());
    ZA::GP::FileName file;
    file.SetFolder(mFolder.GetFolder());
    if (mEnsemble->mApp->RunOpenFileDialog("Select an Audio File...", file,
                                           GetStandardFileKindGroup(ZA::GP::kAudioGroup))) {
        SetFolderFromFile(file);
    }
}

void TPlayDeck::RestoreFile(const std::string& path) {
    ZA::GP::FileName file(path);
    // The three folders are copied into the list before the loop changes that of file.
    for (const std::string& folder : {file.GetFolder(), mEnsemble->mApp->GetDocumentFolder(), mFolder.GetFolder()}) {
        if (folder.empty() || file.GetType() != ZA::GP::FileName::kFile) continue;
        file.SetFolder(folder);
        if (!file.IsFolder()) continue;
        const bool playsIt = Decks().player.IsActive() && file.ComparePath(GetFilePath()) == 0;
        if (!playsIt) SetFolderFromFile(file);  // else it would start again
        break;
    }
    const bool isFound = file.ComparePath(GetFilePath()) == 0;
    if (!isFound && !Decks().player.IsActive()) SelectFile(-1);  // what plays goes on
    // Comes last, as SelectFile sets mStored to what it loaded, while the document must keep the
    // path it asked for.
    mStored = path;
}
