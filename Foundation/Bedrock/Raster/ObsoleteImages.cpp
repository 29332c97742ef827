/*
 * Loads image objects of old archives into placeholders that own an ARasterImage. loadObject first
 * reads the header, which moves the stream on to the image data, then chooses the placeholder by
 * the runtime class it was given. The remaining bytes go through a temporary file, because the
 * image is constructed from a path. Damaged headers and unsuitable classes end in refuseData,
 * which throws.
 */
#include "Bedrock/Raster/ObsoleteImages.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Raster/ARasterImage.h"
#include "Bedrock/Raster/ImageFiles.h"

namespace {

constexpr std::uint16_t newClassMarker = 0xFFFF;

[[noreturn]] void refuseData(const char* reason) {
    Archive::throwException(Archive::CorruptData,
                            AString().format("%s: %s", "ObsoleteImageArchiveMgr::loadObject", reason),
                            nullptr);
}

std::string readClassName(MyArchive& stream) {
    std::uint16_t marker = 0, unused = 0, length = 0;
    stream >> marker;
    if (marker != newClassMarker) refuseData("no new class tag.");
    stream >> unused >> length;
    std::string name(length, '\0');
    if (stream.Read(name.data(), length) != length) refuseData("file is too short to load class name.");
    return name;
}

// Consumes the stream to its end, so nothing can follow the image data. A read of 0 bytes ends the
// loop.
Arr<char> readRest(MyArchive& stream) {
    Arr<char> bytes;
    char piece[16384];
    while (const unsigned count = stream.Read(piece, sizeof piece)) bytes.append(piece, int(count));
    return bytes;
}

// Compares for the exact class: a class derived from one of these four is refused too.
Owner<Obsolete3PartyImage> createPlaceholder(const ARuntimeClass* cls) {
    if (cls == ObsoleteAImage::s_GetARunTimeClass()) return makeOwner<ObsoleteAImage>();
    if (cls == ObsoleteSECImage::s_GetARunTimeClass()) return makeOwner<ObsoleteSECImage>();
    if (cls == ObsoleteSECJpeg::s_GetARunTimeClass()) return makeOwner<ObsoleteSECJpeg>();
    if (cls == ObsoleteASECJpeg::s_GetARunTimeClass()) return makeOwner<ObsoleteASECJpeg>();
    refuseData("the class holds no image.");
}

} // namespace

BEDROCK_DEFINE_PERSISTENT(A3PartyAImage) {}
BEDROCK_DEFINE_PERSISTENT(A3PartySECImage) {}
BEDROCK_DEFINE_PERSISTENT(A3PartySECJpeg) {}
BEDROCK_DEFINE_PERSISTENT(ObsoleteASECJpeg, .persistentName = "ASECJpeg") {}

Obsolete3PartyImage::Obsolete3PartyImage() = default;

Obsolete3PartyImage::~Obsolete3PartyImage() = default;

Owner<ARasterImage> Obsolete3PartyImage::takeImage() { return std::move(m_image); }

void Obsolete3PartyImage::setImage(Owner<ARasterImage> image) { m_image = std::move(image); }

namespace A3Party {

// One object serves all classes, since it keeps no state and loadObject is told the class.
ArchiveMgr* ObsoleteImageArchiveMgr::instance(const ARuntimeClass*) {
    static constinit ObsoleteImageArchiveMgr s_manager;
    return &s_manager;
}

void ObsoleteImageArchiveMgr::storeObject(const void*, MyArchive&) {
    dbgWarn("Should not try to save obsolete image");
}

// The name in the stream decides the format alone: "ASECJpeg" is opened as JPEG, other names as
// ImageFileFormat::None. The placeholder comes from `cls`. The caller takes over the returned
// object.
void* ObsoleteImageArchiveMgr::loadObject(const ARuntimeClass* cls, MyArchive& stream) {
    const ImageFileFormat format =
        readClassName(stream) == "ASECJpeg" ? ImageFileFormat::Jpeg : ImageFileFormat::None;
    Owner<Obsolete3PartyImage> placeholder = createPlaceholder(cls);
    // Deleted when the function is left, by an exception as well.
    const Raster::TemporaryFile file;
    file.write(readRest(stream));
    placeholder->setImage(makeOwner<ARasterImage>(file.path(), format));
    return placeholder.relinquish();
}

} // namespace A3Party
