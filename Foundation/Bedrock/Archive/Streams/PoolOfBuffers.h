// Lends out the block buffers of checksummed streams, and keeps up to three idle ones until the library is
// unloaded. Thread-safe.
#pragma once

#include "Platform/Base/Types.h"

#include <memory>

namespace PoolOfBuffers {

struct GiveBack {
    void operator()(BYTE* bytes) const;
};
using Buffer = std::unique_ptr<BYTE[], GiveBack>;

// Returns CRCBlock::BufferSize bytes of any content.
Buffer acquire();

} // namespace PoolOfBuffers
