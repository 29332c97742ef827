// Updates the filter of notes as soon as the debug modes have been read.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

class BroadcastDebugModesInitialized;

class ReceiverForFyiPlus : public Published<ReceiverForFyiPlus, Manage> {
public:
    const char* getManagerName() const override { return "ReceiverForFyiPlus"; }
    static void establishPrecursors();
    unsigned processBroadcastDebugModesInitialized(BroadcastDebugModesInitialized&);
};
