/*
 * Lets a caller write stored bytes straight into a reserved block, which m_open tracks from
 * allocateBuffer until finishBuffer or freeBuffer.
 */
#include "Bedrock/Mux/Marshalling/MarshallingBedrock.h"

#include "Bedrock/Mux/Compact/CompactMemoryLocator.h"

namespace Mux {

BYTE* MarshallingBedrock::allocateBuffer(UINT size) {
    // Relies on finishBuffer and freeBuffer leaving the pointer null; otherwise no second block
    // could be opened.
    require(m_open.pointer.isNull());
    m_open = currentLocator().reserveBlock(size);
    return m_open.block.buffer();
}

CompactMemoryGenericPointer MarshallingBedrock::finishBuffer() {
    currentLocator().writeChecksums(m_open);
    exposeBuffer(m_open.block.size(), m_open.block.buffer());
    m_open.block = {};
    return std::move(m_open.pointer);
}

void MarshallingBedrock::freeBuffer() {
    if (m_open.pointer.isNull() || !isCachingEngaged()) return;
    // Without checksums the block would pass for a damaged one.
    referenceLocator(m_open.pointer).writeChecksums(m_open);
    freeCompactGenericPointer(&m_open.pointer);
    m_open.block = {};
}

ReservedBlock MarshallingBedrock::copyBlock(CompactMemoryLocator& locator, CFile* file) {
    return locator.storeFile(required(file));
}

} // namespace Mux
