/*
 * Numbers the instruments' automation parameters for the host: mAutomationList holds ranges
 * ordered by base, and the edits add, remove, swap or repack them. A base is kept twice, in the
 * range and in the instrument, so an edit must update both. Edits also set mAutomationIdCount to
 * -1, and the next query counts again. Access by number goes through FindAutomationInstrument,
 * which turns an ensemble number into an instrument and its local number.
 */
#include <algorithm>
#include <cstdio>
#include <string>

#include "model/graph/TSModul.h"
#include "model/instruments/AutomationCommands.h"
#include "model/instruments/AutomationInfo.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/instruments/TInstr.h"

// The host sees one list of numbered parameters: the instruments' ranges one behind the other.

namespace {

// One past the last number: base 10 with 5 ids ends at 15, which may be the next range's base.
int32_t End(const TEnsemble::AutomationRange& range) { return range.base + range.instrument->mMaxAutomationId; }

template <class List>
auto Find(List& list, const TInstr* instrument) {
    return std::find_if(list.begin(), list.end(), [=](auto& range) { return range.instrument == instrument; });
}

}  // namespace

// The count is the highest end, not the sum of sizes, so gaps count too: ranges 0 to 9 and 20 to
// 24 give 25, an empty list 0.
int32_t TEnsemble::GetAutomationIdCount() {
    if (mAutomationIdCount < 0) {
        mAutomationIdCount = 0;
        for (const AutomationRange& range : mAutomationList)
            mAutomationIdCount = std::max(mAutomationIdCount, End(range));
    }
    return mAutomationIdCount;
}

void TEnsemble::AddToAutomationOrder(TInstr* instrument) {
    if (instrument->mModule->IsEnsembleRoot() || Find(mAutomationList, instrument) != mAutomationList.end()) return;
    mAutomationIdCount = -1;
    const int32_t base = instrument->mAutomationBase;
    // The place that keeps the list sorted, so only the two neighbours need an overlap test.
    // Between ranges 0 to 9 and 20 to 29, ten ids at base 10 fit exactly; at base 15 they would
    // reach into the second.
    const auto next =
        std::find_if(mAutomationList.begin(), mAutomationList.end(), [=](auto& r) { return r.base >= base; });
    const bool overlaps = (next != mAutomationList.end() && next->base < base + instrument->mMaxAutomationId) ||
                          (next != mAutomationList.begin() && End(*std::prev(next)) > base);
    // Mirrors RemoveFromAutomationOrder. With B (5 ids) at 10 and C at 15, removing B moves C to
    // 10; B then returns at 10, goes in before C, and C is back at 15. The overlap with C is
    // expected here, so it is not tested.
    if (base >= 0 && mUndoRedoActive) {  // it comes back: the host finds every parameter where it was
        for (auto it = mAutomationList.insert(next, {base, instrument}); ++it != mAutomationList.end();) {
            it->base += instrument->mMaxAutomationId;
            it->instrument->SetAutomationBase(it->base);
        }
        return;
    }
    if (base >= 0 && !overlaps) {
        mAutomationList.insert(next, {base, instrument});
        return;
    }
    // Without a base, or with its place taken, the instrument goes behind the last range, and no
    // existing number changes.
    instrument->SetAutomationBase(mAutomationList.empty() ? 0 : End(mAutomationList.back()));
    mAutomationList.push_back({instrument->mAutomationBase, instrument});
}

void TEnsemble::RemoveFromAutomationOrder(TInstr* instrument) {
    auto it = Find(mAutomationList, instrument);
    if (it == mAutomationList.end()) return;
    mAutomationIdCount = -1;
    // Later ranges all move down by the removed size, so gaps between them survive.
    for (it = mAutomationList.erase(it); it != mAutomationList.end(); ++it) {
        it->base -= instrument->mMaxAutomationId;
        it->instrument->SetAutomationBase(it->base);
    }
}

// Lays the later ranges end to end, which closes gaps among them. With takeItsBase the range first
// adopts the base already set in the instrument; earlier ranges stay put.
void TEnsemble::RepackAutomationIdsAfter(TInstr* instrument, bool takeItsBase) {
    auto it = Find(mAutomationList, instrument);
    if (it == mAutomationList.end()) return;
    mAutomationIdCount = -1;
    if (takeItsBase) it->base = instrument->mAutomationBase;
    for (int32_t next = End(*it); ++it != mAutomationList.end(); next = End(*it)) {
        it->base = next;
        it->instrument->SetAutomationBase(next);
    }
}

// Takes the two in either order, adjacent or not. The earlier place keeps its base and the rest is
// repacked, as sizes may differ: sizes 10 and 5 at 0 and 10 become 5 and 10 at 0 and 5.
void TEnsemble::SwapAutomationOrder(TInstr* a, TInstr* b) {
    auto first = std::find_if(mAutomationList.begin(), mAutomationList.end(),
                              [=](auto& range) { return range.instrument == a || range.instrument == b; });
    if (first == mAutomationList.end()) return;
    auto second = Find(mAutomationList, first->instrument == a ? b : a);
    if (second == mAutomationList.end()) return;
    std::swap(first->instrument, second->instrument);
    first->instrument->SetAutomationBase(first->base);
    RepackAutomationIdsAfter(first->instrument, false);
}

void TEnsemble::MoveAutomationInstrumentUp(TInstr* instrument) {
    const auto it = Find(mAutomationList, instrument);
    if (it == mAutomationList.end()) return;
    const bool isFirst = it == mAutomationList.begin();
    // The first range can still move up if unused numbers lie before it; it then goes to base 0.
    if (isFirst && it->base == 0) return;
    std::unique_ptr<BaseCommand> command;
    if (isFirst)
        command = std::make_unique<SetBaseAutomationIdCmd>(instrument, 0);
    else
        command = std::make_unique<SwapAutomationInstrCmd>(instrument, std::prev(it)->instrument);
    command->SetName("Automation Instrument Up");
    mCommandManager->Execute(command.release());
}

void TEnsemble::MoveAutomationInstrumentDown(TInstr* instrument) {
    const auto it = Find(mAutomationList, instrument);
    if (it == mAutomationList.end() || std::next(it) == mAutomationList.end()) return;
    auto command = std::make_unique<SwapAutomationInstrCmd>(instrument, std::next(it)->instrument);
    command->SetName("Automation Instrument Down");
    mCommandManager->Execute(command.release());
}

// ---- Parameters by their number in the whole ensemble

TInstr* TEnsemble::FindAutomationInstrument(int32_t& id) const {
    for (const AutomationRange& range : mAutomationList) {
        if (id < range.base || id >= End(range)) continue;
        id -= range.base;
        return range.instrument;
    }
    return nullptr;
}

TSrcVar* TEnsemble::FindAutomationParam(int32_t id) const {
    const TInstr* instrument = FindAutomationInstrument(id);
    return instrument ? instrument->FindAutomationParam(id) : nullptr;
}

float TEnsemble::GetAutomationValue(int32_t id) const {
    const TInstr* instrument = FindAutomationInstrument(id);
    return instrument ? instrument->GetAutomationValue(id) : 0;
}

void TEnsemble::SetAutomationValue(int32_t id, float value) {
    if (TInstr* instrument = FindAutomationInstrument(id)) instrument->SetAutomationValue(id, value);
}

void TEnsemble::GetAutomationName(int32_t id, char* name, int32_t size) const {
    if (const TInstr* instrument = FindAutomationInstrument(id)) {
        instrument->GetAutomationName(id, name, size);
        return;
    }
    std::string text = size < 5 ? "----" : size < 9 ? "{unused}" : "{unused";
    if (size > 9) text += std::to_string(id + 1);
    if (size >= 9) text += "}";
    // Writes up to size characters plus the terminator, so the buffer needs size + 1 bytes. Id 11
    // with size 10 gives "{unused12}"; longer numbers are cut.
    std::snprintf(name, size + 1, "%s", text.c_str());
}

bool TEnsemble::GetAutomationInfo(int32_t id, AutomationInfo& info) const {
    // For an unused number the name is still filled in, though the result is false.
    if (const TInstr* instrument = FindAutomationInstrument(id)) return instrument->GetAutomationInfo(id, info);
    if (info.maxNameLength <= 0) return false;
    std::string name(info.maxNameLength + 1, '\0');
    GetAutomationName(id, name.data(), info.maxNameLength);
    info.name = name.c_str();
    return false;
}
