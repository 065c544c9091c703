/*
 * Shows one text in an edit field and writes back what is typed. GetCoreTexts decides the path: if
 * it yields an item, the text is a property of that item and changes go through
 * ChangeCoreProperty; if not, the module's own text is used through GetText, IsEditable and
 * SetText, which the info and label forms supply.
 */
#include "views/properties/PropertiesTextForms.h"

#include "model/catalogue/ModuleDescriptor.h"
#include "model/graph/K5XData.h"
#include "model/graph/SendTerminalCommands.h"
#include "model/instruments/TInstr.h"
#include "model/records/ModViewData.h"
#include "pvx/controls/TextEditControl.h"
#include "resources/FontIds.h"
#include "resources/PictureIds.h"
#include "views/base/SetLabelCmd.h"

using namespace ZA::PVX;

void PropertiesTextForm::SetTarget(TSModul* module, int32_t selector) {
    KXPropertiesForm::SetTarget(module, selector);
    // Refresh runs only with a target, so the old text is cleared and the field locked here.
    if (!HasTarget()) Show("", false);
}

ZA::SDI::PropertySet PropertiesTextForm::GetCoreTexts() const {
    return mpTarget && mpTarget->mpK5XData ? mpTarget->mpK5XData->GetProperties() : mCoreTarget;
}

std::string PropertiesTextForm::GetShownText() const {
    const ZA::SDI::PropertySet item = GetCoreTexts();
    if (!item) return mpTarget ? GetText(*mpTarget) : "";
    const ZA::SDI::Property property = FindProperty(item);
    return property ? property.GetString() : GetStandIn(item);
}

void PropertiesTextForm::Refresh() {
    const ZA::SDI::PropertySet item = GetCoreTexts();
    const ZA::SDI::Property property = FindProperty(item);
    Show(GetShownText(), item ? property && (mpTarget || !property.IsReadOnly()) : IsEditable(*mpTarget));
}

static void SetCoreText(const ZA::SDI::PropertySet& item, const ZA::SDI::Property& property, const std::string& text) {
    // The same text again must not count as a change.
    if (text != property.GetString()) ChangeCoreProperty(item, property, [&] { property.SetString(text); });
}

void PropertiesTextForm::Show(const std::string& text, bool editable) {
    TextEditControl& field = Get<TextEditControl>(mFieldId);
    field.SetReadOnly(!editable);
    field.SetBackgroundPicture(editable ? PictureId::kEntry : PictureId::kReading);
    field.SetFont(editable ? FontId::kNumber : FontId::kReading);
    field.UpdateText(text);
}

bool PropertiesTextForm::OnControlEvent(int32_t /*id*/, int32_t event, void* data) {
    if (event != kChanged) return false;
    const std::string text = static_cast<const TextEventData*>(data)->text;
    if (const ZA::SDI::PropertySet item = GetCoreTexts())
        SetCoreText(item, FindProperty(item), text);
    else if (text != GetText(*mpTarget))
        SetText(*mpTarget, text);
    Get<TextEditControl>(mFieldId).SetText(GetShownText());  // also where the typed one was refused
    return true;
}

bool PropertiesInfoForm::IsEditable(const TSModul& module) const {
    // A macro goes by its own lock, and one without structure data counts as unlocked. Other
    // modules go by their descriptor.
    if (!module.IsMacro()) return module.mpDescriptor->mInfoEditable;
    const ModViewWithStructureData* box = module.GetStructViewData();
    return !box || !box->mLocked;
}

bool PropertiesLabelForm::IsEditable(const TSModul& module) const {
    return !module.IsEnsembleRoot() && module.mpDescriptor->mLabelEditable;
}

void PropertiesLabelForm::SetText(TSModul& module, const std::string& text) {
    if (module.mType == ModuleType::kSend) {
        // Nothing is executed here, and OnControlEvent then puts the old name back in the field.
        if (text.empty() || text == "Off") return;  // a Receive's words for none
        const TInstr& instrument = *module.mpInstr;
        // A name already in use is exchanged for one from NewSendName. The Send's own present name
        // doesn't get here, since OnControlEvent drops unchanged text.
        const std::string name = instrument.FindSendByName(text) ? instrument.NewSendName(text) : text;
        return Execute(new RenameSendTerminalLabelCommand(&module, name.c_str()));
    }
    // A Constant takes only a number as its name.
    Change({[text](TSModul& named, int32_t) { return named.mName.Text() == text; },
            [text](TSModul& named, int32_t, double) {
                // The setting's value is whether the name equals the text, and Change asks for
                // true, so an equal name makes no step.
                auto* command = new SetLabelCmd(&named, text.c_str());
                if (named.IsSampler() && named.mType != ModuleType::kSampleLookup)
                    command->mUpdateFlags |= BaseCommand::kUpdateMapEditor;
                return command;
            },
            true},
           true);
}
