/*
 * Lets the user edit a table in a modal dialog, as a list of values, as a graph, or both side by
 * side. The form manager holds a working table, filled from the property in Build, and the list,
 * the resize form and the import all change that one object. A change of size or type goes through
 * TableChanged, an edited value only through RefreshGraphics. The property itself is touched only
 * in Apply, inside a transaction if there is a history. Build must come before the dialog runs,
 * since it loads the forms that the other methods look controls up in.
 */
#include "views/coretable/KXTableDialog.h"

#include <algorithm>
#include <cmath>

#include "core/bridge/UndoManager.h"
#include "dsp/waveform/Waveform.h"
#include "gp/Messages.h"
#include "model/DocumentHost.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/TextEditControl.h"
#include "resources/FormIds.h"
#include "views/FileKinds.h"
#include "views/ViewHost.h"
#include "views/coretable/KXTableResizeForm.h"
#include "views/coretable/KXValuesListControl.h"
#include "views/coretable/TableElements.h"
#include "views/coretable/TableImport.h"
#include "views/editors/WaveformControl.h"

using namespace ZA::PVX;

namespace {

// The table, scaled so that its largest value reaches the edge.
class TableWaveForm : public ZA::DSP::Waveform {
public:
    // Keeps a reference, so the table must outlive this object, and changed values show without
    // setting it again.
    explicit TableWaveForm(const ZA::SD::ArrayValue& table) : mTable(table) {}

    // Must run after each change of the values, before samples are drawn. For 2, -8 and 4 the
    // scale is 8, and the samples become 0.25, -1 and 0.5. An empty table or one of zeros gets
    // scale 1, which avoids a division by zero.
    void FindScale() {
        double largest = 0;
        for (int32_t i = 0; i < mTable.GetCount(); ++i) largest = std::max(largest, std::abs(GetFinite(i)));
        mScale = largest > 0 ? largest : 1;
    }
    float GetSample(uint32_t frame, int32_t /*channel*/) override {
        return static_cast<float>(GetFinite(static_cast<int32_t>(frame)) / mScale);
    }

private:
    // NaN and infinities count as 0. One infinite value would otherwise make the scale infinite
    // and press every finite sample down to 0.
    double GetFinite(int32_t index) const {
        const double value = GetTableElement(mTable, index);
        return std::isfinite(value) ? value : 0;
    }

    const ZA::SD::ArrayValue& mTable;
    double mScale = 1;
};

// The header, below it the values and the graph side by side, and the buttons.
class KXTableFormManager : public FormManager {
public:
    // These numbers must match the control ids in the loaded forms. Header and footer both use 1
    // and 2 for different buttons, so each has its own handler.
    enum HeaderControl : int32_t { kResize = 1, kImport = 2, kReadOut = 5, kShowValues = 10, kShowGraphics = 11 };
    enum FooterControl : int32_t { kOk = 1, kApply = 2, kCancel = 3 };
    enum ViewControl : int32_t { kGraph = 2, kValues = 3 };

    explicit KXTableFormManager(Dialog& dialog) : mDialog(dialog) {}
    // The forms are members and are destroyed before the base class is, so they must leave the
    // manager here, while they still exist.
    ~KXTableFormManager() override {
        ForgetKeyboard();
        RemoveAllForms();
    }

    void Build(const ZA::SDI::Property& property, ZA::SDE::UndoManager* history);
    void InvalidateForms(Form* form) override;

private:
    // Listens to the controls of its own form and passes the id of a changed one to the owner's
    // method given in act. Other events are left unhandled.
    struct ButtonsForm : Form, ControlListener {
        ButtonsForm(KXTableFormManager& owner, void (KXTableFormManager::*act)(int32_t)) : owner(owner), act(act) {}
        bool OnControlEvent(int32_t id, int32_t event, void* /*data*/) override {
            if (event == kChanged) (owner.*act)(id);
            return event == kChanged;
        }
        KXTableFormManager& owner;
        void (KXTableFormManager::*act)(int32_t);
    };
    // Links the list to the working table. An edited value leaves size and type alone, so only the
    // graph needs to follow.
    struct ValuesForm : Form, KXValuesListControl::Holder {
        explicit ValuesForm(KXTableFormManager& owner) : owner(owner) {}
        ZA::SD::ArrayValue* GetArrayValue() override { return &owner.mWorkTable; }
        void OnValueEdited() override { owner.RefreshGraphics(); }
        KXTableFormManager& owner;
    };

    KXWaveformControl& GetGraph() const { return *mGraphics.GetControlAs<KXWaveformControl>(kGraph); }
    void OnHeader(int32_t id);
    void OnFooter(int32_t id);
    bool AskAndImport();
    bool Apply();
    void ShowViews(bool values, bool graphics);
    void TableChanged();
    void RefreshGraphics();

    Dialog& mDialog;
    ZA::SDI::Property mProperty;
    ZA::SDE::UndoManager* mpHistory = nullptr;  // lives as long as the property
    ZA::SD::ArrayValue mWorkTable;
    // Refers to mWorkTable and is declared after it, so it is destroyed first.
    TableWaveForm mWaveform{mWorkTable};
    // Handed to each resize form by reference, so the last confirmed choice is offered again while
    // the dialog is open.
    bool mInitializeAll = true;
    ButtonsForm mHeader{*this, &KXTableFormManager::OnHeader}, mFooter{*this, &KXTableFormManager::OnFooter};
    ValuesForm mValues{*this};
    Form mGraphics;
};

// The forms must be loaded before their controls get listeners and before ShowViews reads their
// widths. The graph gets its waveform before TableChanged sets its length and zoom.
void KXTableFormManager::Build(const ZA::SDI::Property& property, ZA::SDE::UndoManager* history) {
    mProperty = property;
    mpHistory = history;
    mWorkTable = property.GetArray();
    LoadAndAddForm(&mHeader, FormId::kCoreTableHeader, true);
    LoadAndAddForm(&mValues, FormId::kCoreTableValues, true);
    LoadAndAddForm(&mGraphics, FormId::kCoreTableGraph, false);
    LoadAndAddForm(&mFooter, FormId::kCoreTableButtons, true);
    for (ButtonsForm* form : {&mHeader, &mFooter})
        for (Control* control : form->GetControls()) control->AddListener(form);
    GetGraph().SetWaveforms(&mWaveform, nullptr);
    ShowViews(true, false);
    TableChanged();
}

// ---- Arranging

void KXTableFormManager::InvalidateForms(Form* /*form*/) {
    // Passes null whichever form was given. The placing below is needed only if both views are on:
    // with values 150 wide and a header 40 high, the graph goes to (150, 40) and the footer below
    // the values. With one view the base class's placing stays.
    FormManager::InvalidateForms(nullptr);
    if (!mValues.IsActive() || !mGraphics.IsActive()) return;
    SetFormPosition(&mGraphics, {mValues.GetWidth(), mHeader.GetHeight()});
    SetFormPosition(&mFooter, {0, mHeader.GetHeight() + mValues.GetHeight()});
}

void KXTableFormManager::ShowViews(bool values, bool graphics) {
    // The graph keeps its width, and the values adapt. With narrow = 150 and wide = 400, values
    // alone get 400; with both views the values get 150, and header and footer 400 + 150 = 550.
    const int32_t narrow = mValues.GetMinimumSize().width, wide = mGraphics.GetWidth();
    SetFormActive(&mValues, values);
    SetFormActive(&mGraphics, graphics);
    SetFormSize(&mValues, graphics ? narrow : wide, mValues.GetHeight());
    for (Form* form : {&mHeader, &mFooter}) SetFormSize(form, wide + (values && graphics) * narrow, form->GetHeight());
    mDialog.FitSize(GetFormsExtent());  // its buttons stay on the screen
    // Sets the switches to what is really shown, whoever called.
    mHeader.GetControlAs<SwitchControl>(kShowValues)->SetValue(values);
    mHeader.GetControlAs<SwitchControl>(kShowGraphics)->SetValue(graphics);
}

// ---- Showing

void KXTableFormManager::TableChanged() {
    // For use after a change of size or type; it renews the read-out, the list and the graph. The
    // read-out says for example "1 Float" or "5 Ints".
    const ZA::SD::SignalType& type = mWorkTable.GetElementType();
    const char* word = type == ZA::SD::kIntegerSignal ? " Int" : type == ZA::SD::kDoubleSignal ? " Double" : " Float";
    const int32_t count = mWorkTable.GetCount();
    mHeader.GetControlAs<TextEditControl>(kReadOut)->UpdateText(std::to_string(count) + word + (count == 1 ? "" : "s"));
    mValues.GetControlAs<KXValuesListControl>(kValues)->Layout();
    mValues.InvalidateAll();
    GetGraph().SetZoom(static_cast<float>(count));  // its new length limits that to the whole table
    RefreshGraphics();
}

// The scale comes first, because each sample drawn afterwards is divided by it.
void KXTableFormManager::RefreshGraphics() {
    mWaveform.FindScale();
    GetGraph().SetLength(mWorkTable.GetCount(), false);
    GetGraph().SetVerticalZoomPosition(0);
    GetGraph().InvalidateSamples();
}

// ---- Buttons

void KXTableFormManager::OnHeader(int32_t id) {
    // An edit still open in the list is ended first, before the table under it can be resized or
    // replaced.
    EndEditsIn(&mValues);
    if (id == kResize) {
        KXTableResizeForm form(mWorkTable, mInitializeAll);
        form.Run(&mDialog);
        if (form.WasConfirmed()) TableChanged();
    } else if (id == kImport) {
        if (AskAndImport()) TableChanged();
    } else {
        // Each comparison flips only the view whose switch was pressed. With values on and
        // graphics off, kShowGraphics gives true != false and false != true, so both are on.
        ShowViews(mValues.IsActive() != (id == kShowValues), mGraphics.IsActive() != (id == kShowGraphics));
    }
}

// Imports only if a file was chosen, and is true only if the import succeeded too. The cast is to
// a reference, so a host that is no DocumentHost raises std::bad_cast.
bool KXTableFormManager::AskAndImport() {
    ZA::GP::FileName file;
    DocumentHost& app = dynamic_cast<DocumentHost&>(GetViewHost());
    return app.RunOpenFileDialog("Import Table Data", file, GetProgramFileGroup(kTableGroup)) &&
           ImportTable(file, mWorkTable, &mDialog);
}

void KXTableFormManager::OnFooter(int32_t id) {
    EndEditsIn(&mValues);
    // Cancel closes without calling Apply. OK closes only if Apply succeeds, so an empty table
    // keeps the dialog open, and kApply leaves it open in either case.
    if (id == kCancel || (Apply() && id == kOk)) mDialog.CloseOk();
}

// Without a property there is nothing to write, and true lets OK close the dialog. An empty table
// is refused before the transaction begins, so none is left open.
bool KXTableFormManager::Apply() {
    if (!mProperty) return true;
    if (mWorkTable.GetCount() < 1) {
        ShowMessageBox("A table needs at least one value.");
        return false;
    }
    if (mpHistory) mpHistory->BeginTransaction();
    mProperty.SetArray(mWorkTable);
    if (mpHistory) mpHistory->CommitTransaction("Change Table values");
    return true;
}

}  // namespace

// The manager receives a dialog whose base is still being built. Its constructor may therefore
// only store the reference; the real setup waits for Build.
KXTableDialog::KXTableDialog() : Dialog(nullptr, new KXTableFormManager(*this), true) {
    SetResourceManager(GetViewHost().GetResourceManager());
}

void KXTableDialog::Run(ZA::UIA::WindowBase* owner, const ZA::SDI::Property& property, ZA::SDE::UndoManager* history) {
    // The cast holds because the constructor installed this very manager.
    static_cast<KXTableFormManager*>(GetFormManager())->Build(property, history);
    RunModal(*this, "Core Table Configuration", owner);
}
