// What a file dialog shows of a model without loading it, and what the user reads when a model is damaged.
#include "Host.h"

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/ModelFiles/BasicFileInfo.h"
#include "Bedrock/ModelFiles/BasicFileInfoStream.h"
#include "Bedrock/ModelFiles/FilePreview.h"
#include "Bedrock/Raster/ARasterImage.h"
#include "Platform/Files/CMemFile.h"
#include "Platform/Files/CompoundFile.h"
#include "Platform/Files/Paths.h"

#include <cstdio>

namespace {

// Pads the label to ten characters, so that the values printed by `showModelFiles` and
// `showPreview` line up.
void print(const char* label, const AString& text) {
    std::printf("  %-10s %s\n", label, StringUtil::toUtf8(text).c_str());
}

// Runs `store` on an archive over a file in memory and returns the bytes it wrote. They are copied
// while `stream` still exists, so the callable has to close its archive before it returns; bytes
// still buffered there would be missing from the result.
template <class Store> std::string bytesOf(Store store) {
    CMemFile file;
    MyArchive stream(&file, MyArchive::store);
    store(stream);
    std::string bytes(file.GetLength(), 0);
    // Storing leaves the position at the end, where `Read` would find nothing.
    file.SeekToBegin();
    file.Read(bytes.data(), UINT(bytes.size()));
    return bytes;
}

void storePreview(MyArchive& stream) {
    FilePreview preview;
    // Stored at 128 by 128, while `showPreview` asks for 32 by 32. The size printed there is taken
    // from the bitmap that comes back, not from the request.
    preview.m_pAImage = makeOwner<ARasterImage>(128, 128, ImageBitsPerPixel::Bits24, /*compress=*/true);
    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
    archive.StoreHeader(nullptr, 0);
    archive.StoreModel(&preview, {});
    archive.Close();
}

// Puts just two streams into the file and no model, which is enough for `BasicFileInfo::extract`
// and `prepareFilePreview`.
void saveModel(const AString& path) {
    BasicFileInfo info;
    // The check of `isCentral` in `showModelFiles` depends on the state set here.
    info.username(u"Ann").savedPath(path).isWorkshared(true).worksharingState(WorksharingState::Central);
    info.m_documentVersion = DocumentVersion(GUIDvalue(GUIDconstructNew), 7);
    const std::string infoBytes = bytesOf([&](MyArchive& stream) {
        writeBasicFileInfo(&stream, info);
        stream.Close();
    });
    const std::string previewBytes = bytesOf(storePreview);
    const platform::NamedStream streams[] = {{u"BasicFileInfo", infoBytes},
                                             {u"OstinPreview4.0", previewBytes}};
    check(platform::writeCompoundFile(path, streams), "the model file is written");
}

void showPreview(const AString& path) {
    const SIZE size = {32, 32};
    HBITMAP handle = nullptr;
    AString base64;
    if (!check(prepareFilePreview(path, &handle, &size, &base64), "the preview is read")) return;
    BITMAP bitmap;
    CBitmap(handle).GetBitmap(&bitmap);
    print("preview", AString().format("%d by %d pixels; in base64 %s...", bitmap.bmWidth, bitmap.bmHeight,
                                      base64.left(24)));
}

void showFailure() {
    try {
        Archive::raiseCorruptDataException(u"House.ozn");
    } catch (CException* failure) {
        // The exception arrives as a pointer. The owner releases it when the handler ends, after
        // its message has been read.
        const OwnedException owned(failure);
        TCHAR message[200];
        failure->GetErrorMessage(message, std::size(message));
        std::printf("If it were damaged, the user would read: %s\n", StringUtil::toUtf8(message).c_str());
        // Above 0, not merely found: a message that is just the file name, or begins with it,
        // fails the check.
        check(AString(message).find(u"House.ozn") > 0, "the message comes from the resources");
    }
}

} // namespace

// Preview support is initialized before `saveModel`, which already creates a raster image, and is
// given up only after `showPreview` has read the image back.
void showModelFiles() {
    const AString path = platform::fromNative(hostFile("House.ozn"));
    initializePreview();
    saveModel(path);
    const Owner<BasicFileInfo> info = BasicFileInfo::extract(path);
    std::puts("Without loading its model, House.ozn says of itself");
    print("saved by", info->getUsername() + u" with " + info->getSavedInVersion());
    print("version", info->getDocumentVersion().toString());
    check(info->isCentral() && info->isSavedInCurrentVersion(), "the file describes itself");
    showPreview(path);
    uninitializePreview();
    showFailure();
}
