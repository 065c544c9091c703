/*
 * Passes operations on a module's panels to its two view records, and reads and writes these.
 * Instruments use only the first record for views.
 */
#include "model/records/ICtrlData.h"

#include "model/graph/TSModul.h"
#include "tools/TInOut.h"

static int32_t NumPanels(const ICtrlData& data) { return data.mpModule->mType == ModuleType::kInstrument ? 1 : 2; }

void ICtrlData::ShowInParentPanels() {
    for (int32_t panel = 1; panel <= NumPanels(*this); ++panel) GetViewData(panel)->ShowInParentPanel();
}

void ICtrlData::ForEachView(const std::function<void(CtrlView*)>& operation) {
    for (int32_t panel = 1; panel <= NumPanels(*this); ++panel)
        if (CtrlView* view = GetViewData(panel)->mpView) operation(view);
}

void ICtrlData::DestroyViews() {
    for (int32_t panel = 1; panel <= NumPanels(*this); ++panel) GetViewData(panel)->DestroyView();
}

// Older files hold only the first record; the second then stays as it was.
void ICtrlData::ReadRecords(TInOut& stream, int32_t fileVersion) {
    constexpr int32_t kFirstFileWithBlocks = 313;
    int32_t count = 1;
    if (fileVersion >= kFirstFileWithBlocks) {
        stream.ReadInt32(mFormatVersion);
        count = ReadCount(stream, 2, 2);  // records have no length: others can't be skipped
    }
    for (int32_t i = 1; i <= count; ++i) GetViewData(i)->Read(stream, fileVersion);
}

// Both records are written, even for an instrument, because ReadRecords expects two. The order of
// version, count and records must match there.
void ICtrlData::WriteRecords(TInOut& stream) {
    stream.WriteInt32(GetFormatVersion()).WriteInt32(2);
    for (int32_t panel = 1; panel <= 2; ++panel) GetViewData(panel)->Write(stream);
}
