// Shows forms as the program draws them, without a window:
//     gallery OUT.png 95 96        these forms side by side
//     gallery OUT.png              the gallery, every control in every state
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "../compiler/Image.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/controls/LevelMonitorControl.h"
#include "pvx/controls/ScrollablePane.h"
#include "pvx/controls/SelectorControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/forms/Form.h"
#include "pvx/lists/ListControl2.h"
#include "pvx/lists/TreeControl.h"
#include "pvx/resources/ResourceManager.h"
#include "uia/AppModule.h"
#include "uia/Events.h"

using namespace ZA;

namespace {

// Drawn when the command line names no form. It is also the one form that gets SetStates and
// FillLists.
constexpr int kGallery = 900;

struct Module : UIA::AppModule {
    bool Init() override { return true; }
    void Deinit(bool) override {}
};

// As the program sets it when it starts.
void SetScrollBars() {
    // GetDefaultLook gives a reference, so the calls below change the shared look itself. Parts 4
    // to 7 get kind 2, parts 0 to 3 and part 8 kind 3, and pictures needs an entry for each of the
    // nine.
    auto& look = PVX::DETAIL::ScrollablePane::GetDefaultLook();
    static constexpr int pictures[] = {167, 165, 168, 166, 171, 172, 170, 169, 28};
    for (int part = 0; part < 9; ++part) {
        look.SetPartKind(part, part >= 4 && part < 8 ? 2 : 3);
        look.SetPartPicture(part, pictures[part]);
    }
    look.SetBorders(0), look.SetInsets(3), look.SetThumbInset({0, 0}), look.SetMargins(0), look.SetArrowGap(0),
        look.SetArrowMode(1);
}

void FillLists(PVX::Form& form) {
    if (auto* list = form.GetControlAs<PVX::ListControl2>(102)) {
        static constexpr struct {
            int icon;
            const char *name, *folder;
        } rows[] = {{7, "First Light", "Ensembles"}, {8, "Glass Horn", "Instruments"}, {9, "Two Oscillators", "Macros"},
                    {10, "Evening", "Snapshots"},    {12, "Kick.wav", "Audio"},        {13, "Piano", "Maps"},
                    {14, "Walk.mid", "MIDI"},        {15, "Curve", "Tables"},          {25, "Saw", "Core Cells"},
                    {26, "Phase", "Core Macros"},    {12, "Snare.wav", "Audio"},       {12, "Hat.wav", "Audio"}};
        list->SetColumnCount(3);
        list->SetColumn(0, "", 18), list->SetColumn(1, "Name", 130), list->SetColumn(2, "Folder", 90);

        for (const auto& row : rows) {
            const int i = list->InsertRow();
            list->SetRowIcon1(i, row.icon), list->SetCellText(i, 1, row.name), list->SetCellText(i, 2, row.folder);
        }
        list->SelectRow(2, true, false);
    }
    if (auto* tree = form.GetControlAs<PVX::TreeControl>(105)) {
        // Frame 5 opens as 6; any other frame, such as 2 for Home, looks the same open and closed.
        // The item is returned so that it can be a parent or be selected.
        const auto add = [&](PVX::TreeItem* parent, const char* text, int frame) {
            PVX::TreeItem* item = tree->AddItem(parent, text, nullptr, false);
            item->frame = frame, item->openFrame = frame == 5 ? 6 : frame, item->isExpanded = true;
            return item;
        };
        tree->SetShowRoot(false);
        tree->GetRoot()->isExpanded = true;
        PVX::TreeItem* disk = add(tree->GetRoot(), "Home", 2);
        PVX::TreeItem* sounds = add(disk, "Sounds", 5);
        add(sounds, "Bells", 5), tree->SelectItem(add(sounds, "Horns", 5)), add(sounds, "Evening", 10);
        add(tree->GetRoot(), "Disc", 3), add(tree->GetRoot(), "Studio", 0);
    }
}

// The controls 1000 to 1699 stand in columns: off, on, pressed, pressed and on, under the pointer, that and on,
// disabled.
void SetStates(PVX::Form& form) {
    for (PVX::Control* control : form.GetControls()) {
        auto* button = dynamic_cast<PVX::SwitchControl*>(control);
        if (!button || control->GetId() < 1000) continue;
        // The hundreds give the column: 1000 to 1099 are state 0, 1234 is state 2. From 1700 on no
        // test below matches. Being on isn't set here for any column.
        const int state = (control->GetId() - 1000) / 100;
        if (state == 2 || state == 3) button->SetPressed(true);
        // Without a window there is no pointer, so the event is sent by hand.
        if (state == 4 || state == 5) button->HandleEvent(UIA::kMouseEnter, nullptr);
        if (state == 6) button->SetEnabled(false);
    }
}

// Fields, sliders and meters show something, as they do in use.
void SetValues(PVX::Form& form) {
    for (PVX::Control* control : form.GetControls()) {
        if (auto* field = dynamic_cast<PVX::ValueEditControl*>(control)) field->SetValue(field->GetMinimum());
        if (auto* slider = dynamic_cast<PVX::SelectorControl*>(control))
            slider->SetValue((slider->GetMinimum() + slider->GetMaximum()) / 2);
        if (auto* meter = dynamic_cast<PVX::LevelMonitorControl*>(control)) meter->SetLevel(20);
    }
}

// Appends one form to the right of sheet, which is both input and result. When the form can't be
// loaded the program ends with 1, before main has written the PNG.
void Draw(PVX::ResourceManager& resources, int id, Image& sheet) {
    PVX::Form form;
    form.SetResourceManager(&resources);
    if (!form.Load(id)) {
        std::fprintf(stderr, "there is no form %d\n", id);
        std::exit(1);
    }
    SetValues(form);
    if (id == kGallery) SetStates(form), FillLists(form);
    UIA::Picture picture;
    picture.Resize(form.GetWidth(), form.GetHeight());
    picture.Clear(0xFFC1BAA5);
    form.Paint(picture, GP::Region(TRect{0, 0, form.GetWidth(), form.GetHeight()}));

    // A gap of 8 pixels separates forms, but none comes before the first. With a sheet of 200
    // pixels and a form of 150, left is 208 and the new sheet is 358 wide.
    const int left = sheet.width ? sheet.width + 8 : 0;
    // The tallest form so far sets the height. Shorter ones stand at the top, with the dark fill
    // below them.
    Image wider(left + picture.width, std::max(sheet.height, picture.height));
    std::fill(wider.pixels.begin(), wider.pixels.end(), 0xFF1C1C1C);
    for (int y = 0; y < sheet.height; ++y) std::copy_n(&sheet.At(0, y), sheet.width, &wider.At(0, y));
    for (int y = 0; y < picture.height; ++y) {
        // The top byte is forced to 255, so the sheet is opaque whatever painting left there.
        for (int x = 0; x < picture.width; ++x) wider.At(left + x, y) = picture.GetPixel(x, y) | 0xFF000000;
    }
    sheet = std::move(wider);
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fprintf(stderr, "usage: gallery OUT.png [FORM ...]\n");
        return 2;
    }
    Module module;
    PVX::Init();
    PVX::RegisterToolkitControls();
    SetScrollBars();
    PVX::ResourceManager resources;
    if (!resources.Init(1, 1)) return 1;
    Image sheet;
    // The first argument is the file, so forms begin at 2. Text that is no number becomes 0 in
    // atoi and is looked up as form 0.
    for (int i = 2; i < argc; ++i) Draw(resources, std::atoi(argv[i]), sheet);
    if (argc == 2) Draw(resources, kGallery, sheet);
    sheet.WritePng(argv[1]);
    // Each form was local to Draw and is gone by now, so none outlives the resources it was given.
    resources.Deinit();
}
