/*
 * Chooses the form that shows a module's appearance, going by the kind of panel view in its
 * descriptor. A few kinds need a second look at the module itself, and whatever has no page of its
 * own gets the empty form.
 */
#include "views/properties/appearance/PropertiesAppearanceForm.h"

#include "model/catalogue/ModuleDescriptor.h"
#include "model/records/ModViewData.h"
#include "resources/FormIds.h"

// A module without structure view data counts as unlocked.
static bool IsLockedMacro(const TSModul& module) {
    const ModViewWithStructureData* box = module.GetStructViewData();
    return box && box->mLocked;
}

int32_t PropertiesAppearanceForm::GetPageForModule(const TSModul& module) const {
    // Modules without control data leave before the descriptor is read.
    if (!module.mpCtrlData) return FormId::kEmpty;
    switch (module.mpDescriptor->mPanelViewKind) {
        case kFaderView: return FormId::kLookKnob;
        case kButtonView: return FormId::kLookButton;
        case kSwitchView:
        case kSnapshotView: return FormId::kLookSwitch;
        case kLampView: return FormId::kLookLamp;
        case kRgbLampView: return FormId::kLookColourLamp;
        case kMeterView: return FormId::kLookMeter;
        // Scopes share the graph view with other modules but have a page of their own, so the
        // module type decides.
        case kGraphView: return module.mType == ModuleType::kScope ? FormId::kLookScope : FormId::kLookDisplay;
        case kXYView: return FormId::kLookXy;
        // A locked macro offers no appearance settings.
        case kMacroView: return IsLockedMacro(module) ? FormId::kEmpty : FormId::kLookMacro;
        case kInstrumentView: return module.IsEnsembleRoot() ? FormId::kLookEnsemble : FormId::kLookInstrument;
        case kTextView:
        case kMultiTextView: return FormId::kLookText;
        case kPictureView: return FormId::kLookPicture;
        case kEventTableView:
        case kAudioTableView: return FormId::kLookTable;
        case kTapeDeckView:
        case kSampleView: return FormId::kLookWave;
        case kCloudDelayView:
        case kICSendView: return FormId::kLookDisplay;
        case kListView:
        case kReceiveView: return FormId::kLookList;
        case kMouseAreaView: return FormId::kLookMouseArea;
        case kDisplayView: return FormId::kLookMultiDisplay;
        default: return FormId::kEmpty;
    }
}
