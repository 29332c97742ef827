// The row iterators of OpenEXR frames. They decode a band of rows at a time, on all processors, deliver the
// top row first whatever the order of the file, and throw FormatCodecException* with the library's text for
// what it cannot read. The file and the description must outlive them.
#pragma once

#include "Pictor/Codecs/Framework/CodecInterfaces.h"

#include <string>

namespace Pictor {

struct ExrFile;
struct FrameDescription;

// The composite as four halves a pixel. Of a tiled file it delivers the stored levels too, each as a whole.
std::unique_ptr<RowIteratorInterface> createExrHalfRows(const ExrFile& file, const FrameDescription& frame);
// The composite as four floats a pixel.
std::unique_ptr<RowIteratorInterface> createExrFloatRows(const ExrFile& file, const FrameDescription& frame);
// One channel, in its own type.
std::unique_ptr<RowIteratorInterface> createExrChannelRows(const ExrFile& file, const FrameDescription& frame,
                                                           const std::string& channel);

} // namespace Pictor
