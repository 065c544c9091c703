#pragma once

// A trigger is pulled when its signal rises above 0. Delays and filters add a little to a signal that rests, about
// 1e-12: that pulls none, or the next real one would go unnoticed.
constexpr float kNoTrigger = 1e-9f;
