#pragma once

#include <functional>
#include <string>
#include <vector>

#include "model/Forward.h"

namespace ZA::PVX {
class PopupMenu;
}

// What the menus "In" and "Out" above an instrument offer: the wires of its ports, its MIDI channels, and the
// instruments that it exchanges MIDI with. Marked entries are connected; choosing one changes that.
class HeaderConnections {
public:
    using Menu = ZA::PVX::PopupMenu;

    explicit HeaderConnections(TSModul* module) : mpModule(module) {}

    void BuildInMenu(Menu& menu);
    void BuildOutMenu(Menu& menu);
    void Choose(intptr_t id);  // of an item

private:
    struct End {
        std::string label;
        TInPort* input;
        TOutPort* output;
    };
    using Ends = std::vector<End>;

    bool IsVoiceSlave() const;
    static Ends CollectSources(const TSModul* structure);
    static Ends CollectDestinations(const TSModul* structure);
    void Append(Menu& menu, const std::string& text, bool isConnected, std::function<void()> choice);
    static Menu& AppendSubmenu(Menu& menu, const std::string& text);
    void AppendInput(Menu& menu, const std::string& text, TInPort* input, const Ends& sources);
    void AppendOutput(Menu& menu, const std::string& text, TOutPort* output, const Ends& destinations);
    void AppendChannels(Menu& menu, int32_t current, bool hasOmni, const std::function<void(int32_t)>& choose);
    void AppendInstruments(Menu& menu, bool isSource);

    void ToggleWire(TInPort* input, TOutPort* output);
    void ToggleInternal(TSrcVar* sender, TSrcVar* receiver, bool isConnected);
    void SetReceiveChannel(int32_t channel);  // 0 off, -1 all
    void SetSendChannel(int32_t channel);     // 0 off

    TSModul* mpModule;
    std::vector<std::function<void()>> mChoices;
};
