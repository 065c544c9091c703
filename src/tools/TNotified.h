#pragma once

class TShared;

// A client that follows the changes of subjects (TShared).
class TNotified {
public:
    virtual ~TNotified() = default;

    // Ends this client's subscription; nothing when it has none there.
    virtual void Detach(TShared* subject);
};
