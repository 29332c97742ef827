// What pictures are drawn on: a bitmap, a font, and a mapping of logical units to its pixels. There is no
// screen; its context has one pixel of 32 bits. One thread uses a context at a time.
//
//     CBitmap canvas(CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, nullptr));
//     const platform::BitmapDC dc(canvas.GetSafeHandle());
//     dc.FillSolidRect(CRect(0, 0, 10, 10), RGB(255, 0, 0));
#pragma once

#include "Platform/Graphics/Bitmap.h"
#include "Platform/Graphics/CRect.h"

// x' = x * eM11 + eDx and y' = y * eM22 + eDy. The other two must be 0: nothing is turned or sheared.
struct XFORM {
    float eM11, eM12, eM21, eM22, eDx, eDy;
};

// How pixels are stretched: HALFTONE averages those that it drops, the others take the nearest one.
enum : int { BLACKONWHITE = 1, WHITEONBLACK = 2, COLORONCOLOR = 3, HALFTONE = 4 };

// Raster operations work on all four bytes of a pixel. Bits 16 to 23 are the table of their results; those
// that use a brush are not supported.
enum : DWORD {
    BLACKNESS = 0x00000042,
    NOTSRCCOPY = 0x00330008,
    DSTINVERT = 0x00550009,
    SRCINVERT = 0x00660046,
    SRCAND = 0x008800C6,
    SRCCOPY = 0x00CC0020,
    SRCPAINT = 0x00EE0086,
    WHITENESS = 0x00FF0062,
};

inline constexpr COLORREF CLR_INVALID = 0xFFFFFFFF;

enum : BYTE { AC_SRC_OVER = 0, AC_SRC_ALPHA = 1 };
struct BLENDFUNCTION {
    BYTE BlendOp;
    BYTE BlendFlags;
    BYTE SourceConstantAlpha;
    BYTE AlphaFormat; // AC_SRC_ALPHA: the source has 32 bits, and its colors are multiplied by its alpha
};

namespace platform {

struct Area;
struct Transfer;

// A device that is no bitmap, such as a printer, overrides the operations. They get pixels, not logical
// units.
class DeviceContext {
public:
    struct State {
        std::shared_ptr<Bitmap> bitmap; // at first a stock bitmap of one pixel, which is never drawn on
        std::shared_ptr<GdiObject> font;
        XFORM transform{1, 0, 0, 1, 0, 0};
        int stretchMode = BLACKONWHITE;
    };

    DeviceContext();
    virtual ~DeviceContext() = default;

    // States are saved under numbers from 1; 0 means failure. Restoring one discards the later ones, and a
    // negative number counts back from the latest.
    virtual int save();
    virtual bool restore(int number);
    // `area` is not mirrored; `pixel` is a pixel word.
    virtual void fill(const CRect& area, std::uint32_t pixel);
    virtual void draw(const Area& area, const Transfer& transfer);

    State state;

private:
    std::vector<State> m_saved;
};

} // namespace platform

using HDC = platform::DeviceContext*;

// End the first with DeleteDC and the second, which is for the screen, with ReleaseDC.
HDC CreateCompatibleDC(HDC like);
HDC GetDC(HWND window);
BOOL DeleteDC(HDC dc);
int ReleaseDC(HWND window, HDC dc);

// All that follow fail for a null context.
int SaveDC(HDC dc);
BOOL RestoreDC(HDC dc, int state);
// Selects a bitmap, or any other object as the font. Returns the object that it replaces; null on failure,
// and for the first font.
HGDIOBJ SelectObject(HDC dc, HGDIOBJ object);
int SetStretchBltMode(HDC dc, int mode); // returns the previous mode
BOOL SetWorldTransform(HDC dc, const XFORM* transform);
BOOL GetWorldTransform(HDC dc, XFORM* transform);
BOOL LPtoDP(HDC dc, POINT* points, int count); // turns logical units into pixels
inline BOOL GdiFlush() { return true; }        // drawing is never deferred

// CLR_INVALID outside of the bitmap.
COLORREF GetPixel(HDC dc, int x, int y);
COLORREF SetPixel(HDC dc, int x, int y, COLORREF color);

// Positions and sizes are in logical units. A size that is negative in pixels runs backwards from the pixel
// at the position, and so mirrors the picture.
BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            DWORD operation);
BOOL StretchBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                int sourceWidth, int sourceHeight, DWORD operation);
BOOL AlphaBlend(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                int sourceWidth, int sourceHeight, BLENDFUNCTION function);
BOOL TransparentBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                    int sourceWidth, int sourceHeight, COLORREF transparent);
// The source is in pixels, and `sourceY` counts from the first row in memory. Returns its height, or 0.
int StretchDIBits(HDC target, int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, UINT usage, DWORD operation);

class CDC {
public:
    CDC() = default;
    explicit CDC(HDC borrowed) : m_hDC(borrowed) {}
    virtual ~CDC() = default;

    // Makes a memory context, which this object owns.
    BOOL CreateCompatibleDC(const CDC* like);
    HDC GetSafeHdc() const { return m_hDC; }

    // Alpha becomes 0.
    void FillSolidRect(const CRect& rectangle, COLORREF color) const;

    HDC m_hDC = nullptr;

private:
    std::unique_ptr<platform::DeviceContext> m_owned;
};

namespace platform {

// A memory context with a bitmap selected into it.
class BitmapDC : public CDC {
public:
    explicit BitmapDC(HBITMAP bitmap) {
        CreateCompatibleDC(nullptr);
        SelectObject(m_hDC, bitmap);
    }
};

} // namespace platform
