/*
 * Stands between the controls of a page and the module that it shows. Initialize takes the
 * bindings from the page table and BindAll; from then on the dispatcher brings events of the
 * controls to their `hear` functions. Those that edit a setting call Change, which runs a command
 * through the ensemble's history and then RefreshAll, where the `update` functions and the
 * sub-pages follow. Read, Change and GetHistory use mpTarget without a check, so they need a
 * module.
 */
#include "views/properties/PropertiesForm.h"

#include <algorithm>
#include <stdexcept>

#include "engine/EngineHold.h"
#include "gp/Messages.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "pvx/controls/SelectorControl.h"
#include "pvx/controls/SubFormControl.h"
#include "pvx/forms/ManagerContainer.h"
#include "uia/AppModule.h"
#include "views/properties/PageTable.h"
#include "views/properties/PropertiesStackedForm.h"

using namespace ZA::PVX;

void PropertiesForm::Initialize() {
    // Asked before Form::Initialize, after which the form may count as initialised. A second call
    // must not bind again, or each event would be heard twice.
    const bool first = !IsInitialised() && mBindings.empty();
    Form::Initialize();
    if (!first) return;
    if (const PageRow* row = FindPage(GetResourceId()))
        for (const ControlEventHandler& binding : row->bindings) Bind(binding);
    BindAll();
}

// A slider doesn't tell by itself that it was let go.
bool PropertiesForm::HandleEvent(int event, void* data) {
    // Noted before the event is handled, since handling it may move the focus. Only a slider that
    // had the focus and lost it is told of the end.
    auto* const held = dynamic_cast<SelectorControl*>(GetFocusControl());
    const bool handled = Form::HandleEvent(event, data);
    ControlEventData ended;
    if (held && !held->HasFocus()) held->Notify(kEditEnded, &ended);
    return handled;
}

static bool Binds(const ControlEventHandler& binding, int32_t id) {
    return binding.hear && std::ranges::count(binding.controls, id) > 0;
}

bool PropertiesForm::Hears(int32_t id) const {
    return std::ranges::any_of(mBindings, [id](const ControlEventHandler& binding) { return Binds(binding, id); });
}

void PropertiesForm::Bind(ControlEventHandler binding) {
    for (const int32_t id : binding.controls) {
        Control& control = Get(id);
        // The dispatcher goes through all bindings itself, so a control that several of them hear
        // needs it as listener only once. Hears must be asked before this binding joins the list.
        if (binding.hear && !Hears(id)) control.AddListener(&mDispatcher);
    }
    mBindings.push_back(std::move(binding));
}

// Sends the events of these controls to the page's own OnControlEvent, for what no ready-made
// binding covers.
void PropertiesForm::Listen(const std::vector<int32_t>& ids) {
    Bind({ids, {}, [](PropertiesForm& page, int32_t id, int32_t event, void* data) {
              page.OnControlEvent(id, event, data);
          }});
}

bool PropertiesForm::Dispatcher::OnControlEvent(int32_t id, int32_t event, void* data) {
    if (event == kTypingUndone && page.mpTarget) {  // the field forgets it when it is left, but Redo has it
        TEnsemble& ensemble = *page.mpTarget->mpEnsemble;
        // The typed value is made a step as if it had been entered, and taken back at once, so
        // Redo can bring it. If the number of the last step hasn't changed, no step was made, and
        // Undo would take back an earlier one.
        const int32_t last = ensemble.mCommandManager->GetLastNumber();
        OnControlEvent(id, kChanged, data);
        if (ensemble.CanUndo() && ensemble.mCommandManager->GetLastNumber() != last) ensemble.Undo();
        return true;
    }
    try {
        // The target is asked for at each binding, because the one before may have taken it away.
        for (const ControlEventHandler& binding : page.mBindings)
            if (page.HasTarget() && Binds(binding, id)) binding.hear(page, id, event, data);
    } catch (const BaseException&) {  // the history has told of it
        page.RefreshAll();
    } catch (const std::logic_error& error) {
        ShowMessageBox(error.what());
        page.RefreshAll();
    }
    return event == kChanged;
}

void PropertiesForm::ReportMissingControl(int32_t id) const {
    const std::string text = "Form " + std::to_string(GetResourceId()) + " lacks control " + std::to_string(id) + ".";
    FatalError(__FILE__, __LINE__, text.c_str());
}

// ---- Showing

std::vector<PropertiesForm*> PropertiesForm::GetSubPages() const {
    std::vector<PropertiesForm*> pages;
    for (Control* control : GetControls())
        if (const auto* holder = dynamic_cast<SubFormControl*>(control))
            if (auto* page = dynamic_cast<PropertiesForm*>(holder->GetSubForm())) pages.push_back(page);
    return pages;
}

void PropertiesForm::SetTarget(TSModul* module, int32_t selector) {
    if (mpTarget && module != mpTarget) {  // what is half typed was meant for the other one
        // Page and sub-pages lose their target before the edits end, so the dispatcher drops the
        // events that this causes and no half typed value reaches either module.
        for (PropertiesForm* page : GetSubPages()) page->SetTarget(nullptr);
        mpTarget = nullptr;
        if (mHost) mHost->EndEditsIn(this);
    }
    mpTarget = module;
    // 0 keeps the panel chosen before.
    if (selector != 0) mSelector = selector;
    RefreshAll();
}

void PropertiesForm::RefreshAll() {
    if (!HasTarget()) return;
    // SetTarget refreshes each sub-page in turn, and down to its own sub-pages. With the same
    // module it ends no edits. A page with a target other than a module hands on null and skips
    // its updates.
    for (PropertiesForm* page : GetSubPages()) page->SetTarget(mpTarget, mSelector);
    for (const ControlEventHandler& binding : mBindings)
        if (mpTarget && binding.update) binding.update(*this);
    Refresh();
}

void PropertiesForm::ShowControls(const std::vector<int32_t>& ids, bool show) {
    for (const int32_t id : ids) {
        Control& control = Get(id);
        // A control that is already as wanted keeps its enabled state, so a refresh doesn't enable
        // what EnableIf has disabled.
        if (control.IsVisible() == show) continue;
        control.SetEnabled(show);
        control.SetVisible(show);
        InvalidateAll();
    }
}

// ---- Editing

std::pair<double, double> PropertiesForm::Read(const Setting& setting) const {
    const int32_t panels = setting.bothPanels ? kBothPanels : mSelector;
    // Panel 1 gives its value twice and so does panel 2; otherwise the pair is panel 1, then panel
    // 2. Two different values thus mean that both panels are meant and disagree.
    return {setting.get(*mpTarget, panels == 2 ? 2 : 1), setting.get(*mpTarget, panels == 1 ? 1 : 2)};
}

CommandManager& PropertiesForm::GetHistory() const { return *mpTarget->mpEnsemble->mCommandManager; }

void PropertiesForm::Execute(BaseCommand* command) { GetHistory().Execute(command); }

void PropertiesForm::Change(const Setting& setting, double value) {
    const std::pair old = Read(setting);
    // Only when both panels have the value is there nothing to do. With 1 in A and 2 in B,
    // entering 1 goes on, as B must still change.
    if (old == std::pair(value, value)) return RefreshAll();
    CommandManager& history = GetHistory();
    std::unique_ptr<BaseCommand> command(setting.make(*mpTarget, mSelector, value));
    if (command && setting.setsOnly) {
        // Only the setter knows its limits: a value that it turns into the present one makes no step.
        {
            const EngineHold hold(*mpTarget->mpEnsemble);
            // Noted before the command runs, as Register wants the places from before the change.
            std::shared_ptr<DocumentPlaces> before = history.NotePlaces();
            history.Do(*command);
            history.mPendingUpdates |= command->mUpdateFlags;
            // If a setter stops at 10 and the value is 10 already, entering 12 reads back as 10:
            // the command is undone and deleted here. Otherwise the history takes it over.
            if (Read(setting) == old)
                history.Undo(*command);
            else
                history.Register(command.release(), std::move(before));
        }
        // Stands outside the braces so that the hold on the engine has ended before the updates
        // run.
        history.RunUpdates();
    } else if (command) {
        // A command that does more than set a value can't be judged by reading the setting back,
        // so it becomes a step in the ordinary way.
        history.Execute(command.release());
    }
    RefreshAll();
}

// ---- Around the page

ZA::UIA::WindowBase* PropertiesForm::GetWindow() const {
    // A page without a host has no window, and the answer is null.
    ManagerContainer* container = mHost ? mHost->GetManagerContainer() : nullptr;
    return container ? container->GetWindow() : nullptr;
}

PropertiesStackedForm* PropertiesForm::GetTab() const {
    FormContainer* host = mHost;
    while (host && !dynamic_cast<PropertiesStackedForm*>(host)) host = host->GetContainerHost();
    // The loop ends at a PropertiesStackedForm or at null, so the cast needs no further check.
    return static_cast<PropertiesStackedForm*>(host);
}

bool PropertiesForm::ChooseColour(uint32_t& colour) {
    // The page may get another module while the dialog is open. The answer is then false, so that
    // the colour doesn't go to the wrong one; the old pointer is only compared, as its module may
    // be gone.
    const TSModul* const module = mpTarget;
    return ZA::UIA::ChooseColour(GetWindow(), colour) && mpTarget == module;
}
