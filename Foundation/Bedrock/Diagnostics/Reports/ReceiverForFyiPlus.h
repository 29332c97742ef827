// Has the notes follow the debug modes as soon as those have been read.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

class BroadcastDebugModesInitialized;

class ReceiverForFyiPlus : public Published<ReceiverForFyiPlus, Manage> {
public:
    const char* getManagerName() const override { return "ReceiverForFyiPlus"; }
    static void establishPrecursors();
    unsigned processBroadcastDebugModesInitialized(BroadcastDebugModesInitialized&);
};
