#include "platform/wave/DesktopDevices.h"

#include <pulse/pulseaudio.h>

#include <atomic>
#include <chrono>
#include <memory>

namespace platform {
namespace {

void AddSink(pa_context*, const pa_sink_info* sink, int, void* devices) {
    if (!sink) return;
    static_cast<DesktopDevices*>(devices)->outputs.push_back(
        {sink->name, sink->description ? sink->description : sink->name});
}

void AddSource(pa_context*, const pa_source_info* source, int, void* devices) {
    if (!source || source->monitor_of_sink != PA_INVALID_INDEX) return;  // an output's echo is no input
    static_cast<DesktopDevices*>(devices)->inputs.push_back(
        {source->name, source->description ? source->description : source->name});
}

}  // namespace

DesktopDevices ListDesktopDevices() {
    using namespace std::chrono;
    static std::atomic<int> patience = 3000;  // milliseconds: the first question may have to start the server
    DesktopDevices devices;
    const std::unique_ptr<pa_mainloop, void (*)(pa_mainloop*)> loop(pa_mainloop_new(), pa_mainloop_free);
    pa_context* const context = loop ? pa_context_new(pa_mainloop_get_api(loop.get()), "Kalvoro") : nullptr;
    if (!context) return devices;

    const auto deadline = steady_clock::now() + milliseconds(patience);
    const auto await = [&](auto isDone) {
        constexpr int kStep = 10000;  // microseconds
        while (!isDone())
            if ((devices.isStuck = steady_clock::now() > deadline) ||
                !PA_CONTEXT_IS_GOOD(pa_context_get_state(context)) || pa_mainloop_prepare(loop.get(), kStep) < 0 ||
                pa_mainloop_poll(loop.get()) < 0 || pa_mainloop_dispatch(loop.get()) < 0)
                return false;
        return true;
    };
    const auto finish = [&](pa_operation* operation) {
        if (!operation) return;
        await([&] { return pa_operation_get_state(operation) != PA_OPERATION_RUNNING; });
        pa_operation_unref(operation);
    };
    if (pa_context_connect(context, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr) >= 0 &&
        await([&] { return pa_context_get_state(context) == PA_CONTEXT_READY; })) {
        finish(pa_context_get_sink_info_list(context, AddSink, &devices));
        finish(pa_context_get_source_info_list(context, AddSource, &devices));
    }
    patience = devices.isStuck ? 50 : 1000;
    pa_context_disconnect(context);
    pa_context_unref(context);
    return devices;
}

}  // namespace platform
