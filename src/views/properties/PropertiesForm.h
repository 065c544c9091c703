#pragma once

#include <utility>

#include "pvx/controls/Control.h"
#include "pvx/forms/Form.h"
#include "views/properties/ControlEventHandler.h"

class PropertiesStackedForm;

// A page of the properties window, or a part of one: a form that shows and edits one module. It gets the bindings of
// its row in the page table, and hands its module on to the sub-pages in it. Most pages need no class of their own.
class PropertiesForm : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    void Initialize() override;
    bool HandleEvent(int event, void* data) override;

    // The selector names the panels that are edited: 1, 2 or kBothPanels; 0 keeps them. Without a module the page
    // hears nothing and keeps what it shows.
    virtual void SetTarget(TSModul* module, int32_t selector = 0);
    TSModul* GetTarget() const { return mpTarget; }
    int32_t GetSelector() const { return mSelector; }
    void RefreshAll();  // never makes a command; the history asks for it after every step

    // Those of the two panels that are edited; twice the same when it is one.
    std::pair<double, double> Read(const Setting& setting) const;
    void Change(const Setting& setting, double value);  // no step when nothing changes
    void Execute(BaseCommand* command);
    CommandManager& GetHistory() const;

    // A control that the form lacks, or of another class, ends the program.
    template <class T = ZA::PVX::Control>
    T& Get(int32_t id) const {
        T* const control = GetControlAs<T>(id);
        if (!control) ReportMissingControl(id);
        return *control;
    }
    void ShowControls(const std::vector<int32_t>& ids, bool show);  // hidden ones are disabled too

    // The system's dialog. False when it is cancelled, or the window has lost its module meanwhile.
    bool ChooseColour(uint32_t& colour);
    ZA::UIA::WindowBase* GetWindow() const;
    PropertiesStackedForm* GetTab() const;  // null above the tabs

    const Bindings& GetBindings() const { return mBindings; }
    std::vector<PropertiesForm*> GetSubPages() const;

protected:
    // For pages with a class of their own.
    virtual void BindAll() {}  // once, when the controls are there
    virtual void Refresh() {}  // after the bindings, and only with a target
    bool OnControlEvent(int32_t /*id*/, int32_t /*event*/, void* /*data*/) override { return false; }
    virtual bool HasTarget() const { return mpTarget; }

    void Bind(ControlEventHandler binding);
    void Listen(const std::vector<int32_t>& ids);  // their events come to OnControlEvent while there is a target

    TSModul* mpTarget = nullptr;
    int32_t mSelector = kBothPanels;

private:
    struct Dispatcher : ControlListener {
        explicit Dispatcher(PropertiesForm& owner) : page(owner) {}
        bool OnControlEvent(int32_t id, int32_t event, void* data) override;
        PropertiesForm& page;
    };

    [[noreturn]] void ReportMissingControl(int32_t id) const;
    bool Hears(int32_t id) const;

    Bindings mBindings;
    Dispatcher mDispatcher{*this};
};
