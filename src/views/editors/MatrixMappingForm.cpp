/*
 * Feeds the current sample map to the matrix control and turns that control's notices into edits
 * or selection changes. ShowEntry pushes state outward: the map, the info text and the marks of
 * the options menu. OnControlEvent takes input back, either from the matrix, passed on to
 * OnMatrixNotice, or as a picked option.
 */
#include "views/editors/MatrixMappingForm.h"

#include "gp/Messages.h"
#include "views/editors/MatrixMappingControl.h"

void MatrixMappingForm::OnLoaded() {
    // Items are numbered from 0 in this order, which must match the Option enum and the states
    // that ShowEntry hands to ShowOptions.
    AddOptions(kOptions, {"auto-move RootKey", "Show Sample Names", "ignore RootKey when Loading from File"});
    auto& matrix = Get<MatrixMappingControl>(kMatrix);
    matrix.CentreKeys();
    matrix.mShowsSampleNames = true;
    matrix.AddListener(this);
}

void MatrixMappingForm::ShowEntry(bool /*scroll*/) {
    auto& matrix = Get<MatrixMappingControl>(kMatrix);
    matrix.SetMap(mpMap);
    matrix.SetVisible(mpMap);
    matrix.SetEnabled(mpMap);
    SetText(kInfo, DescribeZone(GetEntry()));
    ShowOptions(kOptions, {matrix.mAutoMovesRootKey, matrix.mShowsSampleNames, mEditor.mIgnoresRootKeyOnLoad});
}

bool MatrixMappingForm::OnControlEvent(int32_t id, int32_t event, void* data) {
    if (id == kMatrix) {
        // OnMatrixNotice dereferences mpMap, so without a map a notice is dropped but still counts
        // as handled.
        if (mpMap) OnMatrixNotice(event, data);
        return true;
    }
    if (event != ZA::PVX::kChanged) return false;
    auto& matrix = Get<MatrixMappingControl>(kMatrix);
    const int32_t option = static_cast<const ZA::PVX::SwitchEventData*>(data)->value;
    bool& flag = option == kAutoMoveRootKey   ? matrix.mAutoMovesRootKey
                 : option == kShowSampleNames ? matrix.mShowsSampleNames
                                              : mEditor.mIgnoresRootKeyOnLoad;
    flag = !flag;
    ShowEntry(false);
    return true;
}

void MatrixMappingForm::OnMatrixNotice(int32_t notice, const void* data) {
    using Matrix = MatrixMappingControl;
    switch (notice) {
        case Matrix::kSelectionChanged: return mEditor.ShowCurrentEntry(false);
        case Matrix::kFilesDropped: return EndEdit("Add Samples");
        case Matrix::kDragEnded: return EndEdit("Move Zones");
        // No EndEdit here: that waits for kDragEnded, which names the step and refreshes the
        // forms.
        case Matrix::kZonesDragged: return RemapZones(*mpMap);
        case Matrix::kDeleteWanted: return mEditor.DeleteSelectedSamples();
        case Matrix::kKeyPressed:
        case Matrix::kKeyReleased: {
            const auto& note = *static_cast<const Matrix::KeyNotice*>(data);
            DebugTrace("%d %d TriggerNote not implemented yet!\n", note.key, note.velocity);
        }
    }
}
