#include <cstdio>

#include "gp/Init_GP.h"

int main() {
    if (!InitGeneralLibrary()) return 1;
    std::printf("There is no window yet. What works so far is covered by ./test.\nThis machine: %s, %d processors.\n",
                GetSystemInfo().mProcessorName.c_str(), GetSystemInfo().mNumProcessors);
    ShutdownGeneralLibrary();
}
