#pragma once

#include "model/snapshots/ISnapArray.h"

// An ordinary control's.
class ControlSnapArray : public ISnapArray {
public:
    using ISnapArray::ISnapArray;

protected:
    bool Apply(const float* values, EventContext ctx) override;
    bool ApplyAgain(const float* values, EventContext ctx) override;
};

// What both kinds of snapshot value modules do: keep what events bring, and send what is recalled.
class ValueSnapArray : public ISnapArray {
public:
    using ISnapArray::ISnapArray;

protected:
    // True when the value is another one; the instrument's snapshot is modified then.
    bool KeepValue(int32_t entry, int32_t parameter, float value, EventContext ctx);
    void MarkModified(EventContext ctx);
    float Clip(float value, int32_t parameter) const;
    void Send(int32_t output, float value, EventContext ctx) const;
};

// A Snap Value's: one entry per voice.
class SnapValueArray : public ValueSnapArray {
public:
    using ValueSnapArray::ValueSnapArray;
    void CaptureInput(int32_t snap, EventContext ctx) override;
    void SendCurrentValue(EventContext ctx) override;
    std::vector<float> CopySaid() const override;
    void SayAgain(const std::vector<float>& said, EventContext ctx) override;
    void WriteElement(float value, int32_t voice, int32_t parameter, EventContext ctx) override;

protected:
    bool Apply(const float* values, EventContext ctx) override;

private:
    void SendVoices(const float* values, EventContext ctx) const;
    void SendVoice(int32_t voice, float value, EventContext ctx) const;
};

// A Snap Value []'s: elements with one or more parameters, sent one by one after their index.
class SnapValueListArray : public ValueSnapArray {
public:
    enum Output : int32_t { kSize, kBusy, kIndex, kFirstValue };

    using ValueSnapArray::ValueSnapArray;
    void CaptureInput(int32_t snap, EventContext ctx) override;
    void SendCurrentValue(EventContext ctx) override;
    void SendEntryCount(EventContext ctx) override { Send(kSize, static_cast<float>(entryCount), ctx); }
    void WriteElement(float value, int32_t element, int32_t parameter, EventContext ctx) override;
    void ReadElement(int32_t element, EventContext ctx) override;

protected:
    bool Apply(const float* values, EventContext ctx) override;

private:
    void SendElements(const float* values, int32_t first, int32_t end, int32_t firstParameter, int32_t endParameter,
                      EventContext ctx) const;
};
