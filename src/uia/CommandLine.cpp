/*
 * Sorts the tokens of a command line, handed over one by one, into flags, a file name and up to
 * three print arguments. The latest option decides what the plain tokens after it mean.
 */
#include "uia/CommandLine.h"

#include <strings.h>
#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "platform/Files.h"

namespace ZA::UIA {

static std::string GetWholePath(const char* text) {
    // Given a null buffer, realpath allocates the result, hence the free; for a path that doesn't
    // exist it returns null, and the text is used as it came.
    char* const absolute = realpath(text, nullptr);
    const std::string path = platform::FromNative(absolute ? absolute : text);
    std::free(absolute);
    return path;
}

bool CommandLine::HandleToken(const char* text, bool isOption, bool isLast) {
    const std::string token = text;
    const auto is = [&](const char* word) { return strcasecmp(text, word) == 0; };
    bool taken = true;
    if (isOption) {
        mOption = is("register") || is("regserver")       ? kRegister
                  : is("unregister") || is("unregserver") ? kUnregister
                  : token == "p"                          ? kPrint
                  : token == "pt"                         ? kPrintTo
                                                          : 0;
        flags |= mOption;
    } else if (mOption == kPrintTo) {
        std::string* const end = std::end(printArguments);
        std::string* const free =
            std::find_if(printArguments, end, [](const std::string& argument) { return argument.empty(); });
        taken = free != end;
        if (taken) *free = GetWholePath(text);
    } else if (mOption == kRegister || mOption == kUnregister) {
        taken = false;
    } else {
        fileName = GetWholePath(text);
    }
    // A known option has added its bit by now, so "p" leaves 4 + 16 = 20 untouched; a file name
    // alone gives 8, nothing at all 0.
    if (isLast && flags == kUndecided) flags = fileName.empty() ? 0 : kOpenFile;
    return taken;
}

}  // namespace ZA::UIA
