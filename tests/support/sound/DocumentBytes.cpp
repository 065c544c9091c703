/*
 * Writes a document to memory as a file would be written, then takes out what depends on the
 * program's windows. Control sizes are flattened and the marks of tables noted before writing, and
 * both are put back afterwards, so the document is left as it was.
 */
#include "support/sound/DocumentBytes.h"

#include <tuple>

#include "media/tables/TRealArray.h"
#include "model/files/EnsembleFile.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/CtrlViewData.h"
#include "model/records/ICtrlData.h"
#include "tools/MemoryFile.h"

template <class Write>
static std::string GetBytes(const Write& write) {
    MemoryFile stream;
    stream.Create(MemoryFile::kReadWrite, 1 << 16, 1);
    write(stream);
    // Only what was written counts, up to the stream's position, not the whole buffer.
    return {reinterpret_cast<const char*>(stream.GetBuffer()), static_cast<size_t>(stream.Tell())};
}

// What stands on a panel is as wide as its window lets it be.
static void ForgetSizes(const TSModul& module, std::vector<std::pair<CtrlViewData*, TRect>>& rects) {
    for (const int32_t panel : {1, 2}) {
        CtrlViewData* const record = module.mpCtrlData ? module.mpCtrlData->GetViewData(panel) : nullptr;
        if (!record) continue;
        // The old rectangle is kept before it is flattened. Left and top stay, so a control that
        // was moved still makes a difference.
        rects.emplace_back(record, record->mRect);
        record->mRect.right = record->mRect.left;
        record->mRect.bottom = record->mRect.top;
    }
    for (int32_t i = 0; i < module.mNumChildren; ++i) ForgetSizes(*module.mppChild[i], rects);
}

std::string GetDocumentBytes(TEnsemble& ensemble) {
    std::vector<std::pair<bool, bool>> tables;  // a document that is saved has their cells
    for (const TRealArray* table : ensemble.tables) tables.emplace_back(table->changed, table->unsaved);
    std::vector<std::pair<CtrlViewData*, TRect>> rects;
    ForgetSizes(*ensemble.mRoot, rects);
    std::string bytes = GetBytes([&](TInOut& stream) { WriteEnsemble(ensemble, stream); });
    for (const auto& [record, rect] : rects) record->mRect = rect;
    for (size_t i = 0; i < tables.size(); ++i)
        std::tie(ensemble.tables[i]->changed, ensemble.tables[i]->unsaved) = tables[i];
    const std::string windows = GetBytes([&](TInOut& stream) { ensemble.WriteWindowLayouts(stream); });
    // The layouts, written once more alone, must occur unchanged in the whole; if they aren't
    // found, erase throws.
    return bytes.erase(bytes.find(windows), windows.size());
}
