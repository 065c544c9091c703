#pragma once

#include "model/Forward.h"
#include "model/graph/PointerArray.h"
#include "model/instruments/BaseCommand.h"

// From a real output to a real input that it reaches through wires, macros, sends and switches.
class FeedingWireConnection {
public:
    enum Flags : int32_t { kMismatch = 2 };

    FeedingWireConnection(TOutPort* source, TInPort* target);

    void UpdateMismatchFlag();
    void MarkForRebind();
    void RegisterWithPath();
    void UnregisterFromPath();

    PointerArray<Wire> mPath;  // from source to target, while it is in use
    TInPort* mpTarget;
    TOutPort* mpSource;
    int32_t mFlags = 0;
    const int32_t mMadeAtReplay;  // of the ensemble
    int64_t mWiredAt = 0;         // as of outputs (TOutPort::mSpokenAt), at a Merge or Router

    class FeedingWireConnectionCreateCommand : public BaseCommand {
    public:
        explicit FeedingWireConnectionCreateCommand(FeedingWireConnection* connection);
        void Do() override;
        void Undo() override;
        void Discard() override;

    protected:
        void NoteEdit();

        FeedingWireConnection* mpConnection;
        bool mOwnsConnection = true;
    };
    class FeedingWireConnectionDeleteCommand : public FeedingWireConnectionCreateCommand {
    public:
        explicit FeedingWireConnectionDeleteCommand(FeedingWireConnection* connection);
        void Do() override;
        void Undo() override;
    };
};

void AddFeedingConnection(FeedingWireConnection* connection, CommandManager* manager, int32_t index);
void RemoveFeedingConnection(FeedingWireConnection* connection, CommandManager* manager);
void RemoveAllFeedingConnections(PointerArray<FeedingWireConnection>* list, CommandManager* manager);
