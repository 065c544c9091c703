/*
 * Joins the recorder's window to the ensemble's record deck, driving it from the switches and
 * listening to it through Update. Commands that may need a target file go through PrepareFolder
 * first, and the end of an edit in the name field goes to Rename. ShowStatus sets switches and
 * times, ShowFile the folder and name. Update does nothing while the window is closed, so Refresh
 * shows both when it opens.
 */
#include "app/decks/RecorderboxForm.h"

#include "app/Folders.h"
#include "app/controller/TKalvoro.h"
#include "app/decks/RecorderSettingsForm.h"
#include "model/instruments/TEnsemble.h"
#include "platform/Text.h"
#include "pvx/base/ControlEvents.h"
#include "pvx/controls/LabelControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/fonts/Font.h"
#include "resources/FormIds.h"

using ZA::PVX::TextEditControl;

RecorderboxForm::RecorderboxForm(TKalvoro& app)
    : DeckWindowForm(app, {"Recorder", FormId::kRecorder, kKind, &WindowLayoutSet::mRecorder}),
      mDeck(*app.GetEnsemble()->GetRecordDeck()) {
    mDeck.SetListener(this);
}

RecorderboxForm::~RecorderboxForm() {
    mDeck.SetListener(nullptr);
    DeleteWindow();
}

bool RecorderboxForm::OnControlEvent(int32_t controlId, int32_t event, void* data) {
    if (controlId == kFileName && event == ZA::PVX::kEditEnded) Rename();
    // Events of the name field end here, whether or not Rename has run, and are reported as not
    // handled.
    if (controlId == kFileName || event != ZA::PVX::kChanged) return false;
    if (controlId == kRecord || controlId == kNewFile || controlId == kChooseFile) PrepareFolder();
    switch (controlId) {
        case kRecord: mDeck.Record(); break;
        case kPlay: mDeck.PlayRecording(); break;
        case kPause: mDeck.Pause(); break;
        case kStop: mDeck.Stop(); break;
        case kLoop: mDeck.SetLoop(static_cast<const ZA::PVX::SwitchEventData*>(data)->value != 0); break;
        case kNewFile: mDeck.NewUntitledFile(); break;
        case kChooseFile: mDeck.ChooseTargetFile(); break;
        // Run returns only when the dialog has closed, so a temporary form lives long enough.
        case kSettings: RecorderSettingsForm(*mApp.GetEnsemble()).Run(mApp); break;
        default: return false;
    }
    ShowStatus();
    return true;
}

// The folder for recordings comes into being when it is first needed.
void RecorderboxForm::PrepareFolder() {
    // A target that the user chose does not lie in the default folder by necessity, so that folder
    // is not created for it.
    if (!mDeck.IsTargetChosen()) MakeRecordingFolder();
    mDeck.FollowDefaultFolder();
}

void RecorderboxForm::Rename() {
    std::string name = GetControlAs<TextEditControl>(kFileName)->GetText();
    if (name.empty()) name = TRecordDeck::kUntitled;
    const std::string& extension = mDeck.GetTarget().GetExtension();
    // Only the target's own extension counts as one. If that is ".wav", "Take 1.5" becomes "Take
    // 1.5.wav", while "Take.wav" stays as it is.
    if (!name.ends_with(extension)) name += extension;  // "Take 1.5" keeps its end
    if (name != mDeck.GetTarget().GetFileName()) {
        PrepareFolder();  // a name makes the target the user's own choice
        mDeck.Rename(name);
    }
    // Runs even when the name is unchanged, so that the field shows the full name again after an
    // entry that was empty or had no extension.
    ShowFile();
}

void RecorderboxForm::Update(TRecordDeck& /*deck*/, TRecordDeck::Change what) {
    if (!IsOpen()) return;
    if (what == TRecordDeck::kFile) ShowFile();
    ShowStatus();
}

void RecorderboxForm::Refresh() {
    mDeck.FollowDefaultFolder();
    // kFile makes Update show the file and then the status. The window must be open by now, which
    // the callers in the base class check.
    Update(mDeck, TRecordDeck::kFile);
}

void RecorderboxForm::ShowStatus() {
    const TRecordDeck::Status status = mDeck.GetStatus();
    ShowSwitch(kRecord, status.isRecording);
    ShowSwitch(kPlay, status.isPlayingBack);
    ShowSwitch(kPause, status.isPaused);
    ShowSwitch(kStop, !status.isRecording && !status.isPlayingBack);
    ShowSwitch(kLoop, mDeck.GetLoop());
    ShowTime(kPlayed, status.time);
    // During a recording the length grows with it, so both fields show the same time.
    ShowTime(kLength, status.isRecording ? status.time : status.length);
}

// A path that is too long loses its start: its end tells more.
static void ShowPathIn(ZA::PVX::LabelControl& label, const std::string& path) {
    const auto& item = label.GetItem();
    const int32_t room = label.GetRect().GetWidth() - item.marginLeft - item.marginRight;
    std::string shown = path;
    // Each pass drops one more letter from the start: "C:/Music/Takes" is tried as
    // "...:/Music/Takes", then ".../Music/Takes". It stops when the text fits or no letter is
    // left; without a font nothing can be measured and the path is shown whole.
    for (size_t start = 0; start < path.size() && label.GetFont() && label.GetFont()->GetTextWidth(shown) > room;) {
        start = platform::NextLetter(path, start);
        shown = "..." + path.substr(start);
    }
    label.SetText(shown);
}

void RecorderboxForm::ShowFile() {
    const ZA::GP::FileName& target = mDeck.GetTarget();
    ShowPathIn(*GetControlAs<ZA::PVX::LabelControl>(kDirectory), ZA::GP::FileName(target.GetFolder()).GetShownPath());
    GetControlAs<TextEditControl>(kFileName)->UpdateText(target.GetFileName());
}
