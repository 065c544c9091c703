#include "platform/wave/DesktopDevices.h"

#include <pulse/pulseaudio.h>

#include <chrono>
#include <future>
#include <memory>
#include <thread>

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

// On a thread of its own: a server that hangs keeps the question waiting.
DesktopDevices AskServer() {
    using namespace std::chrono;
    constexpr milliseconds kLongest(10000), kSlow(100);
    DesktopDevices devices;
    const std::unique_ptr<pa_mainloop, void (*)(pa_mainloop*)> loop(pa_mainloop_new(), pa_mainloop_free);
    pa_context* const context = loop ? pa_context_new(pa_mainloop_get_api(loop.get()), "Kalvoro") : nullptr;
    if (!context) return devices;

    const auto start = steady_clock::now();
    const auto await = [&](auto isDone) {
        constexpr int kStep = 10000;  // microseconds
        while (!isDone())
            if (steady_clock::now() - start > kLongest || !PA_CONTEXT_IS_GOOD(pa_context_get_state(context)) ||
                pa_mainloop_prepare(loop.get(), kStep) < 0 || pa_mainloop_poll(loop.get()) < 0 ||
                pa_mainloop_dispatch(loop.get()) < 0)
                return false;
        return true;
    };
    const auto finish = [&](pa_operation* operation) {
        if (!operation) return false;
        const bool isDone = await([&] { return pa_operation_get_state(operation) != PA_OPERATION_RUNNING; });
        pa_operation_unref(operation);
        return isDone;
    };
    const bool hasAnswered = pa_context_connect(context, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr) >= 0 &&
                             await([&] { return pa_context_get_state(context) == PA_CONTEXT_READY; }) &&
                             finish(pa_context_get_sink_info_list(context, AddSink, &devices)) &&
                             finish(pa_context_get_source_info_list(context, AddSource, &devices));
    devices.isStuck = !hasAnswered && steady_clock::now() - start > kSlow;
    pa_context_disconnect(context);
    pa_context_unref(context);
    return devices;
}

}  // namespace

DesktopDevices ListDesktopDevices() {
    using namespace std::chrono_literals;
    static std::future<DesktopDevices> answer;
    static bool isStuck = false;
    if (!answer.valid()) {
        std::packaged_task<DesktopDevices()> ask(AskServer);
        answer = ask.get_future();
        std::thread(std::move(ask)).detach();
    }
    DesktopDevices devices;
    devices.isStuck = answer.wait_for(isStuck ? 50ms : 3000ms) != std::future_status::ready;  // it may start only now
    if (!devices.isStuck) devices = answer.get();
    isStuck = devices.isStuck;
    return devices;
}

}  // namespace platform
