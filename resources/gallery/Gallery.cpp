// Shows forms as the program draws them, without a window:
//     gallery OUT.png 95 96        these forms side by side
//     gallery OUT.png              the gallery, every control in every state
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "../compiler/Image.h"
#include "pvx/base/Init_PVX.h"
#include "pvx/controls/LevelMonitorControl.h"
#include "pvx/controls/SelectorControl.h"
#include "pvx/controls/SwitchControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "pvx/forms/Form.h"
#include "pvx/resources/ResourceManager.h"
#include "uia/Events.h"

using namespace ZA;

namespace {

constexpr int kGallery = 900;

// The controls 1000 to 1699 stand in columns: off, on, pressed, pressed and on, under the pointer, that and on, disabled.
void SetStates(PVX::Form& form) {
    for (PVX::Control* control : form.GetControls()) {
        auto* button = dynamic_cast<PVX::SwitchControl*>(control);
        if (!button || control->GetId() < 1000) continue;
        const int state = (control->GetId() - 1000) / 100;
        if (state == 2 || state == 3) button->SetPressed(true);
        if (state == 4 || state == 5) button->HandleEvent(UIA::kMouseEnter, nullptr);
        if (state == 6) button->SetEnabled(false);
    }
}

// Fields, sliders and meters show something, as they do in use.
void SetValues(PVX::Form& form) {
    for (PVX::Control* control : form.GetControls()) {
        if (auto* field = dynamic_cast<PVX::ValueEditControl*>(control)) field->SetValue(field->GetMinimum());
        if (auto* slider = dynamic_cast<PVX::SelectorControl*>(control)) slider->SetValue((slider->GetMinimum() + slider->GetMaximum()) / 2);
        if (auto* meter = dynamic_cast<PVX::LevelMonitorControl*>(control)) meter->SetLevel(20);
    }
}

void Draw(PVX::ResourceManager& resources, int id, Image& sheet) {
    PVX::Form form;
    form.SetResourceManager(&resources);
    if (!form.Load(id)) {
        std::fprintf(stderr, "there is no form %d\n", id);
        std::exit(1);
    }
    SetValues(form);
    if (id == kGallery) SetStates(form);
    UIA::Picture picture;
    picture.Resize(form.GetWidth(), form.GetHeight());
    picture.Clear(0xFFC1BAA5);
    form.Paint(picture, GP::Region(TRect{0, 0, form.GetWidth(), form.GetHeight()}));

    const int left = sheet.width ? sheet.width + 8 : 0;
    Image wider(left + picture.width, std::max(sheet.height, picture.height));
    std::fill(wider.pixels.begin(), wider.pixels.end(), 0xFF1C1C1C);
    for (int y = 0; y < sheet.height; ++y) std::copy_n(&sheet.At(0, y), sheet.width, &wider.At(0, y));
    for (int y = 0; y < picture.height; ++y) {
        for (int x = 0; x < picture.width; ++x) wider.At(left + x, y) = picture.GetPixel(x, y) | 0xFF000000;
    }
    sheet = std::move(wider);
}

}

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fprintf(stderr, "usage: gallery OUT.png [FORM ...]\n");
        return 2;
    }
    PVX::Init();
    PVX::RegisterToolkitControls();
    PVX::ResourceManager resources;
    if (!resources.Init(1, 1)) return 1;
    Image sheet;
    for (int i = 2; i < argc; ++i) Draw(resources, std::atoi(argv[i]), sheet);
    if (argc == 2) Draw(resources, kGallery, sheet);
    sheet.WritePng(argv[1]);
    resources.Deinit();
}
