#include "Bedrock/ModelFiles/BasicFileInfoStream.h"

#include "Bedrock/Archive/Graph/ArchiveUtil.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/ModelFiles/BasicFileInfo.h"
#include "Bedrock/ModelFiles/Storage.h"
#include "Bedrock/ModelFiles/StorageUtil.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Tasks/Timing/BlockTimerToJournal.h"
#include "Bedrock/Tasks/Timing/BlockTimerToXml.h"
#include "Platform/Base/IgnoreFailure.h"

#include <optional>

namespace {

constexpr int longestString = 260;

// All models whose stream is older than version 10 share it.
constexpr ModelIdentity identityOfOldModels(GUID{
    0x2E8B291A, 0x064B, 0x473F, {0x81, 0xC8, 0x8D, 0xAC, 0xD6, 0x71, 0xE8, 0xAD}});

class StepTimer {
public:
    explicit StepTimer(const char* name) : m_journal(name, options()) {
        if (DebugModes::BlockTimer_ForceXML.isSet()) m_xml.emplace(name, options());
    }

private:
    static BlockTimerOptions options() {
        return {.enabled = DebugModes::BasicFileInfoExtractTimer.isSet(), .threshold = 0};
    }

    BlockTimerToJournal m_journal;
    std::optional<BlockTimerToXml> m_xml;
};

// Reads nothing more after a string that is damaged.
class FieldReader {
public:
    explicit FieldReader(MyArchive& archive) : m_archive(archive) {}
    bool isIntact() const { return m_isIntact; }

    void read(ArchiveScalar auto& value) {
        if (m_isIntact) m_archive >> value;
    }
    void read(AString& text) {
        m_isIntact = m_isIntact && ArchiveUtil::readString(m_archive, text, longestString);
    }
    void read(GUIDvalue& guid) {
        AString text;
        read(text);
        if (m_isIntact) guid = GUIDvalue(text);
    }
    void read(ModelIdentity& identity) {
        GUIDvalue guid;
        read(guid);
        if (m_isIntact) identity = ModelIdentity(guid);
    }
    void read(DocumentVersion& version) {
        GUIDvalue guid;
        AString text;
        read(guid);
        read(text);
        int saves = 0;
        text.toInt(&saves);
        if (m_isIntact) version = DocumentVersion(guid, saves);
    }

private:
    MyArchive& m_archive;
    bool m_isIntact = true;
};

// These versions store only the release's number; its name is ours with that number.
void deriveReleaseName(BasicFileInfo& info) {
    const AString runningNumber = AutoName::getProductReleaseNumber(/*releasedForm=*/true);
    if (info.m_format.isEmpty()) return;
    info.m_productReleaseName = AutoName::getProductReleaseName(/*releasedForm=*/true);
    if (info.m_format != runningNumber &&
        info.m_productReleaseName.replace(runningNumber, info.m_format) == 0)
        info.m_productReleaseName += u" " + info.m_format;
    info.combineReleaseNameAndVmkVersionToBuildVersion();
}

void readRelease(FieldReader& reader, BasicFileInfo& info) {
    if (info.m_version >= 12) {
        reader.read(info.m_format);
        reader.read(info.m_vmkVersion);
        if (reader.isIntact()) deriveReleaseName(info);
    } else {
        reader.read(info.m_buildVersion);
        info.splitBuildVersionToReleaseNameAndVmkVersion();
        info.m_format = info.releaseYear();
    }
}

} // namespace

void writeBasicFileInfo(MyArchive* archive, const BasicFileInfo& info) {
    MyArchive& out = *archive;
    const auto write = [&](const AString& text) {
        const bool fits = text.getLength() <= longestString;
        if (!fits) dbgWarn(AString().format("A text is too long for the BasicFileInfo stream: %s", text));
        ArchiveUtil::writeString(out, fits ? text : AString());
    };
    out << BasicFileInfo::CurrentVersion << info.m_isWorkshared << BYTE(info.m_worksharingState);
    write(info.m_username);
    write(info.m_centralPath);
    write(info.m_format);
    write(info.m_vmkVersion);
    write(info.m_savedPath);
    out << info.m_openWorksetDefault << info.m_isProjectKestrelFile;
    write(info.m_centralIdentity.getGUID().asAString());
    write(info.m_localeWhenSaved);
    out << info.m_allLocalChangesSavedToCentral << info.m_latestCentralVersion;
    write(info.m_latestCentralEpisodeGUID.asAString());
    write(info.m_documentVersion.getVersionGUID().asAString());
    write(AString().assign(info.m_documentVersion.getNumberOfSaves()));
    write(info.m_modelIdentity.getGUID().asAString());
    out << info.m_isSingleUserCloudModel;
    write(info.m_author);

    out << '\r' << '\n';
    out.WriteString(info.debugDump());
    out << '\r' << '\n';
}

bool readBasicFileInfo(MyArchive* archive, BasicFileInfo& info) {
    unsigned version = 0;
    *archive >> version;
    if (version > BasicFileInfo::CurrentVersion) {
        dbgWarn("BasicFileInfo version unknown");
        return false;
    }
    info.m_version = int(version);
    BYTE state = 0;
    *archive >> info.m_isWorkshared >> state;
    if (WorksharingState(state) > WorksharingState::CreatedLocal) {
        dbgWarn("BasicFileInfo WorksharingState unknown");
        return false;
    }
    info.m_worksharingState = WorksharingState(state);

    FieldReader reader(*archive);
    const auto since = [&](unsigned firstVersion, auto& member) {
        if (version >= firstVersion) reader.read(member);
    };
    since(0, info.m_username);
    since(0, info.m_centralPath);
    if (reader.isIntact()) readRelease(reader, info);
    since(1, info.m_savedPath);
    since(3, info.m_openWorksetDefault);
    since(4, info.m_isProjectKestrelFile);
    since(5, info.m_centralIdentity);
    since(6, info.m_localeWhenSaved);
    since(7, info.m_allLocalChangesSavedToCentral);
    since(8, info.m_latestCentralVersion);
    since(8, info.m_latestCentralEpisodeGUID);
    since(9, info.m_documentVersion);
    since(10, info.m_modelIdentity);
    if (version < 10) info.m_modelIdentity = identityOfOldModels;
    since(11, info.m_isSingleUserCloudModel);
    since(13, info.m_author);
    return reader.isIntact();
}

bool extractBasicFileInfo_RootStorage(IStorage** root, BasicFileInfo& info) {
    SetLastError(ERROR_SUCCESS);
    COleStreamFile stream;
    CFileException error;
    {
        const StepTimer timer("BasicFileInfo - oleStream.OpenStream");
        if (!stream.OpenStream(*root, StorageUtil::getStreamName(StreamIdentifier::BasicFileInfo),
                               STGM_READ | STGM_SHARE_EXCLUSIVE, &error)) {
            FYI::fyiComment(AString().format("OpenStream FileException %08x %08x %s", error.m_cause,
                                             error.m_lOsError, error.m_strFileName));
            return false;
        }
    }
    const StepTimer timer("BasicFileInfo - StgOpenStorage");
    MyArchive archive(&stream, MyArchive::load);
    return readBasicFileInfo(&archive, info);
}

bool extractBasicFileInfo_FilePath(const TCHAR* path, BasicFileInfo& info) {
    const StepTimer whole("BasicFileInfo - extractBasicFileInfo");
    bool wasRead = false;
    ignoreFailure([&] {
        Storage root;
        {
            const StepTimer timer("BasicFileInfo - StgOpenStorage");
            if (StgOpenStorage(path, STGM_READ | STGM_PRIORITY, root.address()) != S_OK) return;
        }
        wasRead = extractBasicFileInfo_RootStorage(root.address(), info);
    });
    return wasRead;
}

AString getFlatBasicFileInfoFileName(int revision) {
    return StorageUtil::getFlatFileName(WhichFlatFileLock::BasicFileInfo, FileVersionNumbers(revision));
}
