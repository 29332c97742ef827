// The block of bytes in which rows and tiles travel. Its memory comes from the imaging session, so a session
// must exist before a buffer gets a size.
#pragma once

#include <cstddef>

namespace Pictor {

class DataBuffer {
public:
    DataBuffer() = default;
    explicit DataBuffer(int size) { resize(size); }
    DataBuffer(const DataBuffer&) = delete;
    DataBuffer& operator=(const DataBuffer&) = delete;
    virtual ~DataBuffer();

    virtual int size() const { return m_size; }
    virtual const std::byte* constData() const { return m_block; }
    virtual std::byte* data() { return m_block; }

    // Gives the buffer a new block; neither the old contents nor defined new ones are in it. Throws a
    // PICTORException when there is no memory, and then holds no block.
    virtual void resize(int size);
    virtual void assign(const DataBuffer& other);

    // The block as pixels: `row.as<std::uint32_t>()`.
    template <class Pixel> Pixel* as() { return reinterpret_cast<Pixel*>(data()); }
    template <class Pixel> const Pixel* as() const { return reinterpret_cast<const Pixel*>(constData()); }

protected:
    int m_size = 0;
    std::byte* m_block = nullptr;

private:
    void freeBlock();
};

// Memory of the caller, so that a provider writes its row to where it belongs.
class StaticBuffer : public DataBuffer {
public:
    StaticBuffer(std::byte* memory, int size) {
        m_block = memory;
        m_size = size;
    }
    ~StaticBuffer() override { m_block = nullptr; }
};

} // namespace Pictor
