// The codecs behind the platform's `CImage`. The imaging library must be running.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Platform/Graphics/CImage.h"

namespace Raster {

// Returns a DIB section of 32 bits for a picture with opacities, else of 24; null if the file cannot be read.
HBITMAP loadBitmapFile(const TCHAR* path);
bool saveBitmapFile(const platform::Surface& pixels, const TCHAR* path,
                    const platform::ImageSaveOptions& options);
// As `encodeImage`.
Arr<char> encodeBitmap(const platform::Surface& pixels, const platform::ImageSaveOptions& options);

} // namespace Raster
