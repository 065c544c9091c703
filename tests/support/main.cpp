#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "platform/System.h"

// The desktop's message bus keeps a block until the end.
extern "C" const char* __lsan_default_suppressions() { return "leak:libdbus"; }

// Every test program has a home of its own, so that programs run side by side and meet nothing of the user's. ALSA gets
// no configuration: it would load the desktop's plug-ins, and what they lose can't be told from what the program loses.
int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    std::string folder = (std::filesystem::temp_directory_path() / "tests.XXXXXX").string();
    if (!mkdtemp(folder.data())) return 1;
    setenv("HOME", folder.c_str(), 1);
    setenv("XDG_CONFIG_HOME", (folder + "/config").c_str(), 1);
    setenv("XDG_CONFIG_DIRS", (folder + "/machine").c_str(), 1);
    setenv("TMPDIR", folder.c_str(), 1);
    setenv("ALSA_CONFIG_PATH", "/dev/null", 1);
    platform::EnableDebugText();
    const int result = RUN_ALL_TESTS();
    std::filesystem::remove_all(folder);
    return result;
}
