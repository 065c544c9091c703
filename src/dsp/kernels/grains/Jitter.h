#pragma once

#include <cstdint>

// Chance for the grains of all clouds, from one generator.

void SeedRandom(uint32_t seed);             // the same row of numbers from the same seed
void SeedRandomOnce();                      // from the clock, unless it has a seed
float RandomBipolar(float range);           // from -range to range, evenly
double RandomUnit();                        // from 0 to below 1, most often near the middle
float RandomSteps(float range, int32_t n);  // one of 2n - 1 steps from -range to range; 0 for n below 2
