// How the ordinary controls look.

#include "resources/FormIds.h"
#include "views/properties/PageTable.h"

static const PageTable kPlainAppearancePages{{FormId::kLookButton}, {FormId::kLookDisplay}, {FormId::kLookScope}};
