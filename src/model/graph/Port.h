#pragma once

#include "model/Forward.h"
#include "model/graph/PointerArray.h"
#include "tools/TStr.h"

// What inputs and outputs have in common.
class Port {
public:
    static constexpr int32_t kMuted = 1, kDefaultLabel = 2, kDefaultInfo = 4;  // flags; each side adds its own

    explicit Port(TSModul* module);
    virtual ~Port();
    Port(const Port&) = delete;
    Port& operator=(const Port&) = delete;

    TSModul* mpModule;
    TSModul* mpInnerTerminal = nullptr;                            // that continues it inside a macro or instrument
    PointerArray<FeedingWireConnection>* mpFeedingList = nullptr;  // none at modules that pass signals through
    int32_t mKind = kMonoAudio;
    TStr mLabel, mInfo;
    int32_t mFlags = 0;
    int32_t mVisiting = 0;

    bool IsEvent() const { return mKind & 2; }
    bool IsMono() const;
    // An adaptive port carries audio or events: as its leader does, a module that turns all of them at once, or as its
    // own wire does.
    bool IsAdaptive() const;
    TSModul* GetLeader() const;
    bool IsInEventMode() const;
    bool IsInAudioMode() const;
    void SetLabel(const TStr& text);
    void SetInfo(const TStr& text);
    void Mute();
    void Unmute();
    void MakeMono();
    void MakePoly();

private:
    virtual void RebindWires() = 0;
    virtual const PDefinition* FindDefinition() const = 0;
    TSModul* GetTerminal() const;  // that is muted and made mono together with the port
};
