#include "Recipe.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>

#include "model/files/EnsembleFile.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/ControlViewData.h"
#include "model/records/InstrData.h"
#include "model/records/ListCtrlData.h"
#include "model/records/MacroData.h"
#include "model/records/ModViewData.h"
#include "model/records/UserPictures.h"
#include "pvx/fonts/Font.h"
#include "views/pictures/SharedFonts.h"

namespace {

// Where the first section of an instrument and the first control of a section stand: nothing needs to move to make room
// for their frames.
constexpr int32_t kTopBorder = 8;
constexpr TPoint kCorner = {8, 27 + kTopBorder}, kInset = {8, 24};
constexpr int32_t kColumn = 64, kRow = 88, kFieldWidth = 41;

int32_t RoundUpTo4(int32_t x) { return (x + 3) & ~3; }

void ForBothPanels(TSModul* module, const std::function<void(CtrlViewData&)>& operation) {
    for (int32_t panel : {1, 2}) operation(*module->mpCtrlData->GetViewData(panel));
}

bool IsInside(const TSModul* module, const TSModul* holder) {
    while (module && module != holder) module = module->mpParent;
    return module;
}

}  // namespace

// ---- Modules and wires

TSModul* Part::Insert(int32_t type) {
    TEnsemble& ensemble = *mModule->mpEnsemble;
    TSModul* module = mModule->InsertNewChild(type, 1);
    if (!module) throw std::logic_error("too many modules in " + std::string(mModule->mName.Text()));
    ensemble.mCommandManager->Execute(new ModulCreateCommand(module));
    mModule->AddToOrderedArray(ensemble.mSinkModules, module, true);
    if (mModule->IsForcedMono()) module->SetMono();
    return module;
}

Signal Part::Bring(Signal signal) {
    if (!signal.module) return GetConstant(signal.number);
    const TSModul* holder = signal.module->mpParent;
    if (holder == mModule) return signal;
    return IsInside(mModule, holder) ? BringIn(signal) : BringOut(signal);
}

Signal Part::GetConstant(float number) {
    for (int32_t i = 0; i < mModule->mNumChildren; ++i) {
        TSModul* child = mModule->mppChild[i];
        if (child->mType == ModuleType::kConstant && child->GetRangeMin() == number) return child;
    }
    TSModul* constant = Insert(ModuleType::kConstant);
    constant->SetRangeMin(number);
    return constant;
}

// A terminal lies where a signal enters or leaves a part; later uses share it.
Signal Part::BringIn(Signal signal) {
    const Signal outside = Part(mModule->mpParent).Bring(signal);
    const TOutPort* source = outside.module->mppOutPort[outside.output];
    for (int32_t i = 0; i < mModule->mNumInPorts; ++i)
        if (mModule->mppInPort[i]->mpSource == source) return mModule->mppInPort[i]->mpInnerTerminal;
    TSModul* terminal = mModule->AddInTerminal(mModule->mNumInPorts, true);
    terminal->SetName(signal.module->mName);
    Part(mModule->mpParent).Wire(outside, mModule, mModule->mNumInPorts - 1);
    return terminal;
}

Signal Part::BringOut(Signal signal) {
    TSModul* holder = signal.module->mpParent;
    const TOutPort* source = signal.module->mppOutPort[signal.output];
    for (int32_t i = 0; i < holder->mNumOutPorts; ++i)
        if (holder->mppOutPort[i]->mpInnerTerminal->mppInPort[0]->mpSource == source) return Bring({holder, i});
    TSModul* terminal = holder->AddOutTerminal(holder->mNumOutPorts, true);
    terminal->SetName(signal.module->mName);
    Part(holder).Wire(signal, terminal, 0);
    return Bring({holder, holder->mNumOutPorts - 1});
}

void Part::Wire(Signal from, Signal to, int32_t input) {
    from = Bring(from);
    TInPort* port = to.module->mppInPort[input];
    if (port->Connect(from.module->mppOutPort[from.output], true)) return;
    throw std::logic_error(std::string("no wire from ") + from.module->mName.Text() + " to " + to.module->mName.Text() +
                           ", input " + std::to_string(input) + ", in " + mModule->mName.Text());
}

Signal Part::Add(int32_t type, std::initializer_list<Signal> inputs) {
    TSModul* module = Insert(type);
    const auto count = static_cast<int32_t>(inputs.size());
    for (int32_t blocks = 2; module->mNumInPorts < count; ++blocks) {
        module->SetGrowMin(blocks);
        module->ApplyGrowMin();
        if (blocks > count) throw std::logic_error(std::string(module->mName.Text()) + " has fewer inputs");
    }
    int32_t input = 0;
    for (const Signal& signal : inputs) Wire(signal, module, input++);
    return module;
}

Signal Part::Source(int32_t type, double min, double max, int32_t number) {
    TSModul* source = Insert(type);
    source->SetRangeMin(static_cast<float>(min));
    source->SetRangeMax(static_cast<float>(max));
    source->mpParamX->midiNumber = number;
    if (type == ModuleType::kController) {  // a wheel rests at its lower end
        source->mpParamX->defaultValue = 0;
        source->mpParamX->SetValue(kGuiContext, 0, TSrcVar::kToAll);
    }
    return source;
}

Signal Part::Smooth(Signal signal, double milliseconds) {
    const Signal smoother = Add(ModuleType::kAudioSmoother, {signal});
    smoother.module->SetRangeMax(static_cast<float>(milliseconds));
    return smoother;
}

// ---- The panel

Part Part::AddSection(const char* title, TPoint place, Voices voices) {
    TSModul* section = Insert(ModuleType::kMacro);
    section->SetName(title);
    ForBothPanels(section, [&](CtrlViewData& view) {
        auto& frame = static_cast<MacroViewData&>(view);
        frame.SetPictureId(mPocket);
        frame.SetPictureBorders({0, 12, 0, 4}, false);
        frame.SetPosition(kCorner + place, false);
    });
    if (voices == kOneVoice) section->SetMono();
    return Part(section, mPocket);
}

// Names are centred above their field: a long one begins left of it.
TSModul* Part::InsertControl(int32_t type, const char* name, Place place, const char* hint, int32_t width) {
    TSModul* control = Insert(type);
    control->SetName(name);
    control->SetInfo(hint);
    const ZA::PVX::Font* font = GetSharedFont(11);
    const int32_t excess = std::max(0, (font ? font->GetTextWidth(name) : 0) - width);
    const TPoint at = kInset + TPoint{static_cast<int32_t>(place.column * kColumn) - RoundUpTo4((excess + 1) / 2),
                                      static_cast<int32_t>(place.row * kRow)};
    ForBothPanels(control, [&](CtrlViewData& view) { view.SetPosition(at, false); });
    return control;
}

static void SetValue(TSModul* control, float normalized) {
    control->mpParamX->SetValue(kGuiContext, normalized, TSrcVar::kToAll);
}

static void SetNumber(TSModul* control, double number) {
    const TSrcVar& parameter = *control->mpParamX;
    const double part = (number - parameter.rangeMin) / (parameter.rangeMax - parameter.rangeMin);
    if (part < 0 || part > 1)
        throw std::logic_error(std::string(control->mName.Text()) + " can't be " + std::to_string(number));
    SetValue(control, static_cast<float>(part));
}

static void SetRange(TSModul* control, const Range& range) {
    SetControlRange(*control, range.min, range.max, range.step, range.value);
}

Signal Part::Knob(const char* name, Place place, Range range, const char* hint) {
    TSModul* knob = InsertControl(ModuleType::kKnob, name, place, hint, kFieldWidth);
    SetRange(knob, range);
    return knob;
}

Signal Part::Fader(const char* name, Place place, Range range, const char* hint) {
    constexpr int32_t kLength = 73;
    TSModul* fader = InsertControl(ModuleType::kFader, name, place, hint, kFieldWidth);
    SetRange(fader, range);
    ForBothPanels(fader, [&](CtrlViewData& view) { view.SetCtrlSize(kLength, 0); });
    return fader;
}

Signal Part::List(const char* name, Place place, std::initializer_list<Choice> choices, int32_t chosen,
                  const char* hint) {
    constexpr int32_t kWidth = 104, kEntryHeight = 12;
    TSModul* list = InsertControl(ModuleType::kList, name, place, hint, kWidth);
    auto& entries = static_cast<ListCtrlData&>(*list->mpCtrlData);
    entries.SetEntryCount(static_cast<int32_t>(choices.size()));
    int32_t index = 0;
    for (const Choice& choice : choices) {
        entries.SetEntryLabel(index, choice.name);
        entries.SetEntryValue(index++, static_cast<float>(choice.value));
    }
    list->SetDefaultIndex(chosen + 1);
    SetValue(list, list->mpParamX->defaultValue);
    const int32_t height = kEntryHeight * static_cast<int32_t>(choices.size()) + 1;
    ForBothPanels(list, [&](CtrlViewData& view) { view.SetCtrlSize(kWidth, height); });
    return list;
}

Signal Part::Step(Place place, bool on) {
    constexpr int32_t kToggle = 3, kMedium = 4;
    TSModul* button = InsertControl(ModuleType::kButton, "", place, "Switches this step on or off.", 0);
    button->SetMode(kToggle);
    button->SetButtonValue(on);
    ForBothPanels(button, [](CtrlViewData& view) {
        view.SetLabelHidden(true);
        view.SetLabelValueSize(kMedium);
    });
    return button;
}

void Part::Graph(Signal signal, const char* name, Place place, TPoint size) {
    TSModul* module = signal.module;
    module->SetName(name);
    const TPoint at =
        kInset + TPoint{static_cast<int32_t>(place.column * kColumn), static_cast<int32_t>(place.row * kRow)};
    ForBothPanels(module, [&](CtrlViewData& view) {
        view.SetCtrlSize(size.x, size.y);
        view.SetPosition(at, false);
        view.SetVisible(true);
    });
}

// ---- The whole document

static int32_t AddUserPicture(const ZA::UIA::Picture& picture, const char* name) {
    auto copy = std::make_unique<ZA::UIA::Picture>();
    copy->Resize(picture.width, picture.height);
    std::copy_n(picture.pixels, picture.width * picture.height, copy->pixels);
    static_cast<ZA::UIA::PictureProperties&>(*copy) = picture;
    return GetUserPictures().Add(std::move(copy), name);
}

Recipe::Recipe(const ZA::UIA::Picture& pocket) : mPocket(AddUserPicture(pocket, "Section")) {
    mEnsemble.mLegacyModeOff = 1;
    BuildDefaultEnsemble(mEnsemble);
    mAudioOut = mEnsemble.mRoot->FindByType(ModuleType::kAudioOut);
}

Recipe::~Recipe() { ReleaseUserPicture(mPocket); }

Part Recipe::AddInstrument(const char* name, int32_t voices, const Colours& colours) {
    Part instrument(Part(mEnsemble.mRoot).Add(ModuleType::kInstrument).module, mPocket);
    TInstr& own = *instrument.GetModule()->mpInstr;
    instrument.GetModule()->SetName(name);
    own.SetVoices(voices);
    own.SetReceiveChannel(0, kGuiContext);
    *own.mColors[0] = colours.panel;
    *own.mColors[9] = *own.mColors[25] = colours.accent;
    *own.mColors[26] = colours.graph;
    ForBothPanels(instrument.GetModule(), [](CtrlViewData& view) {
        static_cast<InstrViewData&>(view).SetPictureBorders({0, kTopBorder, 0, 0}, false);
    });
    return instrument;
}

void Recipe::Play(Signal left, Signal right) {
    Part root(mEnsemble.mRoot);
    root.Wire(left, mAudioOut, 0);
    root.Wire(right, mAudioOut, 1);
}

void Recipe::SetPulse(Signal clock, int32_t rate, int32_t length) {
    clock.module->mSyncA = rate;
    clock.module->mSyncB = length;
}

// Controls are named by their section and their own name.
static TSModul* FindControl(TSModul* instrument, const std::string& path) {
    TSModul* found = instrument;
    size_t begin = 0;
    while (found && begin <= path.size()) {
        const size_t end = std::min(path.find('/', begin), path.size());
        const std::string name = path.substr(begin, end - begin);
        TSModul* holder = found;
        found = nullptr;
        for (int32_t i = 0; i < holder->mNumChildren && !found; ++i) {
            TSModul* child = holder->mppChild[i];
            if (name == child->mName.Text() && (end == path.size() ? child->IsPanelControl() : child->IsMacro()))
                found = child;
        }
        begin = end + 1;
    }
    if (!found) throw std::logic_error("no control " + path);
    return found;
}

static void SetControl(TSModul* control, double value) {
    const TSrcVar& parameter = *control->mpParamX;
    if (control->mType == ModuleType::kList) {
        for (int32_t i = 0; i < control->mpCtrlData->GetEntryCount(); ++i)
            if (control->mpCtrlData->GetEntryValue(i) == static_cast<float>(value))
                return SetValue(control, parameter.PositionToValue(control->mpCtrlData->GetEntryCount() - i));
        throw std::logic_error(std::string("no such entry in ") + control->mName.Text());
    }
    SetNumber(control, value);
}

static void ForControls(TSModul* module, const std::function<void(TSModul*)>& operation) {
    if (module->HasSnapshotValue()) operation(module);
    for (int32_t i = 0; i < module->mNumChildren; ++i) ForControls(module->mppChild[i], operation);
}

void Recipe::AddPresets(Part part, std::initializer_list<Preset> presets) {
    TSModul* module = part.GetModule();
    TInstr& instrument = *module->mpInstr;
    int32_t slot = 0;
    for (const Preset& preset : presets) {
        ForControls(module, [](TSModul* control) { SetValue(control, control->mpParamX->defaultValue); });
        for (const auto& [path, value] : preset.values) SetControl(FindControl(module, path), value);
        instrument.StoreSnapshot(slot++, preset.name, true, 0, kGuiContext);
    }
    instrument.RecallSnapshot(0, kGuiContext);
}

// Boxes stand in the order in which the sound runs through them, from left to right.
static void ArrangeStructure(TSModul* holder) {
    constexpr int32_t kBoxWidth = 96, kAcross = 136, kGap = 24;
    std::map<const TSModul*, int32_t> depths;
    const std::function<int32_t(const TSModul*)> measure = [&](const TSModul* module) {
        if (depths.contains(module)) return depths[module];
        depths[module] = 0;  // ends loops
        int32_t depth = 0;
        for (int32_t i = 0; i < module->mNumInPorts; ++i)
            if (const TOutPort* source = module->mppInPort[i]->mpSource)
                depth = std::max(depth, measure(source->mpModule) + 1);
        return depths[module] = depth;
    };
    std::map<int32_t, int32_t> bottoms;
    for (int32_t i = 0; i < holder->mNumChildren; ++i) {
        TSModul* child = holder->mppChild[i];
        if (child->IsStructureHolder()) ArrangeStructure(child);
        const int32_t depth = measure(child), height = 28 + 12 * std::max(child->mNumInPorts, child->mNumOutPorts);
        int32_t& top = bottoms.try_emplace(depth, 8).first->second;
        const int32_t left = 8 + depth * kAcross;
        if (child->mpStructView) child->mpStructView->SetRect({left, top, left + kBoxWidth, top + height}, false);
        top += height + kGap;
    }
}

void Recipe::Finish() {
    ArrangeStructure(mEnsemble.mRoot);
    mEnsemble.UpdateModulesFull();
}
