/*
 * Binds a picture menu and a frame field of a property page to whichever place a PictureSlot
 * describes. A slot bundles functions that read and write a picture id and, for some, a frame
 * index, so the same two handlers serve icons, panels and displays alike. A menu choice runs
 * through ChoosePicture to page.Change, whose setting makes a SetSinglePictureCmd; the frame field
 * makes a CtrlViewDataCmd instead. Handlers and commands hold their slot by reference, so a slot
 * has to outlive the pages and the history.
 */
#include "views/properties/pictures/PictureChooser.h"

#include <algorithm>

#include "model/records/ModViewData.h"
#include "model/records/MultiDisplayData.h"
#include "model/records/ViewParams.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/menus/ButtonMenuControl.h"
#include "views/pictures/KalvoroPictureManager.h"
#include "views/properties/PropertiesForm.h"
#include "views/properties/pictures/PropertiesPictureForm.h"

using namespace ZA::PVX;

// ---- The slots

static SkinableViewData& GetSkin(TSModul& module, int32_t panel) {
    return static_cast<SkinableViewData&>(GetPanelRecord(module, panel));
}
// The casts are unchecked: kPanelPicture suits only modules whose panel record is of both types,
// while kSkinPicture needs just the first.
static SkinableBorderedViewData& GetBackground(TSModul& module, int32_t panel) {
    return static_cast<SkinableBorderedViewData&>(GetPanelRecord(module, panel));
}

const PictureSlot kStructureIcon = {
    "Set Structure Icon",
    false,
    [](TSModul& module, int32_t) { return module.GetStructViewData()->mStructIcon.GetId(); },
    [](TSModul& module, int32_t, int32_t id) { module.GetStructViewData()->SetStructIcon(id); },
    "Set Structure Icon Index",
    [](TSModul& module, int32_t) { return module.GetStructViewData()->mStructIconFrame; },
    [](TSModul& module, int32_t, int32_t frame) {
        module.GetStructViewData()->mStructIconFrame = frame;
        module.RefreshStructView(kRefreshPicture);
    },
};

// Has no index functions, so SetSinglePictureCmd tests for them before use, and BindPictureIndex
// must not be given this slot.
const PictureSlot kSkinPicture = {
    "Set Panel Picture",
    true,
    [](TSModul& module, int32_t panel) { return GetSkin(module, panel).GetPictureId(); },
    [](TSModul& module, int32_t panel, int32_t id) { GetSkin(module, panel).SetPictureId(id); },
};

const PictureSlot kPanelPicture = {
    "Set Panel Picture",
    true,
    [](TSModul& module, int32_t panel) { return GetSkin(module, panel).GetPictureId(); },
    [](TSModul& module, int32_t panel, int32_t id) { GetSkin(module, panel).SetPictureId(id); },
    "Set Panel Background Picture Index",
    [](TSModul& module, int32_t panel) { return GetBackground(module, panel).mPictureIndex; },
    [](TSModul& module, int32_t panel, int32_t frame) { GetBackground(module, panel).SetPictureIndex(frame); },
};

const PictureSlot kModulePicture = {
    "Set Picture",
    false,
    [](TSModul& module, int32_t) { return module.mpBitmapParams->GetPictureId(); },
    [](TSModul& module, int32_t, int32_t id) {
        module.mpBitmapParams->SetPictureId(id);
        module.RefreshPanelViews(kRefreshAllAndLayout);
        module.SendDerivedOutputs(kGuiContext);
    },
    "Set Picture Index",
    [](TSModul& module, int32_t) { return module.mpBitmapParams->mPictureIndex; },
    [](TSModul& module, int32_t, int32_t frame) { module.mpBitmapParams->SetPictureIndex(frame); },
};

const PictureSlot kObjectPicture = {
    "Set Picture Id",
    false,
    [](TSModul& module, int32_t) { return static_cast<MultiDisplayData*>(module.mpCtrlData)->GetDisplayPictureId(); },
    [](TSModul& module, int32_t, int32_t id) {
        static_cast<MultiDisplayData*>(module.mpCtrlData)->SetDisplayPictureId(id);
        module.SendDerivedOutputs(kGuiContext);
    },
};

// Returns 0 only for an id that is not found; a picture with a frame count of 0 still gives 1.
// Callers rely on this to tell no picture from a single frame.
int32_t CountPictureFrames(int32_t picture) {
    const UserPictures::Entry* entry = GetUserPictures().Find(picture);
    return entry ? std::max(1, static_cast<int32_t>(entry->picture->frameCount)) : 0;
}

namespace {

// Keeps the old and the new picture alive while it is in the history. Controls take a picture's size, so Undo also
// brings their own back.
class SetSinglePictureCmd : public BaseCommand {
public:
    // A slot shared by both panels is handled once, as panel 1. With both bits set, the second
    // pass of Do would record the new picture as the old one, and Undo would end by setting it
    // again.
    SetSinglePictureCmd(const PictureSlot& slot, TSModul& module, int32_t panels, int32_t picture)
        : BaseCommand(slot.name), mSlot(slot), mModule(module), mPanels(slot.perPanel ? panels : 1) {
        mNew.Set(picture);
    }

    void Do() override {
        // Sizes are taken for both panels and in a loop of their own, because setting the picture
        // for one panel may already resize the other.
        for (int32_t panel : {1, 2}) {
            const CtrlViewData& record = GetPanelRecord(mModule, panel);
            mOld[panel - 1].size = {record.mCtrlWidth, record.mCtrlHeight};
        }
        for (int32_t panel : {1, 2}) {
            if (!(mPanels & panel)) continue;
            Before& old = mOld[panel - 1];
            old.picture.Set(mSlot.getPicture(mModule, panel));
            old.index = mSlot.getIndex ? mSlot.getIndex(mModule, panel) : 0;
            // The index is reset while the old picture is still there, so the new one never meets
            // a frame it lacks: frame 5 goes to 0 for a picture of 4 frames and stays 5 for one of
            // 6. An index above 0 can only come from a slot that has getIndex.
            if (old.index > 0 && mNew.GetId() && old.index >= CountPictureFrames(mNew.GetId()))
                mSlot.setIndex(mModule, panel, 0);
            mSlot.setPicture(mModule, panel, mNew.GetId());
        }
    }

    void Undo() override {
        for (int32_t panel : {1, 2}) {
            if (!(mPanels & panel)) continue;
            // Picture before index, the reverse of Do, so that the old frame goes back to a
            // picture that has it.
            mSlot.setPicture(mModule, panel, mOld[panel - 1].picture.GetId());
            if (mSlot.setIndex) mSlot.setIndex(mModule, panel, mOld[panel - 1].index);
        }
        for (int32_t panel : {1, 2})
            GetPanelRecord(mModule, panel).SetCtrlSize(mOld[panel - 1].size.x, mOld[panel - 1].size.y);
    }

private:
    struct Before {
        UserPictureRef picture;
        int32_t index = 0;
        TPoint size;
    };

    const PictureSlot& mSlot;
    TSModul& mModule;
    int32_t mPanels;
    UserPictureRef mNew;
    Before mOld[2];
};

enum PictureItem : int32_t { kNoPictureItem = -1, kOpenPictureItem = -2, kPicturePropertiesItem = -3 };
// Equal to kNoPictureItem but never mixed with it: this is a result of GetShownPicture, the other
// a menu id.
constexpr int32_t kSeveralPictures = -1;

Setting GetPictureSetting(const PictureSlot& slot) {
    return {[&slot](TSModul& module, int32_t panel) { return slot.getPicture(module, panel); },
            [&slot](TSModul& module, int32_t panels, double picture) {
                return new SetSinglePictureCmd(slot, module, panels, static_cast<int32_t>(picture));
            }};
}

int32_t GetShownPicture(const PropertiesForm& page, const PictureSlot& slot) {
    const auto [first, second] = page.Read(GetPictureSetting(slot));
    return first == second ? static_cast<int32_t>(first) : kSeveralPictures;
}

KalvoroPictureManager& GetPicturesOf(const PropertiesForm& page) {
    return *static_cast<KalvoroPictureManager*>(page.GetPictureManager());
}

void FillPictureMenu(const PropertiesForm& page, PopupMenu& menu, int32_t picture) {
    menu.RemoveAllItems();
    menu.AppendItem("<none>", kNoPictureItem);
    menu.AppendSeparator();
    menu.AppendItem(" -> Open from file...", kOpenPictureItem);
    if (picture > 0) menu.AppendItem(" -> Picture Properties...", kPicturePropertiesItem);
    menu.AppendSeparator();
    menu.SetSelectedIndex(picture == 0 ? 0 : -1);
    GetPicturesOf(page).FillUserPictureMenu(menu, picture);
}

void ChoosePicture(PropertiesForm& page, const PictureSlot& slot, int32_t item) {
    // Remembered because the page may turn to another module while a dialog is open; the loaded
    // picture must not land there.
    const TSModul* const module = page.GetTarget();
    // For the item that means no picture, this stays empty and its id 0 clears the slot.
    UserPictureRef chosen;
    if (item == kPicturePropertiesItem) {
        EditPictureProperties(page, GetShownPicture(page, slot), true);
        return;
    }
    if (item == kOpenPictureItem) {
        chosen.Take(LoadImageFile(page));
        if (!chosen.GetId() || page.GetTarget() != module || !EditPictureProperties(page, chosen.GetId(), false))
            return;
    } else if (item != kNoPictureItem) {
        chosen.Set(item);
    }
    page.Change(GetPictureSetting(slot), chosen.GetId());
}

}  // namespace

ControlEventHandler BindPictureMenu(int32_t id, const PictureSlot& slot) {
    const auto update = [id, &slot](PropertiesForm& page) {
        const int32_t picture = GetShownPicture(page, slot);
        page.Get<ButtonMenuControl>(id).SetText(picture == kSeveralPictures ? "<multiple>"
                                                : picture == 0              ? "<none>"
                                                               : GetPicturesOf(page).GetUserPictureName(picture));
    };
    const auto hear = [&slot](PropertiesForm& page, int32_t control, int32_t event, void* data) {
        PopupMenu& menu = page.Get<ButtonMenuControl>(control).GetMenu();
        // Filled on opening, not on update, so the list holds the pictures of that moment.
        if (event == kMenuOpens) FillPictureMenu(page, menu, GetShownPicture(page, slot));
        if (event != kChanged) return;
        // The event carries the position in the menu; the item at it gives the id, and a position
        // without an item is ignored.
        if (const MenuItem* item = menu.GetItem(static_cast<const SwitchEventData*>(data)->value))
            ChoosePicture(page, slot, static_cast<int32_t>(item->id));
        page.RefreshAll();
    };
    return {{id}, update, hear};
}

ControlEventHandler BindPictureIndex(int32_t id, const PictureSlot& slot) {
    const Setting index = {[&slot](TSModul& module, int32_t panel) { return slot.getIndex(module, panel); },
                           [&slot](TSModul& module, int32_t panels, double frame) {
                               return CtrlViewDataCmd::Make(
                                   slot.indexName, &module, slot.perPanel ? panels : 1,
                                   [&](CtrlViewData& record) {
                                       // The command deals in records and the slot in panels, so
                                       // the address of the record is turned back into its panel;
                                       // whatever is not panel 2's record counts as panel 1.
                                       return slot.getIndex(module, &record == &GetPanelRecord(module, 2) ? 2 : 1);
                                   },
                                   [&](CtrlViewData& record, int32_t x) {
                                       slot.setIndex(module, &record == &GetPanelRecord(module, 2) ? 2 : 1, x);
                                   },
                                   static_cast<int32_t>(frame));
                           }};
    ControlEventHandler binding = BindField(id, index);
    binding.alwaysEdits = false;  // a picture may have one frame
    binding.update = [id, &slot, show = binding.update](PropertiesForm& page) {
        ValueEditControl& field = page.Get<ValueEditControl>(id);
        const int32_t frames = CountPictureFrames(GetShownPicture(page, slot));
        field.SetEnabled(frames > 0);
        if (field.IsEditing()) return;
        // Frames count from 0, so 4 frames allow up to 3, and no picture allows just 0. The
        // maximum is set before show puts the value in.
        field.SetMaximum(ControlValue::FromInt(std::max(frames - 1, 0)));
        show(page);
        // After show, which would write a number over it.
        if (frames == 0) field.SetText("?");
    };
    return binding;
}
