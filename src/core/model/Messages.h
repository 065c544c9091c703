#pragma once
#include "core/model/Handles.h"

namespace ZA::SEC {
struct CompileResult;
}

namespace ZA::SDI {

// What subscribers are told. Undo and redo send the same messages as the edit; the model refuses edits meanwhile.
enum MessageId : int32_t {
    kGoing = 1001,  // any object's last; also when a module leaves its structure. Its handles still work.

    // From a structure. Hidden modules, and wires between two of them, are left out.
    kModuleAttached = 4001,     // module
    kModuleRemoved = 4002,      // module; its wires have gone before
    kConnectionMade = 4005,     // connection
    kConnectionRemoved = 4006,  // connection, which can still be asked
    kBoardRectChanged = 4009,
    kPinOrderChanged = 4011,
    kConnectionSelected = 4012,  // connection, state
    kQuickBusChanged = 4014,     // a name, a number or a compile mark
    kQuickConstChanged = 4018,
    kTerminalMoved = 4020,  // connection

    // From a module, and those about pins and the name also from an instrument. Pins are named by `pinId`.
    kPositionChanged = 7001,
    kInputAdded = 7003,
    kInputGoing = 7004,
    kInputGone = 7005,
    kOutputAdded = 7007,
    kOutputGoing = 7008,
    kOutputGone = 7009,
    kInputRenamed = 7011,  // also for a new info text
    kOutputRenamed = 7013,
    kInputMoving = 7014,
    kInputMoved = 7015,
    kOutputMoving = 7016,
    kOutputMoved = 7017,
    kNameChanged = 7019,  // state: kNameProperty, or kInfoProperty
    kPinKindsChanged = 7021,
    kSelectionChanged = 7022,  // state
    kLookChanged = 7023,       // look, signal type or the text on the box
    kIconChanged = 7024,
    kCompileMarksChanged = 7025,

    // From an instrument.
    kCompiled = 8001,  // result
    kCompileRequested = 8002,
    kRuntimeValuesTaken = 8003,  // by another board
};

struct Message {
    int32_t state = 0;
    int32_t pinId = 0;
    Module module = {};
    Connection connection = {};
    SEC::CompileResult* result = nullptr;  // the receiver may take its code
};

}  // namespace ZA::SDI
