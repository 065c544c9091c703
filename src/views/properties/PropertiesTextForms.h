/*
 * Divides the work of a text page between a base and two small subclasses. The base listens to one
 * edit field, shows the text and takes in what is typed; a subclass says where the text lies, in a
 * module and in a core item, and which command changes it. The field's id goes up through the
 * constructor, as BindAll and Show need it.
 */
#pragma once

#include "views/properties/KXPropertiesForm.h"

// A form with one text of the module, or of an item in a core structure. A core cell's texts are its structure's.
class PropertiesTextForm : public KXPropertiesForm {
public:
    void SetTarget(TSModul* module, int32_t selector = 0) override;

protected:
    explicit PropertiesTextForm(int32_t fieldId) : mFieldId(fieldId) {}

    // These three are asked only when there are no core texts, so they can rely on the module's
    // own data.
    virtual std::string GetText(const TSModul& module) const = 0;
    virtual bool IsEditable(const TSModul& module) const = 0;
    virtual void SetText(TSModul& module, const std::string& text) = 0;
    // Refresh calls this before it checks the item, so it must also accept a null one.
    virtual ZA::SDI::Property FindProperty(const ZA::SDI::PropertySet& item) const = 0;
    virtual std::string GetStandIn(const ZA::SDI::PropertySet& /*item*/) const { return {}; }  // without the property

private:
    std::string GetShownText() const;
    ZA::SDI::PropertySet GetCoreTexts() const;  // null for an ordinary module
    void BindAll() override { Listen({mFieldId}); }
    void Refresh() override;
    bool OnControlEvent(int32_t id, int32_t event, void* data) override;
    void Show(const std::string& text, bool editable);

    const int32_t mFieldId;
};

class PropertiesInfoForm : public PropertiesTextForm {
public:
    enum ControlId : int32_t { kText = 2 };
    PropertiesInfoForm() : PropertiesTextForm(kText) {}

private:
    std::string GetText(const TSModul& module) const override { return module.mInfo.Text(); }
    bool IsEditable(const TSModul& module) const override;
    void SetText(TSModul& module, const std::string& text) override { Execute(new SetInfoCmd(&module, text.c_str())); }
    ZA::SDI::Property FindProperty(const ZA::SDI::PropertySet& item) const override { return item.FindInfoProperty(); }
};

class PropertiesLabelForm : public PropertiesTextForm {
public:
    enum ControlId : int32_t { kText = 3 };
    PropertiesLabelForm() : PropertiesTextForm(kText) {}

private:
    std::string GetText(const TSModul& module) const override { return module.mName.Text(); }
    bool IsEditable(const TSModul& module) const override;
    void SetText(TSModul& module, const std::string& text) override;
    ZA::SDI::Property FindProperty(const ZA::SDI::PropertySet& item) const override { return item.FindNameProperty(); }
    // Shown for an item without a name property, and then the field is read-only.
    std::string GetStandIn(const ZA::SDI::PropertySet& item) const override { return item.GetDisplayName(); }
};
