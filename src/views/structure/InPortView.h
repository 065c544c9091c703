/*
 * Declares an input port's view, built on a real port or on a definition alone.
 */
#pragma once

#include "views/structure/PortView.h"

class InPortView : public PortView {
public:
    InPortView(ModView& box, TInPort& input);
    InPortView(ModView& box, const IPDefinition& definition);  // a placeholder

    bool Accepts(const PortView& dragged) const override;

protected:
    int32_t GetMarkerFrame() const override;
};
