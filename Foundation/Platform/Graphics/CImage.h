// A bitmap that is loaded from and saved to picture files. The codecs come from above, through
// `platform::imageCodecs`, and serve between GdiplusStartup and GdiplusShutdown.
#pragma once

#include "Platform/Graphics/Bitmap.h"

namespace platform {

enum class ImageEncoding { Bmp, Jpeg, Png, Gif, Tiff };

// Returns the encoding that lists the path's extension, in any letter case.
std::optional<ImageEncoding> encodingOfFileName(const TCHAR* path);

struct ImageSaveOptions {
    ImageEncoding encoding;
    bool hasAlpha = false;               // of 32 bits: otherwise the fourth byte is dropped
    std::optional<int> jpegQuality = {}; // 0 to 100
    double dpiX = 0;                     // 0 if it is not known
    double dpiY = 0;
};

struct ImageCodecs {
    // Returns a new DIB section, or null.
    HBITMAP (*load)(const TCHAR* path) = nullptr;
    // Leaves an existing file as it was if it fails.
    bool (*save)(const Surface& pixels, const TCHAR* path, const ImageSaveOptions& options) = nullptr;
};
extern ImageCodecs imageCodecs;

} // namespace platform

// The calls are counted. `token` receives the value to end with.
void GdiplusStartup(std::uintptr_t* token);
void GdiplusShutdown(std::uintptr_t token);

class CImage : public CBitmap {
public:
    using CBitmap::CBitmap;

    // These return S_OK or E_FAIL. A failed load keeps the old bitmap. GIF files can only be loaded.
    HRESULT Load(const TCHAR* path);
    HRESULT Save(const TCHAR* path, const platform::ImageSaveOptions& options) const;

    bool IsNull() const { return !m_hObject; }
    // Without a bitmap these return 0 or null.
    int GetWidth() const { return surface().width; }
    int GetHeight() const { return surface().height; }
    int GetBPP() const { return surface().bitCount; }
    int GetPitch() const { return int(surface().pitch); } // negative in a bottom-up bitmap
    void* GetBits() const { return surface().top; }       // the top row

private:
    platform::Surface surface() const;
};
