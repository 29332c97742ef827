/*
 * Moves an object graph through a stack of layers: the archive writes to a buffered stream, that
 * to a compressor, that to a checksumming file, and that to the disk. Loading builds the same
 * stack over an existing file, so the checksums cover the compressed bytes in both directions. A
 * save works on a tentative file, which takes the place of the target only when it is committed at
 * the end. Failures of a save reach the caller as exceptions, whereas `loadModel` catches those of
 * a load, prints them and returns null.
 */
#include "ModelStorage.h"

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PersistentClass.h"
#include "Bedrock/Archive/Graph/ISegmentedBlockWriter.h"
#include "Bedrock/Archive/Graph/StdSerializer.h"
#include "Bedrock/Archive/Streams/CompressFile.h"
#include "Bedrock/Archive/Streams/CRCFile.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Storage/Files/TentativeCreation.h"
#include "Platform/Files/Paths.h"

#include <algorithm>
#include <cstdio>

namespace {

// Used for storing and for loading, so that a load expects the integrity data that a save has
// written.
constexpr Archive::Integrity integrity = Archive::Integrity::Checksummed;

// Whether the class may have been found by a former name, and the file has other fields for it. The objects
// may then be those of a missing add-in whose class has that name.
bool mayBeOfMissingAddIn(const PersistentClass& cls, const ArchiveClassMaps& classMaps) {
    // The caller has to rule out a null `runtimeClass` first, as `warnOfMissingClasses` does.
    const ARuntimeClass& known = *cls.runtimeClass;
    if (!classMaps.isDoubtful(&known) || !known.hasFlag(ClassFlag::Renamed)) return false;
    const auto& stored = cls.getFields();
    // Only storable entries are counted, as the others have no counterpart in the file. With 5 of
    // them against 4 stored fields the class is suspect; with 5 against 5 it is so only if a
    // stored field is obsolete.
    const auto fieldCount = std::ranges::count_if(known.getDDTable()->fields(), &ADDEntry::IsStorable);
    return std::ssize(stored) != fieldCount ||
           std::ranges::any_of(stored, &PersistentClass::FieldInfo::isObsolete);
}

// A load leaves out objects whose class is missing, such as those of an add-in that is not installed.
void warnOfMissingClasses(const ArchiveClassMaps& classMaps) {
    for (const PersistentClass* cls : classMaps.classLoadArray()) {
        // Entries of the array can be null and are skipped.
        if (cls && !cls->runtimeClass)
            std::printf(
                "The model has objects of the unknown class %s. Save it under another name to keep them.\n",
                cls->getClassStoredName());
        else if (cls && mayBeOfMissingAddIn(*cls, classMaps))
            std::printf("The model's objects of class %s may be those of a missing add-in. Save it under "
                        "another name to keep them.\n",
                        cls->getClassStoredName());
    }
}

Owner<AObject> loadFrom(CFile& file, const ARuntimeClass* expected) {
    MyArchive stream(&file, MyArchive::load);
    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
    if (!archive.LoadHeader(nullptr, 0))
        Archive::throwException(Archive::BadHeader, {}, archive.getFileName());
    bool isCorrupted = false;
    GenericOwner root = archive.LoadModel({.m_integrity = integrity}, &isCorrupted);
    // Damage may be reported by the flag instead of an exception, so it is tested before anything
    // uses `root`.
    if (isCorrupted) Archive::raiseCorruptDataException(archive.getFileName());
    // The `loadModel` template casts the result to its class without a test of its own and relies
    // on this one.
    verifyClass(/*exact=*/false, root, expected, &archive);
    warnOfMissingClasses(*archive.getClassMaps());
    archive.Close();
    return Owner<AObject>(static_cast<AObject*>(root.relinquish()));
}

} // namespace

// If anything throws, the layers abort instead of closing, and the file that was at the path stays.
void saveModel(const AObject& root, const std::filesystem::path& path, ADocument* document) {
    const CString name(path.c_str());
    TentativeFileCreation creation(name);
    // `GetLastError` has to be asked at once, before another system call replaces the code.
    if (!creation.ok()) CFileException::ThrowOsError(LONG(GetLastError()), name);
    CRCFile checked(creation.getFile());
    // Checking starts before the compressor is opened, so that whatever the compressor writes
    // first is covered too.
    checked.startCheckingCRC(/*start=*/true);
    CompressFile compressed(&checked);
    if (!compressed.OpenCompressStreamWrite()) Archive::raiseSoftwareProblemException(name);
    // Without the flag, the destructor would flush a half-written model into the layers below
    // while an exception unwinds. On success `archive.Close` has already passed everything on.
    MyArchive stream(&compressed, MyArchive::store | MyArchive::bNoFlushOnDelete);
    StreamBlockWriter sections(stream);

    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
    archive.StoreHeader(nullptr, 0);
    archive.StoreModel(&root, {.m_document = document, .m_integrity = integrity, .m_blockWriter = &sections});
    // From the top layer down: closing the archive can still hand data to the compressor, and
    // closing that can still write to the file. The commit comes last, when nothing is left to
    // fail before it.
    archive.Close();
    compressed.Close();
    creation.commitCreation();
}

Owner<AObject> loadModel(const std::filesystem::path& path, const ARuntimeClass* expected) {
    try {
        CFile file(AString(path.c_str()), CFile::modeRead);
        CRCFile checked(&file);
        checked.startCheckingCRC(/*start=*/true);
        CompressFile compressed(&checked);
        if (!compressed.OpenCompressStreamRead()) Archive::raiseCorruptDataException(file.GetFilePath());
        return loadFrom(compressed, expected);
    } catch (CException* failure) {
        const OwnedException owned(failure);
        TCHAR message[512] = {};
        failure->GetErrorMessage(message, std::size(message));
        AString text(message);
        const std::filesystem::path fullPath = std::filesystem::absolute(path).lexically_normal();
        // The message may hold the absolute path: for `out/a.ozn` given in `/work`,
        // `/work/out/a.ozn` becomes `out/a.ozn` again. Normalizing removes parts such as `./`,
        // which would keep the two from matching.
        text.replace(platform::fromNative(fullPath), AString(path.c_str())); // as a terminal shows paths
        std::printf("Refused: %s\n", NarrowString(text).nstr());
        return nullptr;
    }
}
