#pragma once

#include "model/Forward.h"

class OscMessage;

inline constexpr char kOscWasRunningKey[] = "OscWasRunning";  // a setting

// What a received message does to the ensemble: a listener of the port manager, on the audio thread. Its context is the
// ensemble's TEnsCom.
bool OscReceiveHandler(void* connections, const OscMessage& message);

bool StartOsc(TEnsCom& connections);  // with the stored settings; false when the port can't be opened
