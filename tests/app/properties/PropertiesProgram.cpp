/*
 * Drives the properties window for tests: it inserts and wires modules, shows their pages, and
 * works controls by clicks and keys on the simulated display or, for menus and number fields,
 * directly. StartAnew makes the document that the other methods need, and instrument, the default
 * target of Insert, points into it. Read and GetGestures reduce the kinds of control to a text and
 * a list of actions, so a caller can treat them alike.
 */
#include "app/properties/PropertiesProgram.h"

#include <stdexcept>

#include "app/Folders.h"
#include "app/PanelWindow.h"
#include "model/files/EnsembleFile.h"
#include "pvx/controls/SelectorControl.h"
#include "pvx/controls/SubFormControl.h"
#include "pvx/forms/StackedForm.h"
#include "pvx/lists/ListControl2.h"
#include "resources/FormIds.h"
#include "tools/MemoryFile.h"
#include "uia/display/VirtualKey.h"
#include "views/Command.h"

using namespace ZA::PVX;

PropertiesProgram::PropertiesProgram() {
    SetUserLibraryFolder(folder.Path());
    StartAnew();
}

void PropertiesProgram::StartAnew() {
    // Leaves no unsaved changes for the new document to ask about.
    MarkSaved();
    Choose(Command::kNew);
    if (!App().IsAudioRunning()) Choose(Command::kToggleAudio);  // the first ensemble may be too much for a sanitizer
    App().mPanelWindow->Maximize();                              // else its size follows the edits, into the file
    History().SetHistoryLimit(1000);
    instrument = Insert(ModuleType::kInstrument, Root());
    // The connection below needs an output port, so an Out goes in if the instrument came without
    // one.
    if (instrument->mNumOutPorts == 0) Insert(ModuleType::kOut);
    Document().mAudioOutModule->mppInPort[0]->Connect(instrument->mppOutPort[0], true);
    App().ShowProperties();
}

bool PropertiesProgram::SaveAndOpen(const std::string& file) {
    display.Answer(platform::DialogRequest::kSaveFile, 0, file);
    if (!Choose(Command::kSaveAs) || !App().OpenDocument(file)) return false;
    // Opening makes new modules, so instrument is looked up again; pointers a caller kept from
    // before are stale.
    for (int32_t i = 0; i < Root()->mNumChildren; ++i)
        if (Root()->mppChild[i]->mType == ModuleType::kInstrument) instrument = Root()->mppChild[i];
    return true;
}

TSModul* PropertiesProgram::Insert(int32_t type, TSModul* structure) {
    App().InsertModule(Command::Insert(type), structure ? structure : instrument, ViewHost::kInStructure);
    Tick();
    return App().GetSelectedModule();
}

void PropertiesProgram::Hear(TSModul* module) {
    if (module->mNumOutPorts == 0) return;
    // Inserting the combiner moves the selection to it, so the module is selected again at the
    // end.
    TSModul* const combiner = Insert(ModuleType::kAudioVoiceCombiner);
    combiner->mppInPort[0]->Connect(module->mppOutPort[0], true);
    instrument->FindByType(ModuleType::kOut)->mppInPort[0]->Connect(combiner->mppOutPort[0], true);
    module->SelectAlone();
}

void PropertiesProgram::Show(TSModul* module, Tab tab) {
    App().SelectModule(module, true);
    Press(FormId::kPropertiesHeader, tab);
}

// Adds a page before the pages nested in it. Of a stack the current page counts, and hidden
// controls are passed over with their forms. A numbered form in a SubFormControl that isn't a
// PropertiesForm throws, so a page without code fails a test rather than being missed.
static void CollectPages(Form* form, std::vector<PropertiesForm*>& pages) {
    if (const auto* stack = dynamic_cast<StackedForm*>(form)) return CollectPages(stack->GetCurrentPage(), pages);
    auto* const page = dynamic_cast<PropertiesForm*>(form);
    if (!page && form && form->GetResourceId() > 0 && dynamic_cast<SubFormControl*>(form->GetHost()))
        throw std::runtime_error("Nothing serves form " + std::to_string(form->GetResourceId()) + ".");
    if (!page) return;
    pages.push_back(page);
    for (Control* control : page->GetControls())
        if (const FormContainer* holder = control->IsVisible() ? control->GetFormContainer() : nullptr)
            for (uint32_t i = 0; i < holder->GetFormCount(); ++i) CollectPages(holder->GetForm(i), pages);
}

std::vector<PropertiesForm*> PropertiesProgram::GetShownPages() {
    std::vector<PropertiesForm*> pages;
    const FormContainer* const window = FindForm(FormId::kPropertiesHeader)->GetHost();
    for (uint32_t i = 0; i < window->GetFormCount(); ++i) CollectPages(window->GetForm(i), pages);
    return pages;
}

void PropertiesProgram::TypeOver(const std::string& text) {
    // End, then Shift+Home, selects the line, so the typed text replaces it.
    Key(platform::kEnd);
    Key(platform::kHome, platform::kShiftDown);
    Type(text);
}

void PropertiesProgram::Enter(int32_t form, int32_t control, const std::string& text) {
    Control* const field = FindControl(form, control);
    DoubleClick(Find(field));
    TypeOver(text);
    const auto* const lines = dynamic_cast<TextEditControl*>(field);
    // In a field of several lines Enter would add a line, so a click on the caption leaves the
    // field instead.
    if (lines && lines->IsMultiLine()) return Click(FindControl(FormId::kPropertiesHeader, Tab::kCaption));
    Key(platform::kEnter);
}

TPoint PropertiesProgram::FindCell(int32_t form, int32_t list, int32_t row, int32_t column) {
    const auto& control = *FindControl<ListControl2>(form, list);
    const TRect cell = control.GetCellRect(row, column);
    // The cell's place is relative to the control, and the point lies 4 pixels in at half height:
    // a control at (10, 40) and a cell at (0, 16) with height 16 give (14, 64) before the change
    // to screen coordinates.
    TPoint point = control.GetRect().GetTopLeft() + cell.GetTopLeft() + TPoint{4, cell.GetHeight() / 2};
    control.PointToScreen(point);
    return point;
}

// The first click selects the row, the second opens the cell.
void PropertiesProgram::OpenCell(int32_t form, int32_t list, int32_t row, int32_t column) {
    for (int32_t i = 0; i < 2 && !FindControl<ListControl2>(form, list)->IsEditingCell(); ++i)
        Click(FindCell(form, list, row, column));
}

static void OpenMenuOf(ButtonMenuControl& button) {
    // Handlers may fill the menu when it opens, so they are told before its items are read or
    // chosen.
    MenuOpensEventData opens = {{}, &button.GetMenu()};
    button.Notify(kMenuOpens, &opens, true);
}

void PropertiesProgram::Pick(ButtonMenuControl& button, int32_t index) {
    OpenMenuOf(button);
    button.GetMenu().SetSelectedIndex(index);
    MenuEventData choice = {{}, index, &button.GetMenu()};
    button.OnControlEvent(button.GetId(), kChanged, &choice);
}

void PropertiesProgram::Pick(int32_t form, int32_t control, const std::string& item) {
    ButtonMenuControl& button = *FindControl<ButtonMenuControl>(form, control);
    OpenMenuOf(button);
    for (int32_t i = 0; i < button.GetMenu().GetItemCount(); ++i) {
        if (button.GetMenu().GetItem(i)->text != item) continue;
        // This opens the menu a second time, so the index holds as long as both openings give the
        // same items.
        Pick(button, i);
        return Tick();
    }
    throw std::runtime_error("The menu has no item " + item + ".");
}

std::string PropertiesProgram::Read(Control& control) {
    // The first class that fits decides. A switch that is on reads "1", by which a caller can tell
    // a chosen radio button.
    if (const auto* menu = dynamic_cast<ButtonMenuControl*>(&control)) return menu->GetText();
    if (const auto* button = dynamic_cast<SwitchControl*>(&control)) return std::to_string(button->GetValue());
    if (const auto* slider = dynamic_cast<SelectorControl*>(&control)) return std::to_string(slider->GetValue());
    if (const auto* text = dynamic_cast<TextEditControl*>(&control)) return text->GetText();
    const auto* const other = dynamic_cast<TextPanelControl<Control>*>(&control);
    return other ? other->GetText() : "";
}

std::vector<std::function<void()>> PropertiesProgram::GetGestures(Control& control) {
    std::vector<std::function<void()>> gestures;
    if (auto* menu = dynamic_cast<ButtonMenuControl*>(&control)) {
        // Goes from the last item to the first. An empty menu still asks for item 0, and the null
        // test covers a missing one.
        for (int32_t i = std::max(menu->GetMenu().GetItemCount(), 1) - 1; i >= 0; --i)
            if (const MenuItem* item = menu->GetMenu().GetItem(i); item && !item->isSeparator)
                gestures.push_back([=] { Pick(*menu, i); });
    } else if (dynamic_cast<SwitchControl*>(&control)) {
        gestures.push_back([this, &control] { Click(&control); });
    } else if (auto* field = dynamic_cast<ValueEditControl*>(&control)) {
        const double now = field->GetValue().AsDouble();
        // Several values, because limits or rounding may swallow one: from 10 they are 11, 9, 5,
        // 17 and 120.
        for (const double value : {now + 1, now - 1, now / 2, now + 7, now * 2 + 100})
            gestures.push_back([=] { field->SetValue(ControlValue::FromDouble(value), true); });
    } else if (auto* slider = dynamic_cast<SelectorControl*>(&control)) {
        for (const int32_t way : {20, -20})
            gestures.push_back([=, this] { Drag(Find(slider), Find(slider) + TPoint{way, 0}); });
    } else if (auto* text = dynamic_cast<TextEditControl*>(&control); text && !text->IsReadOnly()) {
        gestures.push_back([=, this] { Enter(text->GetOwnerForm()->GetResourceId(), text->GetId(), "12"); });
    }
    return gestures;
}

void PropertiesProgram::CancelNextDialog() {
    // Remembers how many dialogs had been asked when this was queued. If none came since and the
    // last was a message, Escape has left it open, so Enter answers it; otherwise Escape is
    // pressed. Then the step queues itself again.
    display.Then([this, numAsked = display.asked.size()] {
        // What only takes yes or no is still there after the first time.
        const bool isQuestion = !display.asked.empty() && display.asked.size() == numAsked &&
                                display.asked.back().kind == platform::DialogRequest::kMessage;
        display.Key(isQuestion ? platform::kEnter : platform::kEscape);
        CancelNextDialog();
    });
}

std::string PropertiesProgram::GetBytes() {
    MemoryFile stream;
    stream.Create(MemoryFile::kReadWrite, 1 << 16, 1.0f);
    WriteEnsemble(Document(), stream);
    // Tell gives the number of bytes written, which may be less than the buffer holds.
    return {reinterpret_cast<const char*>(stream.GetBuffer()), static_cast<size_t>(stream.Tell())};
}
