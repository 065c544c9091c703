/*
 * Holds a path together with its parts and keeps the two in step. Split cuts mPath into drive,
 * folder, name and extension; the setters go the other way, join the parts with one replaced and
 * give the result to Rebuild, which splits it again. A type once set steers the splitting, and
 * only a name without one gets its type from its parts. Work on the disk goes to the platform
 * layer with the path. FileNameColl searches a list of such names by kind, comparing kinds by
 * address.
 */
#include "gp/FileName.h"

#include <algorithm>

#include "gp/PathText.h"
#include "platform/Files.h"
#include "platform/System.h"

namespace ZA::GP {
namespace {

constexpr const char* kMakerFolder = "Zorvane Audio";

bool IsDriveOnly(const std::string& path) { return path.size() == 2 && path[1] == ':'; }

// Callers append a file name directly, so they rely on the result ending in a separator.
std::string AsFolder(std::string text) {
    NormalizeSeparators(text, FileName::kFolder);
    return text;
}

// Where the extension begins; its length when the name has none. A leading dot belongs to the name.
size_t FindExtension(const std::string& name) {
    const size_t dot = name.rfind('.');
    return dot == std::string::npos || dot == 0 ? name.size() : dot;
}

}  // namespace

// The type from before is kept, so call Clear first when the new path may be of another type.
void FileName::SetPath(const std::string& path) {
    mPath = path;
    Split(false);
}

bool FileName::SetPathChecked(const std::string& path) {
    mPath = path;
    return Split(true);
}

void FileName::Clear() { *this = FileName(); }

bool FileName::Split(bool strict) {
    mDrive.clear();
    mFolder.clear();
    mName.clear();
    mExtension.clear();
    if (mPath.empty()) {
        mPathType = kNone;
        return true;
    }
    if (mPathType != kVolume && !IsDriveOnly(mPath)) NormalizeSeparators(mPath, mPathType);

    std::string rest = mPath;
    mDrive = SplitNetworkPrefix(rest);
    if (mDrive.empty() && rest.size() >= 2 && rest[1] == ':') {
        mDrive = rest.substr(0, 2);
        rest.erase(0, 2);
    }
    // For "D:\Loops\Beat.old.wav" the drive is gone by now and the last separator is at 6, so the
    // folder is the first 7 characters, "\Loops\". The last dot then parts "Beat.old" from ".wav".
    const size_t name = rest.find_last_of("\\/") + 1;  // 0 when there is none
    mFolder = rest.substr(0, name);
    rest.erase(0, name);
    const size_t extension = FindExtension(rest);
    mName = rest.substr(0, extension);
    mExtension = rest.substr(extension);

    if (mPathType == kNone) {
        // The most specific part decides: a name makes it a file, otherwise a folder part makes it
        // a folder, and a drive alone is a volume.
        mPathType = !mName.empty() ? kFile : !mFolder.empty() ? kFolder : !mDrive.empty() ? kVolume : kNone;
    }
    if (mPathType == kFolder) mpKind = GetStandardFileKind(kDirectoryKind);
    if (mPathType == kVolume) mpKind = GetStandardFileKind(kVolumeKind);
    if (!strict) return true;
    // A file needs both folder and name here, so "Kick.wav" alone fails.
    const bool lacksFolder = (mPathType == kFile || mPathType == kFolder) && mFolder.empty();
    const bool lacksName = mPathType == kFile && mName.empty();
    return !lacksFolder && !lacksName && (mPathType == kFile || mExtension.empty());
}

bool FileName::Rebuild(const std::string& path, int32_t pathType) {
    // A folder or volume carries the Directory or Volume kind, which no longer fits once it
    // becomes a file.
    if (pathType == kFile && mPathType != kFile && mPathType != kNone) mpKind = nullptr;
    mPathType = pathType;
    mPath = path;
    // Without strict mode Split returns true, so the setters that pass this result on do as well.
    return Split(false);
}

bool FileName::SetFolder(const std::string& folder) {
    return Rebuild(AsFolder(folder) + GetFileName(), mPathType == kNone ? kFolder : mPathType);
}

bool FileName::SetFolderFromSystem(const std::string& folder) {
    const bool becomesFolder = mPathType == kNone || mPathType == kVolume;
    // The old drive goes in front, so the folder must come without one unless mDrive is empty.
    return Rebuild(mDrive + AsFolder(folder) + GetFileName(), becomesFolder ? kFolder : mPathType);
}

bool FileName::SetVolume(const std::string& drive) {
    return Rebuild(drive + mFolder + GetFileName(), mPathType == kNone ? kVolume : mPathType);
}

bool FileName::SetFileName(const std::string& nameAndExtension) {
    return Rebuild(GetFolder() + nameAndExtension, kFile);
}

bool FileName::SetBaseName(const std::string& name) { return Rebuild(GetFolder() + name + mExtension, kFile); }

std::string FileName::GetShownPath() const { return platform::ToShown(mPath); }

bool FileName::SetExtension(const std::string& extension, bool includesDot) {
    // To take an extension away, pass an empty one with includesDot true; with false a lone dot
    // remains, as in "Kick.".
    return Rebuild(GetFolder() + mName + (includesDot ? "" : ".") + extension, mPathType);
}

bool FileName::ApplyKindExtension() {
    const bool hadNone = mExtension.empty();
    // What follows the last dot needn't be an extension. In "Song v1.2" Split found ".2", which no
    // kind lists, so it goes back to the name and the WAV kind makes "Song v1.2.wav"; "Kick.aif"
    // becomes "Kick.wav".
    if (!hadNone && FindFileKindByExtension(mExtension.c_str() + 1) == GetStandardFileKind(kUnknownKind))
        mName += mExtension;  // "Song v1.2" is a whole name
    const FileKind* kind = FileKindOrUnknown(mpKind);
    if (kind && !kind->mExtensions.empty()) SetExtension(kind->mExtensions[0], false);
    return hadNone;
}

bool FileName::SetKind(FileKind* kind) {
    if (mpKind == kind) return false;
    mpKind = kind;
    return true;
}

bool FileName::DetectKind() { return mPathType == kFile && Exists() && SetKindFromExtension(); }

bool FileName::SetKindFromExtension() {
    // Null means that several kinds list the extension, Unknown that none does. In both cases the
    // present kind stays.
    FileKind* kind = FindUniqueFileKindByExtension(mExtension.empty() ? "" : mExtension.c_str() + 1);
    return kind && kind != GetStandardFileKind(kUnknownKind) && SetKind(kind);
}

// Forwards through "\a\b\", position 0 gives "a" and returns 2, 2 gives "b" and returns 4, and 4
// returns -1. Backwards, -1 gives "b" and returns 2, 2 gives "a" and returns 0, and 0 returns -1.
// Stop there, since -1 passed in backwards starts over. A volume puts its drive into element but
// still returns -1.
int32_t FileName::NextPathElement(int32_t position, std::string& element, bool backwards) const {
    const int32_t length = static_cast<int32_t>(mFolder.size());
    if (mPathType == kVolume) element = mDrive;
    if (mPathType == kNone || mPathType == kVolume || length <= 1) return -1;
    if (backwards) {
        if (position < 0 || position > length - 2) position = length - 1;
        const size_t end = mFolder.rfind('\\', position);
        if (end == std::string::npos || end < 1) return -1;
        const size_t begin = mFolder.rfind('\\', end - 1);
        if (begin == std::string::npos) return -1;
        element = mFolder.substr(begin + 1, end - begin - 1);
        return static_cast<int32_t>(begin);
    }
    if (position < 0 || position >= length - 1) return -1;
    const size_t begin = mFolder.find('\\', position);
    const size_t end = begin == std::string::npos ? begin : mFolder.find('\\', begin + 1);
    if (end == std::string::npos) return -1;
    element = mFolder.substr(begin + 1, end - begin - 1);
    return static_cast<int32_t>(end);
}

int32_t FileName::ComparePath(const std::string& path) const { return CompareNoCase(mPath.c_str(), path.c_str()); }

bool FileName::Exists() const { return platform::GetFileInfo(mPath).exists; }

FileName FileName::AsOnDisk() const {
    FileName name = *this;
    // Only the file's own name takes its letters from the disk; drive and folder stay as written
    // here.
    name.SetFileName(FileName(platform::AsOnDisk(mPath)).GetFileName());
    return name;
}

bool FileName::IsFolder() const { return !mPath.empty() && platform::GetFileInfo(GetFolder()).isFolder; }

bool FileName::MoveTo(const FileName& other) const { return platform::MoveFile(mPath, other.mPath); }

bool FileName::Delete() const { return platform::RemoveFile(mPath); }

bool FileName::EnsureFileExists() const {
    if (mPathType != kFile || !mpKind) return false;
    // Has to come before the open, because "wb" would empty a file that is already there.
    if (Exists()) return true;
    FILE* file = platform::OpenFile(mPath, "wb");
    return file && std::fclose(file) == 0;
}

bool FileName::SetToTempFolder() {
    // With type and file name gone, SetFolder makes this a plain folder. If there is no temp
    // folder, the name stays cleared.
    Clear();
    const std::string folder = platform::GetTempFolder();
    return !folder.empty() && SetFolder(folder);
}

bool FileName::SetDocumentsFolder(const std::string& subFolder) {
    // A failure here leaves the name as it was, since GetSpecialFolder clears it only once it has
    // a folder.
    if (!GetSpecialFolder(platform::kDocumentsFolder, *this)) return false;
    return subFolder.empty() || SetFolder(GetFolder() + subFolder);
}

bool FileName::SetProgramFilesFolder(bool addMaker, const std::string& subFolder) {
    if (!GetSpecialFolder(platform::kProgramFilesFolder, *this)) return false;
    if (addMaker) SetFolder(GetFolder() + kMakerFolder);
    return subFolder.empty() || SetFolder(GetFolder() + subFolder);
}

bool FileNameColl::ContainsKind(const FileKind* kind) const {
    return std::any_of(begin(), end(), [&](const FileName& name) { return name.mpKind == kind; });
}

bool FileNameColl::ContainsAnyKind(const std::vector<FileKind*>& kinds) const {
    return std::any_of(kinds.begin(), kinds.end(), [&](const FileKind* kind) { return ContainsKind(kind); });
}

// A null group stands for the All Files group, which exists only while the standard kinds are
// registered.
bool FileNameColl::ContainsKindOfGroup(FileKindGroup* group) const {
    return ContainsAnyKind(FileKindGroupOrDefault(group)->mMembers);
}

bool FileNameColl::NextOfKind(const FileKind* kind, int32_t& position, FileName& name) const {
    return NextOfAnyKind({const_cast<FileKind*>(kind)}, position, name);
}

bool FileNameColl::NextOfAnyKind(const std::vector<FileKind*>& kinds, int32_t& position, FileName& name) const {
    // The position moves past misses too: in a list of WAV, MIDI, WAV, a search for WAV from 0
    // leaves it at 1, then at 3, and then fails.
    for (position = std::max(position, 0); position < static_cast<int32_t>(size());) {
        const FileName& next = (*this)[position++];
        if (std::find(kinds.begin(), kinds.end(), next.mpKind) == kinds.end()) continue;
        name = next;
        return true;
    }
    return false;
}

bool FileNameColl::NextOfGroup(FileKindGroup* group, int32_t& position, FileName& name) const {
    const std::vector<FileKind*>& kinds = FileKindGroupOrDefault(group)->mMembers;
    for (position = std::max(position, 0); position < static_cast<int32_t>(size());) {
        const FileName& next = (*this)[position++];
        FileName detected = next;
        // Works on a copy, so the returned name keeps its Unknown kind. DetectKind looks for the
        // file on disk.
        if (next.mpKind == GetStandardFileKind(kUnknownKind)) detected.DetectKind();
        // Both kinds count: a WAV file still marked Unknown belongs to the audio group by its
        // detected kind and to All Files by its own.
        const bool matches = std::find(kinds.begin(), kinds.end(), detected.mpKind) != kinds.end() ||
                             std::find(kinds.begin(), kinds.end(), next.mpKind) != kinds.end();
        if (!matches) continue;
        name = next;
        return true;
    }
    return false;
}

}  // namespace ZA::GP

bool GetSpecialFolder(int32_t id, ZA::GP::FileName& name) {
    const std::string folder = platform::GetSpecialFolder(id);
    if (folder.empty()) return false;
    // Drops the old drive and file name, which SetFolderFromSystem would otherwise build into the
    // new path.
    name.Clear();
    return name.SetFolderFromSystem(platform::FromNative(folder));
}
