/*
 * Keeps the elements of a table in one shared block, which is copied on a write while anyone else
 * holds it.
 */
#include "core/types/ArrayValue.h"

#include <cstring>

namespace ZA::SD {

int32_t ArrayValue::SizeOf(const SignalType& element) {
    if (element.kind == SignalType::kInteger) return 4;
    if (element.kind != SignalType::kFloat) return 0;
    return element.precision == SignalType::k32Bit ? 4 : element.precision == SignalType::k64Bit ? 8 : 0;
}

void ArrayValue::Resize(int32_t count, const SignalType& element) {
    const int32_t size = SizeOf(element);
    if (count <= 0 || !size) return Clear();
    // A fresh block, zeroed by the braces; copies of the table keep the old one.
    mpData.reset(new std::byte[size_t(count) * size]{});
    mCount = count;
    mElement = element.kind == SignalType::kInteger ? kIntegerSignal : size == 8 ? kDoubleSignal : kFloatSignal;
}

void ArrayValue::Clear() {
    mpData.reset();
    mCount = 0;
}

void ArrayValue::ReadElement(int32_t index, void* value, int32_t size) const {
    if (Holds(index, size)) std::memcpy(value, mpData.get() + size_t(index) * size, size);
}

void ArrayValue::WriteElement(int32_t index, const void* value, int32_t size) {
    // GetWritableData first parts the table from its copies. Element 3 of a table of 64-bit floats
    // starts at byte 24.
    if (Holds(index, size)) std::memcpy(static_cast<std::byte*>(GetWritableData()) + size_t(index) * size, value, size);
}

void* ArrayValue::GetWritableData() {
    // Holders from Share count too, so the write doesn't reach them. A pointer taken earlier from
    // GetData still points to the old block.
    if (mpData.use_count() > 1) {
        std::shared_ptr<std::byte[]> copy(new std::byte[GetByteSize()]);
        std::memcpy(copy.get(), mpData.get(), GetByteSize());
        mpData = std::move(copy);
    }
    return mpData.get();
}

}  // namespace ZA::SD
