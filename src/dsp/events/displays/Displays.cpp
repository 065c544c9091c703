/*
 * Turns events into changes of what panels show, and sends mouse positions and the counts of
 * frames and objects to event outputs. Handlers for display objects set a type, a coordinate or a
 * colour channel through ChangeObjects, which picks the objects and asks for a redraw only if one
 * has really changed. Axis edges and the mouse base go straight to a parameter, the panel index to
 * the stack around the module. The routines at the end work in the other direction and only send.
 */
#include <atomic>

#include "dsp/events/EventHandlers.h"
#include "dsp/events/IndexInput.h"
#include "engine/routines/Routines.h"
#include "model/graph/TSModul.h"
#include "model/instruments/TEnsemble.h"
#include "model/parameters/TSrcVar.h"
#include "model/records/MacroData.h"
#include "model/records/MultiDisplayData.h"
#include "model/records/UserPictures.h"
#include "model/records/ViewParams.h"

// Events that change what panels show.

constexpr uint32_t kContents = 16;  // of a panel view

// ---- Poly Display: an object for each voice. Multi Display: any number of them, chosen by an index input, and inputs
// that set all objects at once.

using Object = MultiDisplayData::Object;

// Null when the module's data is of another kind, so each caller checks before using it.
static MultiDisplayData* DisplayOf(EventVoice v) { return dynamic_cast<MultiDisplayData*>(v.Module()->mpCtrlData); }

static Object* AddressedObject(EventVoice v, MultiDisplayData& display) {
    // Without an index input the voice number picks the object, and a mono module uses object 0.
    if (!display.mIsMulti) return display.GetObject(v.IsMono() ? 0 : v.Index());
    // The index counts from 1 and is shared by all voices. With 4 objects an input of 5 gives
    // element 3 when clipping, 0 when wrapping and otherwise -1.
    return display.GetObject(
        FindElement(v.InputOne(0), display.GetObjectCount(), v.Module()->mpParamX->clippingBehavior));
}

// Calls change for the addressed object, or for all of them. It answers whether the object is another one now.
template <class Change>
static void ChangeObjects(EventVoice v, bool MultiDisplayData::*ignoresIndex, const Change& change) {
    MultiDisplayData* display = DisplayOf(v);
    // The object handlers run once for each voice. A Multi Display has a single index for all of
    // them, so only voice 0 counts; a Poly Display needs every voice, as each addresses its own
    // object.
    if (!display || (display->mIsMulti && v.Index() > 0)) return;
    bool changed = false;
    if (ignoresIndex && display->*ignoresIndex) {
        // The |= still calls change when changed is already true. A short-circuiting || would
        // leave the remaining objects as they were.
        for (int32_t i = 0; i < display->GetObjectCount(); ++i) changed |= change(*display->GetObject(i));
    } else if (Object* object = AddressedObject(v, *display)) {
        changed = change(*object);
    }
    if (changed) v.Module()->RefreshPanelViews(kContents);
}

template <class T>
static bool Assign(T& to, T value) {
    // A NaN is unequal even to itself and would count as a change at every event, so SetCoordinate
    // drops it beforehand.
    const bool changed = to != value;
    to = value;
    return changed;
}

static void SetObject(EventVoice v, float x) {
    int32_t type = TruncToInt32(std::round(x));
    // After rounding, 1.6 means type 2. Everything below -4 becomes the same kNoType.
    if (type < -4) type = MultiDisplayData::kNoType;
    // The common type is stored even when the index finds no object to change.
    if (MultiDisplayData* display = DisplayOf(v)) display->mCommonType = type;
    ChangeObjects(v, &MultiDisplayData::mIgnoreObjectIndex, [=](Object& object) { return Assign(object.mType, type); });
}

template <float Object::*coordinate>
static void SetCoordinate(EventVoice v, float x) {
    // The null in place of a flag means that coordinates go to the addressed object alone; there
    // is no way to set them for all objects at once.
    if (x == x) ChangeObjects(v, nullptr, [=](Object& object) { return Assign(object.*coordinate, x); });
}

template <int shift, bool MultiDisplayData::*ignoresIndex, int16_t MultiDisplayData::*common>
static void SetChannel(EventVoice v, float x) {
    // Maps 0 to 1 onto 0 to 255 and cuts the fraction: 0.5 gives 127.5 and so 127, while 2 ends at
    // 255 and -1 at 0.
    const auto level = static_cast<uint32_t>(std::clamp(TruncToInt32(x * 255), 0, 255));
    if (MultiDisplayData* display = DisplayOf(v)) display->*common = static_cast<int16_t>(level);
    ChangeObjects(v, ignoresIndex, [=](Object& object) {
        // Clears the eight bits of this channel and puts the level there, leaving the other three
        // alone: level 127 with shift 16 turns 0xFF204060 into 0xFF7F4060.
        return Assign(object.mColour, (object.mColour & ~(255u << shift)) | level << shift);
    });
}

// The values at the display's edges. The range is a width, not an end.
template <TSrcVar* TSModul::*parameter, float TSrcVar::*bound>
static void SetEdge(EventVoice v, float x) {
    TSrcVar* axis = v.Module()->*parameter;
    // The exchange stores the new edge atomically and hands back the old one. If they are equal,
    // the ensemble is not marked as changed and nothing is redrawn. NaN has to be refused first,
    // since the exchange would already have stored it.
    if (!axis || x != x || std::atomic_ref(axis->*bound).exchange(x) == x) return;
    v.Module()->mpEnsemble->MarkChanged();
    v.Module()->RefreshPanelViews(kContents);
}

// ---- Panel Index: the macro that a stack shows

static void ShowMacro(EventVoice v, float x) {
    const TSModul* parent = v.Module()->mpParent;
    // Without a parent, or in a parent whose data is no stack, the event has no effect. Negative
    // numbers choose 0.
    if (auto* stack = parent ? dynamic_cast<StackedMacroData*>(parent->mpCtrlData) : nullptr)
        stack->Choose(std::max(TruncToInt32(std::round(x)), 0));
}

// ---- Multi Picture and Mouse Area: where the next movement of the mouse starts

template <TSrcVar* TSModul::*parameter>
static void SetMouseBase(EventVoice v, float x) {
    constexpr int32_t kNowhere = 0;
    TSrcVar* value = v.Module()->*parameter;
    // The parameter gets the quantized value, not x itself, and a NaN leaves the base where it is.
    if (value && x == x) value->SetValue(v.Context(), value->QuantizeValue(x), kNowhere);
}

static constexpr auto kIgnoreColour = &MultiDisplayData::mIgnoreColourIndex;
static constexpr auto kIgnoreAlpha = &MultiDisplayData::mIgnoreAlphaIndex;

// Inputs with one value for all voices act once for an event. The object inputs are heard for each
// voice, because ChangeObjects decides which voices count.
static const HandlerRegistration handlers{
    {HandlerId::kPanelIndex, MonoInputHandler<ShowMacro>},
    {HandlerId::kMouseBaseX, MonoInputHandler<SetMouseBase<&TSModul::mpParamX>>},
    {HandlerId::kMouseBaseY, MonoInputHandler<SetMouseBase<&TSModul::mpParamY>>},
    {HandlerId::kDisplayObject, VoiceHandler<SetObject>},
    {HandlerId::kDisplayX1, VoiceHandler<SetCoordinate<&Object::mX1>>},
    {HandlerId::kDisplayY1, VoiceHandler<SetCoordinate<&Object::mY1>>},
    {HandlerId::kDisplayX2, VoiceHandler<SetCoordinate<&Object::mX2>>},
    {HandlerId::kDisplayY2, VoiceHandler<SetCoordinate<&Object::mY2>>},
    {HandlerId::kDisplayRed, VoiceHandler<SetChannel<16, kIgnoreColour, &MultiDisplayData::mCommonRed>>},
    {HandlerId::kDisplayGreen, VoiceHandler<SetChannel<8, kIgnoreColour, &MultiDisplayData::mCommonGreen>>},
    {HandlerId::kDisplayBlue, VoiceHandler<SetChannel<0, kIgnoreColour, &MultiDisplayData::mCommonBlue>>},
    {HandlerId::kDisplayAlpha, VoiceHandler<SetChannel<24, kIgnoreAlpha, &MultiDisplayData::mCommonAlpha>>},
    {HandlerId::kDisplayXOrigin, MonoInputHandler<SetEdge<&TSModul::mpParamX, &TSrcVar::rangeMin>>},
    {HandlerId::kDisplayXRange, MonoInputHandler<SetEdge<&TSModul::mpParamX, &TSrcVar::rangeMax>>},
    {HandlerId::kDisplayYOrigin, MonoInputHandler<SetEdge<&TSModul::mpParamY, &TSrcVar::rangeMin>>},
    {HandlerId::kDisplayYRange, MonoInputHandler<SetEdge<&TSModul::mpParamY, &TSrcVar::rangeMax>>},
};

static int32_t CountFrames(int32_t pictureId) {
    const UserPictures::Entry* entry = GetUserPictures().Find(pictureId);
    // A missing entry and an entry without a picture both count as 0 frames.
    return entry && entry->picture ? entry->picture->frameCount : 0;
}

static void SendLastFrame(TSModul& module, EventContext ctx) {
    const auto* view = dynamic_cast<const TBitmapCtrlViewParams*>(module.mpCtrlViewParams);
    // The last frame is counted from 0, so 12 frames give 11. Without a picture the difference
    // would be -1, which the maximum turns into 0.
    SendOutput(module, 3, static_cast<float>(std::max(view ? CountFrames(view->GetPictureId()) - 1 : 0, 0)), ctx);
}

static void SendDisplayCounts(TSModul& module, EventContext ctx) {
    const auto* display = dynamic_cast<const MultiDisplayData*>(module.mpCtrlData);
    if (!display) return;
    SendOutput(module, 0, static_cast<float>(CountFrames(display->GetDisplayPictureId())), ctx);
    // Output 1 is for a Multi Display only; a Poly Display sends just the frame count.
    if (module.mType == ModuleType::kMultiDisplay)
        SendOutput(module, 1, static_cast<float>(display->GetObjectCount()), ctx);
}

// Where the mouse has left it, or what sets the base of an axis.
static void SendMousePosition(TSModul& module, EventContext ctx) {
    SendOutput(module, 0, module.mpParamX->GetCurrentOutputValue(), ctx);
    SendOutput(module, 1, module.mpParamY->GetCurrentOutputValue(), ctx);
}

static const RoutineRegistration displayRoutines{
    {.type = ModuleType::kMouseArea, .sendValues = SendMousePosition},
    {.type = ModuleType::kMultiPicture, .sendValues = SendMousePosition, .sendDerived = SendLastFrame},
    {.type = ModuleType::kPolyDisplay, .sendDerived = SendDisplayCounts},
    {.type = ModuleType::kMultiDisplay, .sendDerived = SendDisplayCounts},
};
