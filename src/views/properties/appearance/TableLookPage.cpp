// How an Event Table or Audio Table shows its values.

#include <algorithm>

#include "model/records/TArrayViewParams.h"
#include "platform/Text.h"
#include "resources/FormIds.h"
#include "views/properties/PageLists.h"
#include "views/properties/PageTable.h"

namespace TableLookPage {

enum ControlId : int32_t {
    kLabel = 1,
    kAlignX = 2,
    kWidth = 3,
    kGraph = 6,
    kPicture = 9,
    kValue = 11,
    kVisible = 13,
    kHorizontalBar = 15,
    kVerticalBar = 16,
    kAlignY = 19,
    kFitX = 20,
    kFitY = 23,
    kFitValue = 25,
    kGridList = 31,
    kGridX = 33,
    kGridY = 35,
    kGridValue = 37,
    kHeight = 47,
    kSmallText = 51,
};
using Params = TArrayViewParams;

// Indexed by the row of the grid list: 0 for X, 1 for Y, 2 for the value. GridOn, GetGridRows and
// EditGridCell all depend on this order.
constexpr TGridParams Params::*kGrids[] = {&Params::mGridX, &Params::mGridY, &Params::mGridValue};

// `find` answers the place of the value in the module's view parameters.
template <class Find>
auto GetterOf(Find find) {
    // std::invoke lets `find` be either a plain member pointer or a lambda that returns a
    // reference. The outer lambda's deduced return type drops the reference, so callers get a
    // copy.
    return [find](TSModul& module) { return std::invoke(find, *module.mpArrayViewParams); };
}
template <class Find>
auto SetterOf(Find find) {
    // Assigns through the reference that `find` yields, so `find` must not return a copy. The
    // grids are marked dirty before the refresh, so that the redraw works with the new values.
    return [find](TSModul& module, auto value) {
        std::invoke(find, *module.mpArrayViewParams) = value;
        module.mpArrayViewParams->MarkGridsDirty();
        module.RefreshPanelViews(kRefreshAllAndLayout);
    };
}
// One `find` serves both directions, which keeps reading and writing on the same field.
template <class Find>
Setting ViewSetting(const char* name, Find find) {
    return ModuleSetting(name, GetterOf(find), SetterOf(find));
}
template <class Find>
ControlEventHandler BindOnOff(int32_t id, const char* label, Find find) {
    return BindSwitch(id, OnOffSetting(label, GetterOf(find), SetterOf(find)));
}

// The lambda spells out its reference return type; without it the return type would be deduced as
// a plain int32_t and the setter would have nothing to assign to.
auto AutoFitOf(TAxisRange Params::*axis) {
    return [axis](Params& params) -> int32_t& { return (params.*axis).mAutoFit; };
}
auto AlignmentOf(TAxisRange Params::*axis) {
    return [axis](Params& params) -> float& { return (params.*axis).mAlign; };
}
auto GridOn(int32_t row) {
    return [row](Params& params) -> int32_t& { return (params.*kGrids[row]).mEnabled; };
}

// The view also keeps the last type of the other family, flat or 2D.
class ArrayGraphCmd : public BaseCommand {
public:
    // Both old types are taken at construction, so the command has to be made while the table
    // still shows the state that Undo should bring back. It keeps a reference to the parameters,
    // which must outlive it.
    ArrayGraphCmd(Params& params, int32_t type)
        : BaseCommand("Table Graph Mode"),
          mParams(params),
          mNew(type),
          mOld(params.mGraphType),
          mOldOther(params.mPrevGraphType) {}
    void Do() override { mParams.SetGraphType(mNew); }
    // SetGraphType may itself change the remembered type of the other family, so that field is
    // restored after the call and not before it.
    void Undo() override {
        mParams.SetGraphType(mOld);
        mParams.mPrevGraphType = mOldOther;
    }

private:
    Params& mParams;
    int32_t mNew, mOld, mOldOther;
};

BaseCommand* MakeGraphCommand(TSModul* module, int32_t type) {
    return new ArrayGraphCmd(*module->mpArrayViewParams, type);
}

// Column 0 is the axis, column 1 the step and the columns from 2 on are the division sizes. A grid
// that is off shows dashes but keeps its numbers.
ListRows GetGridRows(TSModul& module) {
    ListRows rows = {{"X"}, {"Y"}, {"Value"}};
    for (size_t row = 0; row < rows.size(); ++row) {
        const TGridParams& grid = module.mpArrayViewParams->*kGrids[row];
        rows[row].push_back(grid.mEnabled ? FormatCellNumber(grid.mBasis) : " -");
        for (const int32_t size : grid.mDivisions) rows[row].push_back(grid.mEnabled ? std::to_string(size) : " -");
    }
    return rows;
}

// Turns the edited cell into a setting for one field and changes it through the page. Text that
// isn't a number is dropped. Whether the grid is on isn't checked, so a number entered over a dash
// is stored without turning the grid on.
void EditGridCell(PropertiesForm& page, int32_t row, int32_t column, const std::string& text) {
    constexpr int32_t kStepColumn = 1;
    constexpr float kLargestSize = 1e6f;
    const std::optional<float> number = platform::ParseFloat(text);
    if (!number) return;
    const auto step = [row](Params& params) -> float& { return (params.*kGrids[row]).mBasis; };
    const auto size = [=](Params& params) -> int32_t& {
        // Column 2 is the first size, so 2 - 1 - 1 gives index 0, and column 5 gives index 3.
        // Column 1 must not get here, as it would give -1.
        return (params.*kGrids[row]).mDivisions[column - kStepColumn - 1];
    };
    // A negative step becomes 0.
    if (column == kStepColumn) return page.Change(ViewSetting("Grid Step", step), std::max(*number, 0.0f));
    // Sizes are kept from 1 to a million, so an entry of 0 is stored as 1.
    page.Change(ViewSetting("Grid Size", size), std::clamp(*number, 1.0f, kLargestSize));
}

// Settings wrapped in OnBothPanels apply to panels A and B together. The small text switch stands
// for two label sizes rather than for on and off.
const PageTable kPages{
    {FormId::kLookTable,
     {BindSwitch(kLabel, LabelShownSetting()), BindSwitch(kValue, ValueShownSetting()),
      BindSwitch(kPicture, OnBothPanels(PictureShownSetting())), BindSwitch(kVisible, VisibleSetting()),
      BindSwitch(kSmallText, LabelSizeSetting(), kSmallLabel, kBigLabel),
      BindField(kWidth, OnBothPanels(WidthSetting())), BindField(kHeight, OnBothPanels(HeightSetting())),
      BindOnOff(kHorizontalBar, "Table Horizontal Scrollbar", &Params::mShowHScroll),
      BindOnOff(kVerticalBar, "Table Vertical Scrollbar", &Params::mShowVScroll),
      BindMenu(kGraph, CommandSetting(GetterOf(&Params::mGraphType), MakeGraphCommand), {},
               {Params::kPixels, Params::kLines, Params::kFilledLines, Params::kFilled, Params::kManyLines,
                Params::kColourField}),
      BindOnOff(kFitX, "Table X Zoom Auto Fit", AutoFitOf(&Params::mRangeX)),
      BindOnOff(kFitY, "Table Y Zoom Auto Fit", AutoFitOf(&Params::mRangeY)),
      BindOnOff(kFitValue, "Table Value Zoom Auto Fit", AutoFitOf(&Params::mRangeValue)),
      BindSlider(kAlignX, ViewSetting("Table X Align", AlignmentOf(&Params::mRangeX))),
      BindSlider(kAlignY, ViewSetting("Table > Align", AlignmentOf(&Params::mRangeY))),
      BindSwitch(kGridX, ViewSetting("X Grid On/Off", GridOn(0))),
      BindSwitch(kGridY, ViewSetting("Y Grid On/Off", GridOn(1))),
      BindSwitch(kGridValue, ViewSetting("Value Grid On/Off", GridOn(2))),
      BindList(
          kGridList,
          {{"Grid", 36}, {"Step", 0, true}, {"Sz1", 26, true}, {"Sz2", 26, true}, {"Sz3", 26, true}, {"Sz4", 26, true}},
          GetGridRows, EditGridCell)}},
};

}  // namespace TableLookPage
