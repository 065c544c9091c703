/*
 * Takes the program from start to end and holds its one application. RunMain initialises the main
 * module, runs the application's message loop and shuts down; the free functions find both through
 * mainModule, so a module must exist before RunMain is called. The result of Init is kept in
 * mInitResult and handed to Deinit and ExitInstance. InitUIA and DeinitUIA bracket the use of the
 * display and the message boxes.
 */
#include "uia/AppModule.h"

#include <cstdio>
#include <cstdlib>
#include <exception>
#include <new>
#include <stdexcept>

#include "gp/Init_GP.h"
#include "gp/Messages.h"
#include "gp/ResourceStream.h"
#include "platform/Files.h"
#include "uia/Application.h"
#include "uia/WindowBase.h"
#include "uia/display/Desktop.h"
#include "uia/display/dialogs/Dialogs.h"

namespace ZA::UIA {

namespace {

constexpr int32_t kVersion = 0x02030000;
constexpr int32_t kBuild = 0x00060031;
constexpr const char* kFileVersion = "1.00.000";

AppModule* mainModule = nullptr;

}  // namespace

AppModule::AppModule() {
    // Later modules don't take the place of the first; once that is destroyed, the next one
    // constructed can.
    if (!mainModule) mainModule = this;
}

AppModule::~AppModule() {
    // Goes first, so that ExitInstance can still reach the module and, through GetMain, its
    // application.
    DeleteApplication();
    if (mainModule == this) mainModule = nullptr;
}

AppModule* AppModule::GetMain() { return mainModule; }

bool AppModule::Initialize() {
    // If Init throws, the result stays false from the start, and that is what Terminate passes on.
    mInitResult = Init();
    return mInitResult;
}

void AppModule::Terminate() { Deinit(mInitResult); }

bool AppModule::SetApplication(Application* application) {
    if (mApplication) return false;
    // Entered before InitInstance, so that GetApplication already finds it while it starts.
    mApplication = application;
    application->SetModule(this);
    const bool result = application->InitInstance();
    // The application stays in mApplication even then, and ReleaseApplication will call
    // ExitInstance once more: it has to bear both calls.
    if (!result) application->ExitInstance(false);
    return result;
}

Application* AppModule::ReleaseApplication() {
    if (!mApplication) return nullptr;
    // Still attached to its module here; the links are cut afterwards. From then on the caller
    // owns the object.
    mApplication->ExitInstance(mInitResult);
    Application* const application = mApplication;
    application->SetModule(nullptr);
    mApplication = nullptr;
    return application;
}

void AppModule::DeleteApplication() { delete ReleaseApplication(); }

std::unique_ptr<GP::BinaryStream> AppModule::OpenResourceStream(int32_t id, const char* type, int32_t byteOrder) {
    auto stream = std::make_unique<GP::ResourceStream>();
    // The stream is destroyed on this early return, so the caller gets either an open one or null.
    if (!stream->Open(id, type)) return nullptr;
    stream->SetByteOrder(byteOrder);
    return stream;
}

bool AppModule::GetFileVersion(std::string& version) const {
    version += kFileVersion;
    return true;
}

bool AppModule::ShellOpen(const char* target) {
    if (!target) return false;
    std::string text = target;
    if (mApplication) mApplication->PreShellOpen(text, 1);
    // A drive letter has its colon in second place, as in "C:"; in a link such as "http:" it comes
    // later.
    const bool isPath = text.size() > 1 && text[1] == ':';
    std::string native = isPath ? platform::ToNative(text) : text;
    if (native.starts_with('-')) native = "./" + native;  // not an option
    return !native.empty() && platform::Desktop::Get().GetDisplay().OpenExternally(native);
}

Application* GetApplication() { return mainModule ? mainModule->GetApplication() : nullptr; }

bool InitApplication() {
    try {
        return mainModule && mainModule->Initialize();
    } catch (const std::bad_alloc&) {
        ReportOutOfMemory("Cannot initialize application!");
        return false;
    }
}

void RunApplication() {
    try {
        if (Application* const application = GetApplication()) application->Run();
    } catch (const std::bad_alloc&) {
        ReportOutOfMemory();
    }
}

void ShutDownApplication() {
    try {
        // Also reached after a failed start; Deinit learns of that from its argument.
        if (mainModule) mainModule->Terminate();
    } catch (const std::bad_alloc&) {
        ReportOutOfMemory("Cannot shut down application!");
    }
}

int RunMain() {
    const bool started = InitApplication();
    if (started) RunApplication();
    ShutDownApplication();
    // The exit code tells only whether the start succeeded, not how the run ended.
    return started ? EXIT_SUCCESS : EXIT_FAILURE;
}

void CheckUIAVersion(int32_t version, int32_t build) {
    if (version != kVersion) FatalError("uia/src/Init_UIA", 188);
    // The lower and upper 16 bits are compared apart, so that each mismatch is reported with its
    // own number.
    if ((build & 0xffff) != (kBuild & 0xffff)) FatalError("uia/src/Init_UIA", 191);
    if (build >> 16 != kBuild >> 16) FatalError("uia/src/Init_UIA", 194);
}

bool InitUIA(int32_t version, int32_t build) {
    CheckLibraryBuild(kLibraryBuild, kLibraryConfiguration);
    CheckUIAVersion(version, build);
    try {
        // Asked for early, to find out whether there is a display at all. The error goes to stderr
        // because the message boxes are installed only after this.
        platform::Desktop::Get().GetDisplay();
    } catch (const std::runtime_error& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return false;
    }
    platform::InstallMessageBoxes();
    return true;
}

void DeinitUIA() { platform::RemoveMessageBoxes(); }

bool ChooseColour(WindowBase* window, uint32_t& colour) {
    static uint32_t custom[16] = {};  // the user's own, kept from one time to the next
    // The window may be null; a null handle is passed on then.
    return platform::AskColour(window ? window->GetHwnd() : nullptr, colour, custom);
}

}  // namespace ZA::UIA
