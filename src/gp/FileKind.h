#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace ZA::GP {

struct FileKindGroup;

// A sort of file: what the user calls it, and the extensions that belong to it (without the dot). Kinds are compared
// by their address and live until their scope is rolled back.
struct FileKind {
    std::string mSingular;
    std::string mPlural;
    std::vector<std::string> mExtensions;
    FileKindGroup* mpGroup = nullptr;  // the group made for this kind alone
    std::string mTypeCode;             // four characters, "ZaEn"; may be empty

    FileKindGroup* GetGroup() const { return mpGroup; }
};

// Kinds under one name, as a filter of the file dialogs.
struct FileKindGroup {
    std::string mSingular;
    std::string mPlural;
    std::vector<FileKind*> mMembers;
};

// What was registered between Begin and End can be taken back as a whole, the last scope first.
struct FileKindScope {
    int32_t mId = -1;
    int32_t mKindMark = -1;
    int32_t mGroupMark = -1;
};

enum StandardKind : int32_t {
    kUnknownKind,
    kDirectoryKind,
    kVolumeKind,
    kWavKind,
    kAiffKind,
    kSd2Kind,
    kMidiKind,
    kExecutableKind,
    kLibraryKind,
    kGifKind,
    kBitmapKind,
    kPictureKind,
    kNumStandardKinds
};
enum StandardGroup : int32_t {
    kAllFilesGroup,
    kAudioGroup,
    kSampleGroup,
    kBitmapGroup,
    kMidiGroup,
    kNumStandardGroups
};

}  // namespace ZA::GP

bool RegisterStandardFileKinds();
void UnregisterFileKinds();
ZA::GP::FileKindScope BeginFileKindScope();
void EndFileKindScope(const ZA::GP::FileKindScope& scope);
void RollbackFileKindScope(const ZA::GP::FileKindScope& scope);

// Null when no scope is open.
ZA::GP::FileKind* RegisterFileKind(const char* singular, const char* plural, const char* extension,
                                   const char* typeCode = "");
ZA::GP::FileKindGroup* RegisterFileKindGroup(const char* singular, const char* plural);
void AddKindToGroup(ZA::GP::FileKind* kind, ZA::GP::FileKindGroup* group);
void AddExtensionToKind(const char* extension, ZA::GP::FileKind* kind);

ZA::GP::FileKind* FindFileKindByExtension(const char* extension);        // the Unknown kind when there is none
ZA::GP::FileKind* FindUniqueFileKindByExtension(const char* extension);  // null when several list it
ZA::GP::FileKind* GetStandardFileKind(int32_t index);
ZA::GP::FileKindGroup* GetStandardFileKindGroup(int32_t index);
ZA::GP::FileKind* FileKindOrUnknown(ZA::GP::FileKind* kind);
ZA::GP::FileKindGroup* FileKindGroupOrDefault(ZA::GP::FileKindGroup* group);
