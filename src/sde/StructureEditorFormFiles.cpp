// What comes onto the board and leaves it: the clipboard, new modules, and macro files.
#include <algorithm>
#include <stdexcept>

#include "core/model/CoreFileContext.h"
#include "core/model/Module.h"
#include "gp/ChunkStream.h"
#include "gp/CompressedStorage.h"
#include "gp/FileKind.h"
#include "gp/FileStorage.h"
#include "gp/MemoryStorage.h"
#include "platform/Files.h"
#include "sde/EditorTexts.h"
#include "sde/ModuleControl_SDE.h"
#include "sde/StructureEditorForm.h"
#include "tools/TSaveFile.h"
#include "uia/FileDialog.h"
#include "views/FileKinds.h"

namespace ZA::SDE {

// ---- The clipboard holds a compressed chunk stream: modules { head { bounds }, the selection }.

constexpr uint32_t kCopiedModulesTag = 0x028A3E32, kCopiedHeadTag = 0x02A73E32, kCopiedBoundsTag = 0x03CB3E32;

// Answers false when nothing is selected, and Cut then deletes nothing.
bool StructureEditorForm::Copy() {
    constexpr int32_t kFirstSize = 10240;
    const std::optional<TRect> bounds = mStructure.GetSelectionBounds();
    GP::MemoryStorage memory;
    if (!bounds || !memory.Create(GP::IStorage::kReadWrite, kFirstSize, 1)) return false;
    GP::CompressedStorage plain;
    GP::ChunkStream stream;
    plain.Open(&memory, false);
    stream.OpenWrite(&plain);
    for (const uint32_t tag : {kCopiedModulesTag, kCopiedHeadTag, kCopiedBoundsTag}) stream.BeginWriteChunk(tag);
    stream.WriteData(&*bounds, sizeof *bounds);
    // Closes the bounds and the head. The modules chunk stays open, so the selection is written
    // inside it, and the last EndWriteChunk closes it.
    stream.EndWriteChunk();
    stream.EndWriteChunk();
    SD::CoreFileContext().WriteSelectedModules(stream, mStructure);
    stream.EndWriteChunk();
    stream.CloseWrite();
    // Forgets a chosen insert position, so that the next Paste goes by the copied bounds.
    mInsertPosTicks = 0;
    // The order matters: the compressed storage is closed before the memory's position is taken as
    // the length of the data.
    return !stream.Failed() && plain.Close() &&
           UIA::Clipboard::SetData(GetCoreModulesFormat().number, memory.GetBuffer(), size_t(memory.Tell()));
}

void StructureEditorForm::Cut() {
    if (Copy()) DeleteSelection("Cut Modules");
}

bool StructureEditorForm::CanPaste() const { return UIA::Clipboard::HasFormat(GetCoreModulesFormat()); }

// Mirrors the chunks of Copy and likewise leaves the modules chunk open, for ReadSelectedModules
// to go on in it.
static TRect ReadCopiedBounds(GP::ChunkStream& stream) {
    TRect bounds;
    for (const uint32_t tag : {kCopiedModulesTag, kCopiedHeadTag, kCopiedBoundsTag}) stream.BeginReadChunk(tag);
    stream.ReadData(&bounds, sizeof bounds);
    stream.EndReadChunk();
    stream.EndReadChunk();
    // The edges come from the clipboard and are limited before Paste calculates with them.
    for (int32_t* edge : {&bounds.left, &bounds.top, &bounds.right, &bounds.bottom}) *edge = SD::LimitCoordinate(*edge);
    return bounds;
}

void StructureEditorForm::Paste() {
    constexpr TPoint kStep = {8, 8};  // from one copy to the next
    GP::MemoryStorage memory;
    if (!UIA::Clipboard::GetStorage(GetCoreModulesFormat(), memory)) return;
    GP::CompressedStorage plain;
    GP::ChunkStream stream;
    plain.Open(&memory, false);
    stream.OpenRead(&plain);
    const TRect bounds = ReadCopiedBounds(stream);
    // Tested before the gesture, so unreadable data leaves the selection and the history alone.
    if (stream.Failed()) return ShowEditorText(kBadFormatText);

    // If the copied modules are still selected in their place, the copy goes beside them: from
    // (40, 40) to (48, 48). Otherwise it lands where they were copied, unless an insert position
    // still counts. Each paste sets that position one step further, so the next one goes to (56,
    // 56).
    TPoint target = bounds.GetTopLeft() + (mStructure.GetSelectionBounds() == bounds ? kStep : TPoint());
    if (mInsertPosTicks > 0) target = mInsertPos;
    SD::CoreFileContext reader;
    const bool isPasted = RunGesture("Paste Modules", [&] {
        // Cleared first so that the old selection counts neither for SortPins nor for the final
        // test whether anything was pasted.
        mStructure.ClearSelection();
        if (!reader.ReadSelectedModules(stream, mStructure, target - bounds.GetTopLeft())) return false;
        SortPins();
        return mStructure.GetSelectionBounds().has_value();
    });
    if (isPasted) SetInsertPosition(target + kStep);
    // RunGesture ends with a layout, so the widget already has its final rectangle.
    if (const std::vector<SDI::Module> pasted = GetSelectedModules(); isPasted && !pasted.empty())
        Reveal(FindWidget(pasted[0])->GetRect());
    // Messages wait until the transaction is closed, and the one about ports appears only when no
    // file error was reported.
    if (!ReportFileError(reader.GetError()) && reader.HadTooManyPins()) ShowEditorText(kTooManyPortsText);
}

// ---- New modules

// One that the structure refuses is gone afterwards.
static bool AttachAt(SDI::Module& module, TPoint position) {
    module.SetPosition(position);
    if (module.Attach()) return true;
    module.Destroy();
    return false;
}

void StructureEditorForm::InsertModule(SD::PinRole area, int32_t type, TPoint position) {
    // Asked before the gesture, so the message doesn't open in the middle of a transaction.
    if (area != SD::kOrdinary && !mStructure.CanAddPin(area)) return ShowEditorText(kTooManyPortsText);
    RunGesture("Insert Module", [&] {
        SDI::Module module = mStructure.CreateModule(area, type);
        if (!AttachAt(module, position)) return false;
        // Has to precede SortPins, which skips a column in which nothing is selected.
        mStructure.SelectOnlyModule(module);
        SortPins();
        return true;
    });
}

// The files are read before the step begins, since they give it its name and their errors open message boxes.
void StructureEditorForm::InsertMacroFiles(const std::vector<GP::FileName>& files, TPoint position) {
    constexpr TPoint kStep = {40, 15};
    std::vector<SDI::Module> modules;
    for (const GP::FileName& file : files) {
        GP::FileStorage storage;
        SD::CoreFileContext reader;
        // A file that fails gets its own message and the others are still read.
        if (!storage.Open(file, GP::IStorage::kRead))
            ShowEditorText(kFileNotFoundText);
        else if (const SDI::Module module = reader.ReadModule(storage, mStructure))
            modules.push_back(module);
        else if (!ReportFileError(reader.GetError()))
            ShowEditorText(kBadFormatText);
    }
    if (modules.empty()) return;
    RunGesture(modules.size() > 1 ? "Insert Macros" : "Insert Macro", [&] {
        mStructure.ClearSelection();
        for (SDI::Module& module : modules) {
            // A refused module doesn't use up a step: if the second of three is refused at (40,
            // 15), the third takes that place.
            if (!AttachAt(module, position)) continue;
            module.SetSelected(true);
            position += kStep;
        }
        SortPins();
        // If none could be attached, the step is aborted, which also brings back the former
        // selection.
        return mStructure.GetSelectionBounds().has_value();
    });
    for (SDI::Module& module : modules) module.Destroy();  // those that are still detached
}

// ---- File dialogs

static bool RunMacroDialog(UIA::FileDialog& dialog, UIA::FileDialog::Mode mode, UIA::WindowBase* parent,
                           const std::string& name = "") {
    MacroFolders& folders = GetMacroFolders();
    GP::FileName start = folders.lastUsed;
    const std::string factory = folders.library.GetFolder();
    // An empty factory folder is ruled out because every string starts with an empty one.
    const bool isFactory = !factory.empty() && start.GetFolder().starts_with(factory);
    // Opening may start in the factory library, but saving moves to the user's folder instead.
    if (!start.IsFolder() || (isFactory && mode == UIA::FileDialog::kSave)) start = folders.user;
    if (mode == UIA::FileDialog::kSave) platform::MakeFolder(start.GetFolder());
    if (!name.empty()) start.SetBaseName(MakeFileName(name));
    dialog.SetPath(start);
    if (!dialog.Run(mode, parent)) return false;
    // Remembered only when the dialog was confirmed.
    folders.lastUsed.SetFolder(dialog.result.GetFolder());
    return true;
}

void StructureEditorForm::LoadModule(TPoint position) {
    UIA::FileDialog dialog;
    dialog.SetTitle(GetEditorText(kLoadModuleText));
    dialog.AddFilter(GetCoreMacroKind()->GetGroup());
    dialog.AddFilter(GetStandardFileKindGroup(GP::kAllFilesGroup));
    if (RunMacroDialog(dialog, UIA::FileDialog::kOpen, GetOwnerWindow())) InsertMacroFiles({dialog.result}, position);
}

void StructureEditorForm::SaveModuleAs(const SDI::Module& module) {
    UIA::FileDialog dialog;
    dialog.SetTitle("Save Core Macro As...");
    dialog.AddFilter(GetCoreMacroKind()->GetGroup());
    if (!RunMacroDialog(dialog, UIA::FileDialog::kSave, GetOwnerWindow(), module.GetName())) return;
    try {
        TSaveFile file(dialog.result);
        SD::CoreFileContext writer;
        // Commit runs only after everything has been written, whereas the writer's error is
        // reported in either case.
        if (writer.WriteModule(file, module)) file.Commit();
        ReportFileError(writer.GetError());
    } catch (const std::logic_error&) {
        ShowEditorText(kCreateErrorText);
    }
}

}  // namespace ZA::SDE
