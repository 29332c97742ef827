#include "Picture.h"

#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Files/FileWriteDescriptor.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/Session.h"

#include <cstdio>

using namespace Pictor;

bool pictureComesBack() {
    // No format is known until the codecs are registered with the session.
    registerCodecsWith(*initializeSession(FileSpecifier(StringBuffer(u"paging.tmp")), 0));

    const FileSpecifier file(StringBuffer(u"plan.png"));
    const Size2i size = {320, 200};
    ImagePixel white;
    white.set(PixelType::Rgba, std::uint32_t(0xFFFFFFFF));
    const Image plan(size, RgbModel(24), white);

    std::remove("plan.png");
    FileWriteDescriptor writer(codecByKind(CodecKind::Png));
    writer.setFileSpecifier(file);
    writer.createImageFrame(RgbModel(24), size);
    if (writer.writeRows(plan.rep()->read(size, {0, 0})) < 1) return false;
    writer.close();

    const FileReadDescriptor reader(file);
    std::printf("The picture has %d x %d pixels\n", reader.size().width, reader.size().height);
    return reader.size().width == size.width && reader.size().height == size.height;
}
