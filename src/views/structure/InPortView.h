#pragma once

#include "views/structure/PortView.h"

class InPortView : public PortView {
public:
    InPortView(ModView& box, TInPort& input);
    InPortView(ModView& box, const IPDefinition& definition);  // a placeholder

    TStr GetLabel() const override;
    bool Accepts(const PortView& dragged) const override;

protected:
    int32_t GetMarkerFrame() const override;
    TStr GetInfo() const override;
    bool HasCatalogueLabel() const override;

private:
    const InputPortEntry* mpEntry;  // of its definition
};
