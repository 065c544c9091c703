/*
 * Guards the library's start: a flag refuses a second one until shutdown clears it, and build and
 * version must match.
 */
#include "dsp/convert/Init_DSP.h"

#include "gp/Init_GP.h"
#include "gp/Messages.h"

namespace {

bool gStarted = false;

}  // namespace

bool InitDspLibrary(uint32_t version, uint32_t configuration) {
    if (gStarted) FatalError("dsp/src/Init_DSP", __LINE__);
    CheckLibraryBuild(kLibraryBuild, kLibraryConfiguration);
    CheckDspLibraryVersion(version, configuration);
    // Set after the checks; the assignment also gives the result, true.
    return gStarted = true;
}

void ShutdownDspLibrary() { gStarted = false; }

void CheckDspLibraryVersion(uint32_t version, uint32_t configuration) {
    if (version != kDspLibraryVersion || configuration != kDspLibraryConfiguration) {
        FatalError("dsp/src/Init_DSP", __LINE__);
    }
}
