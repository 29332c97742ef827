// Bitmaps in memory. A DIB section shows its bits to the caller; a device bitmap is reached only by drawing.
// A new bitmap has all bits clear. One thread uses the pixels of a bitmap at a time.
#pragma once

#include "Platform/Graphics/GdiObject.h"
#include "Platform/Graphics/Surface.h"

#include <optional>
#include <vector>

inline constexpr DWORD BI_RGB = 0;
inline constexpr DWORD BI_RLE8 = 1;
inline constexpr DWORD BI_RLE4 = 2;
inline constexpr DWORD BI_BITFIELDS = 3;
inline constexpr UINT DIB_RGB_COLORS = 0;

struct BITMAPINFOHEADER {
    DWORD biSize;
    LONG biWidth;
    LONG biHeight; // negative: the top row comes first in memory
    WORD biPlanes;
    WORD biBitCount;
    DWORD biCompression; // BI_RGB
    DWORD biSizeImage;
    LONG biXPelsPerMeter;
    LONG biYPelsPerMeter;
    DWORD biClrUsed; // 0: as many as the bits can name
    DWORD biClrImportant;
};

// Has room for any palette, as pixel words.
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    std::uint32_t bmiColors[256];
};

struct BITMAP {
    LONG bmType;
    LONG bmWidth;
    LONG bmHeight;
    LONG bmWidthBytes;
    WORD bmPlanes;
    WORD bmBitsPixel;
    void* bmBits; // null for a device bitmap
};

namespace platform {

class DeviceContext;

enum class BitmapKind { DibSection, Device };

class Bitmap final : public GdiObject {
public:
    // Returns a new handle, or null for a format that is not supported and when memory is short. A palette of
    // only zeros stands for grays from black to white.
    static Bitmap* create(const BITMAPINFO& info, BitmapKind kind);

    const Surface& surface() const { return m_surface; }
    BITMAP describe() const;
    // Gives the indices other colors; entries beyond the bitmap's own count are ignored.
    void setPalette(std::span<const std::uint32_t> palette);

private:
    struct Free {
        void operator()(void* block) const { std::free(block); }
    };

    std::unique_ptr<void, Free> m_bits;
    std::vector<std::uint32_t> m_palette;
    Surface m_surface;
    BitmapKind m_kind = BitmapKind::Device;
};

// Returns a share in the bitmap, or null for a handle that is not valid.
std::shared_ptr<Bitmap> findBitmap(const GdiObject* handle);

// The description of a bottom-up bitmap without a palette.
BITMAPINFO bitmapInfo(int width, int height, int bitCount);

// The caller's bits as a surface, which borrows the palette of `info`; nothing for a format that is not
// supported.
std::optional<Surface> surfaceOver(const void* bits, const BITMAPINFO& info);

} // namespace platform

using HBITMAP = platform::Bitmap*;

// These return null when they fail. `bits`, which may be null, receives the start of the pixels in memory.
HBITMAP CreateDIBSection(platform::DeviceContext* dc, const BITMAPINFO* info, UINT usage, void** bits,
                         HANDLE section = nullptr, DWORD offset = 0);
// A device bitmap. With 16 bits, green has 6.
HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitCount);

// Returns the size of the record, or 0 for a handle that is no bitmap.
int GetObjectW(HGDIOBJ bitmap, int size, BITMAP* record);

// A bitmap resource is a whole BMP file, plain or run-length encoded. These return null when the module has
// no such resource or it cannot be read. LoadBitmapW makes a device bitmap of 32 bits.
HBITMAP LoadBitmapW(HINSTANCE module, UINT id);
inline constexpr UINT IMAGE_BITMAP = 0;
inline constexpr UINT LR_CREATEDIBSECTION = 0x2000; // a DIB section of the resource's own depth
// A side of 0 is the resource's; to any other the picture is stretched.
HBITMAP LoadImageW(HINSTANCE module, UINT id, UINT type, int width, int height, UINT flags);

class CBitmap : public CGdiObject {
public:
    CBitmap() = default;
    explicit CBitmap(HBITMAP owned) { m_hObject = owned; }

    HBITMAP GetSafeHandle() const { return static_cast<HBITMAP>(m_hObject); }
    HBITMAP Detach() { return static_cast<HBITMAP>(CGdiObject::Detach()); }
    int GetBitmap(BITMAP* record) const { return GetObjectW(m_hObject, sizeof *record, record); }
};
