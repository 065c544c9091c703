/*
 * Loads cursors from the program's resources and keeps them in a list until their group is
 * released. BeginCursorRegistration opens a group by token, LoadAppCursor stamps new entries with
 * it, and ReleaseRegisteredCursors frees those that bear it.
 */
#include "uia/Cursors.h"

#include <list>

#include "gp/BinaryStream.h"
#include "gp/MemoryStorage.h"
#include "platform/Resources.h"
#include "uia/display/Desktop.h"

namespace ZA::UIA {

namespace {

struct LoadedCursor {
    int32_t token;
    platform::Cursor cursor;
};
// Handles point into the entries, so this has to be a container whose elements never move.
std::list<LoadedCursor> loaded;
int32_t lastToken = 0;
int32_t openToken = 0;

}  // namespace

CursorHandle GetSystemCursor(SystemCursor cursor) { return platform::GetSystemCursor(platform::CursorShape(cursor)); }

CursorHandle LoadAppCursor(int32_t id) {
    const auto data = platform::FindResource("CURSOR", uint32_t(id));
    GP::MemoryStorage storage;
    if (data.empty() || !storage.Attach(GP::IStorage::kRead, const_cast<uint8_t*>(data.data()), int64_t(data.size())))
        return nullptr;
    GP::BinaryStream stream(&storage);
    LoadedCursor& entry = loaded.emplace_back();
    // 0 outside a registration; tokens start at 1, so no group's release frees such a cursor.
    entry.token = openToken;
    entry.cursor.shape = platform::CursorShape::kPicture;
    if (!entry.cursor.picture.ReadTga(stream, true)) {
        loaded.pop_back();
        return nullptr;
    }
    return &entry.cursor;
}

int32_t BeginCursorRegistration() { return openToken = ++lastToken; }

void EndCursorRegistration() { openToken = 0; }

void ReleaseRegisteredCursors(int32_t token) {
    for (auto entry = loaded.begin(); entry != loaded.end();) {
        if (entry->token != token) {
            ++entry;
            continue;
        }
        // The desktop has to let go of the cursor before erasing the entry ends its memory.
        platform::Desktop::Get().ForgetCursor(&entry->cursor);
        entry = loaded.erase(entry);
    }
}

}  // namespace ZA::UIA
