// What a file dialog shows of a model without loading it, and what the user reads when a model is damaged.
#include "Host.h"

#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/ModelFiles/BasicFileInfo.h"
#include "Bedrock/ModelFiles/BasicFileInfoStream.h"
#include "Platform/Files/CMemFile.h"
#include "Platform/Files/CompoundFile.h"
#include "Platform/Files/Paths.h"

#include <cstdio>

namespace {

void print(const char* label, const AString& text) {
    std::printf("  %-10s %s\n", label, StringUtil::toUtf8(text).c_str());
}

template <class Store> std::string bytesOf(Store store) {
    CMemFile file;
    MyArchive stream(&file, MyArchive::store);
    store(stream);
    stream.Close();
    std::string bytes(file.GetLength(), 0);
    file.SeekToBegin();
    file.Read(bytes.data(), UINT(bytes.size()));
    return bytes;
}

void saveModel(const AString& path) {
    BasicFileInfo info;
    info.username(u"Ann").savedPath(path).isWorkshared(true).worksharingState(WorksharingState::Central);
    info.m_documentVersion = DocumentVersion(GUIDvalue(GUIDconstructNew), 7);
    const std::string infoBytes = bytesOf([&](MyArchive& stream) { writeBasicFileInfo(&stream, info); });
    const platform::NamedStream streams[] = {{u"BasicFileInfo", infoBytes}};
    check(platform::writeCompoundFile(path, streams), "the model file is written");
}

void showFailure() {
    try {
        Archive::raiseCorruptDataException(u"House.ozn");
    } catch (CException* failure) {
        const OwnedException owned(failure);
        TCHAR message[200];
        failure->GetErrorMessage(message, std::size(message));
        print("an error", message);
        check(AString(message).find(u"House.ozn") > 0, "the message comes from the resources");
    }
}

} // namespace

void showModelFiles() {
    const AString path = platform::fromNative(hostFile("House.ozn"));
    saveModel(path);
    const Owner<BasicFileInfo> info = BasicFileInfo::extract(path);
    print("saved by", info->getUsername() + u" with " + info->getSavedInVersion());
    print("version", info->getDocumentVersion().toString());
    check(info->isCentral() && info->isSavedInCurrentVersion(), "the file describes itself");
    showFailure();
}
