#pragma once

#include "views/properties/PropertiesStackedForm.h"

// The tab with what a module sends and receives: MIDI, OSC, automation and internal connections.
class PropertiesSendReceiveForm : public PropertiesStackedForm {
protected:
    int32_t GetPageForModule(const TSModul& module) const override;
};
