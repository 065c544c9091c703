#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "core/compiler/FlatList.h"

namespace ZA::SEC {

// A cell written as text, for tests and the library:
//
//     x = In ("In"; Audio)    f = In ("F"; Event)
//     a = Minimum (Multiply (Divide (f, SR.R), 6.2831855), 1)
//     o = Unit Delay (y)      y = Add (Multiply (Subtract (x, o), a), o)
//     Out (y)
//
// A module is `Type (inputs; properties)`. Names may be used before they are given; `r.1` is output 1 of `r`; a number
// is a constant of its input's type; `_` leaves an input free. Properties: `Integer`, `64 Bit`, `Audio`, `Event`, one
// of `< <= = != >= >`, and a number: the value of a Const, the size of an Array. A text in quotes names a pin.
// Ports are numbered in the order of the text.
struct TextForm {
    FlatList list;
    std::vector<std::string> names;  // per entry: a pin's text, else the name that it was given, else empty
};

TextForm ReadTextForm(std::string_view text, bool isAudio);  // throws std::logic_error

}  // namespace ZA::SEC
