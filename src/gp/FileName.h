#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "gp/FileKind.h"

namespace ZA::GP {

// A path with its parts, what it stands for, and its file kind: "C:\Samples\Kick.wav" is the drive "C:", the folder
// "\Samples\", the name "Kick" and the extension ".wav". A folder's path ends in a backslash.
class FileName {
public:
    enum PathType : int32_t { kNone, kFile, kFolder, kVolume };

    FileName() = default;
    FileName(const char* path) { SetPath(path); }
    FileName(const std::string& path) { SetPath(path); }

    void Assign(const FileName& other) { *this = other; }
    void SetPath(const std::string& path);
    bool SetPathChecked(const std::string& path);  // false when the path doesn't fit the type; the parts are set anyway
    void Clear();

    // Each puts one part in and builds the path anew.
    bool SetFolder(const std::string& folder);            // drive and folder
    bool SetFolderFromSystem(const std::string& folder);  // the folder; the drive stays
    bool SetVolume(const std::string& drive);
    bool SetFileName(const std::string& nameAndExtension);
    bool SetBaseName(const std::string& name);
    bool SetExtension(const std::string& extension, bool includesDot);
    bool ApplyKindExtension();  // the kind's first extension; true when there was none before
    bool SetKind(FileKind* kind);
    bool DetectKind();            // of an existing file, by its extension; true when the kind changed
    bool SetKindFromExtension();  // the same without looking for the file

    bool SetToTempFolder();
    bool SetDocumentsFolder(const std::string& subFolder);
    bool SetProgramFilesFolder(bool addMaker, const std::string& subFolder);

    const std::string& GetPath() const { return mPath; }
    std::string GetShownPath() const;  // as the system writes it: the only form that users get to read
    const char* c_str() const { return mPath.c_str(); }
    const std::string& GetBaseName() const { return mName; }
    const std::string& GetExtension() const { return mExtension; }
    FileKind* GetKind() const { return mpKind; }
    int32_t GetType() const { return mPathType; }
    std::string GetFolder() const { return mDrive + mFolder; }
    std::string GetFileName() const { return mName + mExtension; }  // name with extension
    // The folder's elements, one a call: starts at position 0 (backwards: -1), ends with -1.
    int32_t NextPathElement(int32_t position, std::string& element, bool backwards = false) const;
    bool Equals(const FileName& other) const { return mPath == other.mPath; }
    bool operator==(const FileName& other) const { return Equals(other); }
    int32_t ComparePath(const std::string& path) const;  // whatever the letters' case; 0 when equal

    bool Exists() const;  // a file or a folder
    // With the letters' case of the file that is there. If that isn't this name's, it may be somebody else's file.
    FileName AsOnDisk() const;
    bool IsFolder() const;  // its folder exists; for a file that is the folder it lies in
    bool MoveTo(const FileName& other) const;
    bool Delete() const;
    bool EnsureFileExists() const;  // makes an empty file where there is none; needs a kind

    std::string mPath;
    std::string mDrive;
    std::string mFolder;
    std::string mName;
    std::string mExtension;  // with its dot
    FileKind* mpKind = nullptr;
    int32_t mPathType = kNone;

private:
    bool Split(bool strict);
    bool Rebuild(const std::string& path, int32_t pathType);
};

// An ordered list of file names, as dropped or dragged.
class FileNameColl : public std::vector<FileName> {
public:
    using std::vector<FileName>::vector;

    bool ContainsKind(const FileKind* kind) const;
    bool ContainsAnyKind(const std::vector<FileKind*>& kinds) const;
    bool ContainsKindOfGroup(FileKindGroup* group) const;

    // The next match from the position on, which moves behind it; false at the end.
    bool NextOfKind(const FileKind* kind, int32_t& position, FileName& name) const;
    bool NextOfAnyKind(const std::vector<FileKind*>& kinds, int32_t& position, FileName& name) const;
    bool NextOfGroup(FileKindGroup* group, int32_t& position, FileName& name) const;  // finds out unknown kinds
};

}  // namespace ZA::GP

// Sets the name to a folder of the user or the system (platform::SpecialFolder); false when there is none.
bool GetSpecialFolder(int32_t id, ZA::GP::FileName& name);
