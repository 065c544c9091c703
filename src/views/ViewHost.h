#pragma once

#include "model/Forward.h"

namespace ZA::PVX {
class ResourceManager;
}

// What views ask of the application beyond what the document asks of it (DocumentHost). The application derives from
// this and installs itself; until then, and in tests, the answer is "nothing". Commands that no answer knows stay grey.
class ViewHost {
public:
    // Where a module lands that is inserted from a menu or dropped.
    enum Placement : int32_t { kInStructure = 1, kOnPanel = 2 };

    virtual ~ViewHost() = default;

    virtual ZA::PVX::ResourceManager* GetResourceManager() { return nullptr; }  // pictures and fonts of every window

    // Inserting. Both answer whether the command was one of theirs.
    virtual bool InsertModule(int32_t /*command*/, TSModul* /*structure*/, int32_t /*placement*/) { return false; }
    virtual bool OpenLibraryEntry(int32_t /*command*/, TSModul* /*structure*/) { return false; }
    virtual TSModul* OpenIntoStructure(const ZA::GP::FileName& /*file*/, TSModul* /*structure*/,
                                       int32_t /*placement*/) {
        return nullptr;
    }

    virtual void OpenFile(const ZA::GP::FileName& /*ensemble*/) {}
    virtual void SaveModuleAs(TSModul* /*module*/) {}

    virtual void ToggleAutomaticLayout() {}
    virtual void ToggleMidiLearn() {}
    virtual bool AreHintsShown() const { return true; }
};

ViewHost& GetViewHost();
void SetViewHost(ViewHost* host);  // not owned; null: none
