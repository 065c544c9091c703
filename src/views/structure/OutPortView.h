/*
 * The output side of PortView: it answers whether a wire fits and picks the marker's frame.
 */
#pragma once

#include "views/structure/PortView.h"

class OutPortView : public PortView {
public:
    OutPortView(ModView& box, TOutPort& output);
    OutPortView(ModView& box, const OPDefinition& definition);  // a placeholder

    bool Accepts(const PortView& dragged) const override;

protected:
    int32_t GetMarkerFrame() const override;
};
