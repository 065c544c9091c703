#pragma once

#include <string>
#include <vector>

#include "model/Forward.h"

namespace ZA::PVX {
class ResourceManager;
}
namespace ZA::SDI {
class PropertySet;
}
namespace ZA::UIA {
class Dialog;
}

// What views ask of the application beyond what the document asks of it (DocumentHost). The application derives from
// this and installs itself; until then, and in tests, the answer is "nothing". Commands that no answer knows stay grey.
class ViewHost {
public:
    // Where a module lands that is inserted from a menu or dropped.
    enum Placement : int32_t { kInStructure = 1, kOnPanel = 2 };

    virtual ~ViewHost() = default;

    virtual ZA::PVX::ResourceManager* GetResourceManager() = 0;  // pictures and fonts of every window

    // Inserting. Both answer whether the command was one of theirs.
    virtual bool InsertModule(int32_t command, TSModul* structure, int32_t placement) = 0;
    virtual bool OpenLibraryEntry(int32_t command, TSModul* structure, int32_t placement) = 0;
    virtual TSModul* OpenIntoStructure(const ZA::GP::FileName& file, TSModul* structure, int32_t placement) = 0;

    // Asks for the file; the command is kOpenInstrument, kOpenMacro or kOpenCoreCell.
    virtual void OpenFileIntoStructure(int32_t command, TSModul* structure, int32_t placement) = 0;

    // In the given structure window, in the first one when that is null, or in kNewStructureWindow. A structure that is
    // shown already comes to the front. False when it can't be shown.
    virtual bool OpenStructure(const StructureProxy& structure, void* window) = 0;
    virtual void ShowEnsemblePanel() = 0;

    virtual void OpenFile(const ZA::GP::FileName& ensemble) = 0;
    virtual void SaveModuleAs(TSModul* module) = 0;
    virtual void ImportFromAkaiDisk(TAudioFileMap& map) = 0;  // a sampler's; returns when the dialog is closed

    virtual void ToggleAutomaticLayout() = 0;
    virtual void ToggleMidiLearn() = 0;
    virtual void ToggleRelativeLoad() = 0;
    virtual bool AreHintsShown() const = 0;

    // How fast the ensemble runs, and by whose clock
    static constexpr int32_t kControlRates[] = {25, 50, 100, 200, 400, 800, 1600, 2400, 3200};
    virtual std::vector<int32_t> GetSampleRates() const = 0;
    virtual void SetRateFactor(int32_t index) = 0;  // among those
    virtual void SetControlRate(int32_t hz) = 0;
    virtual void ToggleExternalSync() = 0;

    // The ports that are switched on in the settings.
    struct MidiPort {
        std::string name;
        int32_t index;
    };
    virtual void GetMidiPortLists(std::vector<MidiPort>& inputs, std::vector<MidiPort>& outputs) const = 0;

    // Tool windows
    virtual void ShowProperties() = 0;
    virtual void ShowCoreItemProperties(const ZA::SDI::PropertySet& item, bool show) = 0;
    virtual void SetPropertiesFallbackControl(ZA::UIA::Dialog* dialog) = 0;  // closed when they lose their module
    virtual void NotifyPictureChanged(int32_t userPicture) = 0;              // to every view that may show it
    virtual void ShowMapEditor(TSModul* sampler) = 0;
    virtual void ToggleMapEditor() = 0;
    virtual void ShowSnapshots() = 0;
    virtual void ShowInstrumentInSnapshotWindow(TInstr* instrument, bool bringUp) = 0;
    virtual bool GetSnapshotWindowFollows() const = 0;
    virtual void ShowBrowser() = 0;
};

inline char gNoWindowYet;
inline void* const kNewStructureWindow = &gNoWindowYet;

ViewHost& GetViewHost();
void SetViewHost(ViewHost* host);  // not owned; null: none
