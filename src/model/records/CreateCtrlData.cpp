/*
 * Picks the class of records for a module's control from the panel view kind in its descriptor,
 * and makes a new set. The set belongs to the caller and isn't attached to the module here, so
 * CtrlDataCopyCmd can use the same call for a spare set that keeps the target's former looks. Null
 * means that the module has no control, and callers have to expect it.
 */
#include "model/graph/TSModul.h"
#include "model/records/ControlViewData.h"
#include "model/records/DisplayViewData.h"
#include "model/records/InstrData.h"
#include "model/records/LampViewData.h"
#include "model/records/ListCtrlData.h"
#include "model/records/MacroData.h"
#include "model/records/MouseareaCtrlData.h"
#include "model/records/MultiDisplayData.h"
#include "model/records/ReceiveTerminalCtrlData.h"
#include "model/records/TArrayViewParams.h"
#include "model/records/TextCtrlData.h"

ICtrlData* CreateCtrlData(TSModul* module) {
    // The descriptor has to be there before a record is made: WaveformViewData::SetOwner reads it
    // again, without a test, when a record gets its owner.
    if (!module || !module->mpDescriptor) return nullptr;
    switch (module->mpDescriptor->mPanelViewKind) {
        case kNoPanelView: return nullptr;
        case kFaderView: return new CtrlData<FaderViewData>(module);
        case kButtonView: return new CtrlData<ButtonViewData>(module);
        case kSwitchView: return new CtrlData<SwitchViewData>(module);
        case kLampView: return new CtrlData<LampBiViewData>(module);
        case kRgbLampView: return new CtrlData<LampRGBViewData>(module);
        case kMeterView: return new CtrlData<MeterViewData>(module);
        case kGraphView: return new CtrlData<GraphViewData>(module);
        case kXYView: return new CtrlData<XYViewData>(module);
        case kMacroView:
            // Both types of macro come with the same view kind, so the module's type decides.
            // CreateViewIn later casts a stack's data to StackedMacroData to learn the selected
            // macro, and shows no macro if that cast fails.
            if (module->mType == ModuleType::kStackedMacro) return new StackedMacroData(module);
            return new MacroData(module);
        case kCoreCellView: return new MacroData(module);
        case kInstrumentView: return new InstrData(module);
        case kTextView:
        case kMultiTextView: return new TextCtrlData(module);
        case kPictureView: return new CtrlData<BitmapViewData>(module);
        case kSnapshotView: return new CtrlData<SnapViewData>(module);
        case kEventTableView: return new CtrlData<EventArrayViewData>(module);
        case kAudioTableView: return new CtrlData<AudioArrayViewData>(module);
        case kTapeDeckView: return new CtrlData<TapedeckViewData>(module);
        case kSampleView: return new CtrlData<SamplerViewData>(module);
        case kCloudDelayView: return new CtrlData<DelayGraphViewData>(module);
        case kListView: return new ListCtrlData(module);
        case kReceiveView: return new ReceiveTerminalCtrlData(module);
        case kMouseAreaView: return new MouseareaCtrlData(module);
        case kDisplayView: return new MultiDisplayData(module);
        case kICSendView: return new CtrlData<IntcomViewData>(module);
    }
    // A kind without a case above ends here and counts as having no control.
    return nullptr;
}
