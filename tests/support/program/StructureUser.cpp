/*
 * Plays the user of the first structure window and checks what all such windows hold against the
 * model. Positions begin as points in a structure or on a view, are turned into screen points by
 * the views, and go as clicks, drags and menu choices to the running program. So a structure has
 * to be shown before its modules or ports can be pointed at. The final check works the other way:
 * it starts from the modules and looks for the view of each.
 */
#include "support/program/StructureUser.h"

#include "app/Folders.h"
#include "app/StructureWindow.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/graph/Wire.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/WindowLayouts.h"
#include "model/records/ModViewData.h"
#include "views/Command.h"
#include "views/structure/InPortView.h"
#include "views/structure/ModView.h"
#include "views/structure/OutPortView.h"
#include "views/structure/StructView.h"
#include "views/structure/WireView.h"

// The base class has started the program before this body runs, so the libraries are scanned again
// once the folder is the test's own.
StructureUser::StructureUser() {
    SetUserLibraryFolder(library.Path());
    for (const int32_t kind : {kInstrumentFolder, kMacroFolder}) RememberLastFolder(kind, GetUserFolder(kind));
    App().RescanLibraries();
    Document().SetHistoryLimit(100);
}

TSModul* StructureUser::StartEmptyInstrument() {
    Root()->DeselectTree();
    // Only instruments directly under the root are selected and deleted; modules of other types
    // stay.
    for (int32_t i = 0; i < Root()->mNumChildren; ++i)
        if (Root()->mppChild[i]->mType == ModuleType::kInstrument) Root()->mppChild[i]->Select();
    DeleteSelection(*Root());
    // InsertModule gets no position, so the insert point is set beforehand.
    Root()->GetStructViewData()->SetInsertPoint({400, 40});
    App().InsertModule(Command::Insert(ModuleType::kInstrument), Root(), ViewHost::kInStructure);
    // A new module is appended, so the last child is the one just inserted. The same holds in
    // Insert.
    TSModul* instrument = Root()->mppChild[Root()->mNumChildren - 1];
    Show(instrument);
    return instrument;
}

void StructureUser::Show(TSModul* structure) {
    App().ApplyToolLayouts({});  // no tool window is in the way
    structure->OpenStructureWindow(nullptr);
    App().mStructureWindows.at(0)->Maximize();
    Tick();
}

TSModul* StructureUser::Shown() { return App().mStructureWindows.at(0)->GetProxy().mpModule; }

// PointToScreen changes its argument, which is why the point is taken by value and returned.
TPoint StructureUser::At(TPoint point) {
    Shown()->GetStructViewData()->mpStructView->PointToScreen(point);
    return point;
}

TPoint StructureUser::Body(const TSModul* module) {
    const ModView* box = module->mpStructView->mpBox;
    // Half the width across and 5 below the top edge: a box 60 wide is hit at 30, 5 from its
    // corner.
    TPoint point = box->GetRect().GetTopLeft() + TPoint{box->GetRect().GetWidth() / 2, 5};
    box->PointToScreen(point);
    return point;
}

TPoint StructureUser::In(const TSModul* module, int32_t index) { return Find(module->mppInPort[index]->mpView); }
TPoint StructureUser::Out(const TSModul* module, int32_t index) { return Find(module->mppOutPort[index]->mpView); }

TSModul* StructureUser::Insert(int32_t type, TPoint point) {
    ChooseAt(At(point), Command::Insert(type));
    return Shown()->mppChild[Shown()->mNumChildren - 1];
}

void StructureUser::Wire(const TSModul* from, int32_t output, const TSModul* to, int32_t input) {
    Drag(Out(from, output), In(to, input));
}

// Ctrl goes down after the button and up after the release, so the drop itself still happens with
// Ctrl held. Without a drop the button stays down on return. With one, `way` must have at least
// one point, as the last is where the button is released.
void StructureUser::DragWithCtrl(TPoint from, std::initializer_list<TPoint> way, bool drops) {
    constexpr int32_t kCtrlKey = 17;
    display.Press(from);
    display.KeyDown(kCtrlKey);
    for (const TPoint point : way) {
        display.Move(point);
        // Each move is handled before the next one is made, so the points on the way count and not
        // just the last.
        Tick();
    }
    if (drops) display.Release(*std::rbegin(way));
    display.KeyUp(kCtrlKey);
    display.Tick(600);
}

std::string StructureUser::MenuAt(TPoint point) {
    // The display keeps all it was ever asked, so only what is added after this count belongs to
    // this menu.
    const size_t before = display.asked.size();
    ChooseAt(point, 0);
    std::string text;
    for (size_t i = before; i < display.asked.size(); ++i)
        for (const std::string& entry : display.asked[i].choices) text += (text.empty() ? "" : "|") + entry;
    return text;
}

std::string StructureUser::UndoName() { return Document().mCommandManager->GetUndoName(); }

// Gives the first difference between a module and its views, or an empty text. `views` grows by
// one for the box and one for each wired input. A wire is counted at its input, which has one at
// most, so none is counted twice.
static std::string FindDifference(const TSModul& module, size_t& views) {
    const ModView* box = module.mpStructView->mpBox;
    if (!box) return "no box";
    if (box->GetRect() != GetBoxRect(module)) return "another place or size";
    ++views;
    std::vector<PortView*> inputs, outputs;
    for (int32_t i = 0; i < module.mNumInPorts; ++i) inputs.push_back(module.mppInPort[i]->mpView);
    for (int32_t i = 0; i < module.mNumOutPorts; ++i) outputs.push_back(module.mppOutPort[i]->mpView);
    // The lists are compared in order, so swapped ports are found too. The sum finds views in the
    // box that are no ports.
    if (box->GetPortViews(true) != inputs || box->GetPortViews(false) != outputs ||
        box->GetViews().size() != inputs.size() + outputs.size())
        return "other ports";
    for (int32_t i = 0; i < module.mNumInPorts; ++i) {
        const TInPort& input = *module.mppInPort[i];
        if (input.mpView->GetRect().top != BoxLayout(module).GetPortTop(true, i)) return "a port elsewhere";
        if (!input.mpWire) continue;
        ++views;
        const WireView* wire = input.mpWire->mpView;
        if (!wire || !input.mpSource->mpView) return "a wire is missing";
        if (wire->GetFrom() != input.mpSource->mpView->GetConnectionPoint() ||
            wire->GetTo() != input.mpView->GetConnectionPoint())
            return "a loose wire";
    }
    return "";
}

testing::AssertionResult StructureUser::ShowsTheDocument() {
    for (const StructureWindow* window : App().mStructureWindows) {
        const TSModul& structure = *window->GetProxy().mpModule;
        size_t views = 0;
        for (int32_t i = 0; i < structure.mNumChildren; ++i)
            if (const std::string fault = FindDifference(*structure.mppChild[i], views); !fault.empty())
                return testing::AssertionFailure() << structure.mppChild[i]->mName.Text() << ": " << fault;
        // Two modules with one wire between them make 3 views. A higher number in the window means
        // something is left over that no module accounts for, such as the wire of a deleted one.
        if (views != structure.GetStructViewData()->mpStructView->GetViews().size())
            return testing::AssertionFailure() << structure.mName.Text() << " shows more than it has";
    }
    return testing::AssertionSuccess();
}
