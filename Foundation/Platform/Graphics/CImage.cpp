/*
 * Connects CImage to replaceable image codecs and counts the starts of the imaging library. Load()
 * and Save() fail unless a start is in effect and the codec's function is set; decoding and
 * encoding happen behind those pointers.
 */
#include "Platform/Graphics/CImage.h"

#include "Platform/Base/Text.h"

#include <atomic>
#include <string_view>

namespace {

constexpr std::uintptr_t validToken = 1;
constinit std::atomic<int> g_startCount = 0;

} // namespace

namespace platform {

constinit ImageCodecs imageCodecs;

std::optional<ImageEncoding> encodingOfFileName(const TCHAR* path) {
    using enum ImageEncoding;
    constexpr std::pair<const TCHAR*, ImageEncoding> extensions[] = {
        {u".bmp", Bmp},   {u".dib", Bmp}, {u".rle", Bmp}, {u".jpg", Jpeg}, {u".jpeg", Jpeg}, {u".jpe", Jpeg},
        {u".jfif", Jpeg}, {u".png", Png}, {u".gif", Gif}, {u".tif", Tiff}, {u".tiff", Tiff}};
    // The last dot counts, so a.b.png is a PNG. A dot in a directory name leaves a tail with a
    // slash, which matches no extension.
    const std::size_t dot = std::u16string_view(path).rfind(u'.');
    if (dot == std::u16string_view::npos) return std::nullopt;
    for (const auto& [extension, encoding] : extensions)
        if (CString(path + dot).CompareNoCase(extension) == 0) return encoding;
    return std::nullopt;
}

} // namespace platform

void GdiplusStartup(std::uintptr_t* token) {
    ++g_startCount;
    *token = validToken;
}

// Starts are counted, so loading works until each has been matched. Any other token is ignored.
void GdiplusShutdown(std::uintptr_t token) {
    if (token == validToken) --g_startCount;
}

HRESULT CImage::Load(const TCHAR* path) {
    const auto load = platform::imageCodecs.load;
    // The tests come first, so the codec is not called before a start.
    return g_startCount > 0 && load && Attach(load(path)) ? S_OK : E_FAIL;
}

HRESULT CImage::Save(const TCHAR* path, const platform::ImageSaveOptions& options) const {
    const auto save = platform::imageCodecs.save;
    const platform::Surface pixels = surface();
    // GIF is refused here although encodingOfFileName() recognizes it. A null top means that there
    // is no bitmap.
    if (g_startCount < 1 || !save || !pixels.top || options.encoding == platform::ImageEncoding::Gif)
        return E_FAIL;
    return save(pixels, path, options) ? S_OK : E_FAIL;
}

// The surface only refers to the pixels; the share taken here ends on return, so the image must
// keep its bitmap meanwhile.
platform::Surface CImage::surface() const {
    const auto bitmap = platform::findBitmap(m_hObject);
    return bitmap ? bitmap->surface() : platform::Surface();
}
