/*
 * A byte vector that grows by appended fields; each call returns the vector, so a record reads as
 * one chain in field order. The wider numbers end in U8, which keeps the lowest eight bits:
 * U16(0x0102) appends 02 01.
 */
#pragma once
#include <bit>
#include <cstdint>
#include <string>
#include <vector>

// Little-endian records, as the program reads them.
struct Bytes : std::vector<uint8_t> {
    Bytes& U8(uint32_t v) {
        push_back(uint8_t(v));
        return *this;
    }
    Bytes& U16(uint32_t v) { return U8(v).U8(v >> 8); }
    Bytes& U32(uint32_t v) { return U16(v).U16(v >> 16); }
    Bytes& U64(uint64_t v) { return U32(uint32_t(v)).U32(uint32_t(v >> 32)); }
    Bytes& F32(double v) { return U32(std::bit_cast<uint32_t>(float(v))); }
    Bytes& F64(double v) { return U64(std::bit_cast<uint64_t>(v)); }
    // The length counts bytes and goes first; no closing zero is written.
    Bytes& Str(const std::string& text) {
        U32(uint32_t(text.size()));
        return Raw(text);
    }
    template <class T>
    Bytes& Raw(const T& bytes) {
        insert(end(), bytes.begin(), bytes.end());
        return *this;
    }
};
