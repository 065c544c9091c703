// docs/modules.md is written from the catalogue: WRITE_DOCS=1 ./test ModuleList

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "model/catalogue/CatalogueTables.h"
#include "platform/Text.h"
#include "support/ProjectFiles.h"

static std::string AsMarkdown(std::string_view text) {
    std::string result;
    for (char letter : text) {
        if (std::string_view("|*_<[").find(letter) != std::string_view::npos) result += '\\';
        result += letter == '\n' || letter == '\r' ? ' ' : letter;
    }
    return platform::ToUtf8(result);
}

template <class Ports>
static void ListPorts(std::ostream& out, const char* side, const Ports& ports) {
    for (int32_t i = 0; i < ports.Count() + ports.mNumTemplates; ++i)
        out << "| " << side << " | " << AsMarkdown(ports[i].mLabel) << (i < ports.Count() ? "" : " ...") << " | "
            << AsMarkdown(ports[i].mHelp) << " |\n";
}

static std::string ListModules() {
    using namespace catalogue;
    const std::pair<const char*, std::span<const ModuleDescriptor>> groups[] = {
        {"Structure", kStructureTypes},
        {"Panel", kPanelTypes},
        {"MIDI", kMidiTypes},
        {"Math", kMathTypes},
        {"Signal path", kSignalPathTypes},
        {"Oscillators", kOscillatorTypes},
        {"Samplers", kSamplerTypes},
        {"Sequencers", kSequencerTypes},
        {"LFO and envelopes", kEnvelopeTypes},
        {"Filters", kFilterTypes},
        {"Delays", kDelayTypes},
        {"Audio modifiers", kAudioModifierTypes},
        {"Event processing", kEventProcessingTypes},
        {"Auxiliary", kAuxiliaryTypes}};
    std::ostringstream out;
    out << "# The modules\n\nWritten from the program's catalogue by `WRITE_DOCS=1 ./test ModuleList`. A port with "
           "\"...\" comes as often as it is\nneeded: hold Ctrl while you drop a wire on the module.\n";
    for (const auto& [title, types] : groups) {
        out << "\n## " << title << "\n";
        for (const ModuleDescriptor& type : types) {
            out << "\n### " << AsMarkdown(type.mTypeName ? type.mTypeName : type.mName) << "\n\n"
                << AsMarkdown(type.mInfo) << "\n";
            if (type.mInPorts.mEntries.size() + type.mOutPorts.mEntries.size())
                out << "\n| | port | |\n|---|---|---|\n";
            ListPorts(out, "in", type.mInPorts);
            ListPorts(out, "out", type.mOutPorts);
        }
    }
    return out.str();
}

TEST(ModuleList, IsWhatTheCatalogueSays) {
    const std::string list = ListModules(), file = SourceFile("docs/modules.md");
    if (std::getenv("WRITE_DOCS")) std::ofstream(file) << list;
    std::ostringstream stored;
    stored << std::ifstream(file).rdbuf();
    EXPECT_TRUE(stored.str() == list) << "docs/modules.md is stale: WRITE_DOCS=1 ./test ModuleList";
}
