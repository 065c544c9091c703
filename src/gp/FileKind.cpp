/*
 * Keeps the registered file kinds and their groups in one static registry, which owns them and
 * hands out plain pointers. Registration works only once RegisterStandardFileKinds has made the
 * registry active and while a scope is open. A scope remembers how long both lists were when it
 * began, so rolling it back cuts them to that length. Lookups by extension go through the kinds in
 * the order of registration. The registry takes no lock, so callers must not change it while
 * another thread uses it.
 */
#include "gp/FileKind.h"

#include <algorithm>
#include <memory>

#include "gp/PathText.h"

using ZA::GP::FileKind;
using ZA::GP::FileKindGroup;
using ZA::GP::FileKindScope;

namespace {

struct Registry {
    // Held by pointer, so that a kind keeps its address when the list grows.
    std::vector<std::unique_ptr<FileKind>> kinds;
    std::vector<std::unique_ptr<FileKindGroup>> groups;
    bool active = false;
    int32_t openKindMark = -1;  // -1 while no scope is open
    int32_t openGroupMark = -1;
    int32_t numScopes = 0;
    FileKindScope standardScope;
    FileKind* standardKinds[ZA::GP::kNumStandardKinds] = {};
    FileKindGroup* standardGroups[ZA::GP::kNumStandardGroups] = {};

    bool TakesMore() const { return active && openKindMark >= 0; }
};

Registry sRegistry;

}  // namespace

bool RegisterStandardFileKinds() {
    Registry& r = sRegistry;
    if (r.active) return true;
    // Must be set before the registrations below, which return null while the registry is
    // inactive.
    r.active = true;
    r.standardScope = BeginFileKindScope();
    // Row i becomes standardKinds[i], so the rows have to follow the order of StandardKind: the
    // fifth row, index 4, is kAiffKind.
    const char* const kinds[][3] = {{"Unknown", "All Files", "*"},
                                    {"Directory", "Directories", "*"},
                                    {"Volume", "Volumes", "*"},
                                    {"WAV File", "WAV Files", "wav"},
                                    {"AIFF File", "AIFF Files", "aif"},
                                    {"SD2 File", "SD2 Files", "sd2"},
                                    {"MIDI File", "MIDI Files", "mid"},
                                    {"Executable File", "Executable Files", "exe"},
                                    {"Dynamic Link Library", "Dynamic Link Libraries", "dll"},
                                    {"GIF File", "GIF Files", "gif"},
                                    {"Bitmap File", "Bitmap Files", "bmp"},
                                    {"Picture File", "Picture Files", "pic"}};
    for (int32_t i = 0; i < ZA::GP::kNumStandardKinds; ++i) {
        r.standardKinds[i] = RegisterFileKind(kinds[i][0], kinds[i][1], kinds[i][2]);
    }
    // Added second, so "aiff" is recognised while "aif" stays first, the one that
    // ApplyKindExtension writes.
    AddExtensionToKind("aiff", r.standardKinds[ZA::GP::kAiffKind]);
    AddExtensionToKind("com", r.standardKinds[ZA::GP::kExecutableKind]);

    r.standardGroups[ZA::GP::kAllFilesGroup] = r.standardKinds[ZA::GP::kUnknownKind]->GetGroup();
    r.standardGroups[ZA::GP::kAudioGroup] = RegisterFileKindGroup("Audio File", "Audio Files");
    AddKindToGroup(r.standardKinds[ZA::GP::kWavKind], r.standardGroups[ZA::GP::kAudioGroup]);
    AddKindToGroup(r.standardKinds[ZA::GP::kAiffKind], r.standardGroups[ZA::GP::kAudioGroup]);
    r.standardGroups[ZA::GP::kSampleGroup] = RegisterFileKindGroup("Sample File", "Sample Files");
    r.standardGroups[ZA::GP::kBitmapGroup] = RegisterFileKindGroup("Bitmap File", "Bitmap Files");
    r.standardGroups[ZA::GP::kMidiGroup] = RegisterFileKindGroup("Midi Sequence", "Midi Sequences");
    AddKindToGroup(r.standardKinds[ZA::GP::kMidiKind], r.standardGroups[ZA::GP::kMidiGroup]);
    EndFileKindScope(r.standardScope);
    return true;
}

// Destroys the kinds and groups, so pointers that callers kept are dangling afterwards. The
// standard lookups return null until the next registration.
void UnregisterFileKinds() { sRegistry = Registry(); }

FileKindScope BeginFileKindScope() {
    Registry& r = sRegistry;
    // Scopes don't nest: while one is open, Begin yields a scope with id -1, which End and
    // Rollback ignore.
    if (r.openKindMark >= 0) return {};
    r.openKindMark = static_cast<int32_t>(r.kinds.size());
    r.openGroupMark = static_cast<int32_t>(r.groups.size());
    // If the standard kinds were scope 0, they left 12 kinds and 16 groups (one for each kind and
    // 4 shared ones), so the next scope gets id 1 and the marks 12 and 16.
    return {r.numScopes++, r.openKindMark, r.openGroupMark};
}

void EndFileKindScope(const FileKindScope& scope) {
    Registry& r = sRegistry;
    // Matches the newest scope only, and only while it is open; afterwards the open marks are -1,
    // so a second End does nothing.
    const bool isOpen = scope.mId >= 0 && scope.mId + 1 == r.numScopes && scope.mKindMark == r.openKindMark &&
                        scope.mGroupMark == r.openGroupMark;
    if (isOpen) r.openKindMark = r.openGroupMark = -1;
}

void RollbackFileKindScope(const FileKindScope& scope) {
    Registry& r = sRegistry;
    const bool isLast = scope.mId >= 0 && scope.mId + 1 == r.numScopes && r.openKindMark < 0;
    if (!isLast || scope.mKindMark < 0 || scope.mGroupMark < 0) return;
    // The minimum lets the lists shrink but not grow, since growing would add null entries that
    // the lookups dereference.
    r.groups.resize(std::min<size_t>(r.groups.size(), scope.mGroupMark));
    r.kinds.resize(std::min<size_t>(r.kinds.size(), scope.mKindMark));
    // Makes the scope before this one the last, so that it can be rolled back next.
    --r.numScopes;
}

FileKind* RegisterFileKind(const char* singular, const char* plural, const char* extension, const char* typeCode) {
    // Comes first because it also checks that a scope is open.
    FileKindGroup* group = RegisterFileKindGroup(singular, plural);
    if (!group) return nullptr;
    auto kind = std::make_unique<FileKind>(
        FileKind{group->mSingular, group->mPlural, {extension ? extension : ""}, group, typeCode ? typeCode : ""});
    group->mMembers.push_back(kind.get());
    return sRegistry.kinds.emplace_back(std::move(kind)).get();
}

FileKindGroup* RegisterFileKindGroup(const char* singular, const char* plural) {
    if (!sRegistry.TakesMore()) return nullptr;
    auto group = std::make_unique<FileKindGroup>(FileKindGroup{singular, plural, {}});
    return sRegistry.groups.emplace_back(std::move(group)).get();
}

// Adds a membership only: the kind's mpGroup stays the group made for it. The group must not be
// null, and duplicates aren't filtered out.
void AddKindToGroup(FileKind* kind, FileKindGroup* group) { group->mMembers.push_back(kind); }

void AddExtensionToKind(const char* extension, FileKind* kind) {
    if (extension) kind->mExtensions.push_back(extension);
}

// When several kinds list the extension, the one registered first wins. The extension comes
// without its dot.
FileKind* FindFileKindByExtension(const char* extension) {
    for (const auto& kind : sRegistry.kinds) {
        for (const std::string& own : kind->mExtensions) {
            if (CompareNoCase(own.c_str(), extension) == 0) return kind.get();
        }
    }
    return GetStandardFileKind(ZA::GP::kUnknownKind);
}

FileKind* FindUniqueFileKindByExtension(const char* extension) {
    FileKind* found = nullptr;
    for (const auto& kind : sRegistry.kinds) {
        for (const std::string& own : kind->mExtensions) {
            if (CompareNoCase(own.c_str(), extension) != 0) continue;
            // Null marks an ambiguous extension, as opposed to one that nobody lists, for which
            // the Unknown kind comes back.
            if (found) return nullptr;
            found = kind.get();
        }
    }
    return FileKindOrUnknown(found);
}

FileKind* GetStandardFileKind(int32_t index) {
    return index >= 0 && index < ZA::GP::kNumStandardKinds ? sRegistry.standardKinds[index] : nullptr;
}

FileKindGroup* GetStandardFileKindGroup(int32_t index) {
    return index >= 0 && index < ZA::GP::kNumStandardGroups ? sRegistry.standardGroups[index] : nullptr;
}

FileKind* FileKindOrUnknown(FileKind* kind) { return kind ? kind : GetStandardFileKind(ZA::GP::kUnknownKind); }

FileKindGroup* FileKindGroupOrDefault(FileKindGroup* group) {
    return group ? group : GetStandardFileKindGroup(ZA::GP::kAllFilesGroup);
}
