#pragma once
#include <map>
#include <string>

namespace platform {

// Blocks that copies of the program exchange: one file a format in the user's run-time folder, which the system
// empties at the end of the session. Without such a folder they stay in this process.
class SharedClipboard {
public:
    SharedClipboard();

    bool Set(const std::string& format, const std::string& data);
    bool Get(const std::string& format, std::string& data) const;
    bool Has(const std::string& format) const;
    void Clear();

private:
    std::string GetPath(const std::string& format) const;

    std::string mFolder;
    std::map<std::string, std::string> mOwn;
};

}  // namespace platform
