// The part of DictionaryAnalysis that keeps the results of the graph in a file from one run to the next. The
// file is little-endian:
//
//     offset    size
//          0       4   0x05131972
//          4       4   version, 3
//          8           the definitions of all classes, then a DDGraphSerializable as a plain graph without header
//     end - 16     8   hash of all that the results depend on; the definitions leave out nonsaved fields and helpers
//     end -  8     8   hash of all bytes before it
//
// Both hashes are 64-bit FNV-1a. A file that fails any test is computed anew, and the journal says why.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Graph/AArchiveHeader.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Options/Folders/SpecialFolders.h"
#include "Bedrock/Options/Product/UIlessClientUtil.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/CMemFile.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>

namespace {

constexpr std::uint32_t magic = 0x05131972;
// A file with any other number is rejected before its definitions are read, so a change of the
// layout needs a new version.
constexpr std::uint32_t version = 3;
constexpr std::size_t headerSize = 8;
constexpr std::size_t hashSize = 8;
// That is 268435456 bytes. Of a longer file only this much is read, and its last eight bytes are
// then not expected to match the hash of the rest, so it is rejected as corrupt.
constexpr UInt64 maxFileSize = 256 << 20;

constexpr const char* unreadable = "DDGraph is out-of-date or corrupt. Recomputing DDGraph.";
constexpr const char* dictionaryChanged = "Data dictionary changed. Recomputing DDGraph.";

// Ends the reading of a file that does not apply.
struct Rejection {
    AString comment;
};

UInt64 hashOf(std::string_view bytes) {
    UInt64 hash = 0xCBF29CE484222325;
    // The cast keeps a byte from 0x80 up from being sign-extended where char is signed: 0x80 would
    // otherwise flip the upper 56 bits of the hash as well.
    for (const char byte : bytes) hash = (hash ^ std::uint8_t(byte)) * 0x100000001B3;
    return hash;
}

// Writes the value as it lies in memory, so the type of the argument decides how many bytes go in.
template <class T> void append(std::string& bytes, T value) {
    bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

template <class T> T valueAt(std::string_view bytes, std::size_t offset) {
    if (bytes.size() < offset + sizeof(T)) throw Rejection{unreadable};
    T value;
    // Copied rather than cast, as the offset need not be aligned for T.
    std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}

// The classes must come sorted by persistent name: namesakes are found only as neighbours, and the
// matrix counts classes by their position.
UInt64 hashOfDictionary(const Arr<const ARuntimeClass*>& classes,
                        const std::set<const ARuntimeClass*>& referenceable) {
    std::string text;
    // The closing zero keeps names apart: "ab", "c" and "a", "bc" give different text. A null name
    // counts as an empty one.
    const auto appendName = [&](const char* name) { text.append(name ? name : "").push_back('\0'); };
    std::unordered_map<const ARuntimeClass*, int> namesakes; // of the class before them
    // With classes A, B, B, the second B gets number 2. A reference to it adds "B" and 2, one to
    // the first B adds only "B", so moving a reference between the two changes the hash.
    for (int i = 1; i < classes.size(); ++i)
        if (classes[i]->getPersistentName() == classes[i - 1]->getPersistentName())
            namesakes.emplace(classes[i], i);
    const auto appendClass = [&](const ARuntimeClass* cls, const char* name) {
        appendName(name);
        const auto namesake = namesakes.find(cls);
        if (namesake != namesakes.end()) append(text, namesake->second);
    };
    for (const ARuntimeClass* cls : classes) {
        appendName(cls->getClassPersistentName());
        const ARuntimeClass* const base = cls->getBaseClass();
        appendClass(base, base ? base->getClassPersistentName() : nullptr);
        append(text, DataAccessTokenHelper::hasTokenHelper(cls));
        append(text, referenceable.contains(cls));
        if (!cls->getDDTable()) continue;
        // The count precedes the fields, so that the end of one class's fields and the start of
        // the next class show in the text.
        append(text, cls->getDDTable()->numEntries());
        for (const ADDEntry& field : cls->getDDTable()->fields()) {
            appendName(field.getNameStd().c_str());
            // A field that has no class pointer yet is looked up by name. If that finds nothing,
            // the name alone enters the hash.
            const ARuntimeClass* target = field.innermostEntry().getRefClassRaw();
            if (!target)
                target = ARuntimeClass::findClassByPersistentName(field.getRefClassName(), /*quiet=*/true);
            appendClass(target, field.getRefClassName());
            append(text, field.innermostEntry().getFieldDetails().word());
        }
    }
    return hashOf(text);
}

// Namesakes collapse into one name here, so equal sets do not prove equal numbers of classes.
vmk::Set<AString> namesOf(const Arr<const ARuntimeClass*>& classes) {
    vmk::Set<AString> names;
    for (const ARuntimeClass* cls : classes) names.insert(cls->getPersistentName());
    return names;
}

// Calls visit(target, start) for each element of the matrix, in order.
template <class Visit>
void forEachPair(const Arr<const ARuntimeClass*>& targets, const Arr<const ARuntimeClass*>& classes,
                 Visit visit) {
    // The nesting gives the index (t * classes + c) * 2 + ownerOf. With 3 classes, target 1 and
    // class 2 as owner come at (1 * 3 + 2) * 2 + 1 = 11. Filling and unpacking both go through
    // here, which keeps their order the same.
    for (const ARuntimeClass* target : targets)
        for (const ARuntimeClass* cls : classes)
            for (const bool isOwnerOf : {false, true})
                visit(DDGraphNode(target), DDGraphNode(cls, isOwnerOf));
}

std::string storedForm(const DDGraphSerializable& cache, UInt64 dictionaryHash) {
    CMemFile file(/*growBytes=*/0x10000);
    MyArchive stream(&file, MyArchive::store | MyArchive::bNoFlushOnDelete);
    stream << magic << version;
    const auto classMaps = std::make_shared<ArchiveClassMaps>();
    AArchive archive(classMaps, &stream, AArchiveHeader::GetSysHdrInfo());
    classMaps->storeAllClasses(archive);
    archive.StoreModel(&cache, {});
    // Closed before the length is taken, so that anything still written on closing is part of the
    // copy and of the hash.
    archive.Close();

    std::string bytes(file.GetLength(), '\0');
    // Writing has left the position at the end, where there is nothing to read.
    file.SeekToBegin();
    file.Read(bytes.data(), UINT(bytes.size()));
    append(bytes, dictionaryHash);
    // The argument is computed before append changes the string, so this hash covers the
    // dictionary hash but not itself.
    append(bytes, hashOf(bytes));
    return bytes;
}

std::string readCheckedFile(const AString& path) {
    CFile file;
    // An empty path, which getDDGraphPath returns when there is no folder, is treated like a
    // missing file.
    if (path.getLength() == 0 || !file.Open(path, CFile::modeRead | CFile::shareDenyNone | CFile::typeBinary))
        throw Rejection{"No DDGraph found. Computing DDGraph."};
    std::string bytes(std::min(file.GetLength(), maxFileSize), '\0');
    // Cut to what was really read, which may be less than the length asked for.
    bytes.resize(file.Read(bytes.data(), UINT(bytes.size())));

    if (valueAt<std::uint32_t>(bytes, 0) != magic)
        throw Rejection{"DDGraph is corrupt. Recomputing DDGraph."};
    if (valueAt<std::uint32_t>(bytes, sizeof magic) != version)
        throw Rejection{"DDGraph is out-of-date. Recomputing DDGraph."};
    // Cannot wrap around: reading the version has shown that there are at least 8 bytes. The test
    // below asks for 24, the header and both hashes, so that the length computed in loadCache is
    // never below zero.
    const std::size_t hashed = bytes.size() - hashSize;
    if (hashed < headerSize + hashSize || valueAt<UInt64>(bytes, hashed) != hashOf({bytes.data(), hashed}))
        throw Rejection{unreadable};
    return bytes;
}

Owner<DDGraphSerializable> loadCache(std::string& bytes) {
    // The memory file works on the caller's buffer, which must stay alive and unchanged while the
    // archive reads. The header and the two hashes are left out.
    CMemFile file(reinterpret_cast<BYTE*>(bytes.data()) + headerSize,
                  UINT(bytes.size() - headerSize - 2 * hashSize));
    MyArchive stream(&file, MyArchive::load | MyArchive::bNoFlushOnDelete);
    const auto classMaps = std::make_shared<ArchiveClassMaps>();
    // A mismatch is normal after a change of the program and merely leads to a new computation.
    classMaps->warnOnClassMismatch(false);
    AArchive archive(classMaps, &stream, AArchiveHeader::GetSysHdrInfo());
    classMaps->loadAllClasses(archive, /*reportAdded=*/true);
    if (classMaps->oldLoadFormat()) throw Rejection{dictionaryChanged};
    GenericOwner root = archive.LoadModel({});
    // The static_cast below relies on this test.
    if (root.getClass() != DDGraphSerializable::s_GetARunTimeClass()) throw Rejection{unreadable};
    return Owner<DDGraphSerializable>(static_cast<DDGraphSerializable*>(root.relinquish()));
}

// Returns false if `operation` throws anything. A cache is never worth an error.
template <class Operation> bool succeeds(Operation operation) {
    try {
        return operation();
    } catch (CException* failure) {
        // The exception arrives as a pointer, so the handler has to take charge of it.
        const OwnedException owned(failure);
    } catch (const Rejection&) {
        // Passed on because readAccessibilities reports its comment; the handler below would turn
        // it into a plain false.
        throw;
    } catch (...) {}
    return false;
}

} // namespace

AString DictionaryAnalysis::getDDGraphPath() {
    const AString folder =
        specialFolders().getSpecialFolderPath({CSIDL_LOCAL_APPDATA, FolderSpec::FailureAllowed});
    if (folder.getLength() == 0) return {};
    // The release is part of the path, so releases with different names do not overwrite each
    // other's files.
    return AString().format("%s\\Corvanta\\%s\\%s\\DDGraph", folder,
                            UIlessClientUtil::getProductRootName(/*lt=*/false),
                            UIlessClientUtil::getProductReleaseName());
}

// Other processes see the former file or the whole new one.
void DictionaryAnalysis::writeAccessibilities() {
    const AString path = getDDGraphPath();
    if (path.getLength() == 0) return;
    const std::string nativePath = platform::toNative(path.astr());
    const bool isWritten = succeeds([&] {
        DDGraphSerializable cache;
        fillGraphCache(cache, m_accessibilities, collectDepthFirstFields());
        const std::string bytes =
            storedForm(cache, hashOfDictionary(m_serializableClasses, m_referenceableClasses));
        FileUtil::createDirectory(path.left(path.reverseFind(u'\\')));
        platform::FileReplacement file(nativePath);
        // The new file is committed only if all of it was written.
        return file.write(bytes) && file.commit();
    });
    if (isWritten) return;
    FYI::fyiComment(AString().format(
        "Problem writing %s. If the problem persists, Ostin startup will be slower than necessary.", path));
    // After a failure a former file goes too, and the next run computes the graph.
    DeleteFileW(path);
}

bool DictionaryAnalysis::readAccessibilities(DDGraph& accessibilities, vmk::Set<AString>& depthFirstFields) {
    accessibilities.clear();
    try {
        const bool isRead = succeeds([&] {
            // All tests are over before unpacking starts, so a rejected file leaves
            // accessibilities empty and depthFirstFields as it was. The temporary owner keeps the
            // cache alive until the call returns.
            unpackGraphCache(*readAccessibilitiesImpl(), accessibilities, depthFirstFields);
            return true;
        });
        if (!isRead) FYI::fyiComment(unreadable);
        return isRead;
    } catch (const Rejection& rejection) {
        FYI::fyiComment(rejection.comment);
        return false;
    }
}

Owner<DDGraphSerializable> DictionaryAnalysis::readAccessibilitiesImpl() {
    std::string bytes = readCheckedFile(getDDGraphPath());
    Owner<DDGraphSerializable> cache = loadCache(bytes);
    const int classCount = m_serializableClasses.size();
    // The targets and the number of classes would also show in the hash or the matrix size, but
    // testing them first gives the journal a more exact reason.
    if (cache->m_targetNames != namesOf(getTargetClasses()))
        throw Rejection{"DDGraph set of target classes changed. Recomputing DDGraph."};
    if (cache->m_nClasses != classCount) {
        throw Rejection{AString().format(
            "Ostin has %d classes; DDGraph loaded correctly but has %d classes. Recomputing DDGraph.",
            classCount, cache->m_nClasses)};
    }
    if (valueAt<UInt64>(bytes, bytes.size() - 2 * hashSize) !=
        hashOfDictionary(m_serializableClasses, m_referenceableClasses))
        throw Rejection{dictionaryChanged};
    // unpackGraphCache reads the matrix without testing its index, so the size must be exactly
    // right by then.
    if (cache->m_accMatrix.size() != Int64(getTargetClasses().size()) * classCount * 2 ||
        !canBeDepthFirst(cache->m_depthFirstFields))
        throw Rejection{unreadable};
    return cache;
}

void DictionaryAnalysis::fillGraphCache(DDGraphSerializable& cache, const DDGraph& accessibilities,
                                        const vmk::Set<AString>& depthFirstFields) {
    cache.m_nClasses = m_serializableClasses.size();
    cache.m_nTargets = getTargetClasses().size();
    cache.m_targetNames = namesOf(getTargetClasses());
    cache.m_depthFirstFields = depthFirstFields;
    // The elements are appended, so the matrix must be empty at the start. A target without an
    // entry in the graph gets false for all its starts.
    forEachPair(getTargetClasses(), m_serializableClasses, [&](DDGraphNode target, DDGraphNode start) {
        const auto starts = accessibilities.find(target);
        cache.m_accMatrix.appendOne(starts != accessibilities.end() && starts->second.contains(start));
    });
}

void DictionaryAnalysis::unpackGraphCache(const DDGraphSerializable& cache, DDGraph& accessibilities,
                                          vmk::Set<AString>& depthFirstFields) {
    int index = 0;
    forEachPair(getTargetClasses(), m_serializableClasses, [&](DDGraphNode target, DDGraphNode start) {
        // The entry is made even if no start follows, so a target that nothing reaches comes back
        // with an empty set.
        vmk::Set<DDGraphNode>& starts = accessibilities[target];
        // The index advances for false elements too, in step with the pairs.
        if (cache.m_accMatrix[index++]) starts.insert(start);
    });
    depthFirstFields = cache.m_depthFirstFields;
}
