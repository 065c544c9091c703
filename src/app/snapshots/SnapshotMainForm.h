#pragma once

#include <atomic>
#include <optional>
#include <string>
#include <vector>

#include "app/HelperWindowForm.h"
#include "app/ToolWindow.h"
#include "tools/TNotified.h"

class SnapshotsListControl;
class TKalvoro;
namespace ZA::PVX {
class SwitchControl;
class TextEditControl;
struct SelectorEventData;
}  // namespace ZA::PVX
namespace ZA::UIA {
struct MouseButtonEventData;
}

// The snapshot window: the banks and snapshots of one instrument, and the morph between two of them.
class SnapshotMainForm : public HelperWindowForm, public ToolWindow, public TNotified {
public:
    static constexpr Kind kKind = kSnapshots;
    enum ControlId : int32_t {
        kInstrumentMenu = 39,
        kLinked = 10,
        kBankMenu = 28,
        kBankName = 30,
        kAppend = 2,
        kOverwrite = 4,
        kInsert = 5,
        kCompare = 14,
        kDefault = 3,
        kDelete = 6,
        kRandomize = 12,
        kRandomAmount = 22,
        kRandomMerge = 26,
        kSelectA = 13,
        kMorphTime = 37,
        kSelectB = 44,
        kNameA = 18,
        kNameB = 19,
        kEndA = 16,
        kMorph = 21,
        kEndB = 17,
        kList = 1,
    };
    // In the bank menu, below the banks with their numbers.
    enum BankCommand : int32_t {
        kNewBank = -1,
        kCloneBank = -2,
        kDeleteBank = -3,
        kRenumber = -4,
        kLoadBank = -5,
        kSaveBank = -6,
        kInitBank = -7
    };

    explicit SnapshotMainForm(TKalvoro& app) : mApp(app) {}
    ~SnapshotMainForm() override;

    // ---- The window and its instrument (SnapshotMainForm.cpp)
    void ShowWindow() override;  // where it was last
    bool OpenWindow(const WindowStateRecord& placement) override;
    void CloseWindow() override;
    void Initialize() override;

    TInstr* GetInstrument() const { return mpInstrument; }
    void SetInstrument(TInstr* instrument);  // null: the one that is shown, else the default one
    int32_t GetInstrumentId() const;         // of its module; -1 without one
    void SetInstrumentById(int32_t id);
    void OnInstrumentRemoved(const TInstr* instrument);

    bool IsOpen() const override { return IsWindowOpen(); }
    bool IsInSight() const override { return IsWindowInSight(); }
    void StoreLayout(WindowLayoutSet& layouts) const override;
    void ApplyLayout(const WindowLayoutSet& layouts) override;
    void OnProgramTick() override;
    void OnEnsembleClearing() override { Bind(nullptr); }
    void OnEnsembleOpened() override;
    void BringToTop() override;
    void OnFloatingChanged() override;
    void OnCurrentInstrumentChanged(TInstr* instrument) override;
    void OnModuleNameChanged(TSModul* module) override;

    // ---- What it shows (SnapshotMainFormRefresh.cpp). Parts are SnapshotWindowPart.
    static constexpr uint32_t kEverything = 0xFFFFFFFF;
    using Form::UpdateControls;  // only tells the controls of their place
    void UpdateControls(uint32_t parts);
    void MarkDirty(const TInstr* instrument, uint32_t parts);  // any thread; null: whichever it shows
    void ShowChanges();

    // ---- What the user does (SnapshotMainFormActions.cpp)
    bool HandleEvent(int event, void* data) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;

private:
    // A name is being typed into a row, for what one of the three switches does, or with kList to rename.
    struct Naming {
        ControlId store;
        int32_t row, slot;
        int32_t bank;  // the current one when it began
        bool showsOtherBank = false;
    };

    SnapshotsListControl& List() const;
    ZA::PVX::SwitchControl& Switch(ControlId id) const;
    ZA::PVX::TextEditControl& Text(ControlId id) const;
    std::vector<TInstr*> CollectInstruments() const;  // the root's first
    TInstr* FindDefaultInstrument() const;
    bool IsDocumentWhole() const;
    void Bind(TInstr* instrument);
    void OnInstrumentNotify() { MarkDirty(nullptr, kEverything); }

    void ClearControls();
    void TakeSelectedAsSource();
    void ShowInstruments();
    void ShowBanks();
    void ShowRows(const InstrSnapBank* bank);
    void ShowMorph();
    void SyncSelection();
    void UpdateSelectionButtons();

    bool OnKey(uint32_t key);
    bool OnListEvent(int32_t event, void* data);
    void OnCellPressed(int32_t row, int32_t column, uint32_t modifiers);
    void OnRowSelected(int32_t slot);
    void OnSettingChanged(int32_t controlId, void* data);
    void OnMorphMoved(const ZA::PVX::SelectorEventData& move);
    void RunBankCommand(int32_t command);
    void DeleteSelected();
    void StartPicking(bool forA);
    void GoToEnd(bool isA);
    void UpdateIf(bool changed);
    int32_t GetSelectedSlot() const;  // the first; 0 without one

    void StartNaming(ControlId store, int32_t slot, std::optional<std::string> name = {});
    bool OnClickWhileNaming(const ZA::UIA::MouseButtonEventData& click);
    bool MoveNaming(TPoint point);
    void EndNaming(bool commit);

    TKalvoro& mApp;
    std::atomic<TInstr*> mpInstrument{nullptr};
    std::atomic<uint32_t> mDirtyParts{0};
    int32_t mUpdateLock = 0;
    static constexpr int32_t kMorphTicks = 5;
    int32_t mMorphTicks = 0;        // so long the slider's next move belongs to the last one
    bool mIsNewInstrument = false;  // it hasn't been shown yet
    bool mShowsProtected = false;
    std::optional<Naming> mNaming;
    ZA::PVX::TextEditControl* mpNameEditor = nullptr;  // the list's, while it is open
};
