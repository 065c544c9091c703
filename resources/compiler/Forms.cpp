/*
 * Turns .form text files into binary form records. ReadForms loads the styles, builds one Reader
 * and sends each file through ReadForm, where a control's line fills a Properties that is then
 * checked against the library's pictures and fonts and written out. CheckForm reads each finished
 * record back. Faults are gathered over the files, the first of each, and thrown together; only
 * when there are none does CheckSubForms compare the forms that show each other.
 */
#include "Forms.h"

#include <algorithm>
#include <functional>
#include <set>

namespace fs = std::filesystem;

// The result points into the library's vector, so it holds only while that vector is left
// unchanged. Null means that no picture has this id, and callers test for it.
const Picture* Library::FindPicture(uint32_t id) const {
    const auto found = std::find_if(pictures.begin(), pictures.end(), [&](const Picture& p) { return p.id == id; });
    return found == pictures.end() ? nullptr : &*found;
}

const Font* Library::FindFont(uint32_t id) const {
    const auto found = std::find_if(fonts.begin(), fonts.end(), [&](const Font& f) { return f.id == id; });
    return found == fonts.end() ? nullptr : &*found;
}

namespace {

// Control classes that the program registers beside the toolkit's own kinds.
const std::set<std::string> kClasses = {"WaveformControl",
                                        "WaveLoopControl",
                                        "MatrixMappingControl",
                                        "MoverControl",
                                        "BrowserTree",
                                        "PicturePreview",
                                        "KalvoroListControl",
                                        "FixColumnListControl",
                                        "SnapshotsListControl",
                                        "TableGridListControl",
                                        "MapEditorListControl",
                                        "KXValuesListControl",
                                        "KXWaveformControl",
                                        "PanelSetsList",
                                        "InstrumentsList",
                                        "AboutContentSubForm",
                                        "AudioRoutingList",
                                        "AudioMidiList",
                                        "List2"};

// The "shows" property checks against this set, so an unknown form type is reported on the line
// that names it.
const std::set<std::string> kFormTypes = {"",
                                          "KalvoroViewForm",
                                          "PreviewPlay",
                                          "MoverSubForm",
                                          "SubStatusMono",
                                          "SubStatusPoly",
                                          "SubStatusActive",
                                          "SubStatusActiveM",
                                          "SubSnapshotID",
                                          "SubRange",
                                          "SubRangeKnob",
                                          "SubRangeButton",
                                          "SubRangePicTxt",
                                          "SubMidiRange",
                                          "SubPanelSelect",
                                          "SubType",
                                          "SubSizeKnob",
                                          "SubSizeFader",
                                          "SubSizeXY",
                                          "SubSizeDefault",
                                          "SubVisibility",
                                          "SubVisibilityLabel",
                                          "SubVisibilityMtr",
                                          "SubColor",
                                          "SubSwitch",
                                          "SubSampler",
                                          "SubGrainCloud",
                                          "SubGrowMin",
                                          "SubFuncSwitch",
                                          "SubFuncSwitch2",
                                          "SubIteration",
                                          "SubCtrlSkinPicture",
                                          "SubPanelPictureBorders",
                                          "SubStyleMousearea",
                                          "SubStateMousearea",
                                          "SubDefault",
                                          "SubSnapValueParam",
                                          "SubIndexBehavior",
                                          "SubSnapValue",
                                          "SubReceiveInt",
                                          "SubReceiveExt",
                                          "SubMidiReceive",
                                          "SubAutomation"};

// The numbers go into the record as they are, and code below tests for kPicture or more to mean
// either picture kind. Keep the order, with the picture kinds last.
enum { kNone, kColour, kPicture, kScaledPicture };

struct Panel {
    uint32_t kind = kNone, colour = 0xFFB0B0B0, picture = 0;
    // Five numbers, 20 bytes: a version that CheckForm compares, then the 16 bytes that it skips.
    void Write(Bytes& b) const { b.U32(1).U32(kind).U32(colour).U32(1).U32(picture); }
};

struct TextPanel {
    Panel panel;
    uint32_t font = 0, across = 0, down = 0;
    std::string text;
    int64_t left = 1, right = 1, top = 1, bottom = 1;
    // The margins are 64 bits wide in memory and keep their lower 32 bits in the record, so a
    // margin of -1 is stored as FFFFFFFF.
    void Write(Bytes& b) const {
        b.U32(2);
        panel.Write(b);
        b.U32(1).U32(1).U32(font).U32(across).U32(down).Str(text);
        b.U32(left).U32(right).U32(top).U32(bottom);
    }
};

// Everything that a control's line can say, whatever its kind.
struct Properties {
    TextPanel item, header;
    // Below 0 means that no layer was given; Base then picks one by the control's type.
    int layer = -1;
    uint32_t acrossRule = 0, downRule = 0;
    // Ids of controls that this one may overlap; CheckOverlaps looks them up from either side of a
    // pair.
    std::vector<int64_t> over;
    bool longText = false, opaque = false;

    uint32_t value = 0, mode = 0, repeatPeriod = 0, repeatDelay = 1, frame = 0;
    bool toggle = false, hover = false, pressed = false, disabled = false;
    bool doubleClick = true;  // quick clicks all count
    std::string link;
    bool captionFromChoice = false;
    struct Item {
        bool separator;
        std::string text;
        uint32_t command;
    };
    std::vector<Item> items;
    bool multiLine = false, readOnly = false, password = false, trim = false;
    bool editable = false, blankZero = false, keys = false;
    // The drag mode is 0 until a drag is given, then 1 for linear or 2 for logarithmic. The value
    // type is a position in the list of names under the "type" key, so 0 is float.
    uint32_t dragMode = 0, valueType = 0;
    double dragStep = 0.2, minimum = 0, maximum = 1;
    std::string format;
    uint32_t handle = 0, steps = 1, mouseMode = 0, endMargin = 8, doubleClickMode = 0;
    bool vertical = false, frameMode = false, endless = false;
    double dragScale = 1, fine = 0.2, standard = 0;
    uint32_t overlay = 0;
    std::string formType;
    // Zero stands for no form, and CheckSubForms passes over it.
    uint32_t form = 0;
    uint32_t selectionMode = 1, columnGap = 3, rowGap = 2, iconGap = 1, indent = 4, icons = 0, icons2 = 0, grid = 0;
    // Empty until the "colours" key is read; lists and trees refuse to be written without it.
    std::vector<int64_t> colours;
    bool sortable = false, underText = false, multiple = false, option = false;
};

using Styles = std::map<std::string, Line>;

// Holds a table from property words to functions that take their arguments from the line and set
// fields in a Properties. The library and the styles are held by reference and must outlive the
// reader. Some of the functions capture this, so a copied Reader would carry functions that still
// use the first one.
struct Reader {
    const Library& library;
    const Styles& styles;
    std::map<std::string, std::function<void(Line&, Properties&)>> keys;

    Reader(const Library& l, const Styles& s) : library(l), styles(s) { Define(); }

    // Lines name pictures, records number them. The search ends in Fail, and the code counts on
    // Fail not to return, here and wherever a pointer is used right after a test for null.
    uint32_t PictureId(Line& line) const {
        const std::string name = line.Name("a picture");
        for (const Picture& p : library.pictures)
            if (p.name == name) return p.id;
        line.Fail("there is no picture \"" + name + "\"");
    }

    uint32_t FontId(Line& line) const {
        const std::string name = line.Name("a font");
        for (const Font& f : library.fonts)
            if (f.name == name) return f.id;
        line.Fail("there is no font \"" + name + "\"");
    }

    // Defines one set of words for whichever text panel the member pointer selects. It runs twice,
    // so "font" sets the item's font and "header-font" the header's.
    void DefineText(const std::string& prefix, TextPanel Properties::*item) {
        // Captured by value, as are prefix and item, because the functions in the table run long
        // after this call has ended.
        const auto panel = [=](Properties& p) -> Panel& { return (p.*item).panel; };
        keys[prefix + "plain"] = [=](Line&, Properties& p) { panel(p) = {}; };
        // Each background word replaces the whole panel, so the last one on a line wins: a colour
        // after a picture sets the picture number back to 0.
        keys[prefix + "colour"] = [=](Line& l, Properties& p) {
            panel(p) = {kColour, uint32_t(l.Number("a colour")), 0};
        };
        keys[prefix + "picture"] = [=, this](Line& l, Properties& p) {
            panel(p) = {kPicture, 0xFFB0B0B0, PictureId(l)};
        };
        keys[prefix + "scaled"] = [=, this](Line& l, Properties& p) {
            panel(p) = {kScaledPicture, 0xFFB0B0B0, PictureId(l)};
        };
        keys[prefix + "font"] = [=, this](Line& l, Properties& p) { (p.*item).font = FontId(l); };
        keys[prefix + "left"] = [=](Line&, Properties& p) { (p.*item).across = 0; };
        keys[prefix + "centre"] = [=](Line&, Properties& p) { (p.*item).across = 1; };
        keys[prefix + "right"] = [=](Line&, Properties& p) { (p.*item).across = 2; };
        keys[prefix + "top"] = [=](Line&, Properties& p) { (p.*item).down = 0; };
        keys[prefix + "middle"] = [=](Line&, Properties& p) { (p.*item).down = 1; };
        keys[prefix + "bottom"] = [=](Line&, Properties& p) { (p.*item).down = 2; };
        keys[prefix + "margins"] = [=](Line& l, Properties& p) {
            const auto m = l.Numbers("margins: left,top,right,bottom", 4);
            (p.*item).left = m[0], (p.*item).top = m[1], (p.*item).right = m[2], (p.*item).bottom = m[3];
        };
    }

    void Define() {
        DefineText("", &Properties::item);
        DefineText("header-", &Properties::header);
        // A flag can only be switched on. A control can't take back one that its style has set.
        const auto flag = [this](const char* name, bool Properties::*member) {
            keys[name] = [=](Line&, Properties& p) { p.*member = true; };
        };
        // The word also serves as the description given to the line. Only the pointer is captured,
        // so the names must be literals or live as long as the table.
        const auto number = [this](const char* name, uint32_t Properties::*member) {
            keys[name] = [=](Line& l, Properties& p) { p.*member = uint32_t(l.Number(name)); };
        };
        const auto real = [this](const char* name, double Properties::*member) {
            keys[name] = [=](Line& l, Properties& p) { p.*member = l.Real(name); };
        };

        // The rules for the two directions are kept apart here and packed into one number by Base.
        // Without a word, each stays 0.
        keys["stretches-wide"] = [](Line&, Properties& p) { p.acrossRule = 1; };
        keys["keeps-right"] = [](Line&, Properties& p) { p.acrossRule = 2; };
        keys["keeps-centre"] = [](Line&, Properties& p) { p.acrossRule = 3; };
        keys["stretches-tall"] = [](Line&, Properties& p) { p.downRule = 1; };
        keys["keeps-bottom"] = [](Line&, Properties& p) { p.downRule = 2; };
        keys["keeps-middle"] = [](Line&, Properties& p) { p.downRule = 3; };
        keys["layer"] = [](Line& l, Properties& p) {
            p.layer = int(l.Number("a layer"));
            if (p.layer < 0 || p.layer > 6) l.Fail("layers are 0 to 6");
        };
        // May be given several times; each use adds one id.
        keys["over"] = [](Line& l, Properties& p) { p.over.push_back(l.Number("the id of a control")); };
        flag("long-text", &Properties::longText);  // the program fills it in or shortens it

        number("value", &Properties::value), number("mode", &Properties::mode),
            number("picture-frame", &Properties::frame);
        // The line gives the delay first, while WriteSwitch stores the period first. Giving 5,2
        // means a delay of 5 and a period of 2.
        keys["repeat"] = [](Line& l, Properties& p) {
            const auto r = l.Numbers("delay,period", 2);
            p.repeatDelay = uint32_t(r[0]), p.repeatPeriod = uint32_t(r[1]);
        };
        flag("toggle", &Properties::toggle), flag("hover", &Properties::hover), flag("pressed", &Properties::pressed);
        flag("disabled", &Properties::disabled), flag("double-click", &Properties::doubleClick);
        keys["link"] = [](Line& l, Properties& p) { p.link = l.Text("an address"); };
        flag("caption-from-choice", &Properties::captionFromChoice);
        // Items and separators share one vector, so the menu is written in the order of the line.
        keys["item"] = [](Line& l, Properties& p) {
            const std::string text = l.Text("the item's text");
            p.items.push_back({false, text, uint32_t(l.Number("its number"))});
        };
        keys["separator"] = [](Line&, Properties& p) { p.items.push_back({true, "", 0}); };
        flag("lines", &Properties::multiLine), flag("read-only", &Properties::readOnly),
            flag("password", &Properties::password), flag("trim", &Properties::trim);
        flag("editable", &Properties::editable), flag("blank-zero", &Properties::blankZero),
            flag("keys", &Properties::keys);
        keys["drag"] = [](Line& l, Properties& p) {
            const std::string kind = l.Name("linear or logarithmic");
            // The 0 behind Fail only gives the last branch a value of the right type.
            p.dragMode = kind == "linear"        ? 1
                         : kind == "logarithmic" ? 2
                                                 : (l.Fail("a drag is linear or logarithmic"), 0);
            p.dragStep = l.Real("the step of a drag");
        };
        keys["type"] = [](Line& l, Properties& p) {
            // The position is the number that goes into the record, so the order must stay. Write
            // and CheckFormat rely on it too: integer is 1, note 2, channel 3 and double 4.
            static const char* const names[] = {"float", "integer", "note", "channel", "double"};
            const std::string name = l.Name("a type");
            const auto found = std::find(std::begin(names), std::end(names), name);
            if (found == std::end(names)) l.Fail("there is no type \"" + name + "\"");
            p.valueType = uint32_t(found - names);
        };
        keys["from"] = [](Line& l, Properties& p) { p.minimum = l.Real("the least value"); };
        keys["to"] = [](Line& l, Properties& p) { p.maximum = l.Real("the greatest value"); };
        keys["format"] = [](Line& l, Properties& p) { p.format = l.Text("a format"); };
        keys["handle"] = [this](Line& l, Properties& p) { p.handle = PictureId(l); };
        number("steps", &Properties::steps), number("mouse", &Properties::mouseMode),
            number("ends", &Properties::endMargin);
        number("on-double-click", &Properties::doubleClickMode), number("overlay", &Properties::overlay);
        flag("vertical", &Properties::vertical), flag("turns", &Properties::frameMode),
            flag("endless", &Properties::endless);
        real("scale", &Properties::dragScale), real("fine", &Properties::fine), real("default", &Properties::standard);
        // The type can be checked at once. The number can't, since that form may be read later, so
        // it waits for CheckSubForms.
        keys["shows"] = [](Line& l, Properties& p) {
            p.formType = l.Text("a form's type");
            if (!kFormTypes.count(p.formType)) l.Fail("the program knows no form \"" + p.formType + "\"");
            p.form = uint32_t(l.Number("a form's number"));
        };
        number("selects", &Properties::selectionMode), number("column-gap", &Properties::columnGap),
            number("row-gap", &Properties::rowGap);
        number("icon-gap", &Properties::iconGap), number("indent", &Properties::indent),
            number("grid", &Properties::grid);
        keys["icons"] = [this](Line& l, Properties& p) { p.icons = PictureId(l); };
        keys["more-icons"] = [this](Line& l, Properties& p) { p.icons2 = PictureId(l); };
        keys["colours"] = [](Line& l, Properties& p) {
            p.colours = l.Numbers("colours: ground,bars,selected,marked", 4);
        };
        flag("sortable", &Properties::sortable), flag("under-text", &Properties::underText),
            flag("multiple", &Properties::multiple), flag("option", &Properties::option);
    }

    // Words take effect from left to right, and later ones overwrite earlier ones. A style acts as
    // if its words stood in its place: with a style that says "centre", the style followed by
    // "left" ends up on the left, and "left" followed by the style ends up in the centre.
    void Read(Line& line, Properties& p) const {
        while (!line.AtEnd()) {
            // Text without a word before it is the control's own text; a second one replaces the
            // first.
            if (line.NextIsText()) {
                p.item.text = line.Text("a text");
                continue;
            }
            const std::string key = line.Name("a property");
            if (const auto found = keys.find(key); found != keys.end()) {
                found->second(line, p);
            } else if (const auto style = styles.find(key); style != styles.end()) {
                // Reading uses up a line, so a copy is read and the stored style stays whole for
                // the next control. The call is recursive, which lets a style name other styles.
                Line inner = style->second;
                Read(inner, p);
            } else {
                line.Fail("there is no property or style \"" + key + "\"");
            }
        }
    }

    // A picture background gives the control its own size on every side that can't be stretched.
    void Fit(const Panel& panel, Rect& rect, Line& line) const {
        // Without a picture there is no size to keep to, so plain and coloured backgrounds fit
        // every rectangle.
        const Picture* picture = panel.kind >= kPicture ? library.FindPicture(panel.picture) : nullptr;
        if (!picture) return;
        const bool scaled = panel.kind == kScaledPicture;
        Rect fitted = rect;
        // A side is free only if the picture is scaled and can stretch that way. With a frame of
        // 20 x 10, an unscaled picture demands exactly that; a scaled one that is wide but not
        // tall takes any width and a height of 10.
        if (!scaled || !picture->wide) fitted.right = rect.left + picture->FrameWidth();
        if (!scaled || !picture->tall) fitted.bottom = rect.top + picture->FrameHeight();
        Same(fitted, rect, picture->name, line);
    }

    // Compares sizes only, so callers may pass a rectangle that starts at 0,0. It is static
    // because CheckSubForms uses it without a reader.
    static void Same(const Rect& fitted, const Rect& rect, const std::string& what, const Line& line) {
        if (fitted.Width() == rect.Width() && fitted.Height() == rect.Height()) return;
        line.Fail(what + " makes this " + std::to_string(fitted.Width()) + " x " + std::to_string(fitted.Height()) +
                  ", the line says " + std::to_string(rect.Width()) + " x " + std::to_string(rect.Height()));
    }

    void CheckText(const FormControl& c, const Properties& p) const {
        // Long texts are exempt because what stands here isn't what is shown, and texts of several
        // lines because the width of one line says nothing about them.
        if (p.item.text.empty() || p.longText || p.multiLine) return;
        const Font* font = library.FindFont(p.item.font);
        if (!font) c.line.Fail("this text has no font");
        // The margins come off first: a control 60 wide with margins of 1 on both sides has room
        // for 58, so a text 59 wide fails.
        const int room = c.rect.Width() - int(p.item.left + p.item.right), width = font->Width(p.item.text);
        if (width > room)
            c.line.Fail("\"" + p.item.text + "\" is " + std::to_string(width) + " wide, there is room for " +
                        std::to_string(room));
        const int rows = c.rect.Height() - int(p.item.top + p.item.bottom);
        // One row too many is let through. A control 14 high with margins of 1 leaves 12 rows; a
        // font 13 high passes and one 14 high fails.
        if (font->height > rows + 1)
            c.line.Fail("\"" + p.item.text + "\" is " + std::to_string(font->height) + " high, there is room for " +
                        std::to_string(rows));
    }

    // A line gives the kind, the id, the rectangle and then the properties. The record can be
    // written only after the last property, because a later word may change an earlier one.
    FormControl ReadControl(Line& line) const {
        FormControl c(line);
        c.type = line.Name("a kind of control");
        // The class follows a colon: "List:PanelSetsList" becomes type "List" with class
        // "PanelSetsList". Without a colon the class name is left as it was.
        if (const size_t colon = c.type.find(':'); colon != std::string::npos) {
            c.className = c.type.substr(colon + 1);
            c.type.resize(colon);
            if (!kClasses.count(c.className)) line.Fail("the program knows no control \"" + c.className + "\"");
        }
        // Kept before the renaming below, since the shared style is looked up by the word in the
        // file, "Tree", while the record carries "Tree View".
        const std::string kind = c.type;
        if (c.type == "Tree") c.type = "Tree View";
        c.id = line.Number("the control's id");
        if (c.id < 0) line.Fail("ids are 0 or more");
        const auto r = line.Numbers("a rectangle: left,top,right,bottom", 4);
        c.rect = {int(r[0]), int(r[1]), int(r[2]), int(r[3])};
        if (c.rect.Width() < 1 || c.rect.Height() < 1) line.Fail("this rectangle is empty");
        Properties p;
        // The style named like the kind is read first, so the control's own words override it.
        if (styles.count(kind)) {  // what all controls of a kind share
            Line common = styles.at(kind);
            Read(common, p);
        }
        Read(line, p);
        Write(c, p, line);
        c.over = p.over;
        return c;
    }

    // Starts the record with the part that all kinds share, so it must run before a kind adds its
    // own fields. The layer is also kept in the control, where CheckOverlaps needs it.
    void Base(FormControl& c, const Properties& p, bool transparent) const {
        c.layer = p.layer >= 0 ? p.layer : c.type == "Label" ? 0 : 3;
        c.covers = !transparent;
        c.record.U32(6).U32(c.rect.left).U32(c.rect.top).U32(c.rect.right).U32(c.rect.bottom);
        // The rule across sits in the low bits and the rule down four bits higher:
        // "stretches-wide" with "keeps-bottom" gives 1 | 2 << 4, which is 33.
        c.record.U8(transparent).U32(p.acrossRule | p.downRule << 4).U32(c.layer);
    }

    bool IsTransparent(const Panel& panel) const {
        // The top byte is the opacity: 0xFF000000 and above is opaque, 0x80FFFFFF is not. Without
        // a colour or a picture that can be found, the panel counts as transparent.
        if (panel.kind == kColour) return panel.colour < 0xFF000000;
        const Picture* picture = panel.kind >= kPicture ? library.FindPicture(panel.picture) : nullptr;
        return !picture || picture->image.HasAlpha();
    }

    void WriteSwitch(FormControl& c, const Properties& p) const {
        const Picture* picture = library.FindPicture(p.item.panel.picture);
        if (p.item.panel.kind >= kPicture && picture) {
            // Normal, pressed and hover each take a block with one frame per state, and disabled
            // takes a single frame. Seven frames with all three flags give (7 - 1) / 3 = 2 states,
            // enough for a toggle; eight leave a remainder and fail. A picture of one frame
            // needn't divide, but it still can't serve a toggle.
            const int blocks = 1 + p.pressed + p.hover, states = (picture->frames - p.disabled) / blocks;
            if (picture->frames > 1 && (picture->frames - p.disabled) % blocks)
                c.line.Fail(picture->name + " has " + std::to_string(picture->frames) +
                            " frames, which don't divide into what this switch shows");
            if (p.toggle && states < 2) c.line.Fail(picture->name + " has no frame for \"on\"");
        }
        c.record.U32(10);
        p.item.Write(c.record);
        c.record.U32(p.value).U8(p.toggle).U8(p.hover).U8(p.pressed).U8(p.disabled).U8(true);
        c.record.U32(p.mode).U32(p.repeatPeriod).U32(p.repeatDelay).U8(p.doubleClick).Str(p.link);
    }

    // Checks what depends on several properties together, then appends the base and the fields of
    // the kind. The order and width of these fields must match Control in CheckForm, which walks
    // over the same record.
    void Write(FormControl& c, Properties& p, Line& line) const {
        Bytes& b = c.record;
        const std::string& type = c.type;
        // These kinds have a text panel as their main part, so the background must match the
        // rectangle and the text must fit inside it.
        const bool isText =
            type == "Label" || type == "Switch" || type == "ButtonMenu" || type == "TextEdit" || type == "ValueEdit";
        if (isText) {
            Fit(p.item.panel, c.rect, line);
            CheckText(c, p);
        }
        // Kinds that draw a background panel take their transparency from it. Of the rest, lists
        // and trees are opaque and the others transparent.
        Base(c, p, isText || type == "Selector" ? IsTransparent(p.item.panel) : type != "List" && type != "Tree View");
        if (type == "Generic") return;
        if (type == "Label") {
            b.U32(2);
            p.item.Write(b);
            b.U32(p.frame);
        } else if (type == "Switch") {
            WriteSwitch(c, p);
        } else if (type == "ButtonMenu") {
            WriteSwitch(c, p);
            b.U32(2).U8(p.captionFromChoice);
            // The menu inside the button has a base of its own: version 6, an empty rectangle,
            // transparent, no rules, and layer 7, one above the highest that a line can ask for.
            b.U32(6).U32(0).U32(0).U32(0).U32(0).U8(1).U32(0).U32(7);
            b.U32(1).U32(uint32_t(p.items.size()));
            for (const auto& item : p.items) {
                b.U8(item.separator);
                // A separator is its flag alone; the reader uses that flag to tell whether a text
                // and a command follow.
                if (!item.separator) b.Str(item.text).U32(item.command);
            }
        } else if (type == "TextEdit") {
            b.U32(5);
            p.item.Write(b);
            b.U8(p.multiLine).U8(p.readOnly).U8(p.password).U8(p.trim);
        } else if (type == "ValueEdit") {
            if (p.minimum >= p.maximum) line.Fail("the least value must be below the greatest");
            CheckFormat(p, line);
            b.U32(4);
            p.item.Write(b);
            b.U8(p.editable).U8(p.blankZero).U32(p.dragMode).F32(p.dragStep).U8(p.keys).U32(p.valueType);
            // The type decides the width of both limits: four bytes for a float, eight for a
            // double, and a 32-bit whole number otherwise. The whole number drops the fraction, so
            // 2.7 becomes 2, and a negative limit keeps its two's complement bits.
            for (const double limit : {p.minimum, p.maximum}) {
                if (p.valueType == 0)
                    b.F32(limit);
                else if (p.valueType == 4)
                    b.F64(limit);
                else
                    b.U32(uint32_t(int32_t(limit)));
            }
            b.Str(p.format);
        } else if (type == "Selector") {
            const Picture* handle = library.FindPicture(p.handle);
            if (!handle) line.Fail("a selector needs a handle");
            if (!p.steps || p.minimum >= p.maximum) line.Fail("a selector needs steps and a range");
            Rect fitted = c.rect;
            // The handle fixes the side across its travel and leaves the other free. With a handle
            // of 12 x 20, a horizontal selector must be 20 high and a vertical one 12 wide; with
            // "turns" the control must be exactly 12 x 20.
            if (p.frameMode || p.vertical) fitted.right = c.rect.left + handle->FrameWidth();
            if (p.frameMode || !p.vertical) fitted.bottom = c.rect.top + handle->FrameHeight();
            Same(fitted, c.rect, handle->name, line);
            b.U32(12).U32(1).U32(p.handle);
            p.item.panel.Write(b);
            b.F32(p.minimum).F32(p.maximum).U32(p.steps).U8(p.frameMode).U8(p.vertical).U8(p.keys).U8(p.disabled);
            b.U32(p.mouseMode).F32(p.dragScale).U32(p.endMargin).U32(2).U32(2).U8(p.endless);
            b.F32(p.fine).F32(p.standard).U32(p.doubleClickMode);
        } else if (type == "LevelMonitor") {
            const Picture* strip = library.FindPicture(p.item.panel.picture);
            if (!strip || strip->frames < 2) line.Fail("a meter needs a picture with a frame for every level");
            Same({0, 0, strip->FrameWidth(), strip->FrameHeight()}, c.rect, strip->name, line);
            // One less than the number of frames is stored: a strip of 16 frames writes 15. This
            // is why fewer than two are refused above.
            b.U32(3).U32(1).U32(strip->id).U32(strip->frames - 1).U32(p.overlay);
        } else if (type == "SubForm") {
            // Kept outside the record as well, so that CheckSubForms can follow it once all forms
            // are read.
            c.form = p.form;
            b.U32(1).Str(p.formType).U32(p.form);
        } else if (type == "List") {
            if (p.colours.empty()) line.Fail("a list needs colours");
            b.U32(9);
            // The header panel goes first. Both have the same layout, so swapping them would still
            // pass CheckForm.
            p.header.Write(b);
            p.item.Write(b);
            b.U32(p.selectionMode).U32(p.columnGap).U32(p.rowGap).U32(p.iconGap);
            for (const int64_t colour : p.colours) b.U32(uint32_t(colour));
            // The grid is stored twice, first as a flag that says whether there is one and then as
            // its number.
            b.U32(0xC0000000).U8(p.grid != 0).U32(p.grid).U32(p.icons).U32(p.icons2).U8(p.sortable).U8(p.underText);
        } else if (type == "Tree View") {
            if (p.colours.empty()) line.Fail("a tree needs colours");
            b.U32(4).U8(p.multiple).U32(p.rowGap).U32(p.iconGap).U32(p.indent).U32(p.icons);
            for (const int64_t colour : p.colours) b.U32(uint32_t(colour));
            // Of the item's text panel, a tree stores only the font.
            b.U8(p.option).U32(1).U32(p.item.font);
        } else {
            line.Fail("there is no kind of control \"" + type + "\"");
        }
    }

    // The program prints values with the format as it stands, so it must suit the type.
    static void CheckFormat(const Properties& p, const Line& line) {
        // An empty format is accepted for every type, including notes and channels, which refuse
        // any other.
        if (p.format.empty()) return;
        const size_t percent = p.format.find('%');
        // Finds the conversion letter behind flags, width and precision: in "%.2f" the percent
        // sign is at 0 and the letter at 3. Length letters and * aren't skipped, so "%ld" and
        // "%*d" are refused.
        const size_t end =
            percent == std::string::npos ? percent : p.format.find_first_not_of("0123456789.+- #", percent + 1);
        const bool whole = p.valueType == 1;
        if (p.valueType == 2 || p.valueType == 3) line.Fail("notes and channels have no format");
        const std::string conversions = whole ? "dixX" : "eEfgG";
        if (end == std::string::npos || conversions.find(p.format[end]) == std::string::npos)
            line.Fail("\"" + p.format + "\" doesn't print " + (whole ? "whole" : "real") + " numbers");
        // Behind the value only pairs of percent signs may follow, and each step jumps over a
        // whole pair. "%.0f %%" passes, "%d %d" fails. A pair before the value is refused above,
        // because the first percent sign must start the value.
        for (size_t at = end + 1; (at = p.format.find('%', at)) != std::string::npos; at += 2) {
            if (at + 1 >= p.format.size() || p.format[at + 1] != '%')
                line.Fail("a format prints one value; write %% for a percent sign");
        }
    }
};

// Controls may lie on a frame or a ground that holds them whole; everything else that covers another must say so.
void CheckOverlaps(const Form& form) {
    const Rect all{0, 0, form.width, form.height};
    for (const FormControl& a : form.controls) {
        // A form that stretches is exempt, since its width and height here aren't its only size.
        if (!form.stretches && !all.Holds(a.rect)) a.line.Fail("this lies outside of the form");
        for (const FormControl& b : form.controls) {
            // Both are elements of one vector, so comparing addresses takes each pair once, with a
            // as the earlier line.
            if (&a >= &b || !a.rect.Meets(b.rect)) continue;
            const auto allows = [](const FormControl& x, const FormControl& y) {
                return std::find(x.over.begin(), x.over.end(), y.id) != x.over.end();
            };
            if (allows(a, b) || allows(b, a)) continue;
            // The smaller layer lies below. On equal layers the earlier line counts as the lower
            // one, so the fault is reported on the later line.
            const FormControl &lower = b.layer < a.layer ? b : a, &upper = &lower == &a ? b : a;
            // Only a label can be a ground, and it must hold the other control whole. Two equal
            // rectangles hold each other, so neither is a ground for the other and the pair needs
            // "over".
            const bool isGround =
                lower.type == "Label" && lower.rect.Holds(upper.rect) && !upper.rect.Holds(lower.rect);
            if (!isGround)
                upper.line.Fail("this hides control " + std::to_string(lower.id) +
                                " in part; if that is meant, add: over " + std::to_string(lower.id));
        }
    }
}

Form ReadForm(const fs::path& file, const Reader& reader) {
    Form form;
    form.file = file.string();
    const std::string stem = file.stem().string();
    const size_t dash = stem.find('-');
    // The first character that isn't a digit must be the first dash. "120-about" gives id 120 and
    // name "about"; "12a-about" fails because the letter comes before the dash.
    if (dash == std::string::npos || dash == 0 || stem.find_first_not_of("0123456789") != dash)
        throw SourceError(form.file, 1, "a form's file is called NUMBER-purpose.form");
    form.id = uint32_t(std::stoul(stem));
    form.name = stem.substr(dash + 1);

    std::vector<Line> lines = ReadLines(file);
    if (lines.empty()) throw SourceError(form.file, 1, "this form is empty");
    // A reference, because each read moves on within the line and the loop below goes on where the
    // size ended.
    Line& first = lines[0];
    if (first.Name("form") != "form") first.Fail("a form starts with: form WIDTH HEIGHT");
    form.width = int(first.Number("the width")), form.height = int(first.Number("the height"));
    Panel ground;
    int least[2] = {0, 0};
    while (!first.AtEnd()) {
        const std::string key = first.Name("minimum or the background");
        if (key == "minimum") {
            form.stretches = true;
            least[0] = int(first.Number("the least width")), least[1] = int(first.Number("the least height"));
            if (least[0] > form.width || least[1] > form.height) first.Fail("the minimum is larger than the form");
        } else {
            // The background words are the controls' own, run on a scratch Properties of which
            // only the panel is kept. Other properties are refused, as their effect would be lost
            // without a word.
            Properties p;
            const auto found = reader.keys.find(key);
            if (found == reader.keys.end() ||
                (key != "colour" && key != "picture" && key != "scaled" && key != "plain"))
                first.Fail("a form has no property \"" + key + "\"");
            found->second(first, p);
            ground = p.item.panel;
        }
    }
    Rect size{0, 0, form.width, form.height};
    // An unscaled picture, or a side that can't stretch, fixes the size of the form just as it
    // does for a control.
    reader.Fit(ground, size, first);

    std::set<int64_t> ids;
    for (size_t i = 1; i < lines.size(); ++i) {
        form.controls.push_back(reader.ReadControl(lines[i]));
        // Ids must be unique within a form, because "over" names controls by them.
        if (!ids.insert(form.controls.back().id).second)
            lines[i].Fail("control " + std::to_string(form.controls.back().id) + " exists already");
    }
    // Needs the finished list, since a control may also overlap one from a later line.
    CheckOverlaps(form);

    Bytes& b = form.record;
    // The head must follow the order in CheckForm: version, ground, size, the stretch flag, the
    // minimum if that flag is set, and the number of controls. Each control then gets its own
    // small head before the record that Write has built.
    b.U32(5);
    ground.Write(b);
    b.U32(form.width).U32(form.height).U8(form.stretches);
    if (form.stretches) b.U32(least[0]).U32(least[1]);
    b.U32(uint32_t(form.controls.size()));
    for (const FormControl& c : form.controls) b.U32(1).U32(uint32_t(c.id)).Str(c.type).Str(c.className).Raw(c.record);
    return form;
}

// A control that shows another form takes its size, unless that form stretches.
void CheckSubForms(const std::vector<Form>& forms) {
    // Returns null for an unknown number. The pointers stay valid because the vector isn't changed
    // during the checks.
    const auto find = [&](uint32_t id) {
        const auto found = std::find_if(forms.begin(), forms.end(), [&](const Form& f) { return f.id == id; });
        return found == forms.end() ? nullptr : &*found;
    };
    for (const Form& form : forms) {
        for (const FormControl& c : form.controls) {
            if (!c.form) continue;
            const Form* inner = find(c.form);
            if (!inner) c.line.Fail("there is no form " + std::to_string(c.form));
            if (!inner->stretches)
                Reader::Same({0, 0, inner->width, inner->height}, c.rect, "form " + std::to_string(c.form), c.line);
            // Holds the forms from the outer one down to the one being walked. Each is taken off
            // again on the way back, so showing a form twice side by side is fine and only nesting
            // counts. If form 1 shows 2 and 2 shows 1, the path is 1, 2 when 1 turns up again, and
            // the line in the outer form is blamed.
            std::vector<const Form*> path = {&form};
            std::function<void(const Form&)> walk = [&](const Form& f) {
                if (std::find(path.begin(), path.end(), &f) != path.end())
                    c.line.Fail("this form would contain itself");
                path.push_back(&f);
                for (const FormControl& k : f.controls)
                    if (const Form* next = k.form ? find(k.form) : nullptr) walk(*next);
                path.pop_back();
            };
            walk(*inner);
        }
    }
}

}  // namespace

// The styles must be complete before the first form is read, and all forms before CheckSubForms,
// which looks them up by number across files.
std::vector<Form> ReadForms(const fs::path& folder, const Library& library) {
    Styles styles;
    if (fs::exists(folder / "styles.txt")) {
        for (Line& line : ReadLines(folder / "styles.txt")) {
            const std::string name = line.Name("a style's name");
            // The name has been read off by now, so the stored line starts at the style's first
            // property.
            if (!styles.emplace(name, line).second) line.Fail("style \"" + name + "\" exists already");
        }
    }
    const Reader reader(library, styles);
    // Read looks for properties before styles, so a style with such a name would be passed over
    // silently. A style may be named like a kind of control; ReadControl then applies it to every
    // control of that kind.
    for (const auto& [name, line] : styles)
        if (reader.keys.count(name)) line.Fail("\"" + name + "\" is a property");
    std::vector<fs::path> files;
    for (const fs::path& place : {folder, folder.parent_path() / "gallery"}) {  // the gallery has a form of its own
        if (!fs::exists(place)) continue;
        for (const auto& entry : fs::directory_iterator(place))
            if (entry.path().extension() == ".form") files.push_back(entry.path());
    }
    // A directory is listed in no particular order. Sorting gives the same order of forms and
    // faults on each run, and settles which of two forms with one id is reported.
    std::sort(files.begin(), files.end());
    std::vector<Form> forms;
    std::string faults;  // the first of every form, so that one build shows them together
    for (const fs::path& file : files) {
        try {
            Form form = ReadForm(file, reader);
            // Only forms without a fault are in this list, so an id used by a file that failed
            // isn't noticed until that file is mended.
            for (const Form& other : forms) {
                if (other.id == form.id)
                    throw SourceError(file.string(), 1,
                                      "form " + std::to_string(other.id) + " exists already: " + other.file);
            }
            CheckForm(form);
            forms.push_back(std::move(form));
        } catch (const SourceError& e) {
            faults += (faults.empty() ? "" : "\n") + std::string(e.what());
        }
    }
    // Thrown before the check across forms, where a form that failed to read would look as if it
    // didn't exist.
    if (!faults.empty()) throw std::runtime_error(faults);
    CheckSubForms(forms);
    return forms;
}
