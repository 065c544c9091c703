#pragma once

#include <memory>
#include <optional>

#include "app/HelperWindowForm.h"
#include "app/ToolWindow.h"
#include "app/browser/BrowserFavourites.h"
#include "app/browser/BrowserTreeControl.h"
#include "app/splitter/MoverSubForm.h"
#include "gp/FileName.h"
#include "gp/VolumeManager.h"
#include "pvx/forms/ManagerContainer.h"

class FixColumnListControl;
class PreviewPlayForm;
class TKalvoro;

// The browser: a tree of folders above, the documents of the chosen one below, and a player for sound files. It shows
// one page at a time: a folder of a library, or what the menu of favourites says, which may be the drives.
class BrowserForm final : public HelperWindowForm,
                          public ToolWindow,
                          public ZA::GP::VolumeManagerListener,
                          public ResizerHelper {
public:
    static constexpr Kind kKind = kBrowser;
    // A page has the id of the control that chooses it.
    enum ControlId : int32_t {
        kTree = 1,
        kList = 2,
        kFavourites = 3,
        kTreeFrame = 4,
        kListFrame = 5,
        kUserCoreMacros = 8,
        kPreview = 9,
        kUserInstruments = 10,
        kUserMacros = 11,
        kUserCoreCells = 12,
        kAddFavourite = 13,
        kRemoveFavourite = 14,
        kUp = 17,
        kUserEnsembles = 18,
        kFactoryEnsembles = 19,
        kSplitter = 20,
        kFactoryInstruments = 21,
        kFactoryMacros = 22,
        kFactoryCoreCells = 23,
        kFactoryCoreMacros = 24,
        kBack = 25,
        kForward = 26
    };

    // ---- The form (BrowserForm.cpp)
    static void Register();
    explicit BrowserForm(TKalvoro& app) : mApp(app) {}
    ~BrowserForm() override;

    void Initialize() override;
    bool HandleEvent(int event, void* data) override;
    bool OnControlEvent(int32_t controlId, int32_t event, void* data) override;
    void ArrangeControls(Size oldSize) override;
    void MoveTo(int32_t id, int32_t position) override;
    int32_t GetPosition(int32_t id) const override;

    // ---- Its window (BrowserFormWindow.cpp)
    void Show();  // where it was last, or brings it to the top
    void Refresh();
    void OnFloatingChanged() override;  // it leaves the main window or goes back into it

    bool OpenWindow(const WindowStateRecord& placement) override;
    void CloseWindow() override;
    void OnWindowDestroyed() override {}
    bool IsOpen() const override { return IsWindowOpen(); }
    bool IsInSight() const override { return IsWindowInSight(); }
    void StoreLayout(WindowLayoutSet& layouts) const override;
    void ApplyLayout(const WindowLayoutSet& layouts) override;
    void BringToTop() override;

    // ---- Pages and tree (BrowserFormTree.cpp)
    void OnVolumeEvent(int32_t event, const ZA::GP::DriveEntry& drive) override;

    // ---- The list (BrowserFormList.cpp)
    void OnProgramTick() override;

private:
    using Item = BrowserTreeControl::Item;

    void UpdateButtons();
    void ShowControl(int32_t id, bool shown);

    void DeleteWindow();

    void ListenToPages();
    void SelectPage(int32_t page);  // one that there isn't: the favourites
    void SetRoot(const std::string& label, const std::string& folder);
    void UpdateDrives();
    bool ShowsDrives() const { return mPage == kFavourites && mFavouritePath.empty(); }
    void PopulateFolder(Item* item);
    void GoTo(Item* item);   // nothing for null
    void Visit(Item* item);  // also records it
    void GoUp();
    bool OnTreeEvent(int32_t event, void* data);
    void RebuildFavouritesMenu();
    void OnFavouritesMenuEvent(int32_t event);
    void AddFavourite();
    void RemoveFavourite();
    std::vector<std::pair<std::string, std::string>> GetPathSettings() const;  // each root with its setting
    void LoadPlaces();
    void SavePlaces();

    void ShowItemContent(Item* item);  // null: nothing
    void FillDocumentList(const std::string& folder);
    void FillSnapshotList(const ZA::GP::FileName& file);
    void SortList(int32_t column, int32_t order);
    void StoreSortOrder(int32_t column);
    bool ListsDocuments() const { return mpCurrentItem && mpTree->GetData(mpCurrentItem).IsFolderLike(); }
    std::optional<ZA::GP::FileName> GetRowFile(int32_t row) const;  // none when it is gone
    bool OnListEvent(int32_t event, void* data);
    void ShowPreview(bool shown);
    void StartDrag();
    void OpenDocument(const ZA::GP::FileName& file);
    void OpenSnapshotFile(const ZA::GP::FileName& file);

    TKalvoro& mApp;
    std::unique_ptr<ZA::PVX::ManagerContainer> mContainer;  // the other side of mpWindow; outlives its system window
    BrowserTreeControl* mpTree = nullptr;                   // these three from the first opening on
    FixColumnListControl* mpList = nullptr;
    PreviewPlayForm* mpPreview = nullptr;

    int32_t mPage = kFactoryInstruments;
    float mSplitterShare = 0;  // of the height, where it was put last
    BrowserFavourites mFavourites;
    std::string mFavouritePath;         // of the one that the menu shows; empty for the drives
    Item* mpCurrentItem = nullptr;      // the selected one, whose content is listed
    int32_t mRowToPreview = -1;         // on the next tick: of a thousand rows selected at once only the last is opened
    std::optional<TPoint> mPressPoint;  // on a row, while a drag may follow
};
