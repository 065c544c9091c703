// The browser's list: what it shows, and what selecting, dragging and double-clicking its rows do.

#include <algorithm>
#include <cstdio>
#include <utility>

#include "app/browser/BrowserFileSearch.h"
#include "app/browser/BrowserForm.h"
#include "app/browser/PreviewPlayForm.h"
#include "app/controller/TKalvoro.h"
#include "gp/Settings.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/snapshots/SnapBankFile.h"
#include "pvx/base/ControlEvents.h"
#include "sde/Init_SDE.h"
#include "tools/TFile.h"
#include "tools/TMessageText.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"
#include "views/FileKinds.h"
#include "views/lists/FixColumnListControl.h"

using namespace ZA::PVX;
using ZA::GP::FileKind;
using ZA::GP::FileName;

namespace {

// Column 1 holds the name in the document list but the number in the snapshot list, so a column
// index means something only together with what is listed.
enum BrowserColumn : int32_t { kFileNameColumn = 1, kSnapshotNumberColumn = 1, kSnapshotNameColumn = 2 };

// A stored integer with its permitted range. Whatever lies outside reads as 1, so a damaged
// setting can't reach the list: a stored 5 for the file order, whose range is -1 to 1, gives 1.
struct SortSetting {
    const char* name;
    int32_t least, most;

    int32_t Read() const {
        int32_t value = 1;
        GlobalSettings().ReadInt(name, 1, value);
        return value >= least && value <= most ? value : 1;
    }
    void Write(int32_t value) const { GlobalSettings().WriteInt(name, value); }
};
constexpr SortSetting kFileOrder = {"CurrentFilesColumnSort", -1, 1};
constexpr SortSetting kSnapshotColumn = {"CurrentSnapsColumnSort", 0, 2};
constexpr SortSetting kSnapshotOrder = {"CurrentSnapsColumnSortDirection", -1, 1};

// The kinds that are listed, with their icons.
std::map<FileKind*, BrowserIcon> GetFileIcons() {
    // The keys are also what the document list searches for, and OnProgramTick recognises sounds
    // by their shared icon. A new kind of sound therefore needs kSoundIcon to be previewed.
    return {{GetProgramFileKind(kEnsembleKind), kEnsembleIcon},
            {GetProgramFileKind(kInstrumentKind), kInstrumentIcon},
            {GetProgramFileKind(kMacroKind), kMacroIcon},
            {GetProgramFileKind(kSnapshotKind), kSnapshotIcon},
            {GetProgramFileKind(kSampleMapKind), kSampleMapIcon},
            {GetProgramFileKind(kTableKind), kTableIcon},
            {GetProgramFileKind(kCoreCellKind), kCoreCellIcon},
            {GetStandardFileKind(ZA::GP::kWavKind), kSoundIcon},
            {GetStandardFileKind(ZA::GP::kAiffKind), kSoundIcon},
            {GetStandardFileKind(ZA::GP::kSd2Kind), kSoundIcon},
            {GetStandardFileKind(ZA::GP::kMidiKind), kMidiFileIcon},
            {ZA::SDE::GetCoreMacroKind(), kCoreMacroIcon}};
}

}  // namespace

// ---- Filling

void BrowserForm::ShowItemContent(Item* item) {
    // The item changes first because the branch below and GetRowFile go by it. A row that waits
    // for its preview belongs to the old list, so it is dropped before the rows are.
    mpCurrentItem = item;
    mRowToPreview = -1;
    mpList->RemoveAllRows();
    ShowPreview(false);
    if (ListsDocuments())
        FillDocumentList(mpTree->GetFilePath(item));
    else if (item)
        FillSnapshotList(mpTree->GetFilePath(item));
    mpList->SetScrollPosition(0, 0);
}

// Expects the folder's path with its final backslash. The rows are made in one go and filled by
// index, then sorted.
void BrowserForm::FillDocumentList(const std::string& folder) {
    const std::map<FileKind*, BrowserIcon> icons = GetFileIcons();
    std::vector<FileKind*> kinds;
    for (const auto& [kind, icon] : icons) kinds.push_back(kind);
    std::vector<std::pair<std::string, BrowserIcon>> files;
    BrowserFileSearch search(folder, kinds);
    // at() relies on the search handing out only files of the kinds it was given; another kind
    // would throw here.
    for (FileName file; search.Next(file);) files.emplace_back(file.GetFileName(), icons.at(file.GetKind()));

    mpList->SetColumnCount(2);
    mpList->SetColumnTitle(kFileNameColumn, "Name");
    mpList->SetStretchColumn(kFileNameColumn);
    mpList->SetSelectionMode(ListControl2::kSeveralRows);
    mpList->SetRowCount(static_cast<int32_t>(files.size()), false);
    // Row i matches files[i] only until the list is sorted, so the texts and icons have to be set
    // before that.
    for (int32_t i = 0; i < std::ssize(files); ++i) {
        mpList->GetRow(i)->SetCellText(kFileNameColumn, files[i].first, DETAIL::kNoEditor);
        mpList->SetRowIcon1(i, files[i].second);
    }
    SortList(kFileNameColumn, kFileOrder.Read());
    // The count of sounds serves as a yes or no: three sounds show the preview, none leaves it
    // hidden.
    ShowPreview(std::ranges::count(files, kSoundIcon, &std::pair<std::string, BrowserIcon>::second));
}

void BrowserForm::FillSnapshotList(const FileName& file) {
    constexpr int32_t kNumberWidth = 24;
    mpList->SetColumnTitle(kSnapshotNameColumn, "Name");
    mpList->SetStretchColumn(kSnapshotNameColumn);
    mpList->SetColumn(kSnapshotNumberColumn, "#", kNumberWidth);
    std::vector<std::string> names;
    // An empty list of names has two causes, and only this result tells a bank without snapshots
    // from a file that couldn't be read.
    const bool isValid = ReadSnapshotNames(file, names);
    // The row with the message stands for no snapshot, so it can't be selected.
    mpList->SetSelectionMode(names.empty() ? ListControl2::kNoSelection : ListControl2::kSeveralRows);
    if (names.empty()) {
        mpList->SetCellText(mpList->InsertRow(), kSnapshotNameColumn,
                            isValid ? "No snapshots." : "Invalid snapshot file!");
        return;
    }
    for (const std::string& name : names) {
        const int32_t row = mpList->InsertRow();
        char number[12];
        // Padding to three places keeps numbers up to 999 in order when they are compared as text:
        // "  9" comes before " 10". The number is taken before sorting, so it keeps telling the
        // place in the file.
        std::snprintf(number, sizeof number, "%3d", row + 1);
        mpList->SetCellText(row, kSnapshotNumberColumn, number);
        mpList->SetCellText(row, kSnapshotNameColumn, name);
        mpList->SetRowIcon1(row, kSnapshotIcon);
    }
    SortList(kSnapshotColumn.Read(), kSnapshotOrder.Read());
}

void BrowserForm::SortList(int32_t column, int32_t order) {
    // For a new column and order -1, the first call leaves it ascending, the check sees 1 instead
    // of -1, and the second call turns it round.
    mpList->SetSortColumn(column, order);
    if (mpList->GetSortOrder(column) != order) mpList->SetSortColumn(column, order);  // a new one starts ascending
}

// The document list stores only a direction, as it is always sorted by name when filled; the
// snapshot list stores its column too.
void BrowserForm::StoreSortOrder(int32_t column) {
    if (ListsDocuments()) return kFileOrder.Write(mpList->GetSortOrder(kFileNameColumn));
    kSnapshotColumn.Write(column);
    kSnapshotOrder.Write(mpList->GetSortOrder(column));
}

// ---- Rows

std::optional<FileName> BrowserForm::GetRowFile(int32_t row) const {
    // Snapshot rows have no file of their own, so double-clicks, drags and previews that come
    // through here end without effect on them.
    if (!ListsDocuments() || !mpList->GetRow(row)) return {};
    // The folder's path ends in a backslash, so the name can simply be appended.
    FileName file(mpTree->GetFilePath(mpCurrentItem) + mpList->GetCellText(row, kFileNameColumn));
    // The file may have gone since the list was filled.
    if (!file.Exists()) return {};
    // OpenDocument and OnProgramTick compare kinds, which this sets for a name put together from
    // text.
    file.SetKindFromExtension();
    return file;
}

bool BrowserForm::OnListEvent(int32_t event, void* data) {
    // Other events must leave before the cast, which holds only for the data of these three.
    if (event != kColumnSorted && event != kRowSelected && event != kListButton) return false;
    const auto& cell = *static_cast<const DETAIL::ListEventData*>(data);
    if (event == kListButton) ZA::UIA::PressFirst(*static_cast<ZA::UIA::MouseButtonEventData*>(cell.data));
    if (event == kColumnSorted) {
        // After sorting, the same row number can mean another file.
        mRowToPreview = -1;
        if (mpCurrentItem) StoreSortOrder(cell.column);
    } else if (event == kRowSelected) {
        // Selecting only notes the row. OnProgramTick does the rest, so of several selections
        // between two ticks only the last is previewed.
        mRowToPreview = cell.row;
    } else if (const auto& button = *static_cast<const ZA::UIA::MouseButtonEventData*>(cell.data);
               button.action == ZA::UIA::kDoubleClick) {
        if (const auto file = GetRowFile(cell.row)) OpenDocument(*file);
    } else if (ListsDocuments()) {
        // StartDrag takes its starting point from here.
        mPressPoint = TPoint{button.x, button.y};
        mpList->SetFocus();  // so the first move arrives, however far it goes
    }
    return true;
}

void BrowserForm::OnProgramTick() {
    if (mRowToPreview < 0) return;
    // The row is cleared as it is read, so each selection is handled once, even when its file
    // turns out to be missing.
    const auto file = GetRowFile(std::exchange(mRowToPreview, -1));
    if (!file || !IsOpen()) return;
    // A kind that isn't in the map gets icon 0 here, which is not the sound icon, so it counts as
    // no sound.
    const bool isSound = GetFileIcons()[file->GetKind()] == kSoundIcon;
    if (isSound) ShowPreview(true);  // unless there is no room
    // Selecting something other than a sound passes null but leaves the preview where it is.
    if (GetControl(kPreview)->IsVisible()) mpPreview->PreviewFile(isSound ? &*file : nullptr);
}

// It is there as long as the folder with its sounds is listed: if a click changed the height of the list, the second
// one could hit another file.
void BrowserForm::ShowPreview(bool shown) {
    // Without a change there is no new layout, so repeated calls cost little.
    if (shown == GetControl(kPreview)->IsVisible()) return;
    if (!shown) mpPreview->PreviewFile(nullptr);
    ShowControl(kPreview, shown);
    ArrangeControls(GetSize());
}

// Whatever takes files from the desktop takes these.
void BrowserForm::StartDrag() {
    ZA::UIA::DragDescription drag;
    // Needs a press point, which OnListEvent sets. Taking it away here means that one press starts
    // one drag at most.
    drag.start = *std::exchange(mPressPoint, {});
    mpList->ReleaseFocus();
    auto files = std::make_unique<ZA::UIA::DragDropFileNameData>();
    for (int32_t row = 0; row < mpList->GetRowCount(); ++row) {
        if (!mpList->IsRowSelected(row)) continue;
        if (const auto file = GetRowFile(row)) files->push_back(*file);
    }
    // Happens when the selected files have all vanished; the payload is still owned here and freed
    // on return.
    if (files->empty()) return;
    drag.sourceWindow = mpWindow;
    // The pointer leaves its owner here, so ownsPayload has to be set along with it or nobody
    // would free the files.
    drag.payload = files.release();
    drag.ownsPayload = true;
    ZA::UIA::BeginDrag(drag);
}

// ---- Opening

void BrowserForm::OpenDocument(const FileName& file) {
    // Kinds that aren't named here, such as sounds, macros and tables, do nothing on a
    // double-click.
    const FileKind* const kind = file.GetKind();
    if (kind == GetStandardFileKind(ZA::GP::kMidiKind))
        mApp.LoadMidiFile(file);
    else if (kind == GetProgramFileKind(kEnsembleKind) || kind == GetProgramFileKind(kInstrumentKind))
        mApp.OpenDocument(file);
    else if (kind == GetProgramFileKind(kSnapshotKind))
        OpenSnapshotFile(file);
}

// Into a new bank of the current instrument, which a damaged file doesn't leave behind.
void BrowserForm::OpenSnapshotFile(const FileName& file) {
    TInstr* const instrument = mApp.GetCurrentInstrument();
    if (!instrument) return;
    try {
        TFile stream;
        stream.OpenRead(file);
        // This runs before the group, so a file that it throws on has changed nothing in the
        // instrument yet.
        CheckSnapBankFile(stream);
        RunGroup(*instrument->mEnsemble->mCommandManager, "Load Snapshot Bank", [&] {
            // Leaves only the group's function; without a new bank, nothing is renamed or loaded.
            if (!instrument->CreateNewSnapBank(kGuiContext)) return;
            // Relies on the new bank having become the current one; otherwise an existing bank
            // would get the file's name.
            instrument->SetBankName(file.GetBaseName().c_str(), instrument->mCurrentBank);
            // The check has moved the stream, and loading has to begin at the start again.
            stream.Seek(0);
            instrument->LoadSnapBankFile(stream, 0, true);
        });
    } catch (const std::exception& error) {
        ShowTextMessageOk(error.what());
    }
}
