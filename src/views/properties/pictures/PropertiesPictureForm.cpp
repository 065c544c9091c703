/*
 * Runs the dialog that edits a user's picture and makes one undo step of everything done in it.
 * The form writes each change straight into the picture, while a command made before the dialog
 * opens holds the earlier properties, image and control sizes. After each change the form reads
 * all fields back from the picture and lets the command resize the controls that show it. When the
 * dialog closes, EditPictureProperties undoes the command, hands it to the history or drops it.
 */
#include "views/properties/pictures/PropertiesPictureForm.h"

#include <algorithm>
#include <map>
#include <memory>

#include "model/DocumentHost.h"
#include "model/graph/ForEachModule.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TEnsemble.h"
#include "model/records/CtrlViewDataCommands.h"
#include "model/records/UserPictures.h"
#include "model/records/ViewParams.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/forms/Dialog.h"
#include "resources/FormIds.h"
#include "uia/Keys.h"
#include "views/FileKinds.h"
#include "views/ViewHost.h"
#include "views/pictures/KalvoroPictureManager.h"
#include "views/properties/PropertiesForm.h"
#include "views/properties/pictures/PicturePreviewControl.h"

using namespace ZA::PVX;

bool AskForImageFile(DocumentHost& app, ZA::GP::FileName& file) {
    constexpr int32_t kPictureFolderSlot = 9;
    // The file starts out as a mere folder and stays so when the dialog is cancelled, so callers
    // may use it only after true.
    file = ZA::GP::FileName(app.GetLastFolder(kPictureFolderSlot));
    if (!app.RunOpenFileDialog("Load Image File", file, GetProgramFileGroup(kImageGroup))) return false;
    app.RememberLastFolder(file, kPictureFolderSlot);
    return true;
}

static int32_t LoadImageFile(DocumentHost& app, KalvoroPictureManager& pictures) {
    ZA::GP::FileName file;
    int32_t id = 0;
    // The id counts only when both steps succeed; a cancelled dialog and a failed load give 0
    // alike.
    return AskForImageFile(app, file) && pictures.LoadUserPicture(file, id) ? id : 0;
}

int32_t LoadImageFile(const PropertiesForm& page) {
    return LoadImageFile(*page.GetTarget()->mpEnsemble->mApp,
                         *static_cast<KalvoroPictureManager*>(page.GetPictureManager()));
}

namespace {

// What the dialog has done already. Doing and undoing both exchange the picture with its other state.
class PicturePropertiesCmd : public BaseCommand {
public:
    // Notes the state to return to, so it has to run before the dialog touches the picture.
    PicturePropertiesCmd(KalvoroPictureManager& pictures, const TEnsemble& ensemble, int32_t id)
        : BaseCommand("Change User Picture properties"), mPictures(pictures), mEnsemble(ensemble) {
        // The id comes first, as GetProperties, GetFrame and ForEachControl all look the picture
        // up by it.
        mPicture.Set(id);
        mOther = GetProperties();
        mFrame = GetFrame();
        ForEachControl([this](ControlId control, const CtrlViewData& record) {
            mSizes[control] = {record.mCtrlWidth, record.mCtrlHeight};
        });
    }

    // A replaced image counts even when the properties are equal, and mSpare has an id only after
    // ReplaceImage.
    bool HasChanged() const { return mSpare.GetId() || GetProperties().Differs(mOther); }
    void Do() override { Exchange(); }
    void Undo() override { Exchange(); }

    // The picture shows the loaded one's image from now on. The first image is kept.
    void ReplaceImage(int32_t loaded) {
        mPictures.HideUserPicture(loaded);
        // The ids stay and the images change places, so modules that refer to the picture need no
        // new id. The loaded id now carries the image that was shown until here.
        mPictures.SwapUserPictures(mPicture.GetId(), loaded);
        Show();
        // At the first replacement the loaded id carries the original image, and mSpare keeps it
        // for undo. At a later one it carries an image that was only tried in between, which is
        // left to the caller's reference.
        if (!mSpare.GetId()) mSpare.Set(loaded);
    }

    // Controls that were as large as the picture still are; others keep the size that they were given.
    void Show() const {
        const TPoint frame = GetFrame();
        ForEachControl([&](ControlId control, CtrlViewData& record) {
            const auto size = mSizes.find(control);
            // A control that took up the picture after the command was made has no noted size and
            // is left alone.
            if (size == mSizes.end()) return;
            const auto [width, height] = size->second;
            // Each side is judged by itself and by the noted size, so repeated calls don't add up.
            // If the frame was 40 by 20 and is now 60 by 20, a control noted as 40 by 30 becomes
            // 60 by 30.
            record.SetCtrlSize(width == mFrame.x ? frame.x : width, height == mFrame.y ? frame.y : height);
        });
        GetViewHost().NotifyPictureChanged(mPicture.GetId());
    }

private:
    using ControlId = std::pair<int32_t, int32_t>;  // its module, and the panel

    // Visits both panel records of each module whose bitmap parameters name this picture. The
    // constructor notes sizes with it and Show sets them.
    template <class Operation>
    void ForEachControl(const Operation& operation) const {
        ForEachModule(*mEnsemble.mRoot, [&](const TSModul& module) {
            if (!module.mpBitmapParams || module.mpBitmapParams->GetPictureId() != mPicture.GetId()) return;
            for (int32_t panel : {1, 2}) operation({module.mId, panel}, GetPanelRecord(module, panel));
        });
    }

    // Find's result is used unchecked. EditPictureProperties turns away an unknown id before it
    // makes the command.
    TPoint GetFrame() const {
        const ZA::UIA::Picture& picture = *GetUserPictures().Find(mPicture.GetId())->picture;
        return {picture.GetFrameWidth(), picture.GetFrameHeight()};
    }

    KalvoroPictureManager::UserPictureProperties GetProperties() const {
        KalvoroPictureManager::UserPictureProperties properties;
        mPictures.GetUserPictureProperties(mPicture.GetId(), properties);
        return properties;
    }

    // Works in both directions: if the count was 4 and is now 6, the first call sets 4 and keeps 6
    // in mOther, and the next sets 6 and keeps 4.
    void Exchange() {
        // Read before anything is set, or the state to come back to would be lost.
        const KalvoroPictureManager::UserPictureProperties present = GetProperties();
        mPictures.SwapUserPictures(mPicture.GetId(), mSpare.GetId());
        mPictures.SetUserPictureProperties(mPicture.GetId(), mOther);
        mOther = present;
        // Comes last, as it takes the frame size from the picture as it is now.
        Show();
    }

    // The manager and the ensemble are held by reference and have to outlive the command, which
    // can stay in the history long after the dialog.
    KalvoroPictureManager& mPictures;
    // mSpare is empty until an image is replaced, then holds the image that isn't shown.
    UserPictureRef mPicture, mSpare;
    // The properties of the state that isn't shown: the earlier ones until Undo, the later ones
    // after it.
    KalvoroPictureManager::UserPictureProperties mOther;
    const TEnsemble& mEnsemble;
    TPoint mFrame;                       // the picture's size before the change
    std::map<ControlId, TPoint> mSizes;  // and those of the controls that show it
};

// Changes go from a control through OnControlEvent into the picture, and Refresh brings the result
// back to the controls. The form stores no settings of its own, so the picture is the one place
// where they are kept.
class PropertiesPictureForm : public Form, public ControlListener {
public:
    enum ControlId : int32_t {
        kName = 2,
        kAlpha = 4,
        kFrameCount = 7,
        kSideBySide = 10,
        kResizeVertically = 14,
        kResizeHorizontally = 16,
        kBorderLeft = 19,
        kBorderRight = 21,
        kBorderTop = 24,
        kBorderBottom = 26,
        kPreview = 28,
        kFrameWidth = 31,
        kFrameHeight = 34,
        kReplace = 36,
        kOk = 38,
        kCancel = 39,
    };

    PropertiesPictureForm(DocumentHost& app, int32_t picture, PicturePropertiesCmd& change)
        : mApp(app), mId(picture), mChange(change) {}

    bool Run(ZA::UIA::WindowBase* owner) {
        mDialog.SetResourceManager(GetResourceManager());
        mDialog.GetFormManager()->LoadAndAddForm(this, FormId::kPictureProperties, true);
        // The controls exist only once the form is loaded, so listening and the first Refresh have
        // to follow that.
        for (Control* control : GetControls()) control->AddListener(this);
        Refresh();
        ZA::UIA::WindowParams params;
        params.SetTitle("Picture Properties");
        params.parent = owner;
        params.flags |= ZA::UIA::WindowParams::kParent;
        GetViewHost().SetPropertiesFallbackControl(&mDialog);
        // mConfirmed is set by Close while the dialog is up, and is read once Create has returned.
        mDialog.Create(params);
        GetViewHost().SetPropertiesFallbackControl(nullptr);
        // The form is a local object of EditPictureProperties, so the dialog's manager has to let
        // go of it before it ends.
        mDialog.GetFormManager()->RemoveAllForms();
        return mConfirmed;
    }

    bool HandleEvent(int event, void* data) override {
        // The form's own handling goes first, so an Enter that it uses up doesn't close the
        // dialog.
        if (Form::HandleEvent(event, data)) return true;
        if (event != ZA::UIA::kKeyDown) return false;
        const auto& press = *static_cast<const ZA::UIA::KeyEventData*>(data);
        // Only a fresh press counts; the repeats of a key held down do nothing.
        if (!press.firstPress || !IsEnter(press.key)) return false;
        Close(true);
        return true;
    }

    bool OnControlEvent(int32_t id, int32_t event, void* data) override {
        if (event != kChanged || id == kPreview) return false;
        if (id == kOk || id == kCancel) {
            Close(id == kOk);
            return true;
        }
        if (id == kName) {
            GetPictures().SetUserPictureName(mId, static_cast<const TextEventData*>(data)->text);
        } else if (id == kReplace) {
            Replace();
        } else {
            // What is left is either a number field or a switch; an id that isn't a value field is
            // taken for a switch.
            const auto* field = GetControlAs<ValueEditControl>(id);
            Set(id, field ? field->GetValue().AsInt() : GetControlAs<SwitchControl>(id)->GetValue());
        }
        // One setting can move others, as a new frame count also changes the frame's width or
        // height, so all fields are read again.
        Refresh();
        mChange.Show();
        return true;
    }

private:
    KalvoroPictureManager& GetPictures() const { return *static_cast<KalvoroPictureManager*>(GetPictureManager()); }
    ZA::UIA::Picture& GetPicture() const { return *GetUserPictures().Find(mId)->picture; }

    void Close(bool confirmed) {
        // An edit still open in a field is ended before the dialog goes.
        mHost->EndEditsIn(this);
        mConfirmed = confirmed;
        // Both buttons close the dialog this way; only mConfirmed tells them apart.
        mDialog.CloseOk();
    }

    void Replace() {
        // Takes over the hold that LoadImageFile leaves to its caller. It ends with this method,
        // unless ReplaceImage has kept the picture in mSpare.
        UserPictureRef loaded;
        loaded.Take(LoadImageFile(mApp, GetPictures()));
        if (!loaded.GetId()) return;
        mChange.ReplaceImage(loaded.GetId());
        Refresh();  // the preview lets go of the image that leaves
    }

    void Set(int32_t id, int32_t value) {
        ZA::UIA::Picture& picture = GetPicture();
        const auto cut = [&picture](bool sideBySide, int32_t frames) {  // no frame is smaller than a pixel
            // The direction is set before the count, whose upper limit depends on it. For a
            // picture 64 wide and 20 high, 100 frames become 64 side by side or 20 stacked.
            picture.SetHorizontalFrames(sideBySide);
            picture.SetFrameCount(std::clamp(frames, 1, std::max(1, sideBySide ? picture.width : picture.height)));
        };
        switch (id) {
            case kAlpha: return picture.SetAlpha(value);
            case kFrameCount: return cut(picture.orientation == picture.kSideBySide, value);
            case kSideBySide: return cut(value, static_cast<int32_t>(picture.frameCount));
            // A frame size is stored as a count: 100 high with frames of 30 gives 3 frames. An
            // unchanged value has to be skipped, because cut also sets the direction: entering 20
            // again for a strip 20 high with 5 frames side by side would turn it into a single
            // stacked frame.
            case kFrameHeight: return value == picture.GetFrameHeight() ? void() : cut(false, picture.height / value);
            case kFrameWidth: return value == picture.GetFrameWidth() ? void() : cut(true, picture.width / value);
            case kResizeVertically: return picture.SetVerticalResize(value);
            case kResizeHorizontally: return picture.SetHorizontalResize(value);
            case kBorderTop: return picture.SetBorderTop(value);
            case kBorderBottom: return picture.SetBorderBottom(value);
            case kBorderLeft: return picture.SetBorderLeft(value);
            case kBorderRight: return picture.SetBorderRight(value);
        }
    }

    // Shows what the picture really holds, which can differ from what was entered, as when the
    // frame count was limited.
    void Refresh() {
        ZA::UIA::Picture& picture = GetPicture();
        GetControlAs<TextEditControl>(kName)->UpdateText(GetPictures().GetUserPictureName(mId));
        // The pair's bool turns whatever option bit is set into true.
        const std::pair<int32_t, bool> switches[] = {
            {kAlpha, picture.alpha},
            {kSideBySide, picture.orientation == picture.kSideBySide},
            {kResizeVertically, picture.options & picture.kResizeVertically},
            {kResizeHorizontally, picture.options & picture.kResizeHorizontally},
        };
        for (const auto& [id, on] : switches) GetControlAs<SwitchControl>(id)->SetValue(on);
        const std::pair<int32_t, int32_t> fields[] = {
            {kFrameCount, picture.frameCount},      {kFrameHeight, picture.GetFrameHeight()},
            {kFrameWidth, picture.GetFrameWidth()}, {kBorderTop, picture.borderTop},
            {kBorderBottom, picture.borderBottom},  {kBorderLeft, picture.borderLeft},
            {kBorderRight, picture.borderRight},
        };
        for (const auto& [id, value] : fields)
            GetControlAs<ValueEditControl>(id)->SetValue(ControlValue::FromInt(value));
        // Set each time, since the preview works out its grid only in SetPicture.
        GetControlAs<PicturePreviewControl>(kPreview)->SetPicture(&picture);
    }

    DocumentHost& mApp;
    // Stays valid when the image is replaced, because ReplaceImage exchanges images and not ids.
    const int32_t mId;
    PicturePropertiesCmd& mChange;
    bool mConfirmed = false;
    Dialog mDialog;
};

}  // namespace

bool EditPictureProperties(PropertiesForm& page, int32_t picture, bool withUndo) {
    if (!GetUserPictures().Find(picture)) return false;
    TSModul* const module = page.GetTarget();
    // Noted before the dialog opens, since controls can change their size while it is up.
    std::shared_ptr<DocumentPlaces> before = page.GetHistory().NotePlaces();
    auto change = std::make_unique<PicturePropertiesCmd>(*static_cast<KalvoroPictureManager*>(page.GetPictureManager()),
                                                         *module->mpEnsemble, picture);
    PropertiesPictureForm form(*module->mpEnsemble->mApp, picture, *change);
    form.SetResourceManager(page.GetResourceManager());
    // The page can lose or change its module while the dialog is up, and that counts as
    // cancelling.
    const bool confirmed = form.Run(page.GetWindow()) && page.GetTarget() == module;
    // Without a change there is nothing to undo or register, but OK still returns true.
    if (!change->HasChanged()) return confirmed;
    // The picture already has its new state, so the command is registered without running Do. A
    // confirmed change without undo simply stays, and the command is dropped.
    if (!confirmed)
        change->Undo();
    else if (withUndo)
        page.GetHistory().Register(change.release(), std::move(before));
    return confirmed;
}
