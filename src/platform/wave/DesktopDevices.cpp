/*
 * Asks the PulseAudio server for its sinks and sources by running a main loop on the caller's
 * thread until both lists are complete or a deadline passes. The callbacks fill sAnswer while that
 * loop is dispatched, so nothing arrives between calls. After a timeout, sQuestion and the lists
 * gathered so far stay, and the next call carries on with them.
 */
#include "platform/wave/DesktopDevices.h"

#include <pulse/pulseaudio.h>

#include <chrono>
#include <utility>

namespace platform {
namespace {

pa_context* sQuestion = nullptr;  // stays open while the server hangs or its network is slow, for whoever asks next
DesktopDevices sAnswer;
bool sIsAnswered = false;

void AddSink(pa_context*, const pa_sink_info* sink, int, void*) {
    if (sink) sAnswer.outputs.push_back({sink->name, sink->description ? sink->description : sink->name});
}

void AddSource(pa_context*, const pa_source_info* source, int, void*) {
    sIsAnswered = !source;                                               // all have come
    if (!source || source->monitor_of_sink != PA_INVALID_INDEX) return;  // an output's echo is no input
    sAnswer.inputs.push_back({source->name, source->description ? source->description : source->name});
}

void AskWhenReady(pa_context* context, void*) {
    if (pa_context_get_state(context) != PA_CONTEXT_READY) return;
    // Sinks are asked for before sources, so the end of the source list stands for both.
    pa_operation_unref(pa_context_get_sink_info_list(context, AddSink, nullptr));
    pa_operation_unref(pa_context_get_source_info_list(context, AddSource, nullptr));
}

}  // namespace

DesktopDevices ListDesktopDevices() {
    using namespace std::chrono;
    static pa_mainloop* const loop = pa_mainloop_new();
    static bool wasStuck = false;
    const bool isNew = !sQuestion;
    if (isNew) {
        sQuestion = loop ? pa_context_new(pa_mainloop_get_api(loop), "Kalvoro") : nullptr;
        if (!sQuestion) return {};
        sAnswer = {};
        sIsAnswered = false;
        pa_context_set_state_callback(sQuestion, AskWhenReady, nullptr);
        pa_context_connect(sQuestion, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr);
    }
    const auto deadline = steady_clock::now() + milliseconds(wasStuck ? 50 : 3000);  // the server may start only now
    const auto isOpen = [] { return !sIsAnswered && PA_CONTEXT_IS_GOOD(pa_context_get_state(sQuestion)); };
    constexpr int kStep = 10000;  // microseconds
    // A poll sleeps 10 ms at most, so the deadline is checked even when the server sends nothing.
    while (isOpen() && steady_clock::now() < deadline && pa_mainloop_prepare(loop, kStep) >= 0 &&
           pa_mainloop_poll(loop) >= 0)
        pa_mainloop_dispatch(loop);
    // The assignment fills isStuck and also cuts the next call's wait from 3000 ms to 50.
    if (isOpen()) return {{}, {}, wasStuck = true};
    pa_context_disconnect(sQuestion);
    pa_context_unref(std::exchange(sQuestion, nullptr));
    // This repeats once at most: sQuestion is null by now, so isNew is true in the inner call.
    if (!sIsAnswered && !isNew) return ListDesktopDevices();  // the server has gone meanwhile, or given up
    wasStuck = false;
    return sAnswer;
}

}  // namespace platform
