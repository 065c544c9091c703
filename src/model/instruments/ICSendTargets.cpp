/*
 * Builds the list of parameters that an IC Send can be connected to, with labels that show the
 * path through the macros, and supplies the comparisons for sorting. Collecting only appends, in
 * module order, so sorting is left to the caller.
 */
#include "model/instruments/ICSendTargets.h"

#include <algorithm>
#include <cctype>

#include "model/graph/TSModul.h"
#include "model/parameters/TSrcVar.h"

static bool ComesBefore(const std::string& a, const std::string& b) {
    // tolower is undefined for negative values, so characters beyond ASCII must pass as unsigned
    // char.
    const auto lower = [](unsigned char c) { return std::tolower(c); };
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                        [&](char x, char y) { return lower(x) < lower(y); });
}

bool CompareICSendTargets(const ICSendTarget& a, const ICSendTarget& b) { return ComesBefore(a.label, b.label); }
bool CompareModulesByName(const TSModul* a, const TSModul* b) { return ComesBefore(a->mName.Text(), b->mName.Text()); }

void CollectICSendTargets(std::vector<ICSendTarget>& list, TSModul* const* modules, int32_t count,
                          const std::string& prefix) {
    for (int32_t i = 0; i < count; ++i) {
        const TSModul& module = *modules[i];
        const std::string label = prefix + module.mName.Text();
        const auto add = [&](TSrcVar* parameter, const char* suffix) {
            if (parameter && !parameter->noICSendMenuEntry) list.push_back({label + suffix, parameter});
        };
        // Tested before IsPanelControl, because this type offers two parameters.
        if (module.mType == ModuleType::kXY) {
            add(module.mpParamX, ":X");
            add(module.mpParamY, ":Y");
        } else if (module.IsPanelControl() || module.mType == ModuleType::kICReceive) {
            add(module.mpParamX, "");
        } else if (module.IsMacro()) {
            // A macro is no target itself but leads the labels of its content: an XY named Pad in
            // Filter gives Filter:Pad:X and Filter:Pad:Y.
            CollectICSendTargets(list, module.mppChild, module.mNumChildren, label + ":");
        }
    }
}
