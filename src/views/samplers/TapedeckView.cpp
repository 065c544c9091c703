/*
 * Shows a tape deck's recording buffer in the waveform view and offers commands to load, reload,
 * export and overwrite its audio. GetBuffer decides what can be drawn and also whether there is a
 * take to save. The tick compares the record position with the last one, so the view follows a
 * running recording.
 */
#include "views/samplers/TapedeckView.h"

#include <utility>

#include "media/samples/TRecordBuffer.h"
#include "model/graph/TSModul.h"
#include "views/Command.h"
#include "views/panel/PanelViews.h"

static PanelViewMaker<TapedeckViewData, TapedeckView> gTapedeckMaker;

// A tape on the disk shows its name alone.
const TAudioBuf* TapedeckView::GetBuffer() const {
    const TRecordBuffer* const tape = mpModule->mpRecBuffer;
    return tape && !tape->isOnDisk ? &tape->buffer : nullptr;
}

std::string TapedeckView::GetName() const {
    return mpModule->mpRecBuffer ? mpModule->mpRecBuffer->fileName.GetFileName() : "";
}

void TapedeckView::OnTick() {
    const float position = mpModule->GetRecordPosition();
    // The position is stored on each tick, but OnValueChanged is called just when it differs from
    // the last.
    if (std::exchange(mRecordPosition, position) != position) OnValueChanged();
    WaveformView::OnTick();
}

void TapedeckView::AppendOwnMenuItems(ZA::UIA::HMenu& menu) {
    menu.InsertItem(-1, "Load Audio in Tapedeck...", Command::kReplaceSample);
    menu.InsertItem(-1, "Reload Tapedeck Audio", Command::kReloadTapedeckAudio);
    menu.InsertItem(-1, "Export Tapedeck Audio...", Command::kExportTapedeckAudio);
    menu.InsertItem(-1, "Overwrite Tapedeck Audio File", Command::kOverwriteTapedeckFile);
    menu.InsertSeparator(-1);
    menu.InsertItem(-1, "Show Read Position", Command::kShowReadPosition);
    menu.InsertItem(-1, "Show Write Position", Command::kShowWritePosition);
}

bool TapedeckView::DoCommand(int32_t command, int32_t phase, int32_t& result) {
    // GetBuffer is tested first because a buffer implies that mpRecBuffer isn't null, which
    // HasData needs. A tape on the disk has no buffer and so counts as having no take.
    const bool runs = phase == kExecute, hasTake = GetBuffer() && mpModule->mpRecBuffer->HasData();
    bool isEnabled = true;
    switch (command) {
        case Command::kReplaceSample:
            if (runs) mpModule->SamplerAddOrReplaceSample(true);
            break;
        case Command::kReloadTapedeckAudio:
            isEnabled = mpModule->CanUseSampleSource();
            if (runs) mpModule->SamplerReload();
            break;
        case Command::kExportTapedeckAudio:
            isEnabled = hasTake;
            if (runs) mpModule->SamplerSaveAudioFile();
            break;
        case Command::kOverwriteTapedeckFile:
            // Overwriting needs both a take in memory and a usable source, while exporting needs
            // just the take.
            isEnabled = hasTake && mpModule->CanUseSampleSource();
            if (runs) mpModule->SaveTapeToFile();
            break;
        default: return WaveformView::DoCommand(command, phase, result);
    }
    result = phase == kIsEnabled && isEnabled;
    return true;
}
