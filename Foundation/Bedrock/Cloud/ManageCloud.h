// Starts the cloud rooms when the library loads. When the managers exit, it releases the objects that other
// modules have registered with them, while the code of those modules is still there.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

class BroadcastManagerStateChange;

class ManageCloud final : public Published<ManageCloud, Manage> {
public:
    const char* getManagerName() const override { return "ManageCloud"; }
    static void establishPrecursors();
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);
};
