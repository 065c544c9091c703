#pragma once

#include <map>
#include <optional>
#include <vector>

#include "model/Forward.h"

// What event inputs would hear if every gate that is open behind them closed now. Nothing real moves: the modules
// between are tried as copies. For one moment, and not on the audio thread, since that needs memory.
class GateRelease {
public:
    using Events = std::vector<std::optional<float>>;  // by voice, or one for all; empty: nothing is heard

    const Events& HeardBy(TInPort& input);
    const Events& SentBy(const TOutPort& output);

private:
    void Follow(const TSrcVar& receiver, Events& events);
    void Try(TSModul& module, const TOutPort& output, Events& events);

    std::map<const TOutPort*, Events> mSent;
};

bool IsGate(const TOutPort& output);  // it returns to 0 by itself, or when what holds it is let go
