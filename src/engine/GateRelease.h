#pragma once

#include <map>
#include <optional>
#include <vector>

#include "model/Forward.h"

// What event inputs would hear if every gate that is open behind them closed now. Nothing real moves: the modules
// between are tried as copies. For one moment.
class GateRelease {
public:
    using Events = std::vector<std::optional<float>>;  // by voice, or one for all; empty: nothing is heard

    enum Which { kOpenGates, kEveryGate };  // closed ones as if they had been open

    explicit GateRelease(EventContext ctx, Which which = kOpenGates) : mContext(ctx), mWhich(which) {}
    const Events& HeardBy(TInPort& input);
    const Events& SentBy(const TOutPort& output);

private:
    void Follow(const TSrcVar& receiver, Events& events);
    void Try(TSModul& module, const TOutPort& output, Events& events);

    EventContext mContext;
    Which mWhich;
    std::map<const TOutPort*, Events> mSent;
};

bool IsGate(const TOutPort& output);  // it returns to 0 by itself, or when what holds it is let go
