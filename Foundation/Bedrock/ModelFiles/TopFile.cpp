#include "Bedrock/ModelFiles/TopFile.h"

#include "Bedrock/Archive/Streams/CRCFile.h"
#include "Bedrock/Archive/Streams/ReadFully.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/ModelFiles/NonelementStreamRevisions.h"
#include "Bedrock/ModelFiles/StorageUtil.h"

namespace {

// The whole stream, little-endian. It is written through a CRCFile; older writers stored it plain.
//   offset size
//        0    4  magic
//        4    4  bit 31: workshared; bits 0 to 30: version, always 0
//        8    8  revision pair of the contents
//       16    4  revision of the preview
struct Record {
    std::uint32_t magic = 0;
    std::uint32_t versionAndFlag = 0;
    FileVersionNumbers contentsRevision;
    std::int32_t previewRevision = -1;
};
static_assert(sizeof(Record) == 20);

constexpr std::uint32_t magic = 0x83279502;
constexpr std::uint32_t worksharedFlag = 0x80000000;

// Asks for the bytes, since copies of one record that differ in length refuse to tell it.
bool hasSizeOfChecksummedRecord(CFile& file) {
    constexpr UINT size = 49;
    BYTE bytes[size + 1];
    file.SeekToBegin();
    return readFully(file, bytes, sizeof bytes) == size;
}

} // namespace

void TopFile::setRevisions(const NonelementStreamRevisions& revisions) {
    m_previewStreamRevision = revisions.getRevision(StreamIdentifier::Preview).second;
    m_contentsRevision = revisions.getRevision(StreamIdentifier::Contents);
}

void TopFile::write(CFile* file) const {
    if (!file) return dbgAssertionFailed();
    // The old record is overwritten and the rest cut off afterwards: emptying the file first would give up
    // its space, and on a full disk leave the model without any record.
    file->SeekToBegin();
    const Record record = {magic, m_isWorkshared ? worksharedFlag : 0, m_contentsRevision,
                           m_previewStreamRevision};
    CRCFile checked(file);
    checked.startCheckingCRC(true);
    checked.Write(&record, sizeof record);
    checked.actuallyFlush();
    file->SetLength(file->GetPosition());
    checked.Close();
}

bool TopFile::readRecord(CFile& file) {
    Record record;
    if (file.Read(&record, sizeof record) != sizeof record) return false;
    if (record.magic != magic || (record.versionAndFlag & ~worksharedFlag) != 0) return false;
    if (char more; file.Read(&more, 1) != 0) return false;
    m_isWorkshared = record.versionAndFlag & worksharedFlag;
    m_contentsRevision = record.contentsRevision;
    m_previewStreamRevision = record.previewRevision;
    return true;
}

bool TopFile::read(CFile* file) {
    if (!file) {
        dbgAssertionFailed();
        return false;
    }
    CRCFile checked(file);
    for (const bool hasChecksums : {false, true}) {
        // Read as a checksummed block, any other file seems damaged, and warnings would say so.
        if (hasChecksums && !hasSizeOfChecksummedRecord(*file)) break;
        checked.restartCRC();
        checked.startCheckingCRC(hasChecksums);
        try {
            if (!readRecord(checked)) continue;
        } catch (CFileException* failure) {
            if (failure->m_cause != CFileException::endOfFile) throw;
            const OwnedException owned(failure); // the bytes are no checksummed block
            continue;
        }
        checked.Close();
        return true;
    }
    checked.Abort();
    return false;
}

AString getFlatPreviewFileName(int revision) {
    return StorageUtil::getFlatFileName(WhichFlatFileLock::Preview, FileVersionNumbers(revision));
}
