#pragma once

#include "views/properties/ControlEventHandler.h"

// Where a module keeps a picture of the user's, 0 for none, and the frame of it that shows.
struct PictureSlot {
    using Getter = int32_t (*)(TSModul&, int32_t panel);
    using Setter = void (*)(TSModul&, int32_t panel, int32_t value);

    const char* name;  // of the step
    bool perPanel;     // else one for the module
    Getter getPicture;
    Setter setPicture;
    const char* indexName = nullptr;  // without it the slot has no frame
    Getter getIndex = nullptr;
    Setter setIndex = nullptr;
};

extern const PictureSlot kStructureIcon;
extern const PictureSlot kSkinPicture;
extern const PictureSlot kPanelPicture;   // a skin with frames and borders: the background of panels and displays
extern const PictureSlot kModulePicture;  // what a Picture or Multi Picture shows
extern const PictureSlot kObjectPicture;  // of the objects in a display

// The menu of all pictures, which also loads new ones and opens their properties.
ControlEventHandler BindPictureMenu(int32_t id, const PictureSlot& slot);
ControlEventHandler BindPictureIndex(int32_t id, const PictureSlot& slot);

int32_t CountPictureFrames(int32_t picture);  // 0 for none
