/*
 * Moves a window's record to and from a stream or the settings store. Both ways run over one
 * table, so reading and writing can't disagree on order or names. What comes in is limited before
 * use.
 */
#include "uia/WindowStateRecord.h"

#include <algorithm>

#include "gp/BinaryStream.h"
#include "gp/Settings.h"

namespace {

// One stored number: its member, the end of its settings name, and the value for a missing
// setting.
struct Field {
    int32_t WindowStateRecord::*member;
    const char* suffix;
    int32_t otherwise;
};
// The order is the stream's format, and the suffixes are the settings' names. A change to either
// makes stored records unreadable or misread.
constexpr Field kFields[] = {
    {&WindowStateRecord::state, " State", WindowStateRecord::kNormal},
    {&WindowStateRecord::left, " Left", WindowStateRecord::kNotPlaced},
    {&WindowStateRecord::top, " Top", WindowStateRecord::kNotPlaced},
    {&WindowStateRecord::width, " Width", WindowStateRecord::kNotPlaced},
    {&WindowStateRecord::height, " Height", WindowStateRecord::kNotPlaced},
    {&WindowStateRecord::minimizedLeft, " Min Left", WindowStateRecord::kNotPlaced},
    {&WindowStateRecord::minimizedTop, " Min Top", WindowStateRecord::kNotPlaced},
    {&WindowStateRecord::layer, " Layer", 0},
    {&WindowStateRecord::zPosition, " ZPos", 0},
};

// Far beyond every screen, and small enough to add up.
void LimitPlace(WindowStateRecord& record) {
    for (int32_t* pixels :
         {&record.left, &record.top, &record.width, &record.height, &record.minimizedLeft, &record.minimizedTop})
        *pixels = std::clamp(*pixels, -1'000'000, 1'000'000);
}

}  // namespace

bool WindowStateRecord::ReadFields(ZA::GP::BinaryStream& stream) {
    // Any other version returns before a field is touched.
    if (stream.ReadInt32() != 1) return false;
    for (const Field& field : kFields) this->*field.member = stream.ReadInt32();
    LimitPlace(*this);
    // Checked after all reads, so on failure the fields may hold a mixture.
    return stream.GetStorage() && stream.GetStorage()->IsGood();
}

void WindowStateRecord::WriteFields(ZA::GP::BinaryStream& stream) const {
    stream.WriteInt32(1);
    for (const Field& field : kFields) stream.WriteInt32(this->*field.member);
}

void WindowStateRecord::LoadSettings(const std::string& key) {
    for (const Field& field : kFields) {
        // A missing width or height becomes negative, which SetState and ApplyState take as not
        // stored.
        GlobalSettings().ReadInt((key + field.suffix).c_str(), field.otherwise, this->*field.member);
    }
    LimitPlace(*this);
}

void WindowStateRecord::SaveSettings(const std::string& key) const {
    if (left == kNotPlaced) return;  // it was never open
    // Gathered first, so that the store gets all nine in one call.
    std::map<std::string, int32_t> values;
    for (const Field& field : kFields) values[key + field.suffix] = this->*field.member;
    GlobalSettings().WriteInts(values);
}
