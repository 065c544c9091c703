#pragma once

#include <string>

#include "model/graph/StructureProxy.h"

class WindowView;
namespace ZA::PVX {
class ScrollableForm;
}

// What a structure window shows: the inside of an instrument or a macro, or that of a core cell.
class StructureWindowView {
public:
    virtual ~StructureWindowView() = default;

    virtual WindowView& GetWindowView() = 0;
    virtual ZA::PVX::ScrollableForm& GetScrollableForm() = 0;

    virtual void SetStructure(const StructureProxy& structure) = 0;
    virtual void Detach() = 0;  // shows nothing any more
    virtual StructureProxy GetProxy() const = 0;
    virtual std::string GetTitle() const = 0;

    // A module outside core cells is selected now, so nothing inside them is.
    virtual void OnModuleSelected() {}

    // The tool bar's button sends Command::kToggleDebugMode to the form.
    virtual bool HasDebugMode() const { return false; }
    virtual bool IsInDebugMode() const { return false; }
};
