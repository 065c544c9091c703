#pragma once

#include <gtest/gtest.h>

#include "support/TestFolder.h"
#include "support/program/RunningProgram.h"

class PortView;

// The running program, and a user who works in its structure windows with mouse and keys. The user's library is a
// folder of the test's own.
class StructureUser : public RunningProgram {
public:
    StructureUser();

    // An instrument without anything in it, alone in the ensemble, whose structure fills the main window.
    TSModul* StartEmptyInstrument();
    void Show(TSModul* structure);  // in the first structure window, which fills the main window
    TSModul* Shown();

    // Points of the screen.
    TPoint At(TPoint inStructure);
    TPoint Body(const TSModul* module);  // on its box, where neither a port nor, if it has more, its label is
    TPoint In(const TSModul* module, int32_t index);
    TPoint Out(const TSModul* module, int32_t index);

    TSModul* Insert(int32_t type, TPoint inStructure);  // from the menu
    void Wire(const TSModul* from, int32_t output, const TSModul* to, int32_t input);
    void DragWithCtrl(TPoint from, std::initializer_list<TPoint> way, bool drops = true);
    std::string MenuAt(TPoint point);  // its entries, with a "|" between them and a "-" for a line

    std::string UndoName();
    // Every open structure window shows exactly the boxes, ports and wires of the document.
    testing::AssertionResult ShowsTheDocument();

    TestFolder library;
};
