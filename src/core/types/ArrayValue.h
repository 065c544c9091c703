#pragma once
#include <cstddef>
#include <memory>

#include "core/types/SignalType.h"

namespace ZA::SD {

// A table of integers, floats or 64-bit floats. Copies share their elements until one of them is written.
class ArrayValue {
public:
    static constexpr int32_t kMaxCount = 10'000'000;
    static int32_t SizeOf(const SignalType& element);  // 0 for what no table holds

    ArrayValue() = default;
    ArrayValue(int32_t count, const SignalType& element) { Resize(count, element); }

    int32_t GetCount() const { return mCount; }
    const SignalType& GetElementType() const { return mElement; }
    int32_t GetElementSize() const { return SizeOf(mElement); }
    size_t GetByteSize() const { return size_t(mCount) * GetElementSize(); }

    // All elements are 0 afterwards. Without elements, or with a type that no table holds, it is empty.
    void Resize(int32_t count, const SignalType& element);
    void Clear();

    // These three do nothing when the index, the count or the size of an element isn't the table's.
    void ReadElement(int32_t index, void* value, int32_t size) const;
    void WriteElement(int32_t index, const void* value, int32_t size);

    const void* GetData() const { return mpData.get(); }
    void* GetWritableData();
    std::shared_ptr<const void> Share() const { return mpData; }

private:
    bool Holds(int32_t index, int32_t size) const { return index >= 0 && index < mCount && size == GetElementSize(); }

    std::shared_ptr<std::byte[]> mpData;
    int32_t mCount = 0;
    SignalType mElement;
};

}  // namespace ZA::SD
