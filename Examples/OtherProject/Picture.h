#pragma once

#include "Platform/Base/Types.h"

// Writes a PNG file of one color, whose lowest byte is red, with the imaging library, whose session must have
// been started.
bool writePicture(const TCHAR* path, std::uint32_t rgb);
