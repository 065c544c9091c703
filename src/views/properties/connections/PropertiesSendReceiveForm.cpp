#include "views/properties/connections/PropertiesSendReceiveForm.h"

#include "resources/FormIds.h"

int32_t PropertiesSendReceiveForm::GetPageForModule(const TSModul& /*module*/) const { return FormId::kNoConnections; }
