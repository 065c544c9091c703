/*
 * Builds an ensemble in memory, step by step. A Recipe owns the document; the Parts it hands out
 * put modules, controls and wires into one structure each. A Signal is an output or a number, and
 * Wire sends its source through Bring, which turns numbers into constants and adds terminals where
 * a signal crosses from one structure into another. Controls pass through InsertControl, which
 * places them on both panels and shows the part that holds them. Presets need their controls to
 * exist, and Finish comes last, since it moves groups and lays out boxes by what is there then.
 */
#include "Recipe.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>

#include "Arrange.h"
#include "CoreLibrary.h"
#include "core/bridge/K5XUndoManager.h"
#include "core/model/Studio.h"
#include "model/files/EnsembleFile.h"
#include "model/graph/K5XData.h"
#include "model/graph/ModulCommands.h"
#include "model/graph/StructureEdits.h"
#include "model/graph/TInPort.h"
#include "model/graph/TOutPort.h"
#include "model/graph/TSModul.h"
#include "model/instruments/CommandManager.h"
#include "model/instruments/TInstr.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/BoxLayout.h"
#include "model/records/ControlViewData.h"
#include "model/records/InstrData.h"
#include "model/records/LampViewData.h"
#include "model/records/ListCtrlData.h"
#include "model/records/MacroData.h"
#include "model/records/ModViewData.h"
#include "model/records/PanelStyles.h"
#include "model/records/UserPictures.h"
#include "pvx/fonts/Font.h"
#include "resources/FontIds.h"
#include "views/panel/MacroView.h"
#include "views/pictures/SharedFonts.h"

namespace {

// Where the first section of an instrument and the first control of a section stand: nothing needs to move to make room
// for their frames.
constexpr int32_t kTopBorder = 8;
constexpr TPoint kCorner = {8, 27 + kTopBorder}, kInset = {8, 24};
constexpr int32_t kColumn = 64, kRow = 88, kFieldWidth = 41;

void ForBothPanels(TSModul* module, const std::function<void(CtrlViewData&)>& operation) {
    for (int32_t panel : {1, 2}) operation(*module->mpCtrlData->GetViewData(panel));
}

// Climbs from parent to parent until it meets the holder or passes the root. A module counts as
// inside itself, which is why Bring deals with its own structure first.
bool IsInside(const TSModul* module, const TSModul* holder) {
    while (module && module != holder) module = module->mpParent;
    return module;
}

}  // namespace

// ---- Modules and wires

TSModul* Part::Insert(int32_t type) {
    TEnsemble& ensemble = *mModule->mpEnsemble;
    TSModul* module = mModule->InsertNewChild(type, 1);
    // A null result means that the structure takes no more. It has to be caught here, as callers
    // use the module without a test.
    if (!module) throw std::logic_error("too many modules in " + std::string(mModule->mName.Text()));
    ensemble.mCommandManager->Execute(new ModulCreateCommand(module));
    mModule->AddToOrderedArray(ensemble.mSinkModules, module, true);
    if (mModule->IsForcedMono()) module->SetMono();
    return module;
}

// There are three cases: a number gets a constant here, an output of this structure comes back as
// it is, and one from elsewhere is led through terminals. A section's own output ports belong to
// the structure around it, since the holder is the parent of the module that has the port.
Signal Part::Bring(Signal signal) {
    if (!signal.module) {
        // Constants aren't shared: a number used twice makes two modules. The value is kept as the
        // lower end of the range.
        TSModul* constant = Insert(ModuleType::kConstant);
        constant->SetRangeMin(signal.number);
        return constant;
    }
    const TSModul* holder = signal.module->mpParent;
    if (holder == mModule) return signal;
    // New terminals take the signal's name, so one that crosses must have been through As. The
    // test comes before the search for a terminal to share and so holds for later uses too.
    if (!signal.name)
        throw std::logic_error(std::string("no name for ") + signal.module->mName.Text() + " of " +
                               holder->mName.Text());
    // Down if the holder is somewhere above this part, otherwise up and out first. What comes back
    // may have no name, or "In" for "Out", so As restores the original for the next crossing.
    return (IsInside(mModule, holder) ? BringIn(signal) : BringOut(signal)).As(signal.name, signal.info);
}

Signal Part::AddInput(const char* name, const char* info) {
    TSModul* terminal = mModule->AddInTerminal(mModule->mNumInPorts, true);
    terminal->SetName(name);
    terminal->SetInfo(info);
    return Signal(terminal).As(name, info);
}

void Part::AddOutput(const char* name, const char* info, Signal signal) {
    TSModul* terminal = mModule->AddOutTerminal(mModule->mNumOutPorts, true);
    terminal->SetName(name);
    terminal->SetInfo(info);
    // The default 0 has no module and leaves the terminal open for a later Wire. Other numbers
    // count the same here and make no constant.
    if (signal.module) Wire(signal, terminal, 0);
}

// A terminal lies where a signal enters or leaves a part; later uses share it.
Signal Part::BringIn(Signal signal) {
    // The structure around this one has to hold the signal first. The holder lies above, so this
    // climbs until it is reached; on the way back each level gets a terminal fed by the one
    // outside it.
    const Signal outside = Part(mModule->mpParent).Bring(signal);
    const TOutPort* source = outside.module->mppOutPort[outside.output];
    // Compares the output that feeds the port, not the name: the first name given to a terminal
    // stays. Inputs without a wire have no source and don't match.
    for (int32_t i = 0; i < mModule->mNumInPorts; ++i)
        if (mModule->mppInPort[i]->mpSource == source) return mModule->mppInPort[i]->mpInnerTerminal;
    const Signal terminal = AddInput(signal.name == std::string("Out") ? "In" : signal.name, signal.info);
    // AddInput puts its terminal behind the others, so the new port is the last one.
    Part(mModule->mpParent).Wire(outside, mModule, mModule->mNumInPorts - 1);
    return terminal;
}

Signal Part::BringOut(Signal signal) {
    // Leads the signal one level up, through a port of its holder, and calls Bring again for that
    // port. From section A to its neighbour B, A gets an output, which belongs to the instrument;
    // B lies inside the instrument, so BringIn then gives B an input.
    TSModul* holder = signal.module->mpParent;
    const TOutPort* source = signal.module->mppOutPort[signal.output];
    int32_t port = 0;
    while (port < holder->mNumOutPorts && holder->mppOutPort[port]->mpInnerTerminal->mppInPort[0]->mpSource != source)
        ++port;
    // The search has then ended at the old count, which is the number that the added port gets.
    if (port == holder->mNumOutPorts) Part(holder).AddOutput(signal.name, signal.info, signal);
    return Bring(Signal(holder, port).As(signal.name, signal.info));
}

// Only the source is brought over. The target must already stand in this structure and have an
// input of that number.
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
    // Asks for one block more each time until there are enough inputs; this must be done before
    // wiring, which goes by number. A module that can't grow would loop for ever, so the loop
    // gives up once there are more blocks than signals: three signals for a fixed pair of inputs
    // fail at blocks = 4.
    for (int32_t blocks = 2; module->mNumInPorts < count; ++blocks) {
        module->SetGrowMin(blocks);
        module->ApplyGrowMin();
        if (blocks > count) throw std::logic_error(std::string(module->mName.Text()) + " has fewer inputs");
    }
    int32_t input = 0;
    for (const Signal& signal : inputs) Wire(signal, module, input++);
    return module;
}

Signal Part::AddCell(const CoreRecipe& recipe, std::initializer_list<Signal> inputs) {
    TSModul* module = Insert(recipe.isAudio ? ModuleType::kAudioCoreCell : ModuleType::kEventCoreCell);
    K5XData& cell = *module->mpK5XData;
    cell.mpUndoManager->BeginTransaction();
    BuildCoreRecipe(recipe, cell.mInstrument.GetRootStructure());
    cell.mpUndoManager->CommitTransaction("");
    // The wires are drawn only when the compiler is idle and the ensemble has had its turn, so
    // both calls stay ahead of the loop. Nothing grows here as in Add: the list may be no longer
    // than the cell's inputs.
    mModule->mpEnsemble->mCoreStudio->WaitUntilCompilerIdle();
    mModule->mpEnsemble->OnIdle();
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
        // The value is normalized: 0 is the lower end also where min is -1.
        source->mpParamX->SetValue(kGuiContext, 0, TSrcVar::kToAll);
    }
    return source;
}

Signal Part::Smooth(Signal signal, double milliseconds, Voices voices) {
    const Signal smoother = Add(ModuleType::kAudioSmoother, {signal});
    smoother.module->SetRangeMax(static_cast<float>(milliseconds));
    if (voices == kOneVoice) smoother.module->SetMono();
    return smoother;
}

Signal Part::SmoothEvents(Signal signal, double milliseconds) {
    const Signal smoother = Add(ModuleType::kEventSmoother, {signal});
    smoother.module->SetRangeMax(static_cast<float>(milliseconds));
    smoother.module->SetMono();
    return smoother;
}

// ---- The panel

TSModul* Part::InsertMacro(const char* name, const char* info, Voices voices) {
    TSModul* macro = Insert(ModuleType::kMacro);
    macro->SetName(name);
    macro->SetInfo(info);
    if (voices == kOneVoice) macro->SetMono();
    return macro;
}

// It is shown once it has a control.
Part Part::AddGroup(const char* name, const char* info, Voices voices) {
    TSModul* group = InsertMacro(name, info, voices);
    ForBothPanels(group, [](CtrlViewData& view) {
        // FitGroups tells a group from a section by this style. At 0, 0 and without a frame the
        // macro doesn't shift its controls, which are placed as if they were the parent's until
        // then.
        view.SetStyle(MacroView::kNoFrame);
        view.SetLabelHidden(true);
        view.SetPosition({0, 0}, false);
        view.SetVisible(false);
    });
    return Part(group, mPocket);
}

void Part::AddNote(const char* text) {
    TSModul* note = Insert(ModuleType::kText);
    note->SetName("Read me");
    note->SetInfo(text);
    ForBothPanels(note, [](CtrlViewData& view) { view.SetVisible(false); });
}

Part Part::AddSection(const char* title, TPoint place, const char* info, Voices voices) {
    TSModul* section = InsertMacro(title, info, voices);
    ForBothPanels(section, [&](CtrlViewData& view) {
        auto& frame = static_cast<MacroViewData&>(view);
        frame.SetPictureId(mPocket);
        frame.SetPictureBorders({0, 12, 0, 4}, false);
        frame.SetPosition(kCorner + place, false);
    });
    return Part(section, mPocket);
}

// Names are centred above their field: a long one begins left of it.
TSModul* Part::InsertControl(int32_t type, const char* name, Place place, const char* hint, int32_t width) {
    TSModul* control = Insert(type);
    control->SetName(name);
    control->SetInfo(hint);
    const ZA::PVX::Font* font = GetSharedFont(FontId::kName);
    // Half of what the name is too wide, rounded up to a multiple of 4, goes to the left: a name
    // of 60 over a field of 41 has 19 too many, so 10 becomes 12 and column 1 starts at 8 + 64 -
    // 12 = 60. Without the font nothing shifts.
    const int32_t excess = std::max(0, (font ? font->GetTextWidth(name) : 0) - width);
    const TPoint at = kInset + TPoint{static_cast<int32_t>(place.column * kColumn) - RoundUpTo4((excess + 1) / 2),
                                      static_cast<int32_t>(place.row * kRow)};
    ForBothPanels(control, [&](CtrlViewData& view) { view.SetPosition(at, false); });
    ForBothPanels(mModule, [](CtrlViewData& view) { view.SetVisible(true); });
    return control;
}

// Takes a normalized value, from 0 at the lower end of the range to 1 at the upper; SetNumber is
// for the control's own units.
static void SetValue(TSModul* control, float normalized) {
    control->mpParamX->SetValue(kGuiContext, normalized, TSrcVar::kToAll);
}

static void SetNumber(TSModul* control, double number) {
    const TSrcVar& parameter = *control->mpParamX;
    // In a range from -60 to 0, -15 becomes (-15 + 60) / 60 = 0.75. The ends of the range must
    // differ.
    const float part = (static_cast<float>(number) - parameter.rangeMin) / (parameter.rangeMax - parameter.rangeMin);
    if (part < 0 || part > 1)
        throw std::logic_error(std::string(control->mName.Text()) + " can't be " + std::to_string(number));
    SetValue(control, part);
}

static void SetRange(TSModul* control, const Range& range) {
    SetControlRange(*control, range.min, range.max, range.step, range.value);
}

Signal Part::Knob(const char* name, Place place, Range range, const char* hint) {
    TSModul* knob = InsertControl(ModuleType::kKnob, name, place, hint, kFieldWidth);
    SetRange(knob, range);
    return knob;
}

static constexpr double kGlide = 20;  // milliseconds

Signal Part::SmoothKnob(const char* name, Place place, Range range, const char* hint) {
    return Smooth(Knob(name, place, range, hint), kGlide, kOneVoice);
}

Signal Part::GainKnob(const char* name, Place place, Range range, const char* hint) {
    // Decibels are converted before smoothing, so the glide runs along the factor that is heard.
    // Add takes no voices, hence SetMono by hand.
    const Signal gain = Add(ModuleType::kLevelToAmplitude, {Knob(name, place, range, hint)});
    gain.module->SetMono();
    return Smooth(gain, kGlide, kOneVoice);
}

Signal Part::Fader(const char* name, Place place, Range range, const char* hint) {
    constexpr int32_t kLength = 73;
    TSModul* fader = InsertControl(ModuleType::kFader, name, place, hint, kFieldWidth);
    SetRange(fader, range);
    ForBothPanels(fader, [&](CtrlViewData& view) { view.SetCtrlSize(kLength, 0); });
    return fader;
}

Signal Part::List(const char* name, Place place, const std::vector<Choice>& choices, int32_t chosen, const char* hint) {
    constexpr int32_t kWidth = 104, kEntryHeight = 12;
    TSModul* list = InsertControl(ModuleType::kList, name, place, hint, kWidth);
    auto& entries = static_cast<ListCtrlData&>(*list->mpCtrlData);
    entries.SetEntryCount(static_cast<int32_t>(choices.size()));
    int32_t index = 0;
    for (const Choice& choice : choices) {
        entries.SetEntryLabel(index, choice.name);
        entries.SetEntryValue(index++, static_cast<float>(choice.value));
    }
    // SetDefaultIndex counts from 1, chosen from 0. The default is then read back from the
    // parameter, to set the list to it as well.
    list->SetDefaultIndex(chosen + 1);
    SetValue(list, list->mpParamX->defaultValue);
    const int32_t height = kEntryHeight * static_cast<int32_t>(choices.size()) + 1;
    ForBothPanels(list, [&](CtrlViewData& view) { view.SetCtrlSize(kWidth, height); });
    return list;
}

Signal Part::Button(const char* name, Place place, ButtonMode mode, const char* hint) {
    TSModul* button = InsertControl(ModuleType::kButton, name, place, hint, kFieldWidth);
    // The numbers of ButtonMode go straight to the module, so they are not free to change.
    button->SetMode(mode);
    button->SetButtonValue(false);
    return button;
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
    // Makes no module: it shows the one that sends the signal, which therefore can't be a number.
    // The part's own view isn't switched on here, so a group needs a control of its own besides.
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

enum IndicatorColours : int32_t { kAccentColours = 0x40000, kChosenColours = 0x50000 };

// A lamp or meter without its name.
static void MakeIndicator(TSModul* indicator, double min, double max, IndicatorColours colours) {
    indicator->SetRangeMin(static_cast<float>(min));
    indicator->SetRangeMax(static_cast<float>(max));
    ForBothPanels(indicator, [&](CtrlViewData& view) {
        view.SetStyle(colours);
        view.SetLabelHidden(true);
    });
}

Signal Part::Lamp(Signal signal, const char* name, Place place, double above, double upTo, const char* hint) {
    // No name is wider than INT16_MAX, so InsertControl doesn't shift the lamp; its name is hidden
    // and there is nothing to centre.
    TSModul* lamp = InsertControl(ModuleType::kLamp, name, place, hint, INT16_MAX);
    MakeIndicator(lamp, above, upTo, kAccentColours);
    Wire(signal, lamp, 0);
    return lamp;
}

void Part::LevelMeter(Signal signal, const char* name, Place place, int32_t height, const char* hint) {
    constexpr int32_t kLampHeight = 4, kWidth = 10;
    TSModul* meter = InsertControl(ModuleType::kLevelMeter, name, place, hint, INT16_MAX);
    MakeIndicator(meter, -48, 0, kChosenColours);
    ForBothPanels(meter, [&](CtrlViewData& view) {
        auto& lamps = static_cast<MeterViewData&>(view);
        lamps.SetCtrlSize(kLampHeight, kWidth);
        // Whole lamps only: a height of 90 gives 22 of them, 88 pixels.
        lamps.SetLampCount(height / kLampHeight);
        lamps.mOnColour = 0xFFE2DEC9;
        lamps.mOffColour = 0xFF484741;
    });
    Wire(signal, meter, 0);
}

void Part::Text(const char* name, Place place, TPoint size, const char* text) {
    constexpr int32_t kDarkField = 0x10;
    ForBothPanels(InsertControl(ModuleType::kText, name, place, text, size.x), [&](CtrlViewData& view) {
        view.SetCtrlSize(size.x, size.y);
        view.SetFrameStyle(kDarkField);
        view.SetStyle(TextStyle::kLeft);
    });
}

// ---- The whole document

static int32_t AddUserPicture(const ZA::UIA::Picture& picture, const char* name) {
    auto copy = std::make_unique<ZA::UIA::Picture>();
    copy->Resize(picture.width, picture.height);
    std::copy_n(picture.pixels, picture.width * picture.height, copy->pixels);
    // Assigned through the base class, so that only the properties are taken over and the new
    // pixels stay.
    static_cast<ZA::UIA::PictureProperties&>(*copy) = picture;
    return GetUserPictures().Add(std::move(copy), name);
}

Recipe::Recipe(const ZA::UIA::Picture& pocket) : mPocket(AddUserPicture(pocket, "Section")) {
    mEnsemble.mLegacyModeOff = 1;
    mEnsemble.mCommandManager->SetHistoryLimit(0);  // its steps would lay out sections that are half done
    BuildDefaultEnsemble(mEnsemble);
    mAudioOut = mEnsemble.mRoot->FindByType(ModuleType::kAudioOut);
}

Recipe::~Recipe() { ReleaseUserPicture(mPocket); }

Part Recipe::AddInstrument(const char* name, int32_t voices, const char* info, const Colours& colours) {
    // The Part around the root has no picture; the new one gets mPocket, which its sections and
    // groups inherit.
    Part instrument(Part(mEnsemble.mRoot).Add(ModuleType::kInstrument).module, mPocket);
    TInstr& own = *instrument.GetModule()->mpInstr;
    instrument.GetModule()->SetName(name);
    instrument.GetModule()->SetInfo(info);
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
    // A signal from inside an instrument needs a name for the output that Bring adds. As sets it
    // here, whatever it was called before.
    root.Wire(left.As("L", "The left side."), mAudioOut, 0);
    root.Wire(right.As("R", "The right side."), mAudioOut, 1);
}

void Recipe::SetPulse(Signal clock, int32_t rate, int32_t length) {
    clock.module->mSyncA = rate;
    clock.module->mSyncB = length;
}

// Looks at the direct children before it goes deeper, so a near module wins over one of the same
// name further down. Below that it takes one child's whole tree after another.
template <class Test>
static TSModul* FindBelow(TSModul* holder, const std::string& name, Test test) {
    for (int32_t i = 0; i < holder->mNumChildren; ++i) {
        TSModul* child = holder->mppChild[i];
        if (name == child->mName.Text() && (child->*test)()) return child;
    }
    for (int32_t i = 0; i < holder->mNumChildren; ++i)
        if (TSModul* found = FindBelow(holder->mppChild[i], name, test)) return found;
    return nullptr;
}

// Controls are named by their section and their own name.
static TSModul* FindControl(TSModul* instrument, const std::string& path) {
    // "Filter/Cutoff" splits at the first slash. Without one, npos + 1 wraps round to 0, and the
    // whole path names both the section and the control. As FindBelow goes deeper, a control
    // inside a group is found by the section's name.
    const size_t slash = path.find('/');
    TSModul* section = FindBelow(instrument, path.substr(0, slash), &TSModul::IsMacro);
    TSModul* control = section ? FindBelow(section, path.substr(slash + 1), &TSModul::IsPanelControl) : nullptr;
    if (!control) throw std::logic_error("no control " + path);
    return control;
}

static void SetControl(TSModul* control, double value) {
    const TSrcVar& parameter = *control->mpParamX;
    if (control->mType == ModuleType::kList) {
        // A list is set by an entry's value, not by its index. Entries were stored as float, so
        // the value is narrowed before the comparison: the double 0.1 would not equal the float.
        // Positions run against the entries: the first of four is at 4, the last at 1.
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
        // Back to the defaults first, or what the preset before had set would stay in this one.
        ForControls(module, [](TSModul* control) { SetValue(control, control->mpParamX->defaultValue); });
        for (const auto& [path, value] : preset.values) SetControl(FindControl(module, path), value);
        instrument.StoreSnapshot(slot++, preset.name, true, 0, kGuiContext);
    }
    // The controls still stand as in the last preset; the instrument is to open with the first.
    instrument.RecallSnapshot(0, kGuiContext);
}

static Diagram::Box MakeBox(const TSModul& module) {
    const BoxLayout layout(module);
    switch (module.mType) {
        case ModuleType::kIn:
        case ModuleType::kAudioIn: return {layout.width, layout.height, Diagram::kFirstColumn};
        case ModuleType::kText: return {layout.width, layout.height, Diagram::kBetween, -80};
        case ModuleType::kOut: return {layout.width, layout.height, Diagram::kLastColumn, module.mTerminalIndex * 80};
        case ModuleType::kAudioOut: return {layout.width, layout.height, Diagram::kLastColumn};
        default: break;
    }
    const bool isDisplay = module.IsMacro() && module.mNumOutPorts == 0;  // below the terminals
    if (isDisplay && module.mpParent->mNumOutPorts) return {layout.width, layout.height, Diagram::kLastColumn, 160};
    return {layout.width, layout.height};
}

static void ArrangeStructure(TSModul* holder) {
    const auto middle = [](const TSModul& module, bool isInput, int32_t port) {
        return BoxLayout(module).GetPortTop(isInput, port) + BoxLayout::kPortHeight / 2;
    };
    Diagram diagram;
    for (int32_t i = 0; i < holder->mNumChildren; ++i) {
        TSModul* child = holder->mppChild[i];
        if (child->IsStructureHolder()) ArrangeStructure(child);
        // Box i belongs to child i. The wires and the loop that sets the rectangles count on it,
        // so a child may not be left out here.
        diagram.boxes.push_back(MakeBox(*child));
        // An input has one source at most, so going by inputs meets each wire once.
        for (int32_t k = 0; k < child->mNumInPorts; ++k)
            if (const TOutPort* source = child->mppInPort[k]->mpSource)
                diagram.wires.push_back({holder->IndexOfChild(source->mpModule), i,
                                         middle(*source->mpModule, false, source->GetIndex()),
                                         middle(*child, true, k)});
    }
    diagram.Arrange(37);
    if (diagram.wires.empty() && holder->mType == ModuleType::kInstrument)  // what is still to be built needs room
        for (Diagram::Box& box : diagram.boxes)
            if (box.side == Diagram::kLastColumn) box.left += 672, box.top += 64;
    for (int32_t i = 0; i < holder->mNumChildren; ++i) {
        const Diagram::Box& box = diagram.boxes[i];
        holder->mppChild[i]->mpStructView->SetRect({box.left, box.top, box.left + box.width, box.top + box.height},
                                                   false);
    }
}

// A group stands where its first control does.
static void FitGroups(TSModul* holder) {
    std::vector<TSModul*> shown;
    TPoint corner = {INT32_MAX, INT32_MAX};
    for (int32_t i = 0; i < holder->mNumChildren; ++i) {
        TSModul* child = holder->mppChild[i];
        // Inner groups first: one still at 0, 0 would pull the corner of the outer group there.
        if (child->IsStructureHolder()) FitGroups(child);
        const CtrlViewData* view = child->mpCtrlData ? child->mpCtrlData->GetViewData(1) : nullptr;
        if (!view || !view->IsVisible()) continue;
        shown.push_back(child);
        corner = {std::min(corner.x, view->mRect.left), std::min(corner.y, view->mRect.top)};
    }
    // Instruments and framed sections keep their place. Without a visible child the corner would
    // still be INT32_MAX.
    if (!holder->IsMacro() || holder->mpCtrlData->GetViewData(1)->GetStyle() != MacroView::kNoFrame || shown.empty())
        return;
    // The controls move back by what the group moves, so they stay where they were on the panel.
    // With controls at 72, 24 and 136, 24 the group goes to 72, 24 and they to 0, 0 and 64, 0.
    ForBothPanels(holder, [&](CtrlViewData& view) { view.SetPosition(corner, false); });
    for (TSModul* child : shown)
        ForBothPanels(child, [&](CtrlViewData& view) { view.SetPosition(view.mRect.GetTopLeft() - corner, false); });
}

void Recipe::Finish() {
    // Call it once: a second FitGroups would find the controls at 0, 0 and send their group there.
    FitGroups(mEnsemble.mRoot);
    ArrangeStructure(mEnsemble.mRoot);
    mEnsemble.UpdateModulesFull();
}
