/*
 * Hands out one shared, lasting Cursor for each desktop shape, so callers may compare addresses
 * and must not free them; kPicture has none.
 */
#include "uia/display/Cursor.h"

namespace platform {

const Cursor* GetSystemCursor(CursorShape shape) {
    static struct Cursors {
        Cursors() {
            for (int32_t i = 0; i < int32_t(CursorShape::kPicture); ++i) all[i].shape = CursorShape(i);
        }
        Cursor all[size_t(CursorShape::kPicture)];
    } cursors;
    return &cursors.all[size_t(shape)];
}

}  // namespace platform
