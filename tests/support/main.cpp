#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>

#include "platform/System.h"

// The desktop's message bus keeps a block until the end.
extern "C" const char* __lsan_default_suppressions() { return "leak:libdbus"; }

// Every test program has folders of its own for settings and temporary files, so that programs run side by side.
int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    std::string folder = (std::filesystem::temp_directory_path() / "tests.XXXXXX").string();
    if (!mkdtemp(folder.data())) return 1;
    setenv("XDG_CONFIG_HOME", (folder + "/config").c_str(), 1);
    setenv("XDG_CONFIG_DIRS", (folder + "/machine").c_str(), 1);
    setenv("TMPDIR", folder.c_str(), 1);
    platform::EnableDebugText();
    const int result = RUN_ALL_TESTS();
    std::filesystem::remove_all(folder);
    return result;
}
