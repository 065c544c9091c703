#pragma once
#include "sde/StructureEditorForm.h"
#include "views/base/StructureWindowView.h"
#include "views/base/WindowView.h"

// The board as the content of a structure window: it ties the editor to a core cell and to the application.
class KXStructView : public WindowView, public StructureWindowView, public ZA::SDE::StructureEditorForm {
public:
    explicit KXStructView(void* window);  // as ViewHost::OpenStructure knows it

    // Of the window's content.
    ZA::PVX::Form* GetForm() override { return this; }
    WindowView& GetWindowView() override { return *this; }
    ZA::PVX::ScrollableForm& GetScrollableForm() override { return *this; }
    void SetStructure(const StructureProxy& proxy) override;
    void Detach() override;
    StructureProxy GetProxy() const override;
    std::string GetTitle() const override;
    void OnModuleSelected() override { DropSelection(); }
    bool HasDebugMode() const override { return true; }
    bool IsInDebugMode() const override { return StructureEditorForm::IsInDebugMode(); }

    // Of the board.
    void OpenStructure(const ZA::SDI::Structure& structure, bool inNewWindow) override;
    void UpdateTitle() override;
    void ShowProperties(const ZA::SDI::PropertySet& properties, bool focus) override;
    bool HintsEnabled() const override;
    bool IsEditable() const override;
    bool HandleEvent(int event, void* data) override;
    bool Notify(const ZA::SDI::AnyHandle& sender, int32_t cookie, int32_t id, const ZA::SDI::Message& data) override;

private:
    bool UpdateProgramItem(const ZA::UIA::MenuItemEventData& item) const;
    bool RunProgramCommand(int32_t command);

    void* const mpWindow;
    TSModul* mpCoreCell = nullptr;
};
