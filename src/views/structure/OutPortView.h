#pragma once

#include "views/structure/PortView.h"

class OutPortView : public PortView {
public:
    OutPortView(ModView& box, TOutPort& output);
    OutPortView(ModView& box, const OPDefinition& definition);  // a placeholder

    TStr GetLabel() const override;
    bool Accepts(const PortView& dragged) const override;

protected:
    int32_t GetMarkerFrame() const override;
    TStr GetInfo() const override;
    bool HasCatalogueLabel() const override;

private:
    const OutputPortEntry* mpEntry;  // of its definition
};
