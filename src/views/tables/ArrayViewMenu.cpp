// A table's menu: modes, files, looks, the clipboard and what is done to the selection.
#include <functional>

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "tools/TMessageText.h"
#include "views/Command.h"
#include "views/FileKinds.h"
#include "views/tables/ArrayView.h"
#include "views/tables/TableProcessingForm.h"

using namespace Command;

namespace {

struct TableMenuItem {
    const char* text = nullptr;  // none: a separator
    int32_t command = 0;
};

void AppendItems(ZA::UIA::HMenu& menu, std::initializer_list<TableMenuItem> items) {
    for (const TableMenuItem& item : items)
        item.text ? menu.InsertItem(-1, item.text, item.command) : menu.InsertSeparator(-1);
}

void AppendSubmenu(ZA::UIA::HMenu& menu, const char* text, std::initializer_list<TableMenuItem> items) {
    ZA::UIA::HMenu submenu;
    submenu.CreatePopup();
    AppendItems(submenu, items);
    menu.InsertSubmenu(-1, text, submenu);
}

}  // namespace

void ArrayView::AppendOwnMenuItems(ZA::UIA::HMenu& menu) {
    AppendItems(menu, {{"Table Draw Mode", kTableDrawMode},
                       {"Table Select Mode", kTableSelectMode},
                       {"Table Control Mode", kTableControlMode},
                       {}});
    AppendSubmenu(menu, "File",
                  {{"Load Data into Table...", kTableLoad},
                   {"Save Table Data", kTableSave},
                   {"Save Table Data As...", kTableSaveAs},
                   {"Reload Table Data", kTableReload}});
    AppendSubmenu(menu, "Show",
                  {{"Show All", kTableShowAll},
                   {"Show Selection", kTableShowSelection},
                   {},
                   {"Next Y\t(Page Down)", kTableNextY},
                   {"Prev Y\t(Page Up)", kTablePreviousY}});
    AppendSubmenu(menu, "Graph",
                  {{"Pixel", kTableGraphPixel},
                   {"Line", kTableGraphLine},
                   {"Line + Fill", kTableGraphLineAndFill},
                   {"Fill", kTableGraphFill},
                   {"Multi Line", kTableGraphMultiLine},
                   {"2D Color", kTableGraph2DColour}});
    AppendSubmenu(menu, "View",
                  {{"Show Read Position", kShowReadPosition},
                   {"Show Write Position", kShowWritePosition},
                   {},
                   {"Show Horizontal Position Line", kTablePositionLine},
                   {},
                   {"Show Horizontal Scroll Bar", kTableHorizontalScrollBar},
                   {"Show Vertical Scroll Bar", kTableVerticalScrollBar}});
    AppendSubmenu(menu, "Select",
                  {{"Select All\t(Ctrl+A)", kTableSelectAll},
                   {"Select X All", kTableSelectAllX},
                   {"Select Y All", kTableSelectAllY},
                   {},
                   {"Snap Selection To Grid", kTableSnapToGrid}});
    AppendSubmenu(menu, "Process",
                  {{"Mirror X", kTableMirrorX},
                   {"Mirror Y", kTableMirrorY},
                   {"Rotate/Add/Scale ...", kTableProcess},
                   {"Trim Selection", kTableTrimSelection},
                   {},
                   {"Delete Rows", kTableDeleteRows},
                   {"Insert Rows", kTableInsertRows},
                   {},
                   {"Quantize Draw Values To Step Size", kTableQuantize},
                   {"Set 2D Draw Value...", kTableSetDrawValue}});
    AppendItems(menu, {{},
                       {"Table Undo", kTableUndo},
                       {},
                       {"Copy Data", kTableCopy},
                       {"Cut Data", kTableCut},
                       {"Paste Data", kTablePaste}});
}

struct ArrayView::MenuCommand {
    int32_t id;
    bool isEnabled;
    std::function<void()> run;
    bool isChecked = false;
};

std::vector<ArrayView::MenuCommand> ArrayView::ListCommands() {
    using Params = TArrayViewParams;
    TRealArray* table = GetTable();
    Params* params = &mParams;
    const TableSpan x = params->mSelX, y = params->mSelY;
    const bool hasTable = table, hasFile = table && !table->fileName.GetPath().empty(),
               hasRows = table && table->sizeY > 1;
    const auto mode = [=](int32_t id, int32_t to) {
        return MenuCommand{id, true, [=] { params->SetMouseMode(to); }, params->mMouseMode == to};
    };
    const auto graph = [=](int32_t id, int32_t to) {
        return MenuCommand{id, true, [=] { params->SetGraphType(to); }, params->mGraphType == to};
    };
    const auto option = [=](int32_t id, int32_t& field) {
        return MenuCommand{id, true, [=, &field] { params->ToggleOption(field); }, field != 0};
    };
    const auto part = [=](int32_t id, bool isShown, void (Params::*show)(bool)) {
        return MenuCommand{id, true, [=] { (params->*show)(!isShown); }, isShown};
    };
    const auto edit = [=, this](int32_t id, const char* step, auto change) {
        return MenuCommand{id, CanCopyData(), [=] {
                               const TableStep edit(*table, step);
                               change();
                           }};
    };
    const auto process = [this] { TableProcessingForm(*mpModule).Run(); };
    return {
        mode(kTableDrawMode, Params::kDraw),
        mode(kTableSelectMode, Params::kSelect),
        mode(kTableControlMode, Params::kControl),
        {kTableLoad, true, [this] { LoadData(); }},
        {kTableSave, hasFile && (table->unsaved || table->changed), [this] { SaveData(false); }},
        {kTableSaveAs, hasTable, [this] { SaveData(true); }},
        {kTableReload, hasFile, [=, this] { table->Reload(mpModule); }},
        {kTableShowAll, hasTable, [this] { ShowAll(); }},
        {kTableShowSelection, CanCopyData(), [this] { ShowSelection(); }},
        {kTableNextY, hasRows, [=] { params->StepRow(1); }},
        {kTablePreviousY, hasRows, [=] { params->StepRow(-1); }},
        graph(kTableGraphPixel, Params::kPixels),
        graph(kTableGraphLine, Params::kLines),
        graph(kTableGraphLineAndFill, Params::kFilledLines),
        graph(kTableGraphFill, Params::kFilled),
        graph(kTableGraphMultiLine, Params::kManyLines),
        graph(kTableGraph2DColour, Params::kColourField),
        option(kShowReadPosition, params->mShowReadPos),
        option(kShowWritePosition, params->mShowWritePos),
        part(kTablePositionLine, params->mShowPosLine, &Params::SetShowPosLine),
        part(kTableHorizontalScrollBar, params->mShowHScroll, &Params::SetShowHScrollBar),
        part(kTableVerticalScrollBar, params->mShowVScroll, &Params::SetShowVScrollBar),
        {kTableSelectAll, hasTable, [this] { SelectShown(true, true); }},
        {kTableSelectAllX, hasTable, [this] { SelectShown(true, false); }},
        {kTableSelectAllY, hasTable, [this] { SelectShown(false, true); }},
        {kTableSnapToGrid, true, [=] { params->mSnapSelection = !params->mSnapSelection; }, params->mSnapSelection},
        edit(kTableMirrorX, "Mirror Table", [=] { table->ReverseX(x.start, x.length, y.start, y.length); }),
        edit(kTableMirrorY, "Mirror Table", [=] { table->ReverseY(x.start, x.length, y.start, y.length); }),
        {kTableProcess, CanCopyData(), process},
        edit(kTableTrimSelection, "Trim Table", [this] { TrimToSelection(); }),
        edit(kTableDeleteRows, "Delete Table Rows", [=] { table->DeleteRows(y.start, y.length); }),
        edit(kTableInsertRows, "Insert Table Rows", [=] { table->InsertRows(y.start, y.length); }),
        option(kTableQuantize, params->mQuantizeDraw),
        {kTableSetDrawValue, hasTable, process},
        {kTableUndo, mpModule->mpArrayParams->HasUndo(), [this] { mpModule->mpArrayParams->Undo(); }},
        {kTableCopy, CanCopyData(), [this] { CopyData(); }},
        {kTableCut, CanCopyData(), [this] { CutData(); }},
        {kTablePaste, CanPasteData(), [this] { PasteData(); }},
    };
}

bool ArrayView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    for (const MenuCommand& entry : ListCommands()) {
        if (entry.id != command) continue;
        result = phase == kIsEnabled ? entry.isEnabled : phase == kIsChecked && entry.isChecked;
        if (phase == kExecute && entry.isEnabled) {
            entry.run();
            mpModule->RefreshProperties();
        }
        return true;
    }
    return Param2DView::DoCommand(command, phase, result);
}

// ---- The selection and the clipboard

bool ArrayView::CanCopyData() const { return HasData() && mParams.mSelX.length > 0 && mParams.mSelY.length > 0; }
bool ArrayView::CanPasteData() const { return mpModule->mpEnsemble->mEditTable; }

void ArrayView::CopyData() {
    const TableSpan x = mParams.mSelX, y = mParams.mSelY;
    if (CanCopyData()) mpModule->mpEnsemble->SetEditTable(GetTable()->CopyRegion(x.start, x.length, y.start, y.length));
}

void ArrayView::CutData() {
    if (!CanCopyData()) return;
    const TableSpan x = mParams.mSelX, y = mParams.mSelY;
    const TableStep step(*GetTable(), "Cut Table Data");
    CopyData();
    GetTable()->Fill(GetTable()->defaultValue, x.start, x.length, y.start, y.length);
}

void ArrayView::PasteData() {
    const TRealArray* copied = mpModule->mpEnsemble->mEditTable;
    if (!copied) return;
    if (HasData()) {
        const TableStep step(*GetTable(), "Paste Table Data");
        GetTable()->Paste(*copied, mParams.mSelX.start, mParams.mSelX.length, mParams.mSelY.start,
                          mParams.mSelY.length);
    } else if (TRealArray* table = copied->CopyRegion(0, copied->sizeX, 0, copied->sizeY)) {
        table->fileName = {};  // saving must not overwrite the file that it was copied from
        table->AttachTo(mpModule, "Paste Table Data");
    }
}

void ArrayView::TrimToSelection() {
    TableSpan &x = mParams.mSelX, &y = mParams.mSelY;
    if (GetTable()->Crop(x.start, x.length, y.start, y.length)) x.start = y.start = 0;
}

// ---- Files

// Into the selection while there is one; else the file becomes the module's table.
void ArrayView::LoadData() {
    const TableSpan x = mParams.mSelX, y = mParams.mSelY;
    if (CanCopyData() && mParams.IsSelectionActive())
        GetTable()->OpenIntoRegion(x.start, x.length, y.start, y.length);
    else
        TRealArray::OpenForModule(mpModule);
}

// A table that came from a sound or a text is never saved over that file, nor over one that only has nearly its name.
void ArrayView::SaveData(bool askForName) {
    DocumentHost& app = *mpModule->mpEnsemble->mApp;
    ZA::GP::FileKind* kind = GetProgramFileKind(kTableKind);
    ZA::GP::FileName file = GetTable()->fileName;
    file.SetKindFromExtension();
    if (askForName || file.GetKind() != kind || !(file.AsOnDisk() == file)) {
        if (file.GetPath().empty()) file.SetPath(app.GetLastFolder(DocumentHost::kTableFolder));
        file.SetKind(kind);
        if (!file.GetFileName().empty()) file.ApplyKindExtension();
        if (!app.RunSaveFileDialog("Save Table File", file, kind->GetGroup())) return;
        app.RememberLastFolder(file, DocumentHost::kTableFolder);
    }
    try {
        GetTable()->SaveToFile(file);
    } catch (const std::logic_error& error) {
        ShowTextMessageOk(error.what());
    }
}
