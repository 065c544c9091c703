#include <cmath>

#include "SoundBench.h"

// The math modules compute the same on audio and on events.
TEST(Math, ComputesOnAudioAndOnEvents) {
    const struct {
        int32_t type;
        std::vector<float> in, out;  // in port order
    } cases[] = {
        {112, {3}, {-3}},
        {113, {4}, {0.25f}},
        {113, {0}, {0}},
        {114, {3, 4}, {0.75f}},
        {114, {3, 0}, {0}},
        {115, {3, 4}, {-1}},
        {116, {3, 4, 5}, {17}},
        {117, {69}, {440}},
        {118, {-20}, {0.1f}},
        {119, {0.1f}, {-20}},
        {119, {0}, {-300}},
        {120, {440}, {69}},
        {121, {-1, 4}, {-1, 3}},
        {121, {1, 0}, {0, 0}},
        {122, {-2}, {2}},
        {123, {-2}, {-1, 2}},
        {124, {1, 1}, {0, 1}},
        {125, {1, 2}, {0, 1, 0, 1}},
        {125, {2, 2}, {0, 0, 1, 0}},
        {126, {2, 10}, {1024}},
        {126, {0, -1}, {0}},
        {127, {4}, {2}},
        {127, {-4}, {0}},
        {128, {4}, {0.5f}},
        {129, {-0.25f}, {-1}},
        {130, {0}, {0, 1}},
        {130, {-1e9f}, {0, 1}},
        {131, {1.5f}, {0.25f}},
        {132, {-1.5f}, {0.5f}},
        {133, {1}, {0.125f}},
    };
    for (const auto& c : cases) {
        for (bool events : {false, true}) {
            SoundBench bench(c.type, 1);
            SCOPED_TRACE(std::string(bench.Descriptor().mName) + (events ? " on events" : " on audio"));
            if (events) bench.TakeEvents();
            for (size_t i = 0; i < c.in.size(); ++i) bench.SetInput(static_cast<int32_t>(i), c.in[i]);
            if (!events) bench.Step();
            for (size_t i = 0; i < c.out.size(); ++i)
                EXPECT_NEAR(bench.Out(static_cast<int32_t>(i)), c.out[i], 0.001f * (1 + std::fabs(c.out[i])));
        }
    }
}
