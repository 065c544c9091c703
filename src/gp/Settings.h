#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "platform/SettingsFile.h"

namespace ZA::GP {

enum SettingsScope : int32_t { kUserScope = 0, kMachineScope = 1, kBothScopes = 2 };  // both: the user's first

// Reads answer whether the value is there, and set the default when it isn't. Writes go to the user's settings (0) or
// to the machine's (any other scope). What this program has read or written last is no news: written again, it leaves
// what another program has stored since.
class ISettings {
public:
    virtual ~ISettings() = default;
    virtual bool ReadFloat(const char* name, float otherwise, float& value, int32_t scope = kBothScopes) = 0;
    virtual bool ReadBool(const char* name, bool otherwise, bool& value, int32_t scope = kBothScopes) = 0;
    virtual bool ReadInt(const char* name, int32_t otherwise, int32_t& value, int32_t scope = kBothScopes) = 0;
    virtual bool ReadString(const char* name, const char* otherwise, std::string& value,
                            int32_t scope = kBothScopes) = 0;
    virtual bool WriteFloat(const char* name, float value, int32_t scope = kUserScope) = 0;
    virtual bool WriteBool(const char* name, bool value, int32_t scope = kUserScope) = 0;
    virtual bool WriteInt(const char* name, int32_t value, int32_t scope = kUserScope) = 0;
    virtual bool WriteString(const char* name, const std::string& value, int32_t scope = kUserScope) = 0;
    // What belongs together is written together: all of it, or nothing when none is news.
    virtual bool WriteInts(const std::map<std::string, int32_t>& values, int32_t scope = kUserScope) = 0;
    // Names that begin so are written next time in any case: what the user has chosen, not what has only stayed.
    virtual void Claim(const std::string& start) = 0;
    virtual bool DeleteValue(const char* name, int32_t scope = kUserScope) = 0;
    virtual bool DeleteKeyTree(const char* key, int32_t scope = kUserScope) = 0;
    virtual void Flush() = 0;
};

class Settings : public ISettings {
public:
    Settings();
    ~Settings() override;

    void Open(const std::string& product);
    void Close();

    bool ReadFloat(const char* name, float otherwise, float& value, int32_t scope) override;
    bool ReadBool(const char* name, bool otherwise, bool& value, int32_t scope) override;
    bool ReadInt(const char* name, int32_t otherwise, int32_t& value, int32_t scope) override;
    bool ReadString(const char* name, const char* otherwise, std::string& value, int32_t scope) override;
    bool WriteFloat(const char* name, float value, int32_t scope) override;
    bool WriteBool(const char* name, bool value, int32_t scope) override;
    bool WriteInt(const char* name, int32_t value, int32_t scope) override;
    bool WriteString(const char* name, const std::string& value, int32_t scope) override;
    bool WriteInts(const std::map<std::string, int32_t>& values, int32_t scope) override;
    void Claim(const std::string& start) override;
    bool DeleteValue(const char* name, int32_t scope) override;
    bool DeleteKeyTree(const char* key, int32_t scope) override;
    void Flush() override;

private:
    template <class Take>
    bool ReadValue(const char* name, int32_t scope, Take take);
    template <class T>
    bool ReadNumber(const char* name, T otherwise, T& value, int32_t scope);
    void Note(const std::string& name, const std::string& bytes);
    bool Write(const platform::SettingsFile::Values& values, int32_t scope);
    platform::SettingsFile* File(int32_t scope) const;

    std::string mSection;
    std::mutex mLock;
    std::map<std::string, std::string> mKnown;  // what this program has read or written last
    std::unique_ptr<platform::SettingsFile> mpUser;
    std::unique_ptr<platform::SettingsFile> mpMachine;
};

}  // namespace ZA::GP

// The settings of the whole program. Before CreateSettingsStore, reads give their defaults and writes fail.
ZA::GP::ISettings& GlobalSettings();
bool CreateSettingsStore(const char* product);
bool DestroySettingsStore();
