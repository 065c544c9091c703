// Somebody who works on panels, in structures, in core cells and on property pages, all open, in any order. Whatever a
// step was, undo gives back exactly what was there, and redo what came after it.
//
// To see one run alone: SEED=7 program_tests --gtest_filter='RandomUser*'

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <random>
#include <sstream>
#include <utility>

#include "app/PanelWindow.h"
#include "app/StructureWindow.h"
#include "app/properties/PropertiesProgram.h"
#include "model/instruments/LegacyMode.h"
#include "model/instruments/PanelsetStore.h"
#include "model/records/BoxLayout.h"
#include "model/records/InstrData.h"
#include "model/records/ModViewData.h"
#include "support/sound/DocumentBytes.h"
#include "support/sound/RandomEditor.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"
#include "views/controls/CtrlView.h"
#include "views/structure/ModView.h"

namespace {

// Work picks one gesture, carries it out and answers with its name for the failure messages. Step,
// StepFar and StepOrSave wrap it in different checks. The choices come from mRandom and mEditor,
// which get the same seed, so a failing run can be repeated by its number.
class RandomUser : public PropertiesProgram {
public:
    explicit RandomUser(uint32_t seed) : mEdits(Document()), mEditor(mEdits, seed), mRandom(seed) {
        CancelNextDialog();
        // Gives every kind of work something to start with: controls on the panel, macros with a
        // structure, and a core cell.
        for (const int32_t type : {ModuleType::kFader, ModuleType::kKnob, ModuleType::kXY, ModuleType::kMacro,
                                   ModuleType::kStackedMacro, ModuleType::kAudioCoreCell})
            Insert(type);
    }

    // Notes the state, does one gesture and counts the history groups it made. That many undos
    // must restore the old state, and as many redos the new one. If the count goes from 5 to 7,
    // both commands run twice.
    void Step() {
        const std::string places = DescribePlaces(), bytes = GetBytes();
        const int32_t steps = History().mGroupCount;
        const bool wasUnmodified = Document().IsUnmodified();
        const std::string gesture = Work();
        Tick(2);
        const int32_t made = History().mGroupCount - steps;
        SCOPED_TRACE(gesture + ": " + History().GetUndoName());
        EXPECT_TRUE(ShowsWhatIsSelected());
        const std::string newPlaces = DescribePlaces(), newBytes = GetBytes();
        // A wire chosen in a core cell leaves the selection outside as it is.
        const Sight sight = std::exchange(mSight, {}), newSight = Look(!gesture.starts_with("core"));
        // Changed bytes must mark the document as modified. Unlocking is the exception, since it
        // may show more of a stack without being a step.
        EXPECT_TRUE(newBytes == bytes || !Document().IsUnmodified() || gesture == kUnlocking)
            << "The change isn't marked.";
        if (made <= 0) return;  // less than none: such an edit clears the history
        Repeat(Command::kUndo, made);
        Compare("undo", places, bytes);
        // The sight is empty if the gesture didn't record one, and then this compares nothing.
        CompareSight("undo", sight);
        // Undoing everything the gesture did must also bring back the mark: a document that was
        // unmodified before is so again.
        EXPECT_EQ(Document().IsUnmodified(), wasUnmodified);
        Repeat(Command::kRedo, made);
        Compare("redo", newPlaces, newBytes);
        CompareSight("redo", newSight);
        // Now and then up to four steps stay undone, so the next gesture starts in the middle of
        // the history with something left to redo.
        if (Pick(3) == 0) Repeat(Command::kUndo, 1 + Pick(std::min(4, History().mGroupCount)));
        if (Pick(10) == 0) SaveAndOpenAgain();
    }

    // A dozen steps, then all the way back and forth.
    void StepFar() {
        // The trail holds the state after each gesture that changed something, beginning with the
        // state before the first. Once it has more than 12 stops, it is walked back to the start
        // and forth to the end, with a comparison at every stop.
        if (mTrail.empty()) mTrail.push_back({"the start", DescribePlaces(), GetBytes(), History().mGroupCount});
        const std::string gesture = Work();
        Tick(2);
        const Stop last = mTrail.back(),
                   now{gesture + ": " + History().GetUndoName(), DescribePlaces(), GetBytes(), History().mGroupCount};
        // A gesture that changed neither history, file nor places adds no stop.
        if (now.steps == last.steps && now.bytes == last.bytes && now.places == last.places) return;
        if (now.steps <= last.steps) mTrail.clear();  // what is no step stays when others are undone
        mTrail.push_back(now);
        if (mTrail.size() <= 12) return;
        const auto go = [&](int32_t command, size_t from, size_t to) {
            // After the first difference all later stops would differ too, so the walk ends there.
            if (testing::Test::HasFailure()) return;
            // The later of the two stops carries the name of the gesture between them, for undo
            // and redo alike.
            SCOPED_TRACE(mTrail[std::max(from, to)].name);
            // One gesture may have made several steps. Between stops with 7 and 9 groups the
            // command runs twice.
            Repeat(command, std::abs(mTrail[from].steps - mTrail[to].steps));
            Compare(command == Command::kUndo ? "far undo" : "far redo", mTrail[to].places, mTrail[to].bytes);
        };
        for (size_t i = mTrail.size() - 1; i > 0; --i) go(Command::kUndo, i, i - 1);
        for (size_t i = 1; i < mTrail.size(); ++i) go(Command::kRedo, i - 1, i);
        mTrail.clear();
    }

    void SaveAndOpenAgain() {
        if (!Document().mLegacyModeOff) SetLegacyMode(Document(), false);  // or opening offers that
        // The state to compare with is taken while locked and with the panel shown, because that
        // is how the document is looked at after opening. Without this, a stack that shows more
        // when unlocked would count as a difference.
        Lock();
        const std::string places = DescribePlaces(), bytes = GetBytes();
        Unlock();  // it opens locked
        ASSERT_TRUE(SaveAndOpen(folder.Path("Random.ens")));
        ShowPanel();
        Compare("open", places, bytes);
        EXPECT_TRUE(ShowsWhatIsSelected());
        EXPECT_TRUE(Document().IsUnmodified());
        // StepOrSave may have lowered the limit to between 1 and 4; the steps to come need more
        // room.
        History().SetHistoryLimit(1000);
        mSaved = bytes;
    }

    // Anything, also what loses the way back to the saved state.
    void StepOrSave() {
        if (mSaved.empty()) SaveAndOpenAgain();
        // Out of 12 cases, one saves and opens again, one shortens the history, two choose undo or
        // redo, and the other eight do ordinary work.
        const int32_t kind = Pick(12);
        std::string name = "limit of the history";
        if (kind == 0) SaveAndOpenAgain();
        if (kind == 1) History().SetHistoryLimit(1 + Pick(4));
        if (kind == 2 || kind == 3) Choose(kind == 2 ? Command::kUndo : Command::kRedo);
        if (kind > 3) name = Work();
        Tick(2);
        SCOPED_TRACE(name);
        // Only one direction is checked. A document that counts as unmodified must have the bytes
        // of the last save, while one that counts as modified may still happen to equal them.
        if (!Document().IsUnmodified()) return;
        // mSaved was taken from a locked document, so this one has to be locked before its bytes
        // are compared.
        Lock();
        EXPECT_TRUE(GetBytes() == mSaved) << "The document counts as saved.";
    }

private:
    static constexpr const char* kUnlocking = "unlocking";

    // As it opens: an unlocked stack shows all that exceeds it.
    void Lock() {
        ShowPanel();
        Root()->SetProtectedTree(true);
        Tick();
    }

    // Answers a number from 0 to count - 1; count must not be 0, so callers check for empty lists
    // first. The standard fixes the numbers of mt19937 but not those of its distributions, so the
    // remainder keeps a seed's run the same with every library.
    int32_t Pick(size_t count) { return static_cast<int32_t>(mRandom() % count); }
    // From -80 to 79 across and from -60 to 59 down. The braces make the two picks happen from
    // left to right.
    TPoint PickWay() { return {Pick(160) - 80, Pick(120) - 60}; }

    // Stops at the first command that is refused. With a count of 0 it only lets the program
    // settle and checks the selection.
    void Repeat(int32_t command, int32_t count) {
        while (count-- > 0) ASSERT_TRUE(Choose(command));
        Tick(2);
        EXPECT_TRUE(ShowsWhatIsSelected());
    }

    void Compare(const char* what, const std::string& places, const std::string& bytes) {
        SCOPED_TRACE(what);
        const std::string now = GetBytes();
        EXPECT_EQ(DescribePlaces(), places);
        // Finds the first byte that differs, then the last "][" before it, so that the message can
        // name the place. For "[ab][cd]" against "[ab][ce]" the difference is at 6 and the record
        // mark at 3. If there is no such mark, the difference itself is used.
        const size_t same = std::ranges::mismatch(now, bytes).in1 - now.begin(),
                     record = std::min(now.rfind("][", same), same);
        EXPECT_EQ(now.substr(same, 16), bytes.substr(same, 16))
            << "The file differs " << same - record << " bytes behind "
            << testing::PrintToString(now.substr(record, 13));
    }

    // Where the user sees boxes and controls, what is selected, and which instrument lies over which. A drag begins
    // with a press that selects and raises.
    using Sight = std::map<std::pair<int32_t, std::string>, std::pair<int32_t, int32_t>>;
    // Without isPressed, the selection and the order of instruments are left out. That suits
    // gestures whose own press changes both without making a step.
    Sight Look(bool isPressed = true) {
        Sight sight;
        for (const TSModul* module : CollectModules()) {
            const auto put = [&](const char* what, const KalvoroViewControl* view) {
                if (!view) return;
                TPoint corner = view->GetRect().GetTopLeft();
                view->PointToScreen(corner);
                // Screen coordinates also reveal a view that has scrolled or whose container has
                // moved, which its own rectangle would not.
                sight[{module->mId, what}] = {corner.x, corner.y};
            };
            if (module->mpStructView) put("box", module->mpStructView->mpBox);
            const CtrlView* const view = module->mpCtrlData ? module->mpCtrlData->GetViewData(1)->mpView : nullptr;
            put("control", view);
            if (!isPressed) continue;
            sight[{module->mId, "selection"}] = {module->mSelected, 0};
            if (!view || module->mType != ModuleType::kInstrument) continue;
            const std::vector<ZA::PVX::Control*>& controls = view->GetOwnerForm()->GetControls();
            // The position in the form's list of controls tells which instrument lies over which.
            sight[{module->mId, "order"}] = {std::ranges::find(controls, view) - controls.begin(), 0};
        }
        return sight;
    }
    // The window of a structure that was deleted stays closed.
    void CompareSight(const char* what, const Sight& before) {
        // Only what the earlier sight holds is compared. Views that have come since are ignored,
        // and so are entries that weren't recorded because no press was expected.
        const Sight now = Look();
        for (const auto& [view, place] : before) {
            const auto found = now.find(view);
            EXPECT_TRUE(found == now.end() || found->second == place)
                << view.second << " of module " << view.first << " after " << what << ": "
                << testing::PrintToString(place) << " became " << testing::PrintToString(found->second);
        }
    }

    std::string GetBytes() { return GetDocumentBytes(Document()); }

    std::vector<TSModul*> CollectModules() {
        std::vector<TSModul*> modules{Root()};
        // The list grows while it is walked, so children of children are reached as well. Parents
        // come before their children.
        for (size_t i = 0; i < modules.size(); ++i)
            modules.insert(modules.end(), modules[i]->mppChild, modules[i]->mppChild + modules[i]->mNumChildren);
        return modules;
    }

    // Writes one line for each module with its number, name, box and places on both panels. Two
    // such texts can be compared directly, and a failure shows which module moved.
    std::string DescribePlaces() {
        std::ostringstream out;
        const auto put = [&](const TRect& r, bool hasOwnWidth = true) {
            out << " " << r.left << "," << r.top << " " << (hasOwnWidth ? r.GetWidth() : 0) << "x" << r.GetHeight();
        };
        for (const TSModul* module : CollectModules()) {
            out << module->mId << " " << module->mName.c_str() << ":";
            if (module->mpStructView) put(GetBoxRect(*module));
            for (int32_t panel = 1; module->mpCtrlData && panel <= 2; ++panel) {
                const CtrlViewData& record = *module->mpCtrlData->GetViewData(panel);
                // The width of an instrument is written as 0, so a different window size isn't
                // taken for a change.
                put(record.mRect, module->mType != ModuleType::kInstrument);  // they are as wide as the window
                if (record.mpView) out << " shown";
            }
            if (module->mType == ModuleType::kInstrument) {
                const auto& data = static_cast<const InstrData&>(*module->mpCtrlData);
                out << " column " << data.mColumn << " row " << data.mRow;
            }
            out << "\n";
        }
        return out.str();
    }

    // Now and then something else happens while the button is down.
    void Drag(TPoint from, TPoint to) {
        // Three drags in four go undisturbed. The others are stopped halfway with the button down,
        // and something else happens there before the release.
        if (Pick(4)) return RunningProgram::Drag(from, to);
        const TPoint between = {(from.x + to.x) / 2, (from.y + to.y) / 2};
        display.Press(from);
        display.Move(between);
        Tick();
        static constexpr std::pair<int32_t, uint32_t> kKeys[] = {
            {platform::kDelete, 0},     {platform::kEscape, 0},     {platform::kDown, 0},
            {'D', platform::kCtrlDown}, {'X', platform::kCtrlDown}, {'V', platform::kCtrlDown}};
        // The two numbers behind the six keys stand for the other events: 6 leaves the program,
        // and 7 clicks the right button.
        const size_t event = Pick(std::size(kKeys) + 2);
        if (event < std::size(kKeys)) Key(kKeys[event].first, kKeys[event].second);
        if (event == std::size(kKeys)) display.LeaveProgram();
        if (event > std::size(kKeys)) Click(between, platform::kRightPointerButton);
        Tick();
        display.Release(to);
        display.Tick(600);
    }

    // ---- What the user does. Answers with its name.

    std::string Work() {
        // Panel, structure, properties and core cells get two chances in ten each; inserting a
        // module and an edit by mEditor get one each.
        switch (Pick(10)) {
            case 0: return WorkOnPanel();
            case 1: return WorkOnPanel();
            case 2: return WorkInStructure();
            case 3: return WorkInStructure();
            case 4: return WorkInProperties();
            case 5: return WorkInProperties();
            case 6:
            case 7: return WorkInCoreCell();
            case 8: {
                ShowPanel();
                static constexpr int32_t kTypes[] = {
                    ModuleType::kFader, ModuleType::kButton,    ModuleType::kList,
                    ModuleType::kMacro, ModuleType::kLamp,      ModuleType::kInstrument,
                    ModuleType::kXY,    ModuleType::kMouseArea, ModuleType::kAudioCoreCell};
                // Structure and type are picked in statements of their own. As arguments of one
                // call their order would not be fixed, and a seed could lead to different runs.
                TSModul* structure = PickStructure();
                const int32_t type = kTypes[Pick(std::size(kTypes))];
                App().InsertModule(Command::Insert(type), structure,
                                   Pick(2) ? ViewHost::kOnPanel : ViewHost::kInStructure);
                return "insert";
            }
            default: mEditor.Edit(); return "edit";
        }
    }

    TSModul* PickStructure() {
        std::vector<TSModul*> modules = CollectModules();
        std::erase_if(modules, [](const TSModul* module) { return !module->IsStructureHolder(); });
        return modules[Pick(modules.size())];
    }

    void ShowPanel() {
        App().ShowEnsemblePanel();
        // At full size more of the panel is in sight, and fewer picked points have to be given up.
        App().mPanelWindow->Maximize();
        Tick();
    }

    ZA::PVX::ScrollableForm& ShowStructure(TSModul* structure) {
        structure->OpenStructureWindow(nullptr);
        // The window is looked up by the structure it shows, so OpenStructureWindow has to come
        // first.
        const auto window =
            std::ranges::find(App().mStructureWindows, StructureProxy(structure), &StructureWindow::GetProxy);
        (*window)->Maximize();
        Tick();
        return (*window)->GetView()->GetScrollableForm();
    }

    // What is scrolled away lies behind tool bars.
    static bool IsInSight(ZA::PVX::Form* form, TPoint point) {
        // Moves the visible part of the form to its place on the screen and checks the point
        // against that. Clicking a point outside it would hit something else.
        auto& window = dynamic_cast<ZA::PVX::ScrollableForm&>(*form);
        TRect sight = window.GetViewRect();
        TPoint corner = sight.GetTopLeft() - window.GetScrollPosition();
        window.PointToScreen(corner);
        sight.Offset(corner - sight.GetTopLeft());
        return sight.Contains(point);
    }

    // Another instrument may lie over it.
    static bool IsOnTop(const KalvoroViewControl& view, TPoint point) {
        const auto* outer = &view;
        while (const auto* next = dynamic_cast<const KalvoroViewControl*>(outer->GetContainer())) outer = next;
        // Later controls in the list lie over earlier ones, so the last one that contains the
        // point is on top. The view counts through its outermost container, since only that one is
        // in the form's list.
        const ZA::PVX::Control* top = nullptr;
        for (const ZA::PVX::Control* control : outer->GetOwnerForm()->GetControls()) {
            TPoint corner = control->GetRect().GetTopLeft();
            control->PointToScreen(corner);
            const TRect& rect = control->GetRect();
            if (TRect{corner.x, corner.y, corner.x + rect.GetWidth(), corner.y + rect.GetHeight()}.Contains(point))
                top = control;
        }
        return top == outer;
    }

    std::string ChooseOnSelection() {
        constexpr int32_t kCommands[] = {Command::kDelete, Command::kDuplicate, Command::kCut, Command::kCopy,
                                         Command::kPaste};
        const int32_t command = kCommands[Pick(std::size(kCommands))];
        // The command may be disabled for the current selection. That is no failure, so the answer
        // of Choose is not looked at.
        Choose(command);
        return "menu command " + std::to_string(command);
    }

    // Any item, however deep.
    std::string ChooseFromMenu(TPoint point) {
        display.Press(point, platform::kRightPointerButton);
        display.Release(point, platform::kRightPointerButton);
        do {
            // Pick gives 0 to 15, so Down is pressed 1 to 16 times. Right can then open a submenu,
            // and half the time the search goes on from there.
            for (int32_t item = Pick(16); item >= 0; --item) display.Key(platform::kDown);
            display.Key(platform::kRight);
        } while (Pick(2));
        display.Key(platform::kEnter);
        Tick(3);
        // The chosen item may have opened something that would get in the way of the next gesture.
        Key(platform::kEscape);
        display.Tick(600);
        return "right-click menu";
    }

    std::string MoveByKey() {
        constexpr int32_t kArrows[] = {platform::kLeft, platform::kUp, platform::kRight, platform::kDown};
        Key(kArrows[Pick(std::size(kArrows))]);
        return "arrow key";
    }

    // True when a stack shows more now. That is no step, so it stays when others are undone.
    bool Unlock() {
        const std::string places = DescribePlaces();
        for (TSModul* module : CollectModules())
            if (module->mType == ModuleType::kInstrument && !module->IsEnsembleRoot())
                module->mpInstr->SetProtected(false);
        return DescribePlaces() != places;
    }

    std::string WorkOnPanel() {
        ShowPanel();
        // Unlocking can change what is shown without making a step, so it counts as a gesture of
        // its own. Mixed with another one, undo would seem to leave something behind.
        if (Unlock()) return kUnlocking;
        std::vector<CtrlView*> views;
        for (TSModul* module : CollectModules()) {
            CtrlView* const view = module->mpCtrlData ? module->mpCtrlData->GetViewData(1)->mpView : nullptr;
            if (view) views.push_back(view);
        }
        if (views.empty()) return "nothing";
        const CtrlView& view = *views[Pick(views.size())];
        TPoint point = Find(&view);
        const bool isInstrument = view.GetModule()->mType == ModuleType::kInstrument;
        if (isInstrument) {
            point = view.GetRect().GetTopLeft() + TPoint{100, 8};  // its header
            view.PointToScreen(point);
        }
        // A point that is scrolled away or covered by another instrument would hit the wrong
        // thing, so nothing is done then.
        if (!IsInSight(App().mPanelWindow->GetView(), point) || !IsOnTop(view, point)) return "nothing";
        if (isInstrument && Pick(2)) {
            constexpr int32_t kCommands[] = {Command::kOtherPanel,
                                             Command::kMinimizeView,
                                             Command::kCopyControlsFromOtherPanel,
                                             Command::kCopyControlsToOtherPanel,
                                             Command::kDelete,
                                             Command::kDuplicate,
                                             Command::kSelectAllControls};
            const int32_t command = kCommands[Pick(std::size(kCommands))];
            ChooseAt(point, command);
            return "instrument's command " + std::to_string(command);
        }
        // Of the twelve kinds, 0 to 5 click first and then use a command or an arrow key, 6
        // toggles the layout, 7 works with panel sets, 8 and 9 use the right-click menu, and 10
        // and 11 drag.
        const int32_t kind = Pick(12), steps = History().mGroupCount;
        if (kind < 6) Click(point);
        if (History().mGroupCount != steps) return "click on the properties window, which lay over the panel";
        // Taken after the click, because selecting makes no step and undo doesn't take it back.
        // For menus and drags the press is still to come, so selection and order are left out.
        mSight = Look(kind <= 6);
        if (kind < 3) return "panel " + ChooseOnSelection();
        if (kind < 6) return "panel " + MoveByKey();
        if (kind == 6) return App().ToggleAutomaticLayout(), "automatic layout";
        if (kind == 7) return WorkWithPanelSets();
        if (kind < 10) return "panel " + ChooseFromMenu(point);
        Drag(point, point + PickWay());
        return "drag on the panel";
    }

    std::string WorkWithPanelSets() {
        const int32_t set = Pick(3);
        if (Pick(2)) return Choose(Command::kFirstStorePanelset + set), "storing a panel set";
        // A set that was never stored can't be recalled, and the gesture ends without an effect.
        if (!Choose(Command::kFirstRecallPanelset + set)) return "nothing";
        Tick(2);
        // Once the panel has settled, it must match the recalled set. If something still moved
        // afterwards, the store would count as dirty.
        EXPECT_FALSE(Document().mPanelsetStore->IsDirty()) << "The panel moves again after the recall.";
        return "a panel set";
    }

    std::string WorkInStructure() {
        TSModul* const structure = PickStructure();
        if (structure->mNumChildren == 0) return "nothing";
        ShowStructure(structure);
        // A box may be missing even with the structure's window open; such a child is passed over.
        const ModView* const box = structure->mppChild[Pick(structure->mNumChildren)]->mpStructView->mpBox;
        if (!box) return "nothing";
        // Near the upper edge, in the middle of the box's width.
        TPoint point = box->GetRect().GetTopLeft() + TPoint{box->GetRect().GetWidth() / 2, 5};
        box->PointToScreen(point);
        if (!IsInSight(box->GetOwnerForm(), point)) return "nothing";
        const int32_t kind = Pick(6), steps = History().mGroupCount;
        if (kind < 2) Click(point);
        if (History().mGroupCount != steps) return "click on the properties window, which lay over the structure";
        mSight = Look(kind < 2);
        if (kind < 2) return "structure " + (kind ? MoveByKey() : ChooseOnSelection());
        const bool isOnBox = structure->IsEnsembleRoot() || Pick(2);  // the ensemble's own menu saves
        if (kind < 4) {
            const TPoint at = isOnBox ? point : point + PickWay();
            return IsInSight(box->GetOwnerForm(), at) ? "structure " + ChooseFromMenu(at) : "nothing";
        }
        Drag(point, point + PickWay());
        return "drag in the structure";
    }

    std::string WorkInCoreCell() {
        std::vector<TSModul*> cells = CollectModules();
        std::erase_if(cells, [](const TSModul* module) { return !module->IsCoreCell(); });
        if (cells.empty()) return "nothing";
        ZA::PVX::ScrollableForm& board = ShowStructure(cells[Pick(cells.size())]);
        const std::vector<ZA::PVX::Control*>& controls = board.GetControls();  // the board, its columns and the boxes
        const TRect& rect = controls[Pick(controls.size())]->GetRect();
        // Any point within the chosen control will do. Both numbers are picked inside braces, so
        // their order is fixed.
        TPoint point = rect.GetTopLeft() + TPoint{Pick(rect.GetWidth()), Pick(rect.GetHeight())};
        board.PointToScreen(point);
        if (!IsInSight(&board, point)) return "nothing";
        mSight = Look(false);
        const int32_t kind = Pick(4);
        // Each name from here on has to begin with "core": Step looks for that prefix to leave
        // selection and order out of the later sight too.
        if (kind < 2) return "core " + ChooseFromMenu(point);
        if (kind == 2) return Drag(point, point + PickWay()), "core drag";
        Click(point);
        return "core " + (Pick(2) ? MoveByKey() : ChooseOnSelection());
    }

    std::string WorkInProperties() {
        const std::vector<TSModul*> modules = CollectModules();
        const Tab tab = PropertiesSelectForm::kTabs[Pick(std::size(PropertiesSelectForm::kTabs))];
        // The page is opened for a module of its own choice, so it needn't belong to what is
        // selected.
        PropertiesProgram::Show(modules[Pick(modules.size())], tab);
        std::vector<ZA::PVX::Control*> controls;
        for (const PropertiesForm* page : GetShownPages())
            for (ZA::PVX::Control* control : page->GetControls())
                if (control->IsVisible() && control->IsEnabled() && !GetGestures(*control).empty())
                    controls.push_back(control);
        if (controls.empty()) return "nothing";
        ZA::PVX::Control* const control = controls[Pick(controls.size())];
        // The name is put together before the gesture, since the control may be gone after it.
        const std::string name = "properties form " + std::to_string(control->GetOwnerForm()->GetResourceId()) +
                                 " control " + std::to_string(control->GetId());
        const auto gestures = GetGestures(*control);
        gestures[Pick(gestures.size())]();
        return name;
    }

    // A state on the trail of StepFar: the gesture that led to it, what was there, and how many
    // history groups there were.
    struct Stop {
        std::string name, places, bytes;
        int32_t steps;
    };
    std::vector<Stop> mTrail;
    // The bytes of the document when it was last saved and opened, taken while locked. Empty until
    // the first save.
    std::string mSaved;
    Sight mSight;  // before the gesture, with its window open
    // Has to stand before mEditor, which is constructed with it.
    TestDocument mEdits;
    RandomEditor mEditor;
    std::mt19937 mRandom;
};

}  // namespace

// Each seed gets a program of its own and up to 60 steps, beginning with seed 1. SEED=7 runs that
// seed alone, and STEPS replaces the 60. After the first failure no further step is made, so the
// trace names the seed and step that caused it.
static void LetUsersWork(int32_t numSeeds, const std::function<void(RandomUser&)>& step) {
    const char *const only = std::getenv("SEED"), *const steps = std::getenv("STEPS");
    const uint32_t first = only ? std::atoi(only) : 1;
    for (uint32_t seed = first; seed < first + (only ? 1 : numSeeds); ++seed) {
        RandomUser user(seed);
        for (int32_t i = 0; i < (steps ? std::atoi(steps) : 60) && !testing::Test::HasFailure(); ++i) {
            SCOPED_TRACE("seed " + std::to_string(seed) + " step " + std::to_string(i));
            step(user);
        }
    }
}

// Three users with up to 60 steps each, every step checked right after it was made.
TEST(RandomUserThreads, GetsEverythingBackByUndoRedoAndOpening) { LetUsersWork(3, &RandomUser::Step); }

// Differences that show only when several gestures are undone in a row would escape Step.
TEST(RandomUserThreads, GetsEverythingBackAfterManySteps) { LetUsersWork(1, &RandomUser::StepFar); }

// Here the history may be shortened or left halfway, so the saved state can be out of reach of
// undo. The document must not count as saved by mistake then.
TEST(RandomUserThreads, IsToldWhatIsNotSaved) { LetUsersWork(2, &RandomUser::StepOrSave); }
