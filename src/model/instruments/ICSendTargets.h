#pragma once

#include <string>
#include <vector>

#include "model/Forward.h"

// What an IC Send offers in its menu.
struct ICSendTarget {
    std::string label;  // the control's name behind those of its macros: "Filter:Cutoff"
    TSrcVar* parameter;
};

// The controls among the modules and inside their macros, not inside instruments.
void CollectICSendTargets(std::vector<ICSendTarget>& list, TSModul* const* modules, int32_t count,
                          const std::string& prefix);
// By letters, whatever their case.
bool CompareICSendTargets(const ICSendTarget& a, const ICSendTarget& b);
bool CompareModulesByName(const TSModul* a, const TSModul* b);
