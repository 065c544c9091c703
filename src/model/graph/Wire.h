#pragma once

#include "model/Forward.h"
#include "model/graph/PointerArray.h"
#include "model/instruments/BaseCommand.h"

// Joins an output to an input of the same structure.
class Wire {
public:
    Wire(TInPort* destination, TOutPort* source);
    ~Wire();

    bool Link(int32_t index);  // false when the output is full
    void MarkFeedingForRebind();
    TOutPort* GetFirstFeedingOutput() const;
    void SetHighlight(bool on);
    void CreateView(StructView* window);
    void ShowView();
    void DestroyView();
    void ClearView();
    void RefreshView();

    TInPort* mpDest;
    TOutPort* mpSource;
    PointerArray<FeedingWireConnection> mpFeedingList;  // the connections whose path runs through it
    WireView* mpView = nullptr;
    uint8_t mHighlighted = 0;

    class WireCreateCommand : public BaseCommand {
    public:
        explicit WireCreateCommand(Wire* wire);
        void Do() override;
        void Undo() override;
        void Discard() override;

    protected:
        TInPort* mpIn;
        TOutPort* mpOut;
        Wire* mpWire;
        bool mOwnsWire = true;
        int32_t mIndex = -1;  // among the output's wires
    };
    class WireDeleteCommand : public WireCreateCommand {
    public:
        explicit WireDeleteCommand(Wire* wire);
        void Do() override;
        void Undo() override;
    };
};

bool HasRoomForWire(const TOutPort& output);  // tells the user when there is none

// Takes the wire out; unless keepBlock, a growing module drops the port block that it leaves unused.
void RemoveWire(TInPort* input, TOutPort* output, bool undo, bool keepBlock);
