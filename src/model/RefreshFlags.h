#pragma once

#include <cstdint>

// What has changed of a module, as RefreshPanelViews and RefreshStructView tell its views.
enum RefreshFlags : uint32_t {
    kRefreshState = 1,  // its name, or whether it runs
    kRefreshValue = 2,
    kRefreshPicture = 4,
    kRefreshContent = 16,  // what a graph or a display shows
    kRefreshSelection = 256,
    kRefreshSnapshots = 1024,
    kRefreshTape = 2048,  // it has another length or file
    kRefreshAll = 0x7FFFFFFF,
    kRefreshLayout = 0x80000000,
    kRefreshAllAndLayout = 0xFFFFFFFF,
};

// The parts of the snapshot window, for DocumentHost::MarkSnapshotWindowDirty.
enum SnapshotWindowPart : uint32_t {
    kBanksPart = 8,
    kCurrentBankPart = 16,
    kRandomAmountPart = 64,
    kMorphTimePart = 128,
    kSourcesPart = 256,
    kSidePart = 512,
    kSnapshotListPart = 1024,
    kMorphPart = 2048,
    kAllParts = 4096,
};
