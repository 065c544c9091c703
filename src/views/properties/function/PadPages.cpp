// Controls with two axes, pictures and displays.

#include "model/records/MouseareaCtrlData.h"
#include "model/records/MultiDisplayData.h"
#include "model/records/ViewParams.h"
#include "pvx/controls/TextEditControl.h"
#include "pvx/controls/ValueEditControl.h"
#include "resources/FormIds.h"
#include "views/properties/PageTable.h"
#include "views/properties/pictures/PictureChooser.h"
#include "views/properties/subpages/SharedSettings.h"

namespace {

// The control ids of one axis. Pages number their fields differently, so each hands its own ids to
// WithAxes.
struct AxisFields {
    int32_t max, min, resolution, stepCount, stepSize;
};

// Adds the ten fields of the two axes behind the page's own bindings. The list is taken by value,
// so the caller's is untouched. X uses the plain methods of the module and Y those that end in Y.
Bindings WithAxes(const AxisFields& x, const AxisFields& y, Bindings bindings) {
    using M = TSModul;
    bindings.insert(
        bindings.end(),
        {BindField(x.max, RangeSetting("Max. X Value", &M::GetRangeMax, &M::SetRangeMax)),
         BindField(x.min, RangeSetting("Min. X Value", &M::GetRangeMin, &M::SetRangeMin)),
         BindField(x.resolution, ModuleSetting("Mouse Reso. X", &M::GetMouseResolution, &M::SetMouseResolution)),
         BindField(x.stepCount, RangeSetting("Num. Steps X", &M::GetStepCount, &M::SetStepCount)),
         BindField(x.stepSize, RangeSetting("Step Size X", &M::GetStepSize, &M::SetStepSize)),
         BindField(y.max, RangeSetting("Max. Y Value", &M::GetRangeMaxY, &M::SetRangeMaxY)),
         BindField(y.min, RangeSetting("Min. Y Value", &M::GetRangeMinY, &M::SetRangeMinY)),
         BindField(y.resolution, ModuleSetting("Mouse Reso. Y", &M::GetMouseResolutionY, &M::SetMouseResolutionY)),
         BindField(y.stepCount, RangeSetting("Num. Steps Y", &M::GetStepCountY, &M::SetStepCountY)),
         BindField(y.stepSize, RangeSetting("Step Size Y", &M::GetStepSizeY, &M::SetStepSizeY))});
    return bindings;
}

// A switch in what both panels' records share.
template <class Data>
Setting ControlFlagSetting(const char* name, bool Data::*flag) {
    // The flag is a member pointer, so one function serves records of different classes. Data has
    // to be the class that mpCtrlData really has on the page that uses it, because the cast isn't
    // checked.
    return ModuleSetting(
        name, [flag](TSModul& module) { return static_cast<Data*>(module.mpCtrlData)->*flag; },
        [flag](TSModul& module, bool on) {
            static_cast<Data*>(module.mpCtrlData)->*flag = on;
            // The flag is written straight into the record, so the panel views have to be told to
            // redraw.
            module.RefreshPanelViews(kRefreshContent);
        });
}

}  // namespace

namespace XYPage {
// Ids need to be unique only within a page: 2 is the incremental switch on the XY page and the
// right mouse switch on the mouse area page, whose incremental switch is 43.
enum ControlId : int32_t {
    kIncremental = 2,
    kRightMouseThrough = 2,
    kLabelX = 6,
    kLabelY = 8,
    kDefaultX = 37,
    kDefaultY = 39,
    kAreaIncremental = 43
};
// The XY page and the mouse area page number their axis fields alike and share these two sets.
constexpr AxisFields kX = {.max = 11, .min = 13, .resolution = 15, .stepCount = 17, .stepSize = 21};
constexpr AxisFields kY = {.max = 24, .min = 26, .resolution = 28, .stepCount = 30, .stepSize = 34};
constexpr char kIncrementalName[] = "Set Incremental Mode";

// The XY settings are in the view parameters, not in mpCtrlData as those of the mouse area are.
TXYViewParams& GetParams(const TSModul& module) { return *static_cast<TXYViewParams*>(module.mpCtrlViewParams); }

// The label is read through the member but written through the setter. The command is made for the
// view parameters, not for the module.
ControlEventHandler BindLabel(int32_t id, TStr TXYViewParams::*get, void (TXYViewParams::*set)(const TStr&)) {
    const auto update = [=](PropertiesForm& page) {
        page.Get<ZA::PVX::TextEditControl>(id).UpdateText((GetParams(*page.GetTarget()).*get).Text());
    };
    const auto hear = [=](PropertiesForm& page, int32_t, int32_t event, void* data) {
        if (event != ZA::PVX::kChanged) return;
        TXYViewParams& params = GetParams(*page.GetTarget());
        // Copied out of the event, so that the command can keep it. If the text is the same as the
        // present label, no command is made.
        const TStr text = static_cast<const ZA::PVX::TextEventData*>(data)->text;
        if (text.Text() != (params.*get).Text()) page.Execute(new Cmd<TStr>(kIncrementalName, &params, get, set, text));
    };
    return {{id}, update, hear, true};
}

const PageTable kPages{
    {FormId::kFunctionXy,
     WithAxes(
         kX, kY,
         {BindField(kDefaultX, RangeSetting("Default X", &TSModul::GetDefaultValue, &TSModul::SetDefaultValue)),
          BindField(kDefaultY, RangeSetting("Default Y", &TSModul::GetDefaultValueY, &TSModul::SetDefaultValueY)),
          BindLabel(kLabelX, &TXYViewParams::mXLabel, &TXYViewParams::SetXLabel),
          BindLabel(kLabelY, &TXYViewParams::mYLabel, &TXYViewParams::SetYLabel),
          BindSwitch(kIncremental, ModuleSetting(
                                       kIncrementalName, [](TSModul& module) { return GetParams(module).mIncremental; },
                                       [](TSModul& module, int32_t on) { GetParams(module).mIncremental = on; }))})},
    {FormId::kFunctionMouseArea,
     WithAxes(kX, kY,
              {BindSwitch(kAreaIncremental, ControlFlagSetting(kIncrementalName, &MouseareaCtrlData::mIncremental)),
               BindSwitch(kRightMouseThrough, ControlFlagSetting("Set Send Right Mouse Through",
                                                                 &MouseareaCtrlData::mRightMouseThrough))})},
};
}  // namespace XYPage

namespace PicturePage {
enum ControlId : int32_t { kIndex = 1, kFrameCount = 2, kPicture = 13, kIncremental = 39 };
// On the X axis the step size has the lower id and on the Y axis the step count, so one set can't
// be derived from the other by adding an offset.
constexpr AxisFields kX = {.max = 16, .min = 18, .resolution = 25, .stepCount = 23, .stepSize = 21};
constexpr AxisFields kY = {.max = 28, .min = 30, .resolution = 37, .stepCount = 32, .stepSize = 34};

// The count follows from the chosen picture, so the field is disabled and only shows it. The
// function runs as the update of a binding that has no handler for events.
void ShowFrameCount(PropertiesForm& page) {
    ZA::PVX::ValueEditControl& field = page.Get<ZA::PVX::ValueEditControl>(kFrameCount);
    field.SetEnabled(false);
    field.SetValue(
        ZA::PVX::ControlValue::FromInt(CountPictureFrames(page.GetTarget()->mpBitmapParams->GetPictureId())));
}

// Both pages choose the module's own picture. The single picture also has an index to choose,
// while the multi picture shows its number of frames and has the fields of both axes.
const PageTable kPages{
    {FormId::kFunctionPicture, {BindPictureMenu(kPicture, kModulePicture), BindPictureIndex(kIndex, kModulePicture)}},
    {FormId::kFunctionMultiPicture,
     WithAxes(
         kX, kY,
         {BindPictureMenu(kPicture, kModulePicture),
          {{kFrameCount}, ShowFrameCount},
          BindSwitch(kIncremental,
                     ModuleSetting(
                         XYPage::kIncrementalName, [](TSModul& module) { return module.mpBitmapParams->mIncremental; },
                         [](TSModul& module, bool on) { module.mpBitmapParams->SetIncremental(on); }))})},
};
}  // namespace PicturePage

namespace DisplayPage {
enum ControlId : int32_t {
    kObjectCount = 1,
    kCentred = 11,
    kPicture = 13,
    kIgnoreObject = 15,
    kIgnoreColour = 18,
    kIgnoreAlpha = 20,
    kOriginX = 31,
    kRangeX = 36,
    kOriginY = 40,
    kRangeY = 42
};
using Data = MultiDisplayData;

// The data can be changed even through a const module, since const doesn't extend to what the
// pointer points to.
Data& GetData(const TSModul& module) { return *static_cast<Data*>(module.mpCtrlData); }

// What an input sets can't be typed.
Bindings WithWindow(Bindings bindings) {
    using M = TSModul;
    // The order matters: the place of a field in this table is also its index in mWiredInputs.
    // Swapping two lines would disable the wrong field when an input is wired.
    const std::pair<int32_t, Setting> fields[] = {
        {kOriginX, RangeSetting("X Axis Origin", &M::GetRangeMin, &M::SetRangeMin)},
        {kRangeX, RangeSetting("X Axis Range", &M::GetRangeMax, &M::SetRangeMax)},
        {kOriginY, RangeSetting("Y Axis Origin", &M::GetRangeMinY, &M::SetRangeMinY)},
        {kRangeY, RangeSetting("Y Axis Range", &M::GetRangeMaxY, &M::SetRangeMaxY)},
    };
    for (int32_t i = 0; i < std::ssize(fields); ++i) {
        bindings.push_back(BindField(fields[i].first, fields[i].second));
        // The index is captured by value, because the condition is evaluated after the loop has
        // ended.
        bindings.push_back(
            EnableIf({fields[i].first}, [i](TSModul& module) { return !GetData(module).mWiredInputs[i]; }));
    }
    bindings.push_back(BindPictureMenu(kPicture, kObjectPicture));
    bindings.push_back(BindSwitch(kCentred, ControlFlagSetting("Set Center Aligned", &Data::mCentreAligned)));
    return bindings;
}

// Takes over only what the flag's inputs set.
void TakeLook(Data::Object& object, const Data::Object& look, bool Data::*flag) {
    // The bits of the colour that the flag covers: the lower 24 for red, green and blue, or the
    // top 8 for alpha. The flag for the object index covers none, so the colour stays and only the
    // type is taken over.
    const uint32_t part = flag == &Data::mIgnoreColourIndex  ? 0xFFFFFF
                          : flag == &Data::mIgnoreAlphaIndex ? 0xFF000000
                                                             : 0;
    if (flag == &Data::mIgnoreObjectIndex) object.mType = look.mType;
    // With the colour flag, an object of 0x80112233 and a look of 0xFF445566 give 0x80445566: the
    // alpha stays and the rest is replaced. With the alpha flag the result is 0xFF112233.
    object.mColour = (object.mColour & ~part) | (look.mColour & part);
}

// The last values of the inputs that now ignore the index reach all objects.
void ApplyCommonValues(Data& data, bool Data::*flag) {
    // Alpha is made unsigned before the shift, as a value of 128 or more reaches the top bit.
    // Alpha 255, red 16, green 32 and blue 48 make 0xFF102030.
    const uint32_t colour = static_cast<uint32_t>(data.mCommonAlpha) << 24 | data.mCommonRed << 16 |
                            data.mCommonGreen << 8 | data.mCommonBlue;
    const Data::Object common = {.mType = data.mCommonType, .mColour = colour};
    // The loop ends at the first index for which GetObject returns null. The common look is
    // complete, and TakeLook picks the part that belongs to the flag.
    for (int32_t i = 0; Data::Object* object = data.GetObject(i); ++i) TakeLook(*object, common, flag);
}

// Copies all objects now and returns a function that later puts back only the flag's part, so
// other changes made in between survive. It holds the module by reference, so the module has to
// outlive it, and it needs at least as many objects as were copied.
Restorer RememberLooks(TSModul& module, bool Data::*flag) {
    std::vector<Data::Object> looks;
    for (int32_t i = 0; const Data::Object* object = GetData(module).GetObject(i); ++i) looks.push_back(*object);
    return [&module, flag, looks] {
        for (int32_t i = 0; i < std::ssize(looks); ++i) TakeLook(*GetData(module).GetObject(i), looks[i], flag);
    };
}

// Switching on overwrites the objects' own values, and switching off only clears the flag, which
// can't bring them back. That is why the setting is wrapped in Restoring, with RememberLooks to
// keep the old values.
ControlEventHandler BindIgnore(int32_t id, const char* name, bool Data::*flag) {
    const Setting setting = ModuleSetting(
        name, [flag](TSModul& module) { return GetData(module).*flag; },
        [flag](TSModul& module, bool on) {
            GetData(module).*flag = on;
            if (on) ApplyCommonValues(GetData(module), flag);
            module.RefreshPanelViews(kRefreshContent);
        });
    return BindSwitch(id, Restoring(setting, [flag](TSModul& module) { return RememberLooks(module, flag); }));
}

// The outputs are sent after the count has changed, since they are derived from the data.
void SetObjectCount(TSModul& module, int32_t count) {
    GetData(module).SetObjectCount(count);
    module.SendDerivedOutputs(kGuiContext);
}

// The poly display has just the window fields, the picture and the centring. The multi display
// adds the number of objects and the three switches that ignore an index.
const PageTable kPages{
    {FormId::kFunctionPolyDisplay, WithWindow({})},
    {FormId::kFunctionMultiDisplay,
     WithWindow({BindField(kObjectCount, ModuleSetting(
                                             "Set Number of Objects",
                                             [](TSModul& module) { return GetData(module).GetObjectCount(); },
                                             SetObjectCount, BaseCommand::kUpdateModules)),
                 BindIgnore(kIgnoreObject, "Set Ignore Obj Index", &Data::mIgnoreObjectIndex),
                 BindIgnore(kIgnoreColour, "Set Ignore RGB Index", &Data::mIgnoreColourIndex),
                 BindIgnore(kIgnoreAlpha, "Set Ignore A Index", &Data::mIgnoreAlphaIndex)})},
};
}  // namespace DisplayPage
