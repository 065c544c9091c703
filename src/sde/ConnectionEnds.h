#pragma once
#include "core/model/Handles.h"
#include "sde/Init_SDE.h"
#include "uia/DragDrop.h"
#include "uia/Events.h"

namespace ZA::SDE {

// A wire in the making: one pin, and later the one at its other end.
struct ConnectionEnds {
    SDI::InputPin input;
    SDI::OutputPin output;

    // What is missing here, from there.
    ConnectionEnds CompletedBy(const ConnectionEnds& other) const {
        return {input ? input : other.input, output ? output : other.output};
    }

    // Of the one pin.
    SDI::Module GetModule() const { return input ? input.GetModule() : output.GetModule(); }
    SD::SignalType GetSignalType() const { return input ? input.GetSignalType() : output.GetSignalType(); }
    std::string GetName() const { return input ? input.GetName() : output.GetName(); }
    int32_t GetIndex() const { return input ? input.GetIndex() : output.GetIndex(); }
};

struct ConnectionDragData : UIA::DragDropData {
    explicit ConnectionDragData(const ConnectionEnds& dragged) : ends(dragged) {}

    // Null when something else is dragged.
    static const ConnectionEnds* From(const UIA::DragEventData& drag) {
        return drag.type == GetConnectionDragType() ? &static_cast<ConnectionDragData*>(drag.payload)->ends : nullptr;
    }

    ConnectionEnds ends;
};

}  // namespace ZA::SDE
