// Works every control of every page, for every type of module. A new page needs no line here.
// To see one type alone: TYPE=340 program_tests --gtest_filter='*EveryPage*'

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <set>

#include "app/properties/PropertiesProgram.h"
#include "engine/ModuleRuntimeRecord.h"
#include "media/tables/TRealArray.h"
#include "model/catalogue/ModuleDescriptor.h"
#include "model/instruments/MidiKind.h"
#include "model/instruments/OwnMidiPort.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TInstr.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/SelectorControl.h"
#include "resources/FormIds.h"
#include "uia/HMenu.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

namespace {

using namespace ZA::PVX;

// Gathers module types from a menu and its submenus: an id within the insert range, less the first
// id of that range, is the type. Other ids are passed over, and the set drops duplicates.
void CollectInsertedTypes(const platform::SystemMenu& menu, std::set<int32_t>& types) {
    for (const platform::SystemMenu::Item& item : menu.items) {
        if (item.submenu) CollectInsertedTypes(*item.submenu, types);
        if (item.id >= Command::kFirstInsertedModule && item.id <= Command::kLastInsertedModule)
            types.insert(item.id - Command::kFirstInsertedModule);
    }
}

// A key that is down while a control is worked. With it ends every note, whatever the control has changed.
class HeldKey {
public:
    explicit HeldKey(TEnsemble& document) : mDocument(document) { Send(100); }
    // Runs on every way out of the scope, early returns included, so the key is released there
    // too. A note-on with velocity 0 counts as a note-off in MIDI.
    ~HeldKey() {
        Send(0);
        EXPECT_EQ(FindSounding(*mDocument.mRoot), "");
    }

private:
    void Send(int32_t velocity) { mDocument.DispatchMidiIn(kOwnMidiPort, kMidiNoteOn, 0, 60, velocity, kGuiContext); }
    // Goes down the module tree and names what still sounds: gates with a nonzero output in some
    // voice, instruments with a note on some voice. An empty text means silence.
    static std::string FindSounding(const TSModul& module) {
        std::string text;
        const bool isGate = module.mType >= ModuleType::kGate && module.mType <= ModuleType::kSelectedGate;
        for (int32_t v = 0; isGate && module.mpMem && v < module.mpMem->mNumVoices; ++v)
            if (module.GetOutputValue(v, 0) != 0) text = module.mName.Text() + " is open, ";
        for (int32_t v = 0; module.mType == ModuleType::kInstrument && v < module.mpInstr->GetVoices(); ++v)
            if (module.mpInstr->GetVoiceNote(v) >= 0) text = module.mName.Text() + " plays, ";
        for (int32_t i = 0; i < module.mNumChildren; ++i) text += FindSounding(*module.mppChild[i]);
        return text;
    }

    TEnsemble& mDocument;
};

class PageWalker : public PropertiesProgram {
public:
    // Stays in force for the whole walk, since the handler queues itself again, so a control that
    // opens a dialog doesn't hold it up.
    PageWalker() { CancelNextDialog(); }

    std::set<int32_t> GetInsertedTypes() {
        // A type given this way still runs just in its own batch: 340 % 7 is 4, so batch 4 walks
        // it and the others skip it.
        if (const char* only = std::getenv("TYPE")) return {std::atoi(only)};
        ZA::UIA::HMenu menu;
        menu.CreatePopup();
        instrument->BuildInsertMenu(&menu, false);
        std::set<int32_t> types = {ModuleType::kMacro, ModuleType::kInstrument};
        CollectInsertedTypes(*menu.GetHandle(), types);
        menu.DestroyHandle();
        return types;
    }

    // What the shown pages say.
    std::string Describe() {
        // Hidden controls are left out and disabled ones marked grey, so comparing two of these
        // texts also finds changes in visibility and state.
        std::string text;
        for (PropertiesForm* page : GetShownPages())
            for (Control* control : page->GetControls())
                if (control->IsVisible())
                    text += Name(*control) + (control->IsEnabled() ? " " : " grey ") + Read(*control) + "\n";
        return text;
    }

    void WorkShownPages(bool withLabel) {
        for (PropertiesForm* page : GetShownPages()) {
            if (!withLabel && page->GetResourceId() == FormId::kPropertiesLabel) continue;
            // Works on a copy of the list, as a gesture may change the page's own. Visibility and
            // state are asked right before each control, because an earlier one may have altered
            // them.
            for (Control* control : std::vector(page->GetControls()))
                if (control->IsVisible() && control->IsEnabled()) Work(*page, *control);
        }
    }

    void ExpectWholeHeading() {
        const auto& heading = *FindControl<LabelControl>(FormId::kPropertiesHeader, PropertiesSelectForm::kCaption);
        const TRect room = heading.GetItem().GetTextRect(heading.GetRect());
        EXPECT_LE(heading.GetFont()->GetTextWidth(heading.GetText()), room.GetWidth());
    }

    bool keepsChanges = false;  // else each is checked and taken back
    std::set<std::vector<int32_t>> savedPages;

private:
    static std::string Name(const Control& control) {
        return "form " + std::to_string(control.GetOwnerForm()->GetResourceId()) + " control " +
               std::to_string(control.GetId());
    }

    // What a list's field says is marked in the list.
    static void ExpectChoice(ButtonMenuControl& button) {
        const PopupMenu& menu = button.GetMenu();
        // A text found among the items must be the selected one. A text the menu doesn't offer
        // leaves both flags false and passes.
        bool isOffered = false, isMarked = false;
        for (int32_t i = 0; i < menu.GetItemCount(); ++i) {
            const bool isShown = menu.GetItem(i)->text == button.GetText();
            isOffered |= isShown;
            isMarked |= isShown && i == menu.GetSelectedIndex();
        }
        EXPECT_EQ(isMarked, isOffered) << button.GetText();
    }

    // Tries gestures on one control until the history moves, then expects exactly one new step and
    // checks that undo and redo restore both the file bytes and the text of the pages. Controls
    // without gestures, such as labels, are left alone.
    void Work(PropertiesForm& page, Control& control) {
        SCOPED_TRACE(Name(control));
        if (auto* const menu = dynamic_cast<ButtonMenuControl*>(&control)) ExpectChoice(*menu);
        const auto gestures = GetGestures(control);
        if (gestures.empty()) return;
        const auto binding = std::ranges::find_if(page.GetBindings(), [&](const ControlEventHandler& one) {
            return one.hear && std::ranges::count(one.controls, control.GetId()) > 0;
        });
        ASSERT_NE(binding, page.GetBindings().end()) << "Nothing listens to it.";
        if (page.GetResourceId() == FormId::kPanelChoice && control.GetRect().GetWidth() < 30) return;  // stay on both

        const HeldKey key(Document());
        // Sets the base for IsUnmodified below, so it must come before the gestures.
        MarkSaved();
        // Clicking the radio button that is already chosen changes nothing, so it may make no
        // step.
        const bool isChosenRadio = binding->controls.size() > 1 && Read(control) == "1";
        const std::string bytes = GetBytes(), shown = Describe();
        const int32_t steps = History().mGroupCount;
        // One gesture may hit the value already set, hence several. The first that moves the count
        // ends the loop, so that later ones don't add steps.
        for (const std::function<void()>& gesture : gestures) {
            gesture();
            Tick();
            if (History().mGroupCount != steps) break;
        }
        if (History().mGroupCount <= steps) {  // the legacy mode empties the history
            EXPECT_TRUE(!binding->alwaysEdits || isChosenRadio) << "It makes no step.";
            return;
        }
        if (keepsChanges) return;
        SCOPED_TRACE(History().GetUndoName());
        EXPECT_EQ(History().mGroupCount, steps + 1);
        const std::string newBytes = GetBytes(), newShown = Describe();
        if (binding->alwaysEdits) {
            // Works both ways round: changed bytes must mark the document as modified, and
            // unchanged bytes must not.
            EXPECT_EQ(newBytes == bytes, Document().IsUnmodified()) << "The file doesn't hold it, or it isn't marked.";
        }
        if (binding->alwaysEdits) {
            EXPECT_NE(newShown, shown);
        }
        Step(Command::kUndo, bytes, shown);
        Step(Command::kRedo, newBytes, newShown);
        while (History().mGroupCount > steps) Choose(Command::kUndo);
    }

    void Step(int32_t command, const std::string& bytes, const std::string& shown) {
        SCOPED_TRACE(command == Command::kUndo ? "undo" : "redo");
        ASSERT_TRUE(Choose(command));
        const std::string now = GetBytes();
        // The mismatch stops at the end of the shorter text at the latest, so neither substr
        // starts past its end. If one text is merely longer, its remainder is compared with
        // nothing and the check fails.
        const size_t same = std::ranges::mismatch(now, bytes).in1 - now.begin();
        EXPECT_EQ(now.substr(same, 16), bytes.substr(same, 16)) << "The file differs from byte " << same << " on.";
        EXPECT_EQ(Describe(), shown);
    }
};

// Checks each control. The first module of each set of pages then keeps all changes, which its file must bring back.
void WalkPagesOf(PageWalker& program, TSModul* module) {
    // Page ids in the order the tabs show them, which serve as the key in savedPages.
    std::vector<int32_t> pages;
    const auto walk = [&](bool keeps) {
        program.keepsChanges = keeps;
        for (const PageWalker::Tab tab : PropertiesSelectForm::kTabs) {
            program.Show(module, tab);
            program.WorkShownPages(tab == PropertiesSelectForm::kInfo);
            for (const PropertiesForm* page : program.GetShownPages()) pages.push_back(page->GetResourceId());
        }
    };
    walk(false);
    program.ExpectWholeHeading();
    // A module that shows the same sequence of pages as an earlier one ends here, so the slow
    // saving and opening is done once for each sequence in a program.
    if (!program.savedPages.insert(pages).second) return;
    walk(true);
    const auto describe = [&program](TSModul* shown) {
        std::string text;
        for (const PageWalker::Tab tab : PropertiesSelectForm::kTabs) {
            program.Show(shown, tab);
            text += program.Describe();
        }
        return text;
    };
    program.Document().mEnsCom->ResetLearning(false);  // files keep neither a half-made link nor a solo
    module->SetSolo(false);
    const std::string before = describe(module);
    std::vector<int32_t> path;
    // Opening replaces the modules, so the pointer is turned into child indexes from the root
    // down: child 0 of child 2 gives 2, 0. For the root itself the path is empty.
    for (; module->mpParent; module = module->mpParent)
        path.insert(path.begin(), module->mpParent->IndexOfChild(module));
    ASSERT_TRUE(program.SaveAndOpen(program.folder.Path("Pages.ens")));
    module = program.Root();
    for (const int32_t index : path) module = module->mppChild[index];
    EXPECT_EQ(describe(module), before) << "after opening it again";
}

class EveryPageThreads : public testing::TestWithParam<int32_t> {};
constexpr int32_t kNumPageBatches = 7;

}  // namespace

TEST_P(EveryPageThreads, EditsAreOneStepAndAreSaved) {
    PageWalker program;
    if (GetParam() == 0) WalkPagesOf(program, program.Root());
    for (const int32_t type : program.GetInsertedTypes()) {
        if (type % kNumPageBatches != GetParam()) continue;
        // Starts with a fresh ensemble, so the edits kept for one type can't influence the next.
        program.StartAnew();
        TSModul* const module = program.Insert(type);
        SCOPED_TRACE("type " + std::to_string(type) + " " + module->GetTypeName().Text());
        program.Hear(module);
        if (module->Has(kHasTable)) (new TRealArray(module->mpEnsemble))->AttachTo(module);
        WalkPagesOf(program, module);
    }
}
INSTANTIATE_TEST_SUITE_P(Types, EveryPageThreads, testing::Range(0, kNumPageBatches));
