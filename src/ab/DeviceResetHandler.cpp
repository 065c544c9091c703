#include "ab/DeviceResetHandler.h"

#include "ab/DeviceBridge.h"
#include "uia/Application.h"
#include "uia/Events.h"

namespace ZA::AB {
namespace {

constexpr int32_t kPeriod = 1000;
constexpr int32_t kOrderKey = -10;

}  // namespace

DeviceResetHandler::DeviceResetHandler(DeviceBridge& bridge) : mBridge(bridge) {
    if (ZA::UIA::Application* application = ZA::UIA::GetApplication()) application->AddTimer(this, kPeriod, kOrderKey);
}

DeviceResetHandler::~DeviceResetHandler() {
    if (ZA::UIA::Application* application = ZA::UIA::GetApplication()) application->RemoveTimersOf(this);
}

bool DeviceResetHandler::HandleEvent(int event, void*) {
    if (event != ZA::UIA::kTimer) return false;
    mBridge.ServeDevices();
    return true;
}

}  // namespace ZA::AB
