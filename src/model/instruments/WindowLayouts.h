/*
 * Holds the records of window placement that an ensemble's windows need, each one a
 * WindowStateRecord with fields added for its kind of window. Read and Write use a BinaryStream,
 * while the legacy readers take a TInOut and fill the same fields, so the rest of the program sees
 * one form whichever file was loaded. WindowLayoutSet gathers the records, with a list of
 * structure windows beside the current one.
 */
#pragma once

#include <string>
#include <vector>

#include "model/Forward.h"
#include "model/graph/StructureProxy.h"
#include "uia/WindowStateRecord.h"

// The placements that ensembles and settings keep: a window's nine words with a few of its own.

struct PanedWindowStateRecord : WindowStateRecord {
    int32_t mSplitter = -1;
    int32_t mCurrentPage = 1;  // the snapshot window: whether it follows the selected instrument

    bool Read(ZA::GP::BinaryStream& stream);
    void Write(ZA::GP::BinaryStream& stream) const;
    bool ReadSnapshotWindow(ZA::GP::BinaryStream& stream);
    void WriteSnapshotWindow(ZA::GP::BinaryStream& stream) const;
    void ReadLegacy(TInOut& stream);
    void ReadSnapshotWindowLegacy(TInOut& stream);
    void SaveSettings(const std::string& key) const;
    void LoadSettings(const std::string& key);
    void SaveSnapshotWindowSettings() const;
    void LoadSnapshotWindowSettings();
};

struct ExtendedWindowStateRecord : WindowStateRecord {
    int32_t mExtraWord = -1;

    bool Read(ZA::GP::BinaryStream& stream);
    void Write(ZA::GP::BinaryStream& stream) const;
    void ReadLegacy(TInOut& stream);
};

struct ToolWindowLayout : WindowStateRecord {
    bool mVisible = true, mOpen = true;
    float mValue = 0;
    int32_t mOldPairs[6] = {};
    int32_t mOldWordA = 0, mOldWordB = 0;

    // Assigns a freshly built record, so the inherited words go back to their defaults too and
    // both flags become true again, not zero.
    void Init() { *this = {}; }
    bool Read(ZA::GP::BinaryStream& stream);
    void Write(ZA::GP::BinaryStream& stream) const;
    void ReadLegacy(TInOut& stream);
};

struct StructureWindowStateRecord : WindowStateRecord {
    StructureProxy mStructure;
    uint32_t mWordA = 0, mWordB = 0;
    bool mFlag = true;

    // Replaces the structure proxy along with the numbers, so nothing of the earlier structure
    // stays in a record that is used again.
    void Init() { *this = {}; }
    bool Read(ZA::GP::BinaryStream& stream);
    void Write(ZA::GP::BinaryStream& stream) const;
};

// Old files place windows in another way.
void ReadLegacyWindowState(TInOut& stream, WindowStateRecord& record);
void ReadLegacyWindowPlacement(TInOut& stream, WindowStateRecord& record);
void SkipLegacyWindowBlock(TInOut& stream, WindowStateRecord& record);
void ReadLegacyCompactWindowState(TInOut& stream, WindowStateRecord& record, int32_t* version);

void SavePropertiesWindowState(const WindowStateRecord& record);
void LoadPropertiesWindowState(WindowStateRecord& record);
void SaveSampleMapWindowState(const WindowStateRecord& record);
void LoadSampleMapWindowState(WindowStateRecord& record);

// The windows of one ensemble.
struct WindowLayoutSet {
    WindowStateRecord mPlayer, mRecorder;
    ExtendedWindowStateRecord mProperties, mMapEditor;
    // The empty braces stand for the inherited part; 222 goes to mSplitter and 3 to mCurrentPage.
    // This works by order of declaration and only while the struct has no constructor of its own.
    PanedWindowStateRecord mBrowser{{}, 222, 3};
    PanedWindowStateRecord mSnapshots{{}, -1, 1};
    ToolWindowLayout mPanel;
    std::vector<StructureWindowStateRecord> mStructures;
    StructureWindowStateRecord mCurrentStructure;
};
