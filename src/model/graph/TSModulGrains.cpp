#include <algorithm>
#include <cmath>
#include <iterator>

#include "model/graph/TSModul.h"

// The grain settings of Grain Cloud and Cloud Delay.

static bool HasGrains(int32_t type) { return type == ModuleType::kGrainCloud || type == ModuleType::kCloudDelay; }

// Rises from 0 to 1: straight for shape 0, early for positive shapes, late for negative ones. Grains read the table
// meanwhile, so every value goes straight to its place.
template <class Iterator>
static void FillRise(Iterator table, int32_t shape) {
    const double bend = std::pow(1.3, -std::clamp(shape, -100, 100));
    for (int i = 0; i < 4095; ++i)
        table[i] = static_cast<float>(shape ? (std::pow(bend, i / 4095.0) - 1) / (bend - 1) : i / 4095.0);
    table[4095] = 1;
}

void TSModul::AllocateGrainBuffers() {
    if (!HasGrains(mType) || mpGrainSettings) return;
    mpGrainSettings = new GrainSettings;
    mpGrainSettings->mMaxGrains = 32;
    mpGrainSettings->mGainCorrection = 1;
    BuildGrainAttackTable(0);
    BuildGrainDecayTable(0);
}

void TSModul::BuildGrainAttackTable(int32_t shape) {
    mpGrainSettings->mAttackShape = shape;
    FillRise(std::begin(mpGrainSettings->mAttackTable), shape);
}

void TSModul::BuildGrainDecayTable(int32_t shape) {
    mpGrainSettings->mDecayShape = shape;
    FillRise(std::rbegin(mpGrainSettings->mDecayTable), shape);
}

int32_t TSModul::GetGrainAttack() const { return mpGrainSettings->mAttackShape; }
int32_t TSModul::GetGrainDecay() const { return mpGrainSettings->mDecayShape; }
int32_t TSModul::GetGrainCount() const { return mpGrainSettings->mMaxGrains; }
void TSModul::SetGrainAttack(int32_t shape) { BuildGrainAttackTable(shape); }
void TSModul::SetGrainDecay(int32_t shape) { BuildGrainDecayTable(shape); }
void TSModul::SetGrainCount(int32_t n) { mpGrainSettings->mMaxGrains = std::clamp(n, 1, 128); }
