/*
 * Passes idle buffers through three atomic slots without a lock: `acquire` empties a slot or
 * allocates, and `GiveBack` fills an empty slot or deletes.
 */
#include "Bedrock/Archive/Streams/PoolOfBuffers.h"

#include "Bedrock/Archive/Streams/CRCBlock.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace {

struct IdleBuffers final : Published<IdleBuffers> {
    ~IdleBuffers() override {
        for (BYTE* const bytes : slots) delete[] bytes;
    }
    std::atomic<BYTE*> slots[3] = {};
};

BYTE* basicAllocate() {
    try {
        return new BYTE[CRCBlock::BufferSize]();
    } catch (...) {
        dbgWarn("Memory exhaustion in PoolOfBuffers::basicAllocate");
        throw;
    }
}

} // namespace

PoolOfBuffers::Buffer PoolOfBuffers::acquire() {
    // The exchange leaves null behind, so two threads cannot get the same buffer.
    for (std::atomic<BYTE*>& slot : IdleBuffers::singleton().slots)
        if (BYTE* const bytes = slot.exchange(nullptr)) return Buffer(bytes);
    return Buffer(basicAllocate());
}

void PoolOfBuffers::GiveBack::operator()(BYTE* bytes) const {
    // The singleton may be gone when a late buffer comes back, which is then deleted.
    if (IdleBuffers* const idle = IdleBuffers::singletonIfExists())
        for (std::atomic<BYTE*>& slot : idle->slots)
            if (BYTE* empty = nullptr; slot.compare_exchange_strong(empty, bytes)) return;
    delete[] bytes;
}
