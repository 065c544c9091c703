/*
 * Builds the bindings that let a properties page list, delete, learn and choose a module's links.
 * Internal links come from the module's X and Y parameters, while OSC links and the learning state
 * live in the ensemble's TEnsCom, which the bindings share. Each binding pairs an update, which
 * fills the controls from the model, with a handler that turns events into changes. Rows carry no
 * pointers: an internal link is found again by its index in a freshly built list, so the order of
 * that list must stay the same between filling and using it.
 */
#include "views/properties/connections/LinkBindings.h"

#include <algorithm>

#include "engine/EngineHold.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/OscLinkCommands.h"
#include "model/instruments/TEnsCom.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/SrcVarConnection.h"
#include "model/parameters/TSrcVar.h"
#include "osc/TOSCPortManager.h"
#include "pvx/controls/LabelControl.h"
#include "views/lists/FixColumnListControl.h"
#include "views/properties/PropertiesForm.h"
#include "views/properties/subpages/SharedSettings.h"

using namespace ZA::PVX;
using Link = ConnectionEntryList::Entry;

// The ensemble and its mEnsCom must exist; neither is tested. The result can be changed even
// though the module is const.
static TEnsCom& LinksOf(const TSModul& module) { return *module.mpEnsemble->mEnsCom; }

// The ensemble may have no OSC manager, which counts as not running.
static bool RunsOsc(const TSModul& module) {
    const TOSCPortManager* const manager = module.mpEnsemble->mOscManager;
    return manager && manager->IsRunning();
}

// ---- The list. The data of an internal link's row is its index among these.

static std::vector<Link> ListInternalLinks(const TSModul& module) {
    // Collects the links in which the module sends before those in which it receives, with X ahead
    // of Y in each half. The row data are positions in this result, so a change of order here
    // affects describing and deleting too.
    ConnectionEntryList links;
    for (const bool senderSide : {true, false})
        for (const TSrcVar* parameter : {module.mpParamX, module.mpParamY})
            if (parameter) parameter->ListConnections(links, senderSide);
    return links.entries;
}

// A label ending in "To" marks a link that leaves this module, so the partner is the receiver;
// otherwise it is the sender.
static const TSrcVar& GetPartner(const Link& link) {
    return link.label.ends_with("To") ? *link.receiver : *link.sender;
}

// An XY module has two parameters, so its name gets the axis added, as in "Pad X" or "Pad Y".
// Other modules show just their name.
static std::string NameParameter(const TSrcVar& parameter) {
    const TSModul& module = *parameter.module;
    const std::string name = module.mName.Text();
    if (module.mType != ModuleType::kXY) return name;
    return name + (&parameter == module.mpParamY ? " Y" : " X");
}

// Walks up the parents and puts each name in front, stopping below the ensemble: Cutoff in Filter
// in Synth gives "Synth : Filter : Cutoff".
static std::string NameWithPath(const TSModul& module) {
    std::string path = module.mName.Text();
    for (const TSModul* above = module.mpParent; above && !above->IsEnsembleRoot(); above = above->mpParent)
        path = above->mName.Text() + (" : " + path);
    return path;
}

// The partner column takes the width that the kind column and 15 spare pixels leave: a list 300
// wide gives it 231. Stretching is set up just for lists of the type that supports it.
static void SetUpLinkList(ListControl2& list) {
    constexpr int32_t kKindWidth = 54, kPartnerColumn = 1, kBarRoom = 15;
    list.SetHeaderHidden(true);
    list.SetSelectionMode(ListControl2::kSeveralRows);
    list.SetScrollSelectionIntoView(true);
    if (auto* stretching = dynamic_cast<FixColumnListControl*>(&list)) stretching->SetStretchColumn(kPartnerColumn);
    list.SetColumn(0, "", kKindWidth);
    list.SetColumn(kPartnerColumn, "", list.GetRect().GetWidth() - kKindWidth - kBarRoom);
}

// With their partners' names.
static std::vector<std::pair<intptr_t, std::string>> GetSelectedLinks(const ListControl2& list) {
    // The name is kept beside the data because OSC rows of one kind share the same data and differ
    // in their name alone.
    std::vector<std::pair<intptr_t, std::string>> selected;
    for (int32_t row = 0; row < list.GetRowCount(); ++row)
        if (list.IsRowSelected(row)) selected.emplace_back(list.GetRowData(row), list.GetCellText(row, 1));
    return selected;
}

// Rebuilds the rows while trying to keep the selection. Columns are set up on the first fill, when
// there are none yet.
static void FillLinkList(ListControl2& list, const TSModul& module, int32_t kinds) {
    if (list.GetColumnCount() == 0) SetUpLinkList(list);
    // The selection and the row count have to be taken before the rows are removed.
    const auto selected = GetSelectedLinks(list);
    const int32_t count = list.GetRowCount();
    list.RemoveAllRows();
    for (const Link& link : kinds& kInternalLinks ? ListInternalLinks(module) : std::vector<Link>()) {
        const int32_t row = list.InsertRow();
        // The list was just emptied and internal links go in first, so the row number equals the
        // link's index. Filling in OSC rows earlier would break that.
        list.SetRowData(row, row);
        list.SetCellText(row, 0, link.label);
        list.SetCellText(row, 1, NameParameter(GetPartner(link)));
    }
    if ((kinds & kOscLinks) && RunsOsc(module)) LinksOf(module).FillOscLinkList(&module, list);
    // Rows are selected again if the count is unchanged and both data and name match. After
    // deleting one of three links the counts differ, and the selection stays empty instead of
    // moving to another link.
    for (int32_t row = 0; row < count && list.GetRowCount() == count; ++row)
        if (std::ranges::count(selected, std::pair(list.GetRowData(row), list.GetCellText(row, 1))))
            list.SelectRow(row, true, false);
}

// Joins the partners' paths with commas. The range check passes over rows whose data is not an
// index of an internal link, so OSC rows add no text.
static std::string DescribeSelectedLinks(const ListControl2& list, const TSModul& module) {
    const std::vector<Link> links = ListInternalLinks(module);
    std::vector<intptr_t> selected;
    list.CollectSelectedRowData(selected);
    std::string text;
    for (const intptr_t index : selected)
        if (index >= 0 && index < std::ssize(links))
            text += (text.empty() ? "" : ", ") + NameWithPath(*GetPartner(links[index]).module);
    return text;
}

static void DeleteSelectedLinks(const ListControl2& list, TSModul& module) {
    // Links and selection are copied before anything is disconnected. The indices therefore stay
    // valid through the loop, although each removal changes the module's real connections.
    const std::vector<Link> links = ListInternalLinks(module);
    const auto selected = GetSelectedLinks(list);
    CommandManager& history = HistoryOf(module);
    RunGroup(history, "Delete Connection", [&] {
        for (const auto& [data, name] : selected) {
            // The two OSC markers are tested before the data is used as an index.
            if (data == TEnsCom::kOscSourceRow) {
                history.Execute(new DisconnectOscSourceCommand(&module, name));
            } else if (data == TEnsCom::kOscTargetRow) {
                // A target that can no longer be found by name is passed over, and the loop goes
                // on with the next row.
                if (OscTarget* target = LinksOf(module).FindOscTarget(name))
                    history.Execute(new DisconnectOscTargetCommand(&module, target));
            } else if (data < std::ssize(links)) {
                // The hold lasts until the end of this branch, so the engine is held while the two
                // parameters are taken apart and released before the next row.
                const EngineHold hold(*module.mpEnsemble);
                DisconnectParams(links[data].sender, links[data].receiver, true);
            }
        }
    });
}

// Refilling can change the selection, so the update writes the path label after the list. The
// handler rewrites it whenever a row is selected or deselected.
ControlEventHandler BindLinkList(int32_t list, int32_t deleteButton, int32_t pathLabel, int32_t kinds) {
    const auto update = [=](PropertiesForm& page) {
        ListControl2& rows = page.Get<ListControl2>(list);
        FillLinkList(rows, *page.GetTarget(), kinds);
        page.Get<LabelControl>(pathLabel).SetText(DescribeSelectedLinks(rows, *page.GetTarget()));
    };
    const auto hear = [=](PropertiesForm& page, int32_t id, int32_t event, void*) {
        const ListControl2& rows = page.Get<ListControl2>(list);
        if (id == deleteButton && event == kChanged) DeleteSelectedLinks(rows, *page.GetTarget());
        if (id == list && (event == kRowSelected || event == kRowDeselected))
            page.Get<LabelControl>(pathLabel).SetText(DescribeSelectedLinks(rows, *page.GetTarget()));
    };
    return {{list, deleteButton}, update, hear};
}

// ---- Learning

static void Learn(TSrcVar* parameter, bool asSource, const char* name) {
    TEnsCom& links = LinksOf(*parameter->module);
    // A connection is completed when the ensemble is already learning the opposite side: pressing
    // source while targets are learned joins this parameter to what was learned. Otherwise the
    // press starts or ends learning.
    if (links.learnMode == (asSource ? TEnsCom::kLearnTargets : TEnsCom::kLearnSources)) {
        links.ConnectLearned(parameter);
        return;
    }
    RunGroup(HistoryOf(*parameter->module), name, [&] {
        // A parameter learned in either role is taken out again, whichever of the two buttons was
        // pressed.
        if (links.IsLearnSource(parameter) || links.IsLearnTarget(parameter))
            links.RemoveLearning(parameter, true);
        else
            links.StartLearning(parameter, asSource, true);
    });
}

ControlEventHandler BindLearning(int32_t asSource, int32_t asTarget, TSrcVar* TSModul::*parameter, const char* name) {
    // A module without this parameter shows both switches off and disabled; the pointer is tested
    // before each use.
    const auto update = [=](PropertiesForm& page) {
        const TSrcVar* const own = page.GetTarget()->*parameter;
        const TEnsCom& links = LinksOf(*page.GetTarget());
        page.Get<SwitchControl>(asSource).SetValue(own && links.IsLearnSource(own));
        page.Get<SwitchControl>(asTarget).SetValue(own && links.IsLearnTarget(own));
        page.Get(asSource).SetEnabled(own && own->CanSend());
        page.Get(asTarget).SetEnabled(own && own->CanReceive());
    };
    const auto hear = [=](PropertiesForm& page, int32_t id, int32_t event, void*) {
        if (event != kChanged) return;
        Learn(page.GetTarget()->*parameter, id == asSource, name);
        // One press can change both switches and the link list, so the whole page is refreshed.
        page.RefreshAll();
    };
    return {{asSource, asTarget}, update, hear};
}

// ---- OSC

static ControlEventHandler BindOscMenu(int32_t id, const char* (*fill)(TSModul&, ButtonMenuControl&),
                                       void (*connect)(TSModul&, const std::string&)) {
    // `fill` appends the items and answers the text to show if there are none. While OSC is not
    // running it isn't called, so the emptied menu reads "disabled".
    const auto refill = [fill](TSModul& module, ButtonMenuControl& button) {
        button.GetMenu().RemoveAllItems();
        const char* const whenEmpty = RunsOsc(module) ? fill(module, button) : "disabled";
        const bool hasItems = button.GetMenu().GetItemCount() > 0;
        // The button needs items and must be visible to be enabled, so a hidden menu stays
        // disabled even when it has choices.
        button.SetEnabled(hasItems && button.IsVisible());
        button.SetText(hasItems ? "select" : whenEmpty);
    };
    return BindChoices(id, refill, [connect](TSModul& module, const MenuChoice& item) { connect(module, item.text); });
}

static const char* FillOscSources(TSModul& module, ButtonMenuControl& button) {
    constexpr int32_t kArgumentsOfMidi = 3;
    // Instruments are offered just the addresses whose connection has kind 3. Other modules get
    // their own address first, such as "/Fader" for a module named Fader, then the known ones; the
    // loop skips their own so that it isn't listed twice.
    const bool isInstrument = module.mType == ModuleType::kInstrument;
    const std::string own = std::string("/") + module.mName.Text();
    if (!isInstrument) button.GetMenu().AppendItem(own, -1);
    for (const auto& [address, connection] : LinksOf(module).oscAddressMap)
        if (isInstrument ? connection->mKind == kArgumentsOfMidi : address != own)
            button.GetMenu().AppendItem(address, -1);
    return "no OSC Source";
}

static void ConnectOscSource(TSModul& module, const std::string& address) {
    // Collects the sources that the module already has, so that choosing a connected address again
    // executes no command.
    std::vector<OscConnection*> sources;
    LinksOf(module).FindOscConnectionsOfModule(&module, sources);
    if (std::ranges::count(sources, address, &OscConnection::GetAddress) == 0)
        HistoryOf(module).Execute(new ConnectOscSourceCommand(&module, address));
}

static const char* FillOscTargets(TSModul& module, ButtonMenuControl& button) {
    LinksOf(module).FillOscTargetMenu(button);
    return "no Osc Target";
}

static void ConnectOscTarget(TSModul& module, const std::string& identifier) {
    // The lookup gives null for an identifier without a target, and nothing is connected then.
    OscTarget* const target = LinksOf(module).FindOscTarget(identifier);
    // The record is null as long as the parameter has no OSC targets, so it is tested before its
    // array is searched. mpParamX itself must exist.
    const OscTargetList* const linked = module.mpParamX->oscRecord;
    if (!target || (linked && std::count(linked->mTargets, linked->mTargets + linked->mCount, target) > 0)) return;
    HistoryOf(module).Execute(new ConnectOscTargetCommand(&module, target));
}

ControlEventHandler BindOscSources(int32_t menu) { return BindOscMenu(menu, FillOscSources, ConnectOscSource); }
ControlEventHandler BindOscTargets(int32_t menu) { return BindOscMenu(menu, FillOscTargets, ConnectOscTarget); }
