/*
 * Holds a number within its limits and keeps the shown text in step with it. SetValue is the
 * centre: new limits and formats go through it, and a new value type gets there by way of
 * SetFormat, so the value is limited and written out again each time. Reading a resource fills the
 * fields directly instead. The order of the stored fields depends on the version, so reading and
 * writing have to be changed together.
 */
#include "pvx/controls/ValueEditControl.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "pvx/base/Text.h"
#include "pvx/controls/ValueFormat.h"

namespace ZA::PVX {

ValueEditControl::ValueEditControl() { mFocusable = true; }

void ValueEditControl::OnLookChanged() {
    mEditor.ClearSelection();
    TextPanelControl::OnLookChanged();
}

void ValueEditControl::DetachFromForm() {
    // The edit is dropped, not finished: with the state idle first, the base classes take the
    // control down with no edit open, and no listener is told.
    mEditState = kIdle;
    TypedTextControl::DetachFromForm();
}

ControlValue ValueEditControl::Limit(const ControlValue& value) const {
    switch (mValueType) {
        case kFloat: {
            const float v = value.AsFloat();
            // The test is negated so that NaN, which fails every comparison, ends up at the
            // minimum.
            if (!(v >= mMinimum.AsFloat())) return mMinimum;
            return v > mMaximum.AsFloat() ? mMaximum : ControlValue::FromFloat(v);
        }
        case kDouble: {
            const double v = value.AsDouble();
            if (!(v >= mMinimum.AsDouble())) return mMinimum;
            return v > mMaximum.AsDouble() ? mMaximum : ControlValue::FromDouble(v);
        }
        default: {
            const int32_t v = value.AsInt();
            if (v < mMinimum.AsInt()) return mMinimum;
            if (v > mMaximum.AsInt()) return mMaximum;
            // The result carries the tag of the value type. A number beyond a limit returns the
            // limit itself, with the tag that it was stored with.
            const int32_t tag = mValueType == kMidiNote      ? ControlValue::kMidiValue
                                : mValueType == kMidiChannel ? ControlValue::kChannel
                                                             : ControlValue::kInt;
            return ControlValue::FromInt(v, tag);
        }
    }
}

void ValueEditControl::SetValue(const ControlValue& value, bool notify, int32_t event, void* data, bool final) {
    mValue = Limit(value);
    const std::string text = FormatValue(mValue);
    // An equal text is left alone, which spares the caret and a redraw. A different one replaces
    // even what is being typed; HandInText counts on that and puts the typed text back afterwards.
    if (text != GetText()) SetEditedText(text);
    if (!notify) return;
    ValueEventData record = {{event, data}, mValue, final};
    Notify(kChanged, &record);
}

void ValueEditControl::SetMinimum(const ControlValue& minimum) {
    mMinimum = minimum;
    // Applies the new limit to the present value without telling the listeners. If the maximum
    // falls from 10 to 3, a value of 8 becomes 3, and raising the maximum later does not bring the
    // 8 back.
    SetValue(ControlValue(mValue));
}

void ValueEditControl::SetMaximum(const ControlValue& maximum) {
    mMaximum = maximum;
    SetValue(ControlValue(mValue));
}

void ValueEditControl::SetValueType(int32_t type) {
    // The same type again must not touch the limits, because the cases below would replace some of
    // them with defaults.
    if (type == mValueType) return;
    const int32_t old = mValueType;
    mValueType = type;
    const auto setLimits = [this](const ControlValue& minimum, const ControlValue& maximum) {
        mMinimum = minimum;
        mMaximum = maximum;
    };
    switch (type) {
        case kFloat:
            if (old == kDouble) {
                // A double outside the range of float has no defined conversion, so it is clamped
                // first: 1e300 becomes FLT_MAX.
                const double minimum = std::clamp(mMinimum.AsDouble(), -double(FLT_MAX), double(FLT_MAX));
                const double maximum = std::clamp(mMaximum.AsDouble(), -double(FLT_MAX), double(FLT_MAX));
                setLimits(ControlValue::FromFloat(float(minimum)), ControlValue::FromFloat(float(maximum)));
            } else {
                setLimits(ControlValue::FromFloat(0), ControlValue::FromFloat(1));
            }
            break;
        case kInteger: {
            const int32_t minimum = mMinimum.AsInt();
            const int32_t maximum = mMaximum.AsInt();
            // A range from 0 to 1 would leave just two whole numbers, so it becomes 0 to 100.
            // Other limits keep their whole-number values.
            const bool isUnit = minimum == 0 && maximum == 1;
            setLimits(ControlValue::FromInt(minimum), ControlValue::FromInt(isUnit ? 100 : maximum));
            break;
        }
        case kMidiNote:
            setLimits(ControlValue::FromInt(0, ControlValue::kMidiValue),
                      ControlValue::FromInt(127, ControlValue::kMidiValue));
            break;
        case kMidiChannel:
            setLimits(ControlValue::FromInt(0, ControlValue::kChannel),
                      ControlValue::FromInt(16, ControlValue::kChannel));
            break;
        case kDouble:
            if (old == kFloat) {
                const float minimum = mMinimum.AsFloat();
                const float maximum = mMaximum.AsFloat();
                // A limit at the very end of the float range moves to the end of the double range,
                // so a field that was as good as unlimited stays so.
                setLimits(ControlValue::FromDouble(minimum == -FLT_MAX ? -DBL_MAX : minimum),
                          ControlValue::FromDouble(maximum == FLT_MAX ? DBL_MAX : maximum));
            } else {
                setLimits(ControlValue::FromDouble(0), ControlValue::FromDouble(1));
            }
            break;
    }
    // SetFormat comes last because it fits the format to the new type and limits the value, for
    // which type and limits have to be in place. It gets a copy, since it assigns mFormat.
    SetFormat(std::string(mFormat));
}

void ValueEditControl::SetFormat(const std::string& format) {
    // Notes and channels are shown by name and do not use the format. It is kept as given, ready
    // for a later change to a number type.
    const bool isNamed = mValueType == kMidiNote || mValueType == kMidiChannel;
    mFormat = isNamed ? format : MakeValueFormat(format, mValueType == kInteger);
    SetValue(ControlValue(mValue));
}

std::string ValueEditControl::FormatValue(const ControlValue& value) const {
    const auto format = [&](const char* fallback) {
        // The value decides, not its text: 0.001 with "%.1f" still shows as 0.0. NaN is neither
        // below nor above zero and so shows as empty too.
        if (blankZero && !(value.AsDouble() < 0 || value.AsDouble() > 0)) return std::string();
        return FormatNumber(mFormat.empty() ? fallback : mFormat, value);
    };
    switch (mValueType) {
        case kFloat:
        case kDouble: return format("%G");
        case kInteger: return format("%d");
        case kMidiNote: return GetNoteName(value.AsInt());
        case kMidiChannel: {
            const int32_t channel = value.AsInt();
            if (channel == 0) return "omni";
            return channel >= 1 && channel <= 16 ? std::to_string(channel) : "???";
        }
        default: return {};
    }
}

void ValueEditControl::Draw(ZA::UIA::Picture& picture) {
    if (!IsEditing()) {
        DrawItem(picture, 0);
        return;
    }
    // Only the panel is drawn from the item here; the editor draws the text, together with caret
    // and selection.
    mItem.PanelItem::Draw(picture, mRect, 0, mRect);
    mEditor.Draw(picture, mItem.text, GetTextRect(), GetText(), true, mCaretShown);
}

bool ValueEditControl::ReadResource(ZA::GP::BinaryStream& stream) {
    if (!Control::ReadResource(stream)) return false;
    // Versions before 3 store no type, so they are read as float.
    mValueType = kFloat;
    const uint32_t version = READ_VERSION(stream, 4, "ValueEdit control");
    if (version == 0) return false;
    mItem.ReadResource(stream);
    const auto readFloats = [&] {
        mMinimum = ControlValue::FromFloat(stream.ReadFloat());
        mMaximum = ControlValue::FromFloat(stream.ReadFloat());
    };
    // These versions keep the limits as floats, whatever the type, and place them before the
    // switches. Version 4 stores them after the type, because the type decides how they are to be
    // read.
    if (version == 2 || version == 3) {
        readFloats();
        mFormat = ReadText(stream);
    }
    if (version >= 2) {
        textEditable = stream.ReadBool();
        blankZero = stream.ReadBool();
        mDragMode = stream.ReadInt32();
        dragStep = stream.ReadFloat();
        keyStepping = stream.ReadBool();
    }
    if (version >= 3) mValueType = stream.ReadInt32();
    if (version >= 4) {
        if (mValueType == kFloat) {
            readFloats();
        } else if (mValueType == kDouble) {
            mMinimum = ControlValue::FromDouble(stream.ReadDouble());
            mMaximum = ControlValue::FromDouble(stream.ReadDouble());
        } else if (mValueType == kInteger || mValueType == kMidiNote || mValueType == kMidiChannel) {
            mMinimum = ControlValue::FromInt(stream.ReadInt32(), mValueType);
            mMaximum = ControlValue::FromInt(stream.ReadInt32(), mValueType);
        }
        mFormat = ReadText(stream);
    }
    return IsGood(stream);
}

bool ValueEditControl::WriteResource(ZA::GP::BinaryStream& stream) {
    Control::WriteResource(stream);
    // Older targets get version 3, with float limits. A float holds whole numbers without gaps
    // only up to 16777216, so larger limits and those of doubles can lose digits.
    const bool isOld = gTargetFormat == kFormat30 || gTargetFormat == kFormat304;
    stream.WriteInt32(isOld ? 3 : 4);
    mItem.WriteResource(stream);
    if (isOld) {
        stream.WriteFloat(mMinimum.AsFloat());
        stream.WriteFloat(mMaximum.AsFloat());
        WriteText(stream, mFormat);
    }
    stream.WriteBool(textEditable);
    stream.WriteBool(blankZero);
    stream.WriteInt32(mDragMode);
    stream.WriteFloat(dragStep);
    stream.WriteBool(keyStepping);
    stream.WriteInt32(mValueType);
    if (!isOld) {
        // Minimum before maximum, each in the width that ReadResource expects for the type just
        // written.
        for (const ControlValue& limit : {mMinimum, mMaximum}) {
            if (mValueType == kFloat) {
                stream.WriteFloat(limit.AsFloat());
            } else if (mValueType == kDouble) {
                stream.WriteDouble(limit.AsDouble());
            } else {
                stream.WriteInt32(limit.AsInt());
            }
        }
        WriteText(stream, mFormat);
    }
    return IsGood(stream);
}

}  // namespace ZA::PVX
