/*
 * Collects the placements stored in files beside an image, and stores placements beside an image
 * that was written. Reading builds the candidates, gives each one found the image's size and the
 * format's defaults, lets it parse its file and keeps it if it is still valid. Writing works on
 * clones, so the caller's placements keep their own path and units, and ends with a world file if
 * a placement would otherwise be lost.
 */
#include "Pictor/Codecs/Georeference/SideCars.h"

#include "Pictor/Codecs/Georeference/ResourceCorrelation.h"
#include "Pictor/Codecs/Georeference/TabCorrelation.h"
#include "Pictor/Codecs/Georeference/WorldCorrelation.h"
#include "Pictor/Codecs/Streams/ReadSource.h"

namespace Pictor {

CorrelationPropertySetIterator::CorrelationPropertySetIterator(bool forWriting, const ImageFormatCodec* codec,
                                                               const FileSpecifier& image,
                                                               ReadArgument* resolver) {
    if (forWriting) {
        add(FormatCodecWorldCorrelation(image));
        add(FormatCodecResourceCorrelation(image));
        return;
    }
    // `readSideCars` returns its placements in this order too.
    add(FormatCodecWorldCorrelation(codec, image, resolver));
    add(FormatCodecResourceCorrelation(codec, image, resolver));
    add(FormatCodecTabCorrelation(codec, image, resolver));
}

PropertyArray readSideCars(const ReadSource& source, const Size2i& size, const SideCarDefaults& defaults) {
    PropertyArray valid;
    if (source.stream()) return valid;
    CorrelationPropertySetIterator list(/*forWriting=*/false, &source.codec(), source.file(),
                                        source.argument());
    for (; !list.isDone(); list.next()) {
        auto& sideCar = dynamic_cast<FormatCodecExternalCorrelation&>(*list.current());
        if (!sideCar.isValid()) continue;
        // These four calls come before the file is read, because its reader computes with them:
        // the TAB reader needs the row count to find the lower edge.
        sideCar.setImageExtent(std::uint32_t(size.height), std::uint32_t(size.width));
        sideCar.setSecondVector(defaults.pixelSize);
        sideCar.setUnits(defaults.units);
        sideCar.setMode(defaults.mode);
        sideCar.readSideCar();
        // Above, valid meant that the file exists; here it means that its content gave a
        // placement.
        if (sideCar.isValid()) valid.add(&sideCar);
    }
    return valid;
}

void writeSideCars(const PropertyArray& placements, const FileSpecifier& image, const Size2i& size,
                   std::uint32_t bitsPerPixel) {
    const auto write = [&](FormatCodecExternalCorrelation& sideCar) {
        sideCar.setImageExtent(std::uint32_t(size.height), std::uint32_t(size.width));
        sideCar.setBitsPerPixel(bitsPerPixel);
        sideCar.convertAnglesToDegrees(); // a side-car does not name its units
        sideCar.writeSideCar();
    };
    const bool hasPath = image.kind() == FileSpecifier::file;
    const FormatCodecCorrelation* unstored = nullptr;
    bool hasWorldFile = false;
    for (int i = 0; i < placements.count(); ++i) {
        const FormatCodecCorrelation* const placement = validCorrelation(placements.at(i));
        if (!placement) continue;
        const std::unique_ptr<FormatCodecPropertyInterface> copy = placement->clone();
        auto* const sideCar = dynamic_cast<WritableExternalCorrelation*>(copy.get());
        const bool isOfOtherImage = !sideCar || sideCar->wasFound();
        // Only the first such placement is kept for the world file below.
        if (isOfOtherImage && !unstored) unstored = placement;
        if (!sideCar || (isOfOtherImage && !hasPath)) continue;
        if (isOfOtherImage) sideCar->placeBeside(image);
        write(*sideCar);
        if (dynamic_cast<FormatCodecWorldCorrelation*>(sideCar)) hasWorldFile = true;
    }
    // A copied resource file leaves `unstored` set and is followed by a world file; a copied world
    // file sets `hasWorldFile` and is not.
    if (!unstored || hasWorldFile || !hasPath) return;
    FormatCodecWorldCorrelation world(image);
    world.copyPlacement(*unstored);
    write(world);
}

} // namespace Pictor
