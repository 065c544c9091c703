/*
 * Picks the connection page from the module's type: several types share a page, an instrument's
 * page also depends on whether it is the ensemble root, and a type that isn't named gets the page
 * for no connections.
 */
#include "views/properties/connections/PropertiesSendReceiveForm.h"

#include "resources/FormIds.h"

int32_t PropertiesSendReceiveForm::GetPageForModule(const TSModul& module) const {
    switch (module.mType) {
        case ModuleType::kReceive:
        case ModuleType::kFader:
        case ModuleType::kButton:
        case ModuleType::kList:
        case ModuleType::kSwitch: return FormId::kConnectionsControl;
        case ModuleType::kOscSend:
        case ModuleType::kOscReceive:
        case ModuleType::kICSend:
        case ModuleType::kICReceive: return FormId::kConnectionsLink;
        case ModuleType::kXY: return FormId::kConnectionsXy;
        case ModuleType::kInstrument:
            return module.IsEnsembleRoot() ? FormId::kConnectionsEnsemble : FormId::kConnectionsInstrument;
        default: return FormId::kNoConnections;
    }
}
