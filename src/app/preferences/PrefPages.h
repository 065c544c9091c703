/*
 * Declares the preference pages on a common base that holds the application and asks each page for
 * a Refresh. Events come in through ControlListener and are applied by the page that owns the
 * control. Two results outlast the event and are read after the dialog has closed: WantsOnTop and
 * HasLibraryChanged.
 */
#pragma once

#include "gp/FileName.h"
#include "pvx/base/ControlListener.h"
#include "pvx/forms/Form.h"

class TKalvoro;

// The three pages of the preferences. What is changed on them counts at once.
class PrefPage : public ZA::PVX::Form, public ZA::PVX::ControlListener {
public:
    // The page keeps a reference, so the application has to outlive it.
    explicit PrefPage(TKalvoro& app) : mApp(app) {}
    virtual void Refresh() = 0;

protected:
    TKalvoro& mApp;
};

// The usage limit is the one control that this page listens to; the system text is output.
class PrefCpuForm : public PrefPage {
public:
    enum ControlId : int32_t { kMaxUsage = 12, kSystemInfo = 1 };

    using PrefPage::PrefPage;

    void Refresh() override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
};

class PrefOptionsForm : public PrefPage {
public:
    // These numbers arrive as controlId in events and are used to look up the controls, so they
    // have to match the loaded form.
    enum ControlId : int32_t {
        kBackups = 8,
        kReloadLast = 2,
        kRestoreTools = 4,
        kOnTop = 17,
        kNoEventLoops = 9,
        kMuteCompilation = 19,
        kOldStartStop = 21,
        kUndos = 1,
        kKeyboardChannel = 25,
    };

    explicit PrefOptionsForm(TKalvoro& app);

    void Refresh() override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    bool WantsOnTop() const { return mOnTop; }  // for when the dialog has gone: it makes windows anew

private:
    // Starts as the application's state and then follows the switch, without being applied by the
    // page.
    bool mOnTop;
};

class PrefDirectoriesForm : public PrefPage {
public:
    // A button's id can't be computed from its field's: kFactory is 20 below its button, kImported
    // 18 and kEditor 15. The pairs stand in kDirectoryRows.
    enum ControlId : int32_t {
        kFactory = 12,
        kChooseFactory = 32,
        kUser = 13,
        kChooseUser = 33,
        kAudio = 14,
        kChooseAudio = 34,
        kImported = 18,
        kChooseImported = 36,
        kTables = 15,
        kChooseTables = 35,
        kEditor = 24,
        kChooseEditor = 39,
    };

    using PrefPage::PrefPage;

    void Refresh() override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    bool HasLibraryChanged() const { return mLibraryChanged; }

private:
    static ZA::GP::FileName GetPath(ControlId field);
    void SetPath(ControlId field, const ZA::GP::FileName& path);
    void TakeTyped(ControlId field, const std::string& text);
    void Choose(ControlId field, const char* title);

    // Once set it stays set, even if the folder is moved back.
    bool mLibraryChanged = false;
};
