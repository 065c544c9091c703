#include "ab/Init_AB.h"

#include <exception>

#include "dsp/convert/Init_DSP.h"
#include "gp/Init_GP.h"
#include "gp/Messages.h"

namespace {

constexpr const char* kThisFile = "ab/src/Init_AB";
bool sStarted = false;

}  // namespace

bool InitAudioBridgeLibrary(uint32_t version, uint32_t configuration) {
    if (sStarted) FatalError(kThisFile, 58);
    CheckLibraryBuild(kLibraryBuild, kLibraryConfiguration);
    CheckDspLibraryVersion(kDspLibraryVersion, kDspLibraryConfiguration);
    if (version != kAudioBridgeVersion) FatalError(kThisFile, 110);
    if ((configuration & 0xFFFF) != (kLibraryConfiguration & 0xFFFF)) FatalError(kThisFile, 113);
    if (configuration >> 16 != kLibraryConfiguration >> 16) FatalError(kThisFile, 116);
    try {
        sStarted = InitDspLibrary();
    } catch (const std::exception&) {
        ShutdownAudioBridgeLibrary();
    }
    return sStarted;
}

void ShutdownAudioBridgeLibrary() {
    ShutdownDspLibrary();
    sStarted = false;
}
