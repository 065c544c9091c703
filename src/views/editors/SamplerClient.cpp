/*
 * Holds what the editor's forms share: the present module and its map, access to controls by id,
 * and the bracket around edits. SetModule sets both pointers before ShowEntry, so display code
 * sees a matching pair. An edit runs from BeginEdit through the change to EndEdit, which calls the
 * editor's SetModule and so comes back to the forms.
 */
#include "views/editors/SamplerClient.h"

#include <algorithm>

#include "media/samples/TAudioFileMap.h"
#include "model/graph/TSModul.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "views/editors/MapEditorListControl.h"
#include "views/editors/MatrixMappingControl.h"
#include "views/editors/WaveLoopControl.h"

using namespace ZA::PVX;

void RegisterEditorControls() {
    RegisterControlType("WaveformControl", MakeControl<WaveformControl>);
    RegisterControlType("KXWaveformControl", MakeControl<KXWaveformControl>);
    RegisterControlType("WaveLoopControl", MakeControl<WaveLoopControl>);
    RegisterControlType("MatrixMappingControl", MakeControl<MatrixMappingControl>);
    RegisterControlType("MapEditorListControl", MakeControl<MapEditorListControl>);
}

bool SamplerClient::Load(int32_t id) {
    if (!Form::Load(id)) return false;
    // Has to follow the base class's load, since OnLoaded looks up controls by id; a failed load
    // skips it.
    OnLoaded();
    return true;
}

void SamplerClient::SetModule(TSModul* module) {
    mpModule = module;
    mpMap = module ? module->mpSampleMap : nullptr;
    ShowEntry(true);
}

void SamplerClient::Listen(std::initializer_list<int32_t> ids) {
    for (const int32_t id : ids) Get(id).AddListener(this);
}

void SamplerClient::SetText(int32_t id, const std::string& text) { Get<TextPanelControl<Control>>(id).SetText(text); }

void SamplerClient::AddOptions(int32_t menu, std::initializer_list<const char*> texts) {
    auto& button = Get<ButtonMenuControl>(menu);
    button.SetCaptionFromChoice(false);
    // The count before appending becomes the item's id: three texts get 0, 1 and 2, the numbers
    // ShowOptions counts through.
    for (const char* text : texts) button.GetMenu().AppendItem(text, button.GetMenu().GetItemCount());
    button.AddListener(this);
}

void SamplerClient::ShowOptions(int32_t menu, std::initializer_list<bool> states) {
    int32_t item = 0;
    for (const bool on : states) Get<ButtonMenuControl>(menu).GetMenu().SetItemState(item++, on ? kMarked : kUnmarked);
}

bool SamplerClient::IsOneOf(std::initializer_list<int32_t> moduleTypes) const {
    return mpModule && std::ranges::count(moduleTypes, mpModule->mType);
}

TAudioFileMapEntry* SamplerClient::GetEntry() const {
    return mpMap ? mpMap->GetEntry(mpMap->currentPosition) : nullptr;
}

// Needs a map, as mpMap isn't tested here. After a call with isFinal false, the next one calls
// BeginEdit again before EndEdit has closed the step.
void SamplerClient::Edit(const char* step, const std::function<void()>& edit, bool isFinal) {
    mpMap->BeginEdit();
    edit();
    if (isFinal) EndEdit(step);
}

void SamplerClient::EndEdit(const char* step) {
    if (mpMap) mpMap->EndEdit(step);
    // Runs even without a map and with the module unchanged, since the forms reread their zone
    // through it.
    mEditor.SetModule(mpModule);
}
