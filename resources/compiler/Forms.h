#pragma once
#include "Pictures.h"

// What a form can refer to.
struct Library {
    const std::vector<Picture>& pictures;
    const std::vector<Font>& fonts;

    const Picture* FindPicture(uint32_t id) const;
    const Font* FindFont(uint32_t id) const;
};

struct Rect {
    int left = 0, top = 0, right = 0, bottom = 0;
    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    bool Holds(const Rect& r) const { return left <= r.left && top <= r.top && right >= r.right && bottom >= r.bottom; }
    bool Meets(const Rect& r) const { return left < r.right && r.left < right && top < r.bottom && r.top < bottom; }
};

struct FormControl {
    explicit FormControl(const Line& l) : line(l) {}

    int64_t id = 0;
    std::string type, className;
    Rect rect;
    int layer = 3;
    std::vector<int64_t> over;  // controls that this one may cover
    uint32_t form = 0;          // the form inside a SubForm, if it is named
    bool covers = false;        // hides what lies under it
    Line line;
    Bytes record;  // the base record and the kind's own
};

struct Form {
    uint32_t id = 0;
    std::string name, file;
    int width = 0, height = 0;
    bool stretches = false;
    std::vector<FormControl> controls;
    Bytes record;
};

// Reads every *.form of a folder and `styles.txt`. Throws on the first fault with its line and reason.
std::vector<Form> ReadForms(const std::filesystem::path& folder, const Library& library);

// Reads a finished form as the program does, and throws when anything is left over or missing.
void CheckForm(const Form& form);
