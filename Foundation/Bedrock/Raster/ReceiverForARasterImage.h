// Starts the platform's loading and saving of bitmaps with the managers, and ends it with them.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

class BroadcastManagerStateChange;

class ReceiverForARasterImage : public Published<ReceiverForARasterImage, Manage> {
public:
    const char* getManagerName() const override { return "ReceiverForARasterImage"; }
    static void establishPrecursors();
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);

private:
    std::uintptr_t m_gdiplusToken = 0;
};
