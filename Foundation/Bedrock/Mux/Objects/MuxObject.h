// The root of the objects through which threads reach model data.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"

namespace Mux {

class MuxObject {
public:
    BEDROCK_CLASS_ALLOCATION
    MuxObject(const MuxObject&) = delete;
    MuxObject& operator=(const MuxObject&) = delete;
    virtual ~MuxObject() = default;

protected:
    MuxObject() = default;
};

} // namespace Mux
