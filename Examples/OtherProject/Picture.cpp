/*
 * Fills an image with one color and writes it as a PNG through the imaging library, returning
 * false if no row gets written.
 */
#include "Picture.h"

#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Files/FileWriteDescriptor.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"

using namespace Pictor;

bool writePicture(const TCHAR* path, std::uint32_t rgb) {
    const Size2i size = {320, 200};
    ImagePixel color;
    // The top byte is the alpha, set to opaque: brick, 0x00283CC8, becomes 0xFF283CC8.
    color.set(PixelType::Rgba, 0xFF000000 | rgb);
    const Image picture(size, RgbModel(24), color);

    FileWriteDescriptor writer(codecByKind(CodecKind::Png));
    writer.setFileSpecifier(FileSpecifier(StringBuffer(path)));
    writer.createImageFrame(RgbModel(24), size);
    if (writer.writeRows(picture.rep()->read(size, {0, 0})) < 1) return false;
    writer.close();
    return true;
}
