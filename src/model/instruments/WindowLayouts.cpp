/*
 * Reads and writes the stored states of several kinds of windows: in the current binary stream, in
 * an older file format and in the global settings. The current readers take the common window
 * fields, a version number and their own values, then check the stream. The legacy readers return
 * nothing and step over numbers that are not used. All stream reading is sequential, so each read
 * or skip must keep its place, and a reader's newest version must match the writer beside it.
 */
#include "model/instruments/WindowLayouts.h"

#include "gp/BinaryStream.h"
#include "gp/Settings.h"
#include "tools/TInOut.h"

static bool IsGood(ZA::GP::BinaryStream& stream) { return stream.GetStorage() && stream.GetStorage()->IsGood(); }

// ---- Placements of old files

void ReadLegacyWindowPlacement(TInOut& stream, WindowStateRecord& record) {
    record.Reset();
    TRect rect;
    TPoint position, minimized, ignored;
    const int32_t show = ReadInt(stream);
    // All points are read before z is tested, so the stream stands behind the placement even when
    // the record stays as Reset left it.
    stream.ReadRect(rect).ReadPoint(position).ReadPoint(minimized).ReadPoint(ignored);
    SkipInts(stream, 1);
    const int32_t z = ReadInt(stream);
    if (z < 1) return;
    record.state = show == 1   ? WindowStateRecord::kMaximized
                   : show == 2 ? WindowStateRecord::kMinimized
                               : WindowStateRecord::kNormal;
    // Both coordinates must be 0 or more: (-4, 20) leaves left and top as they were after Reset.
    if (position.x >= 0 && position.y >= 0) {
        record.left = position.x;
        record.top = position.y;
    }
    if (minimized.x >= 0 && minimized.y >= 0) {
        record.minimizedLeft = minimized.x;
        record.minimizedTop = minimized.y;
    }
    record.layer = WindowStateRecord::kMdiChild;
    record.zPosition = z;
}

void ReadLegacyWindowState(TInOut& stream, WindowStateRecord& record) {
    // Needed when the flag below is 0: then no placement follows and nothing else resets the
    // record.
    record.Reset();
    SkipInts(stream, 1);
    if (ReadInt(stream)) ReadLegacyWindowPlacement(stream, record);
}

void SkipLegacyWindowBlock(TInOut& stream, WindowStateRecord& record) {
    record.Reset();
    SkipInts(stream, 7);
}

void ReadLegacyCompactWindowState(TInOut& stream, WindowStateRecord& record, int32_t* version) {
    const int32_t read = ReadInt(stream);
    // Handed out before the early return, as ExtendedWindowStateRecord::ReadLegacy needs the
    // version even when no state follows.
    if (version) *version = read;
    if (!ReadInt(stream)) return;
    TPoint position;
    record.state = ReadInt(stream) ? WindowStateRecord::kNormal : WindowStateRecord::kHidden;
    stream.ReadPoint(position);
    if (position.x >= 0 && position.y >= 0) {
        record.left = position.x;
        record.top = position.y;
    }
    record.layer = WindowStateRecord::kPassiveToolWindow;
}

// ---- Windows with a splitter

bool PanedWindowStateRecord::Read(ZA::GP::BinaryStream& stream) {
    if (!ReadFields(stream)) return false;
    const uint32_t version = stream.ReadUInt32();
    mSplitter = stream.ReadInt32();
    // Versions up to 4 have 14 more numbers here, which are dropped; Write leaves them out and
    // marks its data as 5.
    for (int32_t i = 0; version <= 4 && i < 14; ++i) stream.ReadInt32();
    mCurrentPage = stream.ReadInt32();
    return IsGood(stream);
}

void PanedWindowStateRecord::Write(ZA::GP::BinaryStream& stream) const {
    WriteFields(stream);
    stream.WriteInt32(5);
    stream.WriteInt32(mSplitter);
    stream.WriteInt32(mCurrentPage);
}

bool PanedWindowStateRecord::ReadSnapshotWindow(ZA::GP::BinaryStream& stream) {
    if (!ReadFields(stream)) return false;
    if (stream.ReadUInt32() <= 3) stream.ReadInt32();
    mSplitter = stream.ReadInt32();
    // For this window mCurrentPage is a yes or no, held as 1 or 0.
    mCurrentPage = stream.ReadBool();
    return IsGood(stream);
}

void PanedWindowStateRecord::WriteSnapshotWindow(ZA::GP::BinaryStream& stream) const {
    WriteFields(stream);
    stream.WriteInt32(4);
    stream.WriteInt32(mSplitter);
    stream.WriteBool(mCurrentPage != 0);
}

void PanedWindowStateRecord::ReadLegacy(TInOut& stream) {
    const uint32_t version = ReadInt(stream);
    SkipInts(stream, 2);
    mSplitter = ReadInt(stream);
    // Version 3 has one number more to skip than version 2, but the page comes only with version
    // 4.
    SkipInts(stream, version >= 3 ? 15 : 14);
    if (version >= 4) mCurrentPage = ReadInt(stream);
    ReadLegacyWindowState(stream, *this);
}

void PanedWindowStateRecord::ReadSnapshotWindowLegacy(TInOut& stream) {
    const uint32_t version = ReadInt(stream);
    SkipInts(stream, 3);
    // Data before version 3 go straight on to the window state, without splitter and page.
    if (version >= 3) {
        mSplitter = ReadInt(stream);
        mCurrentPage = ReadInt(stream);
    }
    ReadLegacyWindowState(stream, *this);
}

void PanedWindowStateRecord::SaveSettings(const std::string& key) const {
    WindowStateRecord::SaveSettings(key);
    GlobalSettings().WriteInt((key + " Resizer").c_str(), mSplitter);
    GlobalSettings().WriteInt((key + " CurrentSwitch").c_str(), mCurrentPage);
}

void PanedWindowStateRecord::LoadSettings(const std::string& key) {
    WindowStateRecord::LoadSettings(key);
    GlobalSettings().ReadInt((key + " Resizer").c_str(), mSplitter, mSplitter);
    GlobalSettings().ReadInt((key + " CurrentSwitch").c_str(), mCurrentPage, mCurrentPage);
}

void PanedWindowStateRecord::SaveSnapshotWindowSettings() const {
    // Names the base class, as this class's own SaveSettings would also write the splitter and
    // page entries. The splitter of this window is not kept in the settings.
    WindowStateRecord::SaveSettings("Snapshots");
    GlobalSettings().WriteBool("Snapshots SnapLink", mCurrentPage != 0);
}

void PanedWindowStateRecord::LoadSnapshotWindowSettings() {
    WindowStateRecord::LoadSettings("Snapshots");
    // Goes through a bool, so mCurrentPage ends as 0 or 1 whatever number it held.
    bool follows = mCurrentPage != 0;
    GlobalSettings().ReadBool("Snapshots SnapLink", follows, follows);
    mCurrentPage = follows;
}

// ---- The others

bool ExtendedWindowStateRecord::Read(ZA::GP::BinaryStream& stream) {
    if (!ReadFields(stream)) return false;
    stream.ReadInt32();
    mExtraWord = stream.ReadInt32();
    return IsGood(stream);
}

void ExtendedWindowStateRecord::Write(ZA::GP::BinaryStream& stream) const {
    WriteFields(stream);
    stream.WriteInt32(2);
    stream.WriteInt32(mExtraWord);
}

void ExtendedWindowStateRecord::ReadLegacy(TInOut& stream) {
    int32_t version = 0;
    ReadLegacyCompactWindowState(stream, *this, &version);
    // -1 means that the file has no such number. The cast makes a negative version a large one,
    // which counts as 2 or newer.
    mExtraWord = static_cast<uint32_t>(version) >= 2 ? ReadInt(stream) : -1;
}

bool ToolWindowLayout::Read(ZA::GP::BinaryStream& stream) {
    if (!ReadFields(stream)) return false;
    stream.ReadInt32();
    mVisible = stream.ReadBool();
    mOpen = stream.ReadBool();
    mValue = stream.ReadFloat();
    return IsGood(stream);
}

void ToolWindowLayout::Write(ZA::GP::BinaryStream& stream) const {
    WriteFields(stream);
    stream.WriteInt32(1);
    stream.WriteBool(mVisible);
    stream.WriteBool(mOpen);
    stream.WriteFloat(mValue);
}

void ToolWindowLayout::ReadLegacy(TInOut& stream) {
    // The old format has none of these three, so they get fixed values.
    mVisible = false;
    mOpen = true;
    mValue = 0;
    const uint32_t version = ReadInt(stream);
    // Up to version 1 a flag tells whether a window state follows, and that state has a flag of
    // its own for its placement.
    if (version <= 1) {
        if (ReadInt(stream)) ReadLegacyWindowState(stream, *this);
        return;
    }
    for (int32_t& word : mOldPairs) word = ReadInt(stream);
    // Version 2 lacks this number. Write does not save the old words.
    if (version >= 3) mOldWordA = ReadInt(stream);
    mOldWordB = ReadInt(stream);
    ReadLegacyWindowState(stream, *this);
}

bool StructureWindowStateRecord::Read(ZA::GP::BinaryStream& stream) {
    if (!ReadFields(stream)) return false;
    const uint32_t version = stream.ReadUInt32();
    mWordA = stream.ReadUInt32();
    mWordB = stream.ReadUInt32();
    mStructure.Read(stream);
    // The order matters: for version 1 the first test is true, ReadBool is not called, and nothing
    // behind the record is consumed.
    mFlag = version < 2 || stream.ReadBool();
    return IsGood(stream);
}

void StructureWindowStateRecord::Write(ZA::GP::BinaryStream& stream) const {
    WriteFields(stream);
    stream.WriteInt32(2);
    stream.WriteInt32(static_cast<int32_t>(mWordA));
    stream.WriteInt32(static_cast<int32_t>(mWordB));
    mStructure.Write(stream);
    stream.WriteBool(mFlag);
}

// ---- Two windows that only settings know

void SavePropertiesWindowState(const WindowStateRecord& record) { record.SaveSettings("Properties"); }

// The window has the size of what it shows.
void LoadPropertiesWindowState(WindowStateRecord& record) {
    record.LoadSettings("Properties");
    // Comes after the load, so that a stored size does not survive it.
    record.width = record.height = 0;
}

// The text is part of the settings key; with another one, states saved before would not be found.
void SaveSampleMapWindowState(const WindowStateRecord& record) { record.SaveSettings("SampleMapWnd"); }
void LoadSampleMapWindowState(WindowStateRecord& record) { record.LoadSettings("SampleMapWnd"); }
