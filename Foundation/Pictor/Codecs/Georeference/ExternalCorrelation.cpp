/*
 * Keeps the path of a side-car and settles where it is read from or written to. find and
 * placeBeside choose the whole path and split it into parts, while rename changes one part and
 * builds the path again. m_isValid is separate from the path: a readable side-car or a set value
 * turns it on. replaceFile writes to the path chosen last and throws when there is none.
 */
#include "Pictor/Codecs/Georeference/ExternalCorrelation.h"

#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Session/Exceptions.h"
#include "Platform/Files/FileReplacement.h"

namespace Pictor {

namespace {

[[noreturn]] void reportNotCreated() {
    throw new FileIOException("File Create Error", FileIOFailure::WriteFailed);
}

} // namespace

void SideCarPath::splitSideCarPath() {
    if (file.path().isEmpty()) return;
    const PathParts parts = splitFilePathW(file.path().wide());
    directory = siblingPath(file, u"");
    name = StringBuffer(parts.name);
    // The split leaves out the dot, so it is added back: scan.tfw gives the name scan and the
    // extension .tfw.
    extension = StringBuffer(u"." + parts.extension);
}

void SideCarPath::rebuildSideCarPath() {
    // Without both parts the old path stays, even if the folder has just been changed.
    if (name.isEmpty() || extension.isEmpty()) return;
    directory = siblingPath(directory, u"");
    file = siblingPath(directory, name.wide() + extension.wide());
}

void SideCarPath::rename(const StringBuffer& path) {
    name = StringBuffer(splitFilePathW(path.wide()).name);
    wasFound = false;
    rebuildSideCarPath();
}

FormatCodecExternalCorrelationBase::FormatCodecExternalCorrelationBase(int nameText) {
    giveName(*this, {.name = nameText, .usage = usage()});
    m_isValid = false;
}

bool FormatCodecExternalCorrelationBase::find(const ImageFormatCodec* codec, const FileSpecifier& image,
                                              ReadArgument* resolver, std::u16string_view extension) {
    m_path.extension = StringBuffer(extension);
    // Set before the search, so it stays true when the search fails; m_isValid tells whether a
    // readable side-car turned up.
    m_path.wasFound = true;
    m_isValid = false;
    if (resolver) {
        if (!resolver->locateSideCar(codec, image, m_path.extension, m_path.file)) return false;
    } else {
        if (image.kind() != FileSpecifier::file) return false;
        m_path.file = companionPath(image, extension);
    }
    // The parts are taken from the path that was located, and are set even if that file proves
    // unreadable.
    m_path.splitSideCarPath();
    m_isValid = isReadableFileSpec(m_path.file);
    return m_isValid;
}

void WritableExternalCorrelation::setOrigin(const Point3d& origin) {
    m_origin = origin;
    m_isValid = true;
}

void WritableExternalCorrelation::setFirstVector(const Vector2d& vector) {
    m_firstVector = vector;
    m_isValid = true;
}

void WritableExternalCorrelation::setRotation(double rotation) {
    m_rotation = rotation;
    m_isValid = true;
}

void WritableExternalCorrelation::setSecondVector(const Vector2d& vector) {
    m_secondVector = vector;
    m_isValid = true;
}

void WritableExternalCorrelation::setUnits(GroundUnits units) {
    m_units = units;
    m_isValid = true;
}

void WritableExternalCorrelation::placeBeside(const FileSpecifier& image) {
    // Clearing first means that a refused image leaves no path behind, so a later replaceFile
    // throws instead of writing to an earlier place.
    m_path = {};
    if (image.kind() != FileSpecifier::file || image.path().isEmpty()) return;
    m_path.file = companionPath(image, extensionFor(splitFilePathW(image.path().wide()).extension));
    // An image named like its own side-car must not be replaced by it.
    if (nativePathOf(m_path.file) == nativePathOf(image)) m_path.file = {};
    m_path.splitSideCarPath();
}

void WritableExternalCorrelation::replaceFile(std::size_t count, const void* bytes) const {
    if (m_path.file.path().isEmpty()) reportNotCreated();
    platform::FileReplacement file(nativePathOf(m_path.file));
    // The commit is reached only after a successful write.
    if (!file.write({static_cast<const char*>(bytes), count}) || !file.commit()) reportNotCreated();
}

} // namespace Pictor
