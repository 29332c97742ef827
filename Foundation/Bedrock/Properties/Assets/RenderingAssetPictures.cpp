// An asset's preview image and its thumbnail file.
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Properties/Assets/APropertyScalars.h"
#include "Bedrock/Properties/Assets/RenderingAsset.h"
#include "Bedrock/Raster/ARasterImage.h"
#include "Bedrock/Storage/Files/FileUtil.h"

namespace {

// An image that is only a bitmap has no bytes that a model could store, and is replaced by one that has.
Owner<ARasterImage> storable(Owner<ARasterImage> image) {
    if (!image || !image->getCompressedRawData().empty()) return image;
    if (!image->getCBitmap() || !image->getCBitmap()->GetSafeHandle()) return image;
    auto encoded = makeOwner<ARasterImage>(image->detachHBITMAP());
    encoded->setDpiX(image->getDpiX());
    encoded->setDpiY(image->getDpiY());
    return encoded;
}

AString normalized(AString path) {
    path.toLower();
    path.replace(u'/', u'\\');
    return path;
}

// Returns the part of a normalized path below the folder; nothing if it lies elsewhere.
AString partBelow(const AString& folder, const AString& path) {
    if (folder.isEmpty()) return {};
    const AString prefix = normalized(folder).trimRight(u'\\') + u'\\';
    return path.left(prefix.getLength()) == prefix ? path.mid(prefix.getLength()) : AString();
}

// Returns the part of a normalized path below a temporary folder, of this machine or of another; else
// nothing.
AString partBelowTemporaryFolder(const AString& path) {
    const AString mark = u"\\temp\\";
    const int at = path.find(mark);
    return at >= 0 ? path.mid(at + mark.getLength()) : partBelow(FileUtil::tempDirectory(), path);
}

bool isInMaterialLibrary(const AString& path) {
    return std::ranges::any_of(getOptions()->getMaterialLibraryPaths(), [&](const AString& folder) {
        return !folder.isEmpty() && !partBelow(AutoName::unrelativizePath(folder), path).isEmpty();
    });
}

AString fileNameOf(const AString& path) { return path.mid(normalized(path).reverseFind(u'\\') + 1); }

bool climbsUp(const AString& path) { return (u"\\" + normalized(path) + u'\\').find(u"\\..\\") >= 0; }

} // namespace

ARasterImage* RenderingAsset::getImage() const {
    if (!m_oImage) return nullptr;
    CBitmap rendered(m_oImage->getHBITMAP(/*transparency=*/true));
    BITMAP size; // an opened picture has not recorded its own
    if (!rendered.GetBitmap(&size)) return nullptr;
    auto image = makeOwner<ARasterImage>(size.bmWidth, size.bmHeight, ImageBitsPerPixel::Bits32,
                                         /*compress=*/false);
    CBitmap* const bitmap = image->getCBitmap();
    if (!bitmap) return nullptr;
    bitmap->DeleteObject();
    bitmap->Attach(rendered.Detach());
    // The stored bytes tell which pixels are transparent.
    image->getCompressedRawData() = m_oImage->copyStoredForm()->getCompressedRawData();
    return image.relinquish();
}

void RenderingAsset::setImage(ARasterImage* image) {
    if (image && image == m_oImage.get()) throw DualOwnership();
    m_oImage = storable(Owner<ARasterImage>(image));
}

Owner<ARasterImage> RenderingAsset::copyImage() const {
    if (!m_oImage) return nullptr;
    if (!m_oImage->getCompressedRawData().empty()) return m_oImage->copyStoredForm();
    return storable(Owner<ARasterImage>(getImage()));
}

AString RenderingAsset::getExternalThumbnailFile(bool createFolder) const {
    const auto* const thumbnail = dynamic_cast<const APropertyString*>(findByName_(THUMBNAIL));
    if (!thumbnail) return {};

    AString relative = thumbnail->getValue();
    const FileUtil::Split parts(relative);
    if (parts.isRelative()) {
        if (parts.folders.size() >= 2) return relative;
    } else {
        const AString path = normalized(relative);
        relative = partBelowTemporaryFolder(path);
        if (relative.isEmpty()) {
            if (isInMaterialLibrary(path)) return path;
            relative = fileNameOf(path);
        }
    }
    // The path comes from a file, and must not lead out of the temporary folder.
    if (climbsUp(relative)) relative = fileNameOf(relative);
    if (climbsUp(relative)) return {};

    const AString result = FileUtil::unsplit(FileUtil::tempDirectory(), relative, AString());
    if (createFolder) {
        const FileUtil::Split place(result);
        const AString folder = place.drive + place.folder;
        if (!FileUtil::dirExists(folder)) FileUtil::createDirectory(folder);
    }
    return result;
}
