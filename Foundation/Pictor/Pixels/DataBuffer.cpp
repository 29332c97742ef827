/*
 * Manages the session memory behind a buffer: a resize frees the old block before it asks for a
 * new one, so the two never exist side by side.
 */
#include "Pictor/Pixels/DataBuffer.h"

#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/Session.h"

#include <cstring>

namespace Pictor {

DataBuffer::~DataBuffer() { freeBlock(); }

void DataBuffer::freeBlock() {
    void* block = m_block;
    if (block) PICTORSession::free(block);
    m_block = nullptr;
}

void DataBuffer::resize(int size) {
    freeBlock();
    m_size = size;
    if (size < 1) return;
    m_block = static_cast<std::byte*>(PICTORSession::instance().allocate(size));
    if (!m_block) throw new PICTORException(u"Allocation failed!");
}

void DataBuffer::assign(const DataBuffer& other) {
    // Resizing frees the block, so copying a buffer onto itself would lose the source.
    if (other.constData() == constData()) return;
    resize(other.size());
    if (m_block) std::memcpy(m_block, other.constData(), m_size);
}

} // namespace Pictor
