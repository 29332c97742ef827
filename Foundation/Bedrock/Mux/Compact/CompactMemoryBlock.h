// Access to the bytes of one block. It keeps them mapped for as long as it or a copy lives, whatever becomes
// of the locator and the model that it came from.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Mux/Compact/CompactMemoryGenericPointer.h"

#include <memory>

class CompactMemoryView;

class CompactMemoryBlock {
public:
    BEDROCK_CLASS_ALLOCATION
    CompactMemoryBlock() = default;
    CompactMemoryBlock(BYTE* buffer, UINT size, UINT* checksum, std::shared_ptr<CompactMemoryView> view)
        : m_buffer(buffer), m_size(size), m_checksum(checksum), m_view(std::move(view)) {}

    BYTE* buffer() const { return m_buffer; } // the payload
    UINT size() const { return m_size; }
    UINT* checksum() const { return m_checksum; } // the first of them
    const CompactMemoryView* view() const { return m_view.get(); }

private:
    BYTE* m_buffer = nullptr;
    UINT m_size = 0;
    UINT* m_checksum = nullptr;
    std::shared_ptr<CompactMemoryView> m_view;
};

// A new block, and the pointer under which it is found again.
struct ReservedBlock {
    CompactMemoryGenericPointer pointer;
    CompactMemoryBlock block;
};

// The result of expanding a block: the object, which the receiver owns, and the length of the payload.
struct UnmarshalledBlock {
    void* object = nullptr;
    UINT size = 0;
};
