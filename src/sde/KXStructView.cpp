/*
 * Puts the structure board into an application window and translates between the two. A proxy from
 * outside is split into the core cell, its undo manager and the structure for the board; the
 * board's requests to open structures or show properties go out through the view host. Program
 * commands are mapped to the board's own numbers, and those without a match reach the board
 * unchanged. mpCoreCell is null while nothing is shown, and several methods test it for that.
 */
#include "sde/KXStructView.h"

#include "core/bridge/K5XUndoManager.h"
#include "core/model/Messages.h"
#include "model/graph/K5XData.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "sde/EditorCommand.h"
#include "uia/WindowBase.h"
#include "views/Command.h"
#include "views/ViewHost.h"
#include "views/base/DocumentLook.h"

using ZA::SDE::EditorCommand;

KXStructView::KXStructView(void* window) : mpWindow(window) { SetDocumentScrollBars(*this); }

// ---- What is shown

void KXStructView::SetStructure(const StructureProxy& proxy) {
    const ZA::SDI::Structure structure = proxy.GetStructure();
    // An empty proxy, or the structure already on show, leaves the view as it is.
    if (!structure || structure == GetStructure()) return;
    Detach();
    mpCoreCell = proxy.mpModule;
    SetUndoManager(mpCoreCell->mpK5XData->mpUndoManager.get());
    StructureEditorForm::SetStructure(mpCoreCell->mpK5XData->mInstrument, structure);
    // Something selected under the ensemble's root takes precedence over a selection on the board.
    if (mpCoreCell->mpEnsemble->mRoot->FindSelected()) DropSelection();
}

void KXStructView::Detach() {
    StructureEditorForm::Detach();
    SetUndoManager(nullptr);
    mpCoreCell = nullptr;
}

StructureProxy KXStructView::GetProxy() const {
    return mpCoreCell ? StructureProxy(mpCoreCell, GetStructure()) : StructureProxy();
}

std::string KXStructView::GetTitle() const {
    if (!mpCoreCell) return "";
    const ZA::SDI::Module macro = GetStructure().GetOwnerModule();
    // A cell "Filter" showing its macro "Env" gives "Filter - Structure [Env]"; without an owner
    // module the brackets hold "Root".
    return mpCoreCell->mName.Text() + " - Structure [" + (macro ? macro.GetName() : "Root") + "]";
}

// The window goes with its structure, and may take this view along at once.
bool KXStructView::Notify(const ZA::SDI::AnyHandle& sender, int32_t cookie, int32_t id, const ZA::SDI::Message& data) {
    const bool handled = StructureEditorForm::Notify(sender, cookie, id, data);
    // The result is already in a local and must stay so: after Destroy() no member may be touched.
    if (id == ZA::SDI::kGoing) GetOwnerWindow()->Destroy();
    return handled;
}

// ---- What the board asks for

void KXStructView::OpenStructure(const ZA::SDI::Structure& structure, bool inNewWindow) {
    if (!mpCoreCell) return;
    if (!structure) mpCoreCell->SelectAlone();  // so that the user sees where the way came from
    // An empty structure means the way up out of the cell, so the proxy is then made of the cell's
    // parent.
    GetViewHost().OpenStructure(
        structure ? StructureProxy(mpCoreCell, structure) : StructureProxy(mpCoreCell->mpParent),
        inNewWindow ? kNewStructureWindow : mpWindow);
}

void KXStructView::UpdateTitle() { GetOwnerWindow()->SetTitle(GetTitle().c_str()); }

void KXStructView::ShowProperties(const ZA::SDI::PropertySet& properties, bool focus) {
    if (mpCoreCell) GetViewHost().ShowCoreItemProperties(properties, focus);
}

bool KXStructView::HintsEnabled() const { return mpCoreCell && GetViewHost().AreHintsShown(); }

bool KXStructView::IsEditable() const {
    return StructureEditorForm::IsEditable() && !mpCoreCell->mpEnsemble->IsProtected();
}

// ---- The program's commands

// 0 for one that the board has no match for.
static int32_t ToEditorCommand(int32_t command) {
    switch (command) {
        case Command::kCut: return EditorCommand::kCut;
        case Command::kCopy: return EditorCommand::kCopy;
        case Command::kPaste: return EditorCommand::kPaste;
        case Command::kDelete: return EditorCommand::kDelete;
        case Command::kSelectAll: return EditorCommand::kSelectAll;
        case Command::kToggleDebugMode: return EditorCommand::kDebugMode;
        default: return 0;
    }
}

bool KXStructView::UpdateProgramItem(const ZA::UIA::MenuItemEventData& item) const {
    switch (item.command) {
        case Command::kSaveOwnerAs: SetMenuItemEnabled(item, true); return true;
        // Claimed here as disabled, so that the board is not asked about them.
        case Command::kToggleMuteOfSelection:
        case Command::kToggleMonoOfSelection:
        case Command::kDuplicate: SetMenuItemEnabled(item, false); return true;
    }
    const int32_t own = ToEditorCommand(item.command);
    // Zero makes the result false, and HandleEvent then passes the item on to the board.
    if (own) SetMenuItemEnabled(item, IsCommandEnabled(own));
    return own;
}

bool KXStructView::RunProgramCommand(int32_t command) {
    if (command == Command::kSaveOwnerAs) {
        // Inside a macro that macro is saved; at the root it is the cell itself.
        if (const ZA::SDI::Module macro = GetStructure().GetOwnerModule())
            SaveModuleAs(macro);
        else
            GetViewHost().SaveModuleAs(mpCoreCell);
        return true;
    }
    ZA::UIA::CommandEventData own = {ToEditorCommand(command)};
    // The base is called by name, since the virtual HandleEvent would try to translate the number
    // a second time.
    return own.command && StructureEditorForm::HandleEvent(ZA::UIA::kCommand, &own);
}

bool KXStructView::HandleEvent(int event, void* data) {
    if (event == ZA::UIA::kUpdateMenuItem && UpdateProgramItem(*static_cast<ZA::UIA::MenuItemEventData*>(data)))
        return true;
    if (event == ZA::UIA::kCommand && mpCoreCell &&
        RunProgramCommand(static_cast<ZA::UIA::CommandEventData*>(data)->command))
        return true;
    return StructureEditorForm::HandleEvent(event, data);
}
