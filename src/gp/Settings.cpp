/*
 * Keeps a program's settings in a user file and a machine file, under a section named after the
 * product. Reads try the files in scope, fall back to the default and remember the resulting bytes
 * by name. Writes compare with these remembered bytes and reach the file only if a value differs
 * or the file lacks it. Without Open there are no files, and the global functions at the end hand
 * out such a closed store while no other exists.
 */
#include "gp/Settings.h"

#include <algorithm>
#include <cstring>

namespace ZA::GP {
namespace {

using Value = platform::SettingsFile::Value;

template <class T>
std::string ToBytes(T number) {
    return std::string(reinterpret_cast<const char*>(&number), sizeof number);
}

}  // namespace

Settings::Settings() = default;
Settings::~Settings() { Close(); }

void Settings::Open(const std::string& product) {
    mSection = product;
    mpUser = std::make_unique<platform::SettingsFile>(platform::UserSettingsPath());
    mpMachine = std::make_unique<platform::SettingsFile>(platform::MachineSettingsPath());
}

void Settings::Close() {
    mpUser.reset();
    mpMachine.reset();
}

platform::SettingsFile* Settings::File(int32_t scope) const { return (scope == kUserScope ? mpUser : mpMachine).get(); }

template <class Take>
bool Settings::ReadValue(const char* name, int32_t scope, Take take) {
    for (const int32_t from : {kUserScope, kMachineScope}) {
        if (scope != from && scope != kBothScopes) continue;
        const auto value = File(from) ? File(from)->Read(mSection, name) : std::nullopt;
        // A value that take refuses counts as absent, so the search goes on to the machine's file.
        if (value && take(value->bytes)) return true;
    }
    return false;
}

// Whatever fits into a number's four bytes is taken for one.
template <class T>
bool Settings::ReadNumber(const char* name, T otherwise, T& value, int32_t scope) {
    value = otherwise;
    const bool found = ReadValue(name, scope, [&](const std::string& bytes) {
        if (bytes.size() > sizeof value) return false;
        // The default has to be cleared first, since a shorter value replaces only the leading
        // bytes: a stored byte 05 over the default 0x01020304 gives 5 on a little-endian machine,
        // not 0x01020305.
        value = {};
        std::memcpy(&value, bytes.data(), bytes.size());
        return true;
    });
    Note(name, ToBytes(value));
    return found;
}

bool Settings::ReadFloat(const char* name, float otherwise, float& value, int32_t scope) {
    return ReadNumber(name, otherwise, value, scope);
}

bool Settings::ReadBool(const char* name, bool otherwise, bool& value, int32_t scope) {
    int32_t number;
    const bool found = ReadNumber(name, int32_t{otherwise}, number, scope);
    // The number is set even when nothing is found. It is noted as four bytes, the same form in
    // which WriteBool writes.
    value = number != 0;
    return found;
}

bool Settings::ReadInt(const char* name, int32_t otherwise, int32_t& value, int32_t scope) {
    return ReadNumber(name, otherwise, value, scope);
}

bool Settings::ReadString(const char* name, const char* otherwise, std::string& value, int32_t scope) {
    const std::string text = otherwise ? otherwise : "";  // may be the value's own
    value = text;
    const bool found = ReadValue(name, scope, [&](const std::string& bytes) {
        value = bytes.substr(0, bytes.find('\0'));
        return true;
    });
    // Noted with the closing zero that WriteString stores; without it an unchanged text would look
    // like news.
    Note(name, value + '\0');
    return found;
}

void Settings::Note(const std::string& name, const std::string& bytes) {
    const std::lock_guard guard(mLock);
    mKnown[name] = bytes;
}

void Settings::Claim(const std::string& start) {
    const std::lock_guard guard(mLock);
    // A forgotten name has no bytes in Write's comparison, while a number has four and a text at
    // least its closing zero, so the next write counts as news.
    std::erase_if(mKnown, [&](const auto& entry) { return entry.first.starts_with(start); });
}

bool Settings::Write(const platform::SettingsFile::Values& values, int32_t scope) {
    platform::SettingsFile* const file = File(scope);
    if (!file) return false;
    const std::lock_guard guard(mLock);
    const bool isNews = std::ranges::any_of(values, [&](const auto& entry) {
        // What is known isn't kept per scope: a value read from the machine's file or taken from
        // the default may be missing in this one, so the file is asked too.
        return mKnown[entry.first] != entry.second.bytes || !file->Read(mSection, entry.first);
    });
    if (!isNews) return true;  // what another program has stored since stays
    if (!file->Write(mSection, values)) return false;
    // Only after the file has taken the values; a failed write must not make them look known.
    for (const auto& [name, value] : values) mKnown[name] = value.bytes;
    return true;
}

bool Settings::WriteFloat(const char* name, float value, int32_t scope) {
    return Write({{name, {Value::kFloat, ToBytes(value)}}}, scope);
}

bool Settings::WriteBool(const char* name, bool value, int32_t scope) { return WriteInt(name, value, scope); }

bool Settings::WriteInt(const char* name, int32_t value, int32_t scope) { return WriteInts({{name, value}}, scope); }

bool Settings::WriteInts(const std::map<std::string, int32_t>& values, int32_t scope) {
    platform::SettingsFile::Values written;
    for (const auto& [name, value] : values) written[name] = {Value::kInteger, ToBytes(value)};
    return Write(written, scope);
}

bool Settings::WriteString(const char* name, const std::string& value, int32_t scope) {
    // Cuts the text at its first zero byte, as ReadString does, and adds exactly one.
    return Write({{name, {Value::kText, value.c_str() + std::string(1, '\0')}}}, scope);
}

bool Settings::DeleteValue(const char* name, int32_t scope) {
    return File(scope) && File(scope)->Delete(mSection, name);
}

bool Settings::DeleteKeyTree(const char* key, int32_t scope) {
    // An empty key is refused, because the path would then name nothing below the product's own
    // section.
    return File(scope) && *key && File(scope)->DeleteTree(mSection + '\\' + key);
}

void Settings::Flush() {
    for (auto* file : {mpUser.get(), mpMachine.get()}) {
        if (file) file->Flush();
    }
}

}  // namespace ZA::GP

namespace {

std::unique_ptr<ZA::GP::Settings> sSettings;

}  // namespace

ZA::GP::ISettings& GlobalSettings() {
    static ZA::GP::Settings closed;
    return sSettings ? *sSettings : closed;
}

// Replaces an earlier store, so references taken from GlobalSettings before must not be used
// afterwards.
bool CreateSettingsStore(const char* product) {
    sSettings = std::make_unique<ZA::GP::Settings>();
    sSettings->Open(product);
    return true;
}

bool DestroySettingsStore() {
    if (sSettings) sSettings->Flush();
    sSettings.reset();
    return true;
}
