// How the codec table makes each codec without knowing its class. A format's folder defines its function.
#pragma once

#include <memory>

namespace Pictor {

class ImageFormatCodec;

using CodecFactory = std::unique_ptr<ImageFormatCodec>();

CodecFactory createAAIGridCodec, createBAIGridCodec, createBmpCodec, createCalsCodec, createDdsCodec,
    createDemCodec, createDoqCodec, createDtedCodec, createEcwCodec, createExrCodec, createFastCodec,
    createFlicCodec, createGeospotCodec, createGifCodec, createHdrCodec, createIg4Codec, createJfifCodec,
    createJpeg2000Codec, createNitfCodec, createPcxCodec, createPictCodec, createPngCodec, createPsdCodec,
    createQBTiffCodec, createRlcCodec, createTargaCodec, createTiffCodec;

} // namespace Pictor
