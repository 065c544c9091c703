// New, open and saved documents.

#include <algorithm>
#include <memory>
#include <stdexcept>

#include "app/Folders.h"
#include "app/PanelWindow.h"
#include "app/RecentFileList.h"
#include "app/akai/AkaiImportForm.h"
#include "app/controller/TKalvoro.h"
#include "engine/AudioEngine.h"
#include "gp/Settings.h"
#include "media/samples/TRecordBuffer.h"
#include "model/AudioPause.h"
#include "model/files/EnsembleFile.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/ShowInVisibleViewsCommand.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/DrivenSettings.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "resources/MessageIds.h"
#include "tools/MemoryFile.h"
#include "tools/Scopes.h"
#include "tools/TMessageText.h"
#include "uia/FileDialog.h"
#include "uia/WindowBase.h"
#include "uia/display/Desktop.h"
#include "views/Command.h"
#include "views/FileKinds.h"

using ZA::GP::FileName;

namespace {

constexpr char kUntitled[] = "Untitled Ensemble";

// The kind is set although there is no file, so that the name passes for an ensemble's wherever
// kinds are compared.
FileName UntitledName() {
    FileName name(kUntitled);
    name.SetKind(GetProgramFileKind(kEnsembleKind));
    return name;
}

// The files that become modules.
struct PartKind {
    ProgramFileKind kind;
    // Selects the last used, the user's and the factory's folder for such files.
    LibraryKind folder;
    // Stands in mFileOperation while such a file is being read.
    FileOperation operation;
    // The command by which OpenFileIntoStructure finds this row.
    int32_t openCommand;
    // Appears in the titles of the file dialogs and in the name of the undo step.
    std::string name;
};
const PartKind kPartKinds[] = {
    {kInstrumentKind, kInstrumentFolder, kReadingInstrument, Command::kOpenInstrument, "Instrument"},
    {kMacroKind, kMacroFolder, kReadingMacro, Command::kOpenMacro, "Macro"},
    {kCoreCellKind, kCoreCellFolder, kReadingCoreCell, Command::kOpenCoreCell, "Core Cell"}};

// The test picks a row by whatever the caller has at hand: the kind of a file, a command or a
// module. Null means that no row fits, and the callers give up then.
template <class Test>
const PartKind* FindPartKind(const Test& test) {
    const PartKind* found = std::ranges::find_if(kPartKinds, test);
    return found == std::end(kPartKinds) ? nullptr : found;
}

void ShowReadError(const FileName& file, const std::exception& error) {
    ShowTextMessageOk(TMessageText(MessageId::kReadErrorWithReason).SetArg(1, file.GetShownPath()).Resolve() + " \n" +
                      error.what());
}

}  // namespace

// ---- Starting a document

// A document doesn't hold what its tapes have recorded: that needs a file of its own.
static bool SaveTakes(TSModul& module) {
    if (module.mpRecBuffer && module.mpRecBuffer->HasUnsavedTake()) {
        const TSModul& holder = *module.mpParent;  // says which, where there are several
        // A tape "Take" inside the instrument "Drums" is asked about as "Take of Drums". Directly
        // under the root the tape's name is enough.
        const TStr tape = holder.mpParent ? module.mName + " of " + holder.mName : module.mName;
        const int32_t answer = ShowTextMessage("Save the recording in " + tape + "?", kButtonsYesNoCancel);
        // Yes goes on only if the file was really written, No goes on without it, and Cancel ends
        // the whole walk.
        if (answer == kButtonYes ? !module.SamplerSaveAudioFile() : answer != kButtonNo) return false;
    }
    // Stops at the first child that returns false, so no more questions follow a Cancel. A module
    // without children passes.
    return std::all_of(module.mppChild, module.mppChild + module.mNumChildren,
                       [](TSModul* child) { return SaveTakes(*child); });
}

bool TKalvoro::ConfirmDiscard() {
    platform::Desktop::Get().CancelModes();  // what is still being typed is a change too
    if (!mpEnsemble) return true;
    // Asked before the test for changes, because an unsaved take can exist in an ensemble that
    // counts as unmodified.
    if (!SaveTakes(*mpEnsemble->mRoot)) return false;
    if (mpEnsemble->IsUnmodified()) return true;
    const std::string question = "Save changes to " + GetDocumentTitle() + "?";
    const int32_t answer = ShowMessageBox(question.c_str(), kButtonsYesNoCancel);
    // True means that the document may go. After Yes that depends on the saving, so a cancelled
    // file dialog or a write error keeps the document open.
    return answer == kButtonYes ? SaveEnsemble() : answer == kButtonNo;
}

// The flag becomes true only when the stored path is still that of this document; it stays false
// for a document without a path and when another one has been stored meanwhile.
int32_t TKalvoro::UpdateLastEnsembleValid() {
    std::string last;
    GlobalSettings().ReadString("LastEnsPath", "", last);
    GlobalSettings().WriteBool("LastEnsPathValid", HasPath() && last == mDocumentName.GetPath());
    return 1;
}

void TKalvoro::StoreLastEnsemble() {
    GlobalSettings().Claim("LastEnsPath");  // another program may have opened one since
    GlobalSettings().WriteString("LastEnsPath", HasPath() ? mDocumentName.GetPath() : "");
    GlobalSettings().WriteBool("LastEnsPathValid", false);  // until the document is left in good order
    // Written out at once, so that a program that ends abruptly leaves the flag at false.
    GlobalSettings().Flush();
}

// The MIDI file is stopped and the current instrument let go before Clear empties the ensemble to
// which they belong.
void TKalvoro::ClearDocument() {
    if (mPanelWindow && mPanelWindow->HasWindow()) NoteToolsInFront(GetToolLayouts());
    CloseMidiFile();
    SetCurrentInstrument(nullptr);
    mpEnsemble->Clear();
}

int32_t TKalvoro::NewEnsemble() {
    if (!mpEnsemble || !ConfirmDiscard()) return 0;
    // Needs the old document's name, so it comes before the loading, which replaces it.
    UpdateLastEnsembleValid();
    LoadTemplateOrDefault();
    return 1;
}

void TKalvoro::LoadTemplateOrDefault() {
    AudioPause pause(this);
    ClearDocument();
    const FileName pattern = GetTemplateEnsemble();
    mDocumentName = UntitledName();
    // LoadFile has shown the error if it fails, and the default document takes the template's
    // place. BuildDefaultDocument does its own reset, which is why only the loaded template gets
    // one here.
    if (pattern.Exists() && LoadFile(pattern))
        ResetAfterLoad();
    else
        BuildDefaultDocument();
    mpEnsemble->mRoot->mFileName = mDocumentName;  // the template itself is never written over
    mpEnsemble->mRoot->mInfo.Clear();              // it describes the template
    FinishDocument();
}

// The document is whole already, read or built; this starts its sound and its history, and shows it.
void TKalvoro::FinishDocument() {
    TSModul* root = mpEnsemble->mRoot;
    // Taken before UpdateModulesFull, so that KeepSaved can go by the settings as they were read
    // or built.
    const DrivenSettings saved(*root);
    if (TInstr* instrument = GetTargetInstrument()) instrument->mModule->Select();
    const bool hasCells = root->FindByType(ModuleType::kAudioCoreCell) || root->FindByType(ModuleType::kEventCoreCell);
    // Remembered from before the offer, to tell further down whether the user's answer has changed
    // it.
    const int32_t legacyModeOff = mpEnsemble->mLegacyModeOff;
    if (hasCells && !legacyModeOff) {
        mpEnsemble->OfferLegacyModeOff(
            "The loaded Ensemble has set the \"KALVORO 4 LEGACY MODE\"-Property ON,\n"
            "while it also contains Core Cell Modules.\n");
    }
    mpEnsemble->UpdateModulesFull();
    saved.KeepSaved(*root);
    // Comes after the update and the questions, so that the new document starts without steps to
    // undo.
    mpEnsemble->mCommandManager->ClearHistory();
    const bool hasAnswers = mpEnsemble->mHasMovedSamples || mpEnsemble->mLegacyModeOff != legacyModeOff;
    mpEnsemble->SetModifiedOutsideHistory(hasAnswers, true);  // no file has them
    mpEnsemble->SetModified(false);
    FollowSelection();
    TellToolWindows(&ToolWindow::OnEnsembleOpened);
    RefreshSnapshotsAfterLoad();
    UpdateToolbar();
    // The path returns to the settings only now that the document is complete. OpenStartupEnsemble
    // empties it before reading, and a program that ends in between leaves it empty.
    StoreLastEnsemble();
}

// Carries out the commands itself instead of handing them to the command manager, so the insertion
// leaves no step to undo. Returns null when the root doesn't take the module.
TSModul* TKalvoro::InsertWithoutHistory(int32_t type, int32_t placement) {
    TSModul* root = mpEnsemble->mRoot;
    TSModul* module = root->InsertNewChild(type, placement);
    if (!module) return nullptr;
    ModulCreateCommand create(module);
    create.Do();
    create.Discard();
    ShowInVisibleViewsCommand show(module);
    show.Prepare();
    show.Do();
    return module;
}

void TKalvoro::BuildDefaultDocument() {
    BuildDefaultEnsemble(*mpEnsemble);
    mpEnsemble->SetSampleRate(mpEnsemble->mSampleRate, false);
    mDocumentName = UntitledName();
    ResetAfterLoad();
}

void TKalvoro::ResetAfterLoad() {
    if (!mpEnsemble) return;
    mpEnsemble->mRoot->DeselectTree();
    // Protection keeps the value that came with the document, whereas MIDI learn is switched off
    // for each one.
    mpEnsemble->SetProtected(mpEnsemble->IsProtected());
    mpEnsemble->SetMidiLearn(false);
    ApplyWindowLayout();
    UpdateToolbar();
    RefreshSnapshotsAfterLoad();
    mpEnsemble->SetModifiedOutsideHistory(false, true);
}

// A file named at the start comes first, then the last ensemble if it was left in good order and
// the preference asks for it, and otherwise the template or the default document.
void TKalvoro::OpenStartupEnsemble() {
    if (!mpEnsemble) return;
    FileName file;
    bool valid = true;
    std::string last;
    GlobalSettings().ReadBool("LastEnsPathValid", true, valid);
    GlobalSettings().ReadString("LastEnsPath", "", last);
    const bool isNamed = !mStartupFile.empty();
    if (isNamed)
        file.SetPath(mStartupFile);
    else if (valid && TSModul::GetReloadLastEnsemble())
        file.SetPath(last);
    // Used up here, so a second call doesn't open the same file again.
    mStartupFile.clear();
    // An ensemble that ends the program while it is opened is not opened again.
    GlobalSettings().WriteString("LastEnsPath", "");
    GlobalSettings().WriteBool("LastEnsPathValid", false);
    // Has to be written before the reading starts, or a program that ends during it would leave
    // the old path behind.
    GlobalSettings().Flush();

    // A named file isn't tested, so a missing one goes on to be opened and isn't silently replaced
    // by the template.
    if (!isNamed && (file.GetType() != FileName::kFile || !file.Exists())) {
        LoadTemplateOrDefault();
        return;
    }
    file.DetectKind();
    const bool isPart =
        file.GetKind() == GetProgramFileKind(kInstrumentKind) || file.GetKind() == GetProgramFileKind(kMacroKind);
    if (!isPart) {
        // A file refused by the first check leaves the ensemble as it was, which at the start can
        // mean without a module, and then the template steps in. After a later failure
        // ReplaceDocument has already put a document in place.
        if (!ReplaceDocument(file) && !mpEnsemble->mRoot->mNumChildren) LoadTemplateOrDefault();
        return;
    }
    {
        // The pause ends with this block, before the part itself is inserted into the finished
        // default document.
        AudioPause pause(this);
        ClearDocument();
        BuildDefaultDocument();
        FinishDocument();
    }
    TSModul* structure = mpEnsemble->mRoot;
    if (file.GetKind() == GetProgramFileKind(kMacroKind)) {
        // OpenIntoStructure refuses a macro in the root, so an instrument named after the file is
        // made to hold it.
        structure = InsertWithoutHistory(ModuleType::kInstrument, kInStructure);
        if (structure) structure->SetName(file.GetBaseName());
    }
    if (structure) OpenIntoStructure(file, structure, kInStructure);
}

// ---- Opening

int32_t TKalvoro::OpenDocument(const FileName& name) {
    if (!mpEnsemble) return 0;
    FileName file = name;
    if (!file.GetKind()) file.DetectKind();
    if (file.GetKind() == GetProgramFileKind(kInstrumentKind) || file.GetKind() == GetProgramFileKind(kMacroKind)) {
        // Instruments and macros are added to the open document, so nothing is discarded and no
        // question is asked.
        mpEnsemble->mRoot->DeselectTree();
        return OpenIntoStructure(file, mpEnsemble->mRoot, kInStructure) != nullptr;
    }
    // Opening the template starts a new untitled document, so that the template doesn't become the
    // document that a later save writes to.
    if (file == GetTemplateEnsemble()) return NewEnsemble();
    return ConfirmDiscard() && ReplaceDocument(file);
}

// The open document, to be read again when the new one can't be; null when none is open.
static std::unique_ptr<MemoryFile> KeepDocument(TEnsemble& ensemble) {
    if (!ensemble.mRoot->mpInstr) return nullptr;
    auto copy = std::make_unique<MemoryFile>();
    try {
        copy->Create(MemoryFile::kReadWrite, 1 << 16, 1);
        WriteEnsemble(ensemble, *copy);
        // Writing has left the position at the end, and ReadAgain starts from wherever it stands.
        copy->Seek(0);
    } catch (const std::exception&) {  // the user has agreed to leave it in any case
        return nullptr;
    }
    return copy;
}

// False sends ReplaceDocument on to the default document, its last resort.
static bool ReadAgain(TEnsemble& ensemble, MemoryFile& copy) {
    try {
        ReadEnsemble(ensemble, copy);
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

bool TKalvoro::ReplaceDocument(const FileName& file) {
    // Checked while the old document is still whole: a file that fails here costs nothing but the
    // message.
    try {
        // Reading twice takes time, so a file of today is read on trial only when a failure would cost something.
        const CommandManager& history = *mpEnsemble->mCommandManager;
        CheckEnsembleFile(file, history.CanUndo() || history.CanRedo() || !mpEnsemble->IsUnmodified());
    } catch (const std::exception& error) {
        ShowReadError(file, error);
        return false;
    }
    // Judges the old document, so it must run before mDocumentName changes.
    UpdateLastEnsembleValid();
    AudioPause pause(this);
    // The copy, the name and the modified state are all taken before ClearDocument, since they are
    // needed if the new file can't be read.
    const std::unique_ptr<MemoryFile> open = KeepDocument(*mpEnsemble);
    const FileName openName = mDocumentName;
    const bool isChanged = !mpEnsemble->IsUnmodified();
    ClearDocument();
    mDocumentName = file.AsOnDisk();
    // Taken before the reading, so that a change made to the file in the meantime shows up as a
    // difference in ConfirmOverwrite.
    const platform::FileInfo found = platform::GetFileInfo(file.GetPath());
    const bool isRead = LoadFile(file);
    if (isRead) {
        mDocumentFile = found;
        if (mRecentFiles) mRecentFiles->Add(file);
    } else if (open && ReadAgain(*mpEnsemble, *open)) {
        mDocumentName = openName;
    } else {
        BuildDefaultDocument();
    }
    mpEnsemble->mRoot->mFileName = mDocumentName;
    ResetAfterLoad();
    RememberLastFolder(file, kEnsembleFolder);
    FinishDocument();
    // Has to follow FinishDocument, which marks the document as unmodified. The one read back had
    // changes that its file doesn't have.
    if (!isRead && open && isChanged) mpEnsemble->SetModifiedOutsideHistory(true, true);
    if (isRead) LoadMidiFileBeside(file);
    NotifyHostAllChanged();
    return isRead;
}

// Shows the error itself, so callers just choose what takes the file's place.
bool TKalvoro::LoadFile(const FileName& file) {
    try {
        ReadEnsembleFile(*mpEnsemble, file);
        // The rate comes with the file, so it can be selected only after the reading.
        SelectEngineRate(mpEnsemble->mSampleRate);
        return true;
    } catch (const std::exception& error) {
        ShowReadError(file, error);
        return false;
    }
}

// Returns null when the kind isn't a part's, the structure doesn't take it, there is no room or
// the reading fails. On success the new module is the only one selected.
TSModul* TKalvoro::OpenIntoStructure(const FileName& file, TSModul* structure, int32_t placement) {
    const PartKind* kind =
        FindPartKind([&](const PartKind& k) { return file.GetKind() == GetProgramFileKind(k.kind); });
    if (!kind) return nullptr;
    if (kind->kind != kInstrumentKind && structure->IsEnsembleRoot()) {
        ShowMessageBox("Error: It's not possible to open a Macro or a Core Cell into the Ensemble-Structure!");
        return nullptr;
    }
    if (!HasRoomForModule(*structure, ModuleType::kNone)) return nullptr;
    CommandManager& commands = *mpEnsemble->mCommandManager;
    TSModul* module = nullptr;
    // Insertion and registration form one group, which is undone as a single step such as "Open
    // Macro".
    const bool done = RunGroup(commands, "Open " + kind->name, [&] {
        const ChangeScope<int32_t> reading(mFileOperation, kind->operation);
        module = structure->InsertFromFile(file, placement);
        if (module) {
            module->SelectAlone();
            commands.Register(new ModulAudioEnQueueCommand(module));
            ::RememberLastFolder(kind->folder, file);
        }
    });
    // After a group that failed, the pointer is neither used nor returned, even if it was set on
    // the way.
    if (!done) module = nullptr;
    if (module) {
        WarnOfCoreCells(*module, module->IsCoreCell() ? "while a Core Cell Module was loaded.\n"
                                 : module->IsMacro()  ? "while the loaded Macro contains Core Cell Modules.\n"
                                                      : "while the loaded Instrument contains Core Cell Modules.\n");
    }
    UpdateSnapshotWindow();
    NotifyHostAllChanged();
    return module;
}

// The factory's while there is nothing of the user's own.
static const FileName& GetFolderToOpenFrom(int32_t kind) {
    const FileName& last = ::GetLastFolder(kind);
    // The factory's folder is used only if the last one is the user's standard folder and doesn't
    // exist. Another folder that has been chosen is kept, even when it is missing.
    return last == GetUserFolder(kind) && !last.IsFolder() ? GetFactoryFolder(kind) : last;
}

void TKalvoro::OpenFileIntoStructure(int32_t command, TSModul* structure, int32_t placement) {
    const PartKind* kind = FindPartKind([&](const PartKind& k) { return k.openCommand == command; });
    if (!kind) return;
    FileName file = GetFolderToOpenFrom(kind->folder);
    if (!RunOpenFileDialog("Open " + kind->name, file, GetProgramFileKind(kind->kind)->GetGroup())) return;
    file.DetectKind();
    // The file's own kind wins over the command: a macro picked in the dialog for instruments is
    // opened as a macro. A file of no part's kind is treated as what the command asked for.
    if (std::ranges::none_of(kPartKinds,
                             [&](const PartKind& k) { return file.GetKind() == GetProgramFileKind(k.kind); }))
        file.mpKind = GetProgramFileKind(kind->kind);  // whatever it is called, the reader has the last word
    OpenIntoStructure(file, structure, placement);
}

void TKalvoro::OpenEnsembleDialog() {
    FileName file = GetFolderToOpenFrom(kEnsembleFolder);
    if (RunOpenFileDialog("Open Ensemble...", file, GetProgramFileKind(kEnsembleKind)->GetGroup())) OpenDocument(file);
}

// ---- Saving

// What the factory made stays as it is: what comes of it gets a file of the user's.
bool TKalvoro::HasOwnFile() const { return HasPath() && !IsInFactoryLibrary(mDocumentName); }

bool TKalvoro::SaveEnsemble() {
    const bool isEnsemble = mDocumentName.GetKind() == GetProgramFileKind(kEnsembleKind);  // no "x.bak"
    // Where the document's file has gone, one whose name differs only in its letters' case is another document.
    const bool isItsOwn = HasOwnFile() && mDocumentName.AsOnDisk() == mDocumentName;
    // Without a file of its own, with another kind or with a name that no longer matches the disk,
    // saving turns into asking for a name.
    return isItsOwn && isEnsemble ? WriteDocument(mDocumentName) : SaveEnsembleAs();
}

bool TKalvoro::SaveEnsembleAs() {
    if (!mpEnsemble) return false;
    FileName file = mDocumentName;
    // Only the folder is exchanged; the name stays as the proposal in the dialog.
    if (!HasOwnFile()) file.SetFolder(PrepareSaveFolder(kEnsembleFolder).GetFolder());
    if (file.SetKind(GetProgramFileKind(kEnsembleKind))) file.ApplyKindExtension();
    if (!RunSaveFileDialog("Save Ensemble As...", file, GetProgramFileKind(kEnsembleKind)->GetGroup())) return false;
    return WriteDocument(file);
}

// Somebody else may have saved the document, too, since it was read or saved here.
bool TKalvoro::ConfirmOverwrite() const {
    const platform::FileInfo file = platform::GetFileInfo(mDocumentName.GetPath());
    constexpr int64_t kSecond = 1'000'000'000;
    // A time with a fraction of a second must match exactly. A whole second may be a rounded one
    // and passes if less than two seconds off: 10.3 s remembered and 12 s found is the same file,
    // 12.5 s found is a changed one.
    const int64_t step = file.modified % kSecond ? 1 : 2 * kSecond;  // some shares round the time, but only later
    const bool isSame = file.size == mDocumentFile.size && std::abs(file.modified - mDocumentFile.modified) < step;
    // A file that has gone can't be overwritten, so no question is needed.
    return !file.exists || isSame ||
           ConfirmLoss(mDocumentName.GetShownPath() + " has changed since it was opened or saved here.\nOverwrite it?",
                       kButtonsOkCancel);
}

bool TKalvoro::WriteDocument(const FileName& file) {
    // Only the document's own file is compared with what was read or saved here; any other name
    // comes from the save dialog.
    if (!mpEnsemble || (file == mDocumentName && !ConfirmOverwrite())) return false;
    if (!mpEnsemble->ConfirmSampleMapStorage(nullptr)) return false;
    const FileName before = mDocumentName;
    mDocumentName = file;  // also in the title that saving refreshes
    try {
        WriteEnsembleFile(*mpEnsemble, file);
    } catch (const std::exception& error) {
        // After a failed write the document belongs to its old file again, in the title as well as
        // for the next save.
        mDocumentName = before;
        ShowTextMessageOk(error.what());
        return false;
    }
    // Without the new size and time, the next save would take this one for somebody else's change.
    mDocumentFile = platform::GetFileInfo(file.GetPath());
    if (mRecentFiles) mRecentFiles->Add(file);
    RememberLastFolder(file, kEnsembleFolder);
    StoreLastEnsemble();
    UpdateToolbar();
    return true;
}

void TKalvoro::SaveModuleAs(TSModul* module) {
    if (module->IsEnsembleRoot()) {
        SaveEnsembleAs();
        return;
    }
    const PartKind* kind = FindPartKind([&](const PartKind& k) {
        // Core cells come in more than one module type, audio and event, so they are asked for by
        // a method and not by comparing the type.
        if (k.kind == kCoreCellKind) return module->IsCoreCell();
        return module->mType == (k.kind == kMacroKind ? ModuleType::kMacro : ModuleType::kInstrument);
    });
    if (!kind) return;

    const FileName before = module->mFileName;
    // A module from the factory library starts with an empty name, which the next two lines fill
    // from the module's name and the user's folder, so that the factory's file isn't proposed.
    FileName file = IsInFactoryLibrary(before) ? FileName() : before;
    if (file.GetType() != FileName::kFile) file.SetBaseName(MakeFileName(module->mName.Text()));
    if (file.GetFolder().empty()) file.SetFolder(PrepareSaveFolder(kind->folder).GetFolder());
    file.SetKind(GetProgramFileKind(kind->kind));
    if (RunSaveFileDialog("Save " + kind->name, file, GetProgramFileKind(kind->kind)->GetGroup()) &&
        mpEnsemble->ConfirmSampleMapStorage(module)) {
        try {
            module->mFileName = file;
            module->SaveToFile(file);
            RememberLastFolder(file, kind->folder);
            RescanLibraries();
        } catch (const std::exception& error) {
            // The module goes back to its former file name, so it doesn't point to a file that
            // wasn't written.
            module->mFileName = before;
            ShowTextMessageOk(error.what());
        }
    }
    RefreshProperties(nullptr);
}

// ---- Dialogs and folders

void TKalvoro::ImportFromAkaiDisk(TAudioFileMap& map) { AkaiImportForm(map, mpResourceManager).Run(mpMainWindow); }

// What a page of the properties asks for comes up over that page.
static ZA::UIA::WindowBase* GetFileDialogOwner(const TKalvoro& app) {
    ZA::UIA::WindowBase* const owner = app.GetDialogOwner();
    // The dialog owner counts only while it is the active window; otherwise the main window takes
    // its place.
    return owner && owner->GetHwnd() == platform::Desktop::Get().GetActive() ? owner : app.GetMainWindow();
}

bool TKalvoro::RunOpenFileDialog(const std::string& title, FileName& file, ZA::GP::FileKindGroup* filter) {
    ZA::UIA::FileDialog dialog;
    dialog.SetTitle(title.c_str());
    dialog.SetPath(file);
    if (filter) dialog.AddFilter(filter);
    dialog.AddFilter(GetStandardFileKindGroup(ZA::GP::kAllFilesGroup));
    if (!dialog.Run(ZA::UIA::FileDialog::kOpen, GetFileDialogOwner(*this))) return false;
    // Changed only after the user has agreed, so a cancelled dialog leaves the caller's proposal
    // as it was.
    file = dialog.result;
    return true;
}

bool TKalvoro::RunSaveFileDialog(const std::string& title, FileName& file, ZA::GP::FileKindGroup* filter) {
    ZA::UIA::FileDialog dialog;
    dialog.SetTitle(title.c_str());
    dialog.SetPath(file);
    // Offers one filter, where opening always adds the one for all files: a part is saved under
    // its own kind.
    dialog.AddFilter(filter ? filter : GetStandardFileKindGroup(ZA::GP::kAllFilesGroup));
    if (!dialog.Run(ZA::UIA::FileDialog::kSave, GetFileDialogOwner(*this))) return false;
    file = dialog.result;
    return true;
}

ZA::GP::FileKindGroup* TKalvoro::GetTableFileFilter() const { return GetProgramFileGroup(kTableGroup); }
// The leading colons reach the free function; without them the method's own name would be found
// first.
std::string TKalvoro::GetLastFolder(int32_t slot) const { return ::GetLastFolder(slot).GetFolder(); }
// The free function takes the same two arguments in the opposite order.
void TKalvoro::RememberLastFolder(const FileName& file, int32_t slot) { ::RememberLastFolder(slot, file); }
std::string TKalvoro::GetAudioFilesFolder() const { return GetRecordingFolder().GetFolder(); }
void TKalvoro::MakeAudioFilesFolder() { MakeRecordingFolder(); }
std::string TKalvoro::GetSampleEditor() const { return GetEditorPath().GetPath(); }
void TKalvoro::SetSampleEditor(const std::string& path) { SetEditorPath(path); }
