#include "Bedrock/ModelFiles/FilePreview.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/ModelFiles/CompanionFolderPaths.h"
#include "Bedrock/ModelFiles/Storage.h"
#include "Bedrock/ModelFiles/StorageUtil.h"
#include "Bedrock/ModelFiles/TopFile.h"
#include "Bedrock/Raster/ARasterImage.h"
#include "Bedrock/Raster/ObsoleteImages.h"
#include "Bedrock/Storage/Resources/PreviewUtil.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>
#include <openssl/evp.h>

BEDROCK_DEFINE_PERSISTENT(FilePreview, .schema = 7) {
    DD_ENTRY(m_pAImage);

    // Schema 0 held the picture in an object of the former imaging component.
    dd.detached<Owner<ObsoleteASECJpeg>>(
        "m_pASECJpeg", [](FilePreview& preview, Owner<ObsoleteASECJpeg>& old, const ClassUpgradeContext&) {
            if (old) preview.m_pAImage = old->takeImage();
        });
}

FilePreview::FilePreview() = default;
FilePreview::FilePreview(FilePreview&& other) noexcept = default;
FilePreview& FilePreview::operator=(FilePreview&& other) = default;
FilePreview::~FilePreview() = default;

namespace {

constexpr LONG usualSide = 128;

// RFC 4648, with padding and without line breaks.
AString toBase64(const Arr<char>& bytes) {
    std::string text((std::size_t(bytes.size()) + 2) / 3 * 4, '\0'); // the encoder also writes its terminator
    EVP_EncodeBlock(reinterpret_cast<BYTE*>(text.data()), reinterpret_cast<const BYTE*>(bytes.data()),
                    bytes.size());
    return text.c_str();
}

Owner<CFile> openStreamOf(IStorage* root) {
    Owner<COleStreamFile> stream = makeOwner<COleStreamFile>();
    for (const AString& name :
         {StorageUtil::getStreamName(StreamIdentifier::Preview), AString(u"OstinPreview")})
        if (stream->OpenStream(root, name, STGM_READ | STGM_SHARE_EXCLUSIVE)) return stream;
    return nullptr;
}

Owner<CFile> openFlatFileOf(const TCHAR* model) {
    constexpr UINT flags = CFile::modeRead | CFile::shareDenyWrite;
    CFile topStream;
    TopFile top;
    if (!topStream.Open(model, flags) || !top.read(&topStream)) return nullptr;
    const AString folder = CompanionFolderPaths(model, /*migrate=*/false).dataDirectory();
    Owner<CFile> file = makeOwner<CFile>();
    if (!file->Open(folder + u"\\" + getFlatPreviewFileName(top.previewStreamRevision()), flags))
        return nullptr;
    return file;
}

Owner<FilePreview> loadPreview(const TCHAR* model) {
    Storage root;
    const bool isCompound = StgOpenStorage(model, STGM_READ | STGM_PRIORITY, root.address()) == S_OK;
    const Owner<CFile> file = isCompound ? openStreamOf(root.get()) : openFlatFileOf(model);
    if (!file) return nullptr;
    MyArchive stream(file.get(), MyArchive::load);
    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
    if (!archive.LoadHeader(nullptr, 0)) return nullptr;
    const DictionaryAnalysisDefs::PreviewModeSetter previewMode;
    bool hasBadChecksum = false;
    GenericOwner loaded = archive.LoadModel({.m_refusesLongChains = true}, &hasBadChecksum);
    archive.Close();
    if (hasBadChecksum) dbgWarn("badChecksum in prepareFilePreview");
    if (!loaded || !loaded.getClass()->isDerivedFrom(FilePreview::s_GetARunTimeClass())) return nullptr;
    return Owner<FilePreview>(static_cast<FilePreview*>(loaded.relinquish()));
}

// The size is stored beside the picture; if the two differ, the preview is damaged.
bool hasSizeOfItsPicture(ARasterImage& image) {
    if (!image.getImage()) image.internalOpen();
    if (!image.getImage()) return false;
    const Pictor::Size2i size = image.getImage()->rep()->size();
    return size.width == image.getWidth() && size.height == image.getHeight();
}

// Null on failure.
HBITMAP renderPreview(const TCHAR* model, const SIZE* size, AString* base64) {
    HBITMAP stored = nullptr;
    if (!bitmapFromFilePreview(loadPreview(model).get(), &stored, base64)) return nullptr;
    if (!size || (size->cx == usualSide && size->cy == usualSide)) return stored;
    const CBitmap owned(stored);
    return PreviewUtil::resizeBitmap(stored, size->cx, size->cy, /*bitsPerPixel=*/0, /*keepAspect=*/true);
}

} // namespace

void initializePreview() { ARasterImage::initializePictor(); }
void uninitializePreview() { ARasterImage::destroyPictor(); }

bool bitmapFromFilePreview(FilePreview* preview, HBITMAP* bitmap, AString* base64) {
    if (!preview || !bitmap || !preview->m_pAImage) return false;
    ARasterImage& image = *preview->m_pAImage;
    if (!hasSizeOfItsPicture(image)) return false;
    const AString text = base64 ? toBase64(image.getCompressedRawData()) : AString();
    const HBITMAP rendered = image.getHBITMAP(/*transparency=*/true);
    if (!rendered) return false;
    *bitmap = rendered;
    if (base64) *base64 = text;
    return true;
}

bool prepareFilePreview(const TCHAR* path, HBITMAP* bitmap, const SIZE* size, AString* base64) {
    if (!path || !bitmap) return false;
    AString text;
    HBITMAP rendered = nullptr;
    ignoreFailure([&] { rendered = renderPreview(path, size, base64 ? &text : nullptr); });
    if (!rendered) return false;
    *bitmap = rendered;
    if (base64) *base64 = std::move(text);
    return true;
}
