/*
 * Builds the records that tie controls to settings of a module. For a setting, `update` reads the
 * values of both panels from the page and puts them into the control, while `hear` turns the
 * control's event into a value for PropertiesForm::Change, which also refreshes the page. The
 * functions capture only numbers, settings and choices and get the page with each call, so they
 * work on whatever module it shows then. ShowIf and EnableIf have only the first half, BindButton
 * only the second.
 */
#include "views/properties/ControlEventHandler.h"

#include <algorithm>

#include "model/instruments/TEnsemble.h"
#include "pvx/controls/SelectorControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "uia/Events.h"
#include "views/properties/PropertiesForm.h"

using namespace ZA::PVX;

static constexpr int32_t kMixedSwitch = 2;

// What the field can show of a value: with a range of 0 to 10, a setting of 12 becomes 10. The
// result takes the way through ControlValue too, so it can be compared with the value of an event.
static ControlValue ToFieldValue(const ValueEditControl& field, double value) {
    const double limited = std::clamp(value, field.GetMinimum().AsDouble(), field.GetMaximum().AsDouble());
    return ControlValue::FromDouble(limited);
}

ControlEventHandler BindField(int32_t id, Setting setting) {
    const auto update = [=](PropertiesForm& page) {
        ValueEditControl& field = page.Get<ValueEditControl>(id);
        // A refresh can come while the user types; setting the value then would overwrite the
        // unfinished text.
        if (field.IsEditing()) return;
        const auto [first, second] = page.Read(setting);
        field.SetValue(ControlValue::FromDouble(first));
        if (first != second) field.SetText("?");
    };
    const auto hear = [=](PropertiesForm& page, int32_t, int32_t event, void* data) {
        if (event == kEditEnded) return page.RefreshAll();  // without a number the field shows panel A's
        const auto* change = static_cast<const ValueEventData*>(data);
        if (event != kChanged || !change->final) return;
        const double value = change->value.AsDouble();
        const double shown = ToFieldValue(page.Get<ValueEditControl>(id), page.Read(setting).first).AsDouble();
        // A mere click mustn't alter the setting. If the module has 12 and the field ends at 10,
        // the click brings 10, which equals `shown`, and the module keeps its 12. The same holds
        // for a "?", where the click would give panel B the value of A. A 10 that is typed goes
        // through.
        const bool onlyClicked = change->event == ZA::UIA::kMouseButton && value == shown;
        if (onlyClicked) return page.RefreshAll();
        page.Change(setting, value);
    };
    return {{id}, update, hear, true};
}

// The history gets the place where the handle is let go.
ControlEventHandler BindSlider(int32_t id, Setting setting) {
    const auto update = [=](PropertiesForm& page) {
        page.Get<SelectorControl>(id).SetValue(static_cast<float>(page.Read(setting).first));
    };
    const auto hear = [=](PropertiesForm& page, int32_t, int32_t event, void*) {
        const SelectorControl& slider = page.Get<SelectorControl>(id);
        // While the slider has the focus its changes are passed over, and the one step comes with
        // the kEditEnded that PropertiesForm::HandleEvent sends. A change without the focus has no
        // such end and counts at once.
        if (event == kEditEnded || (event == kChanged && !slider.HasFocus())) page.Change(setting, slider.GetValue());
    };
    return {{id}, update, hear, true};
}

ControlEventHandler BindSwitch(int32_t id, Setting setting, double on, double off) {
    const auto update = [=](PropertiesForm& page) {
        const auto [first, second] = page.Read(setting);
        // With the usual 1 and 0 every value but 0 is on, so 2 is on as well. With another pair,
        // such as 5 and 3, only exactly 5 is on and 4 shows as off.
        const auto isOn = [=](double value) { return on == 1 && off == 0 ? value != 0 : value == on; };
        page.Get<SwitchControl>(id).SetValue(isOn(first) != isOn(second) ? kMixedSwitch : isOn(first));
    };
    const auto hear = [=](PropertiesForm& page, int32_t, int32_t event, void* data) {
        if (event == kChanged) page.Change(setting, static_cast<const SwitchEventData*>(data)->value ? on : off);
    };
    return {{id}, update, hear, true};
}

ControlEventHandler BindRadios(std::vector<RadioChoice> choices, Setting setting) {
    const auto update = [=](PropertiesForm& page) {
        const auto [first, second] = page.Read(setting);
        for (const RadioChoice& choice : choices) {
            // With panel A at 1 and B at 2, the buttons for 1 and 2 both show the mixed picture
            // and the others are off.
            const bool isFirst = choice.value == first, isSecond = choice.value == second;
            page.Get<SwitchControl>(choice.id).SetValue(isFirst != isSecond ? kMixedSwitch : isFirst);
        }
    };
    const auto hear = [=](PropertiesForm& page, int32_t id, int32_t event, void*) {
        // The search can't fail: the page passes on only events of the binding's controls, and
        // these are the ids of the same choices.
        if (event == kChanged) page.Change(setting, std::ranges::find(choices, id, &RadioChoice::id)->value);
    };
    std::vector<int32_t> ids;
    for (const RadioChoice& choice : choices) ids.push_back(choice.id);
    return {ids, update, hear, true};
}

ControlEventHandler BindMenu(int32_t id, Setting setting, std::string items, std::vector<double> values) {
    // Items beyond the end of `values` stand for their own index: with the values 10 and 20, item
    // 1 means 20 and item 2 means 2.
    const auto valueAt = [values](int32_t index) { return index < std::ssize(values) ? values[index] : index; };
    const auto update = [=](PropertiesForm& page) {
        ButtonMenuControl& button = page.Get<ButtonMenuControl>(id);
        // Runs only while the menu is empty, so later refreshes don't set the items again.
        if (!items.empty() && button.GetMenu().GetItemCount() == 0) button.SetMenuItems(items);
        const auto [first, second] = page.Read(setting);
        // Searches from the last item down, so of two items with the same value the later one is
        // selected. Differing panels start at -1, which is also where a value without an item
        // ends; the text is then cleared.
        int32_t index = first == second ? button.GetMenu().GetItemCount() - 1 : -1;
        while (index >= 0 && valueAt(index) != first) --index;
        button.SetSelectedIndex(index);
        if (index < 0) button.SetText("");
    };
    const auto hear = [=](PropertiesForm& page, int32_t, int32_t event, void* data) {
        if (event == kChanged) page.Change(setting, valueAt(static_cast<const SwitchEventData*>(data)->value));
    };
    return {{id}, update, hear, true};
}

void MarkChangedOutsideHistory(TSModul& module) { module.mpEnsemble->MarkChanged(); }

// Changes the flag alone; the binding updates and hears as before.
ControlEventHandler WithoutUndo(ControlEventHandler binding) {
    binding.alwaysEdits = false;
    return binding;
}

ControlEventHandler BindButton(int32_t id, std::function<void(PropertiesForm&)> act) {
    return {{id}, {}, [act](PropertiesForm& page, int32_t, int32_t event, void*) {
                if (event != kChanged) return;
                act(page);
                // What `act` does need not pass through Change, so the refresh is made here. It
                // does nothing if the page has lost its target.
                page.RefreshAll();
            }};
}

ControlEventHandler ShowIf(std::vector<int32_t> ids, std::function<bool(TSModul&)> condition) {
    return {ids, [=](PropertiesForm& page) { page.ShowControls(ids, condition(*page.GetTarget())); }};
}

ControlEventHandler EnableIf(std::vector<int32_t> ids, std::function<bool(TSModul&)> condition) {
    return {ids, [=](PropertiesForm& page) {
                for (const int32_t id : ids) page.Get(id).SetEnabled(condition(*page.GetTarget()));
            }};
}
