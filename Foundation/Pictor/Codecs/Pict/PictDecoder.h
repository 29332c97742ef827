// A QuickDraw picture is big-endian. A rectangle is top, left, bottom and right, in 2 bytes each.
//
//     offset size
//          0  512   belongs to the application that wrote the file
//        512    2   the low 16 bits of the picture's size
//        514    8   the frame, a rectangle
//        522        version 1: 11 01, then opcodes of one byte
//                   version 2: zeros, 11 02 FF, then opcodes of two bytes at even offsets
//
// Each opcode is followed by its data, and 0xFF is the last. Only bitmaps and pixel maps are drawn; lines,
// shapes, text and regions are passed over.
#pragma once

#include "Pictor/Codecs/Framework/FrameDescription.h"
#include "Pictor/Codecs/Pict/PictDrawing.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Session/FileTest.h"

namespace Pictor {

// A picture that is a plain copy of one indexed map is a palette image, any other is RGB.
class PictDecoder : public FrameDescription {
public:
    // Returns FileEncodingUnsupported for a picture that is damaged, has no raster, or moves or stretches one
    // sideways.
    FileTest read(const BoundedReader& file);
    // Writes one row. Where nothing is drawn it is white, or the lightest color of the palette.
    void drawRow(int y, std::uint8_t* pixels) const;

private:
    void takePalette(const PictBlitRecord& record);

    PictRectangle m_frame;
    std::vector<PictBlitRecord> m_records;
};

} // namespace Pictor
