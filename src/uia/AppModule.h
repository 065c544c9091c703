#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "uia/Handles.h"

namespace ZA::GP {
class BinaryStream;
}

namespace ZA::UIA {

class Application;
class WindowBase;

// The program itself: starts and stops its libraries and owns the application. The first one constructed is the main
// module.
class AppModule {
public:
    AppModule();
    AppModule(const AppModule&) = delete;
    AppModule& operator=(const AppModule&) = delete;
    virtual ~AppModule();

    virtual bool Init() = 0;
    virtual void Deinit(bool initResult) = 0;

    bool Initialize();
    void Terminate();

    // False when there is one already; else the answer of its InitInstance. The module owns it either way.
    bool SetApplication(Application* application);
    Application* ReleaseApplication();
    void DeleteApplication();
    Application* GetApplication() const { return mApplication; }
    bool HasApplication() const { return mApplication != nullptr; }

    static AppModule* GetMain();

    // Null when there is no such resource.
    std::unique_ptr<ZA::GP::BinaryStream> OpenResourceStream(int32_t id, const char* type, int32_t byteOrder);
    bool GetFileVersion(std::string& version) const;  // appends it

    // Opens a document or link with the desktop's program for it.
    bool ShellOpen(const char* target);

private:
    Application* mApplication = nullptr;
    bool mInitResult = false;
};

// The steps of main: initialise, run the message loop, shut down. Out of memory is reported and the next step follows.
int RunMain();  // the exit code of the process
bool InitApplication();
void RunApplication();
void ShutDownApplication();

// Ends the process when the caller was built for another version of the framework.
void CheckUIAVersion(int32_t version, int32_t build);
bool InitUIA(int32_t version, int32_t build);
void DeinitUIA();

// Colours are 0xAARRGGBB. False and an unchanged colour when cancelled.
bool ChooseColour(WindowBase* window, uint32_t& colour);

}  // namespace ZA::UIA
