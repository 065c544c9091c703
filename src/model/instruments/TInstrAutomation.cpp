/*
 * Gives the panel controls of an instrument numbers by which a host can reach them, and serves
 * reads, writes and name queries through these numbers. A number is kept in two places that have
 * to agree: as a key of mAutomationMap and as automationId in the parameter. Ids start at 1 while
 * a localId counts from 0, so lookups add 1. An XY control with a second parameter has two
 * entries, one for each axis. Renumbering walks the instrument's structure in one group of
 * commands and then notifies the host.
 */
#include <algorithm>
#include <cstdio>
#include <deque>

#include "model/DocumentHost.h"
#include "model/graph/TSModul.h"
#include "model/instruments/AutomationCommands.h"
#include "model/instruments/AutomationInfo.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"

namespace {

bool HasAutomation(const TSModul* module) { return module->IsPanelControl() && module->mpParamX; }

TSrcVar* Parameter(const TSModul* module, bool second) { return second ? module->mpParamY : module->mpParamX; }

bool HasSecond(const TSModul* module) { return module->mType == ModuleType::kXY && module->mpParamY; }

// The text for an id that no control answers to, as long as there is room.
std::string Placeholder(int32_t size, const char* shortText, const char* longText) {
    // Up to 4 characters give dashes, 5 to 8 the short form, from 9 on the long one. What is still
    // too long is cut by the snprintf in GetAutomationName.
    return size < 5 ? "----" : size < 9 ? shortText : longText;
}

// Puts as much of the names as fits in front of the text: from both ends of the path in turn, so that a name that is
// too long loses its middle.
std::string PutPathBefore(const std::string& text, std::deque<std::string> path, int32_t size) {
    // With the text "Cut", size 12 and the path Synth, Osc, there is room for 9: "Synth:" takes 6
    // from the front, "Osc:" doesn't fit into the remaining 3 and becomes "O..", which gives
    // "Synth:O..Cut".
    int32_t room = size - static_cast<int32_t>(text.size());
    std::string prefix, suffix;
    for (bool front = true; room > 0 && !path.empty(); front = !front) {
        std::string piece = (front ? path.front() : path.back()) + ":";
        front ? path.pop_front() : path.pop_back();
        const int32_t before = room;
        room -= static_cast<int32_t>(piece.size());
        if (room < 0) {
            piece.resize(before);
            piece.back() = '.';
            // A cut shows as two dots. With room for one character only, the other dot replaces
            // the colon that ends the prefix.
            if (before >= 2)
                piece[before - 2] = '.';
            else if (!prefix.empty())
                prefix.back() = '.';
        } else if (room == 0 && !path.empty()) {
            // The piece fits exactly but names are left over, so its own end gives way to the
            // dots: "Synth:" becomes "Synt..".
            piece.replace(piece.size() - std::min<size_t>(2, piece.size()), 2, "..");
        }
        // Pieces from the back arrive innermost first, so each goes in front of the suffix to keep
        // the path's order.
        front ? prefix += piece : suffix = piece + suffix;
    }
    return prefix + suffix + text;
}

}  // namespace

void TInstr::AddAutomationControl(TSModul* module) {
    if (!HasAutomation(module)) return;
    for (bool second : {false, true}) {
        if (second && !HasSecond(module)) break;
        int32_t& id = Parameter(module, second)->automationId;
        const auto found = mAutomationMap.find(id);
        // Adding a control again changes nothing where its id already leads to it.
        if (found != mAutomationMap.end() && found->second.module == module && found->second.mSecond == second)
            continue;
        // An id that is in range and free is kept. Otherwise the one after the last is taken, and
        // the reference writes it into the parameter too.
        if (id <= 0 || id > kHighestAutomationId || found != mAutomationMap.end()) id = mLastAutomationId + 1;
        mLastAutomationId = std::max(mLastAutomationId, id);
        mAutomationMap[id] = {id, module, second};
    }
}

void TInstr::RemoveAutomationControl(TSModul* module) {
    if (!HasAutomation(module)) return;
    for (bool second : {false, true}) {
        if (second && !HasSecond(module)) break;
        const auto found = mAutomationMap.find(Parameter(module, second)->automationId);
        // The id may belong to another control's entry, which must stay. The parameter keeps its
        // number, so a control that is added again gets it back if it is still free.
        if (found != mAutomationMap.end() && found->second.module == module) mAutomationMap.erase(found);
    }
}

void TInstr::SetAutomationId(TSModul* module, int32_t id, bool second) {
    if (!HasAutomation(module) || id < 1 || !Parameter(module, second)) return;
    int32_t& own = Parameter(module, second)->automationId;
    const auto mine = mAutomationMap.find(own);
    if (mine == mAutomationMap.end() || id == own) return;
    const auto other = mAutomationMap.find(id);
    if (other == mAutomationMap.end()) {
        mAutomationMap.erase(mine);
        mAutomationMap[id] = {id, module, second};
        mLastAutomationId = std::max(mLastAutomationId, id);
    } else {
        // The two controls exchange ids: if this one has 3 and wants 7, the holder of 7 gets 3.
        // The holder's entry has to be copied to the old place before it is overwritten.
        Parameter(other->second.module, other->second.mSecond)->automationId = own;
        mine->second = {own, other->second.module, other->second.mSecond};
        other->second = {id, module, second};
    }
    // Last, because own refers to the parameter itself and the exchange still needs the old
    // number.
    own = id;
}

int32_t TInstr::GetHighestMappedId() const { return mAutomationMap.empty() ? 0 : mAutomationMap.rbegin()->first; }

bool TInstr::SetMaxAutomationId(int32_t n) {
    mMaxAutomationId = n;
    mEnsemble->RepackAutomationIdsAfter(this, false);
    // Already true when the highest id in use equals n.
    return GetHighestMappedId() >= n;
}

void TInstr::SetAutomationBase(int32_t id) { mAutomationBase = id; }
void TInstr::ResetLastAutomationId() { mLastAutomationId = 0; }
void TInstr::SetHideNameInAutomation(bool on) { mHideNameInAutomation = on; }

TSrcVar* TInstr::FindAutomationParam(int32_t localId) const {
    const auto found = mAutomationMap.find(localId + 1);
    return found == mAutomationMap.end() ? nullptr : Parameter(found->second.module, found->second.mSecond);
}

float TInstr::GetAutomationValue(int32_t localId) const {
    const TSrcVar* parameter = FindAutomationParam(localId);
    return parameter ? parameter->GetConnectionValue(parameter->value) : 0;
}

void TInstr::SetAutomationValue(int32_t localId, float value) {
    constexpr EventContext kHostContext = 3;
    TSrcVar* parameter = FindAutomationParam(localId);
    if (parameter && !parameter->automationDisabled) parameter->Follow(value, TSrcVar::kToAllButHost, kHostContext);
}

void TInstr::GetAutomationName(int32_t localId, char* name, int32_t size) const {
    const int32_t id = localId + 1;
    const bool withInstrument = size >= 8 && !mHideNameInAutomation && !mModule->mName.IsEmpty();
    std::string text;
    std::deque<std::string> path;
    const auto found = mAutomationMap.find(id);
    if (found == mAutomationMap.end()) {
        // With the instrument's name in front, its own id is enough; without it, the base is
        // added.
        const std::string number = size > 10 ? std::to_string(withInstrument ? id : mAutomationBase + id) : "";
        text = Placeholder(size, "{resrvd}", ("{reserved" + number + "}").c_str());
    } else if (found->second.module->IsAutomationDisabled()) {
        text = Placeholder(size, "{disbld}", "{disabled}");
    } else {
        const TSModul* module = found->second.module;
        text = module->mName.Text();
        if (module->mType == ModuleType::kXY) text += found->second.mSecond ? " Y" : " X";
        // Collects the enclosing names up to the instrument's own module, outermost first.
        if (size > 7)
            for (const TSModul* above = module->mpParent; above && above != mModule; above = above->mpParent)
                if (!above->mName.IsEmpty()) path.push_front(above->mName.Text());
    }
    if (withInstrument) path.push_front(mModule->mName.Text());
    if (static_cast<int32_t>(text.size()) < size - 2) text = PutPathBefore(text, std::move(path), size);
    // Writes up to size characters and the terminator, so the caller's buffer needs size + 1
    // bytes.
    std::snprintf(name, size + 1, "%s", text.c_str());
}

// True when a control answers to the id.
bool TInstr::GetAutomationInfo(int32_t localId, AutomationInfo& info) const {
    if (info.maxNameLength > 0) {
        std::string name(info.maxNameLength + 1, '\0');
        // Done before the lookup, so that an id without a control still gets its placeholder name.
        GetAutomationName(localId, name.data(), info.maxNameLength);
        info.name = name.c_str();
    }
    const TSrcVar* parameter = FindAutomationParam(localId);
    if (!parameter) return false;
    info.enabled = !parameter->automationDisabled;
    info.min = parameter->rangeMin;
    info.max = parameter->rangeMax;
    // The default, not the current value, which GetAutomationValue returns.
    info.value = parameter->GetDefaultValue();
    return true;
}

// ---- Numbering anew, from 1 upwards

void TInstr::CompressAutomationIds() { RenumberAutomationIds("Compress Automation IDs", false); }
void TInstr::SortAndCompressAutomationIds() { RenumberAutomationIds("Sort And Compress Automation IDs", true); }

void TInstr::RenumberAutomationIds(const char* name, bool sorted) {
    CommandManager& manager = *mEnsemble->mCommandManager;
    const int32_t oldLast = mLastAutomationId, oldMax = mMaxAutomationId;
    const bool done = RunGroup(manager, name, [&] {
        // Adding controls and changing ids only ever raise the last id, so it has to be brought
        // down first.
        ResetLastAutomationId();
        int32_t next = 1;
        RenumberAutomationIdsBelow(mModule, sorted, next);
        manager.Execute(new SetLastAutomationIdCmd(mModule, oldLast, next - 1));
        // The next multiple of 5 above the count, so at least one id stays spare: 12 gives 15, and
        // 10 gives 15 too. The maximum is only lowered here, never raised.
        const int32_t newMax = (next - 1 + 5) / 5 * 5;
        if (next - 1 < oldMax && newMax < oldMax)
            manager.Execute(new SetMaxNumAutomationParametersCmd(this, oldMax, newMax));
    });
    // The reset above was made directly and not by a command, so it is taken back by hand.
    if (!done) mLastAutomationId = oldLast;
    mEnsemble->mApp->NotifyHostParametersChanged();
}

void TInstr::RenumberAutomationIdsBelow(TSModul* structure, bool sorted, int32_t& next) {
    // A copy, so that sorting leaves the order of the structure itself alone.
    std::vector<TSModul*> modules(structure->mppChild, structure->mppChild + structure->mNumChildren);
    if (sorted)
        std::stable_sort(modules.begin(), modules.end(),
                         [](const TSModul* a, const TSModul* b) { return a->mName.Text() < b->mName.Text(); });
    for (TSModul* module : modules) {
        // What is inside a macro is numbered at the macro's place, before the siblings that
        // follow. Sorting therefore works within each level, and next runs on through all of them.
        if (module->IsMacro()) RenumberAutomationIdsBelow(module, sorted, next);
        if (!HasAutomation(module)) continue;
        mEnsemble->mCommandManager->Execute(new ChangeAutomationIdCmd(module, next, false));
        // An XY control that gets 4 also reserves 5 for its second axis, and the next control gets
        // 6.
        next += HasSecond(module) ? 2 : 1;
    }
}
