#pragma once

#include "model/Forward.h"

struct WindowLayoutSet;

// What the controller tells each of its tool windows, open or not. A window's class derives from this beside its form
// or form manager, names its `static constexpr Kind kKind`, and is handed to TKalvoro::AddToolWindow. It lives from the
// start of the program until just before the ensemble goes.
class ToolWindow {
public:
    enum Kind : int32_t { kPlayer, kRecorder, kProperties, kMapEditor, kBrowser, kSnapshots, kNumKinds };

    virtual ~ToolWindow() = default;

    virtual bool IsOpen() const = 0;
    virtual bool IsInSight() const { return IsOpen(); }  // else its command shows it, even when it is open
    // Its own record of the set. Whether that is kept in the settings or in the ensemble is the controller's business.
    virtual void StoreLayout(WindowLayoutSet& layouts) const = 0;
    virtual void ApplyLayout(const WindowLayoutSet& layouts) = 0;  // opens or closes the window, as the record says

    virtual void BringToTop() {}  // of those that lie among the document windows, while it is open

    virtual void OnProgramTick() {}       // 25 times a second
    virtual void OnEnsembleClearing() {}  // all modules are about to go, and the root's instrument
    virtual void OnEnsembleOpened() {}    // a new or an opened one is complete
    virtual void OnFloatingChanged() {}   // TKalvoro::IsBrowserSnapOnTop
    virtual void OnModuleSelected(TSModul* /*module*/) {}
    virtual void OnCurrentInstrumentChanged(TInstr* /*instrument*/) {}  // may be null
    virtual void OnModuleNameChanged(TSModul* /*module*/) {}
    virtual void OnModuleDeleted(TSModul* /*module*/) {}  // with all that lies inside it
};
