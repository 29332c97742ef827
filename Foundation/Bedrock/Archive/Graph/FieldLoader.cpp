// The part of GraphLoader that reads the fields of one object.
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Graph/GraphLoader.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace {

using Count = StoredField::Count;
using Kind = StoredField::Kind;
using Place = LoadedClass::Step::Place;
namespace Version = Archive::Version;

// Elements that take no bytes in the stream are not limited by its length, but by this.
constexpr UInt64 maxEmptyElementBytes = 64 << 20;
// Smaller containers take little memory at any depth, and asking the stream about far bytes takes time.
constexpr UInt64 largeContainerBytes = 1024;
// Larger arrays are not read ahead, which would take their memory twice. For smaller ones that is faster.
constexpr UInt64 hugeArrayBytes = 32 << 20;

// Null tells the loading methods to read the field's bytes and drop them.
void* placeOf(const LoadedClass::Step& step, void* object) {
    return object && step.place != Place::Nowhere ? static_cast<BYTE*>(object) + step.offset : nullptr;
}

} // namespace

// Takes levels and steps in the order of the stream. A level that is not kept passes null on, so
// its fields are still consumed and the next level starts at the right byte.
void GraphLoader::LoadFields(void* object, const LoadedClass& cls,
                             std::span<const UpgradableObject::DetachedBlock> blocks, const Token& token) {
    for (const LoadedClass::Level& level : cls.levels) {
        void* const holder = level.isKept ? object : nullptr;
        for (const LoadedClass::Step& step : level.cls->steps) {
            void* const address = placeOf(step, holder);
            if (step.place == Place::Detached && holder) [[unlikely]] {
                LoadField(*step.field, UpgradableObject::placeIn(blocks, *step.field), token);
            } else if (step.imageSize == 0) {
                LoadField(*step.field, address, token);
            } else if (address && m_readsImages) {
                readImage(address, step.imageSize);
            } else {
                // Here `address` only tells whether there is a target: field offsets count from
                // the holder, not from the start of the step.
                for (const StoredField& field : std::span(step.field, step.fieldCount))
                    LoadField(field,
                              address ? static_cast<BYTE*>(holder) + field.entry->getFieldOffset() : nullptr,
                              token);
            }
        }
    }
}

// A string without a target goes through loadContainer, which reads past its characters one by
// one.
inline void GraphLoader::LoadField(const StoredField& field, void* address, const Token& token) {
    if (field.count == Count::One)
        loadElement(field, address, token);
    else if (field.kind == Kind::String && address)
        loadString(m_archive, m_stream, *static_cast<AString*>(address));
    else
        loadContainer(field, address, token);
}

void GraphLoader::loadString(const AArchiveImpl& archive, MyArchive& stream, AString& text) {
    std::uint32_t length = 0;
    stream >> length;
    if (length == 0) {
        text = AString();
        return;
    }
    // This is the least the stream must hold: 1000 characters need 1000 bytes when converting,
    // since each may take just one, and otherwise 2000 with 16-bit characters.
    const UInt64 size = UInt64(length) * (archive.IsCharConverting() ? 1 : sizeof(TCHAR));
    const bool isTooLong = length > AStringCollectionManager::s_maxLength;
    const bool isRefused = isTooLong && !DebugModes::DontAbortLoadForTooManyExceptions.isSet();
    // A length about to be refused skips this check, so that it is reported as too long and not as
    // the end of the file.
    if (!isRefused && !stream.canDeliver(size))
        AfxThrowArchiveException(CArchiveException::endOfFile, archive.getFileName());
    if (isTooLong) AStringCollectionManager::Instance()->clearAndResize(&text, length); // throws, or warns

    TCHAR* const characters = text.getBufferSetLength(int(length));
    if (archive.IsCharConverting()) {
        const AArchiveOptions options = {.charConverting = true};
        for (TCHAR& character : std::span(characters, length))
            TCHARSerializer::Instance()->Serialize(&character, stream, options);
    } else if (stream.Read(characters, unsigned(size)) != size) {
        AfxThrowArchiveException(CArchiveException::endOfFile, archive.getFileName());
    }
}

void GraphLoader::loadContainer(const StoredField& field, void* address, const Token& token) {
    std::uint32_t count = field.fixedCount;
    if (field.count == Count::Stored) m_stream >> count;
    if (!address) {
        // Elements without bytes leave nothing to skip. Older streams number embedded objects even
        // then, so the loop below must run to keep later tags right.
        if (field.minElementSize == 0 && m_version >= Version::UntaggedPlainEmbeddedObjects) return;
        for (std::uint32_t i = 0; i < count; ++i) loadElement(field, nullptr, token);
        return;
    }
    // Decided before makeRoom, which would take the memory for all elements at once.
    if (shouldGrow(field, address, count)) return loadGrowingArray(field, address, count, token);
    makeRoom(field, address, count);
    if (count == 0) return;

    const ContainerManager& manager = *field.entry->getContainerManager();
    const bool hasOrder = field.entry->getFieldDetails().getCollType() != ACollType::FixedArray;
    const std::size_t lostBefore = m_lostClassRefs.size();
    // Listed before its elements are loaded, so outer containers precede the inner ones; the later
    // passes go backwards to treat inner ones first. Containers whose elements are complete at
    // once are ordered at the end of this method instead.
    if (hasOrder && field.isCompleteLate) m_containers.push_back({field.entry, address, m_position.group});

    const SimpleFieldLocation<sizeof(void*)> holder(address);
    Polymorphic<FieldLocation> room;
    FieldLocation& element = *manager.begin_(holder, 0, /*lazy=*/false, &room);
    if (field.hasImageElements && m_readsImages && manager.contiguousStorage(address)) {
        readImage(element.address(), count * field.minElementSize);
    } else {
        const UInt64 elementSize = leastSizeOfElement(field);
        if (field.kind == Kind::OwnerPointer && field.entry->GetRefClass()->hasFlag(ClassFlag::Referenceable))
            m_linker.expectObjects(count);
        // Counts the bytes that elements still to come must take at least. With 10 elements of 100
        // bytes, 900 remain promised while the first is loaded, so a nested container that claims
        // 2000 bytes must find 2900 in the stream.
        m_promisedBytes += count * elementSize;
        for (std::uint32_t i = 0; i < count; ++i) {
            if (i > 0) ++element;
            m_promisedBytes -= elementSize;
            loadElement(field, element.address(), token);
        }
    }
    // References past `lostBefore` were lost in this container's own elements. They are handed
    // over before any ordering, which may move the elements, and cut off so that an enclosing
    // container does not take them as its own.
    if (m_lostClassRefs.size() > lostBefore) {
        m_removedEntries.takeKeysWith({field.entry, address}, std::span(m_lostClassRefs).subspan(lostBefore));
        m_lostClassRefs.resize(lostBefore);
    }
    if (hasOrder && !field.isCompleteLate) orderContainer(*field.entry, address, /*containsPointers=*/false);
}

// Only an `Arr` can grow, and only if nothing remembers where its elements lie.
bool GraphLoader::shouldGrow(const StoredField& field, void* address, std::uint32_t count) const {
    // For example, 5 million elements of 8 bytes make 40,000,000, above the limit of 33,554,432,
    // while 4 million stay below it. Elements without bytes give 0 and so never get to
    // loadGrowingArray, which divides by their size.
    const UInt64 bytes = count * leastSizeOfElement(field);
    return bytes > hugeArrayBytes && !field.isCompleteLate &&
           field.entry->getFieldDetails().getCollType() != ACollType::FixedArray &&
           field.entry->getContainerManager()->contiguousStorage(address) && m_stream.mustReadAhead(bytes);
}

// Takes memory in proportion to the bytes that have arrived, whatever the count claims.
void GraphLoader::loadGrowingArray(const StoredField& field, void* address, std::uint32_t count,
                                   const Token& token) {
    const auto& manager = static_cast<const CollectionManager&>(*field.entry->getContainerManager());
    const SimpleFieldLocation<sizeof(void*)> holder(address);
    manager.clearAndResize(address, 0);
    // The first step is a little over 1024 bytes, and each later one equals what is already
    // present, so the array doubles: elements of 8 bytes give 129, 258, 516 and so on.
    auto step = std::uint32_t(largeContainerBytes / field.minElementSize + 1);
    for (std::uint32_t present = 0; present < count; step = present) {
        step = std::min(step, count - present);
        manager.growForLoad(address, present + step, m_stream);
        // Fetched again in every round, because growing may have moved the elements.
        Polymorphic<FieldLocation> room;
        const FieldLocation& first = *manager.begin_(holder, 0, /*lazy=*/false, &room);
        const std::size_t size = first.elemSize();
        std::byte* element = static_cast<std::byte*>(first.address()) + present * size;
        present += step;
        if (field.hasImageElements && m_readsImages) {
            readImage(element, step * size);
            continue;
        }
        for (; step > 0; --step, element += size) loadElement(field, element, token);
    }
}

// Rounded up, so that 5 bytes become 3 and 1 stays 1: only an element that takes no bytes at all
// gives 0.
inline UInt64 GraphLoader::leastSizeOfElement(const StoredField& field) const {
    // Any character may have been stored in one byte.
    return m_archive.IsCharConverting() ? (field.minElementSize + 1) / 2 : field.minElementSize;
}

// Also refuses a count that the stream cannot meet.
void GraphLoader::makeRoom(const StoredField& field, void* address, std::uint32_t count) {
    if (field.count == Count::Stored) {
        const UInt64 elementSize = leastSizeOfElement(field);
        const UInt64 bytes = count * elementSize;
        // Small containers are checked on their own; from 1024 bytes on, the elements that
        // enclosing containers still await must fit as well.
        if (!m_stream.canDeliver(bytes < largeContainerBytes ? bytes : bytes + m_promisedBytes))
            m_archive.fail(Archive::CorruptData,
                           AString().format("can't load a container of %u elements", count));
        // The stream sets no bound here, so the memory is charged instead. Elements of 24 bytes
        // count as 56 each: 1.1 million pass, but 1.2 million make 67,200,000 and exceed the limit
        // of 67,108,864.
        if (elementSize == 0) {
            constexpr UInt64 nodeOverhead = 32;
            const UInt64 size = field.element ? field.element->entry->sizeOfField()
                                              : field.embeddedClass->runtimeClass->getSize();
            chargeEmptyElements(count * (size + nodeOverhead));
        }
    }
    const ContainerManager* const manager = field.entry->getContainerManager();
    if (field.entry->getFieldDetails().getCollType() == ACollType::FixedArray)
        manager->clearAndResize(address, count);
    else
        static_cast<const CollectionManager*>(manager)->resizeForLoad(address, count, m_stream);
}

// A null `element` is passed on in every case, so that the value is consumed without being stored.
void GraphLoader::loadElement(const StoredField& field, void* element, const Token& token) {
    switch (field.kind) {
    case Kind::Basic:
        if (field.type.getDataType() == ADataType::ClassRef)
            return loadClassRef(static_cast<ARuntimeClassRef*>(element));
        [[fallthrough]];
    case Kind::String:
        return field.entry->getFieldSerializer()->Serialize(element, m_stream, m_fieldOptions);
    case Kind::Nested: {
        const NestingLevel level(m_depth, m_archive);
        // makeRoom charges nothing when there is no target, so each skipped element costs one
        // here, which bounds the time that a false count can take.
        if (field.minElementSize == 0 && !element && m_version < Version::UntaggedPlainEmbeddedObjects)
            chargeEmptyElements(1);
        return LoadField(*field.element, element, token);
    }
    case Kind::Embedded:
    case Kind::EmbeddedNowOwned:
        return loadEmbedded(field, element, token);
    case Kind::PlainPointer:
        return loadPlainPointer(field, static_cast<void**>(element));
    case Kind::OwnerPointer:
        return loadOwner(field, static_cast<void**>(element), token);
    }
}

void GraphLoader::loadClassRef(ARuntimeClassRef* reference) {
    std::uint16_t tag = 0;
    m_stream >> tag;
    if (!reference) return;
    *reference = m_fieldOptions.classMaps->classOfTag(tag);
    // Tag 0 stands for a null reference and is no loss. Any other tag without a class is
    // remembered, so that loadContainer can take out entries that have it in their key.
    if (!*reference && tag != 0) m_lostClassRefs.push_back(reference);
}

void GraphLoader::loadEmbedded(const StoredField& field, void* element, const Token& token) {
    const LoadedClass& cls = *field.embeddedClass;
    std::uint32_t tag = 0;
    // Older streams count embedded objects among the numbered ones, without storing a number. The
    // linker must count along, or the tags of all later objects would be off.
    if (m_version < Version::UntaggedPlainEmbeddedObjects ||
        (m_version < Version::UntaggedEmbeddedObjects && cls.containsPointers)) {
        if (cls.minSize == 0 && !element) chargeEmptyElements(sizeof(LoadedObject));
        // Only an object with pointers that needs an upgrade gets a record under its number; for
        // the others it is enough to pass over the number.
        if (cls.containsPointers && cls.requiresUpgrade()) {
            tag = m_linker.nextTag();
            m_linker.GetLoadedObject(tag) = {element, cls.runtimeClass, m_position.group,
                                             LoadedObject::Role::Sole};
        } else {
            m_linker.SkipLoadedObjects(1);
        }
    } else if (cls.minSize == 0 && !element) {
        return;
    }

    // The field held the object itself when it was stored and is an owning pointer now, so
    // `element` is the address of a pointer and not of an object.
    if (field.kind == Kind::EmbeddedNowOwned && element) {
        if (cls.isOutsideKind)
            m_archive.fail(Archive::InvalidDD, "an outside component's object was embedded");
        return loadInPlace({static_cast<void**>(element), &field, tag}, cls, token);
    }
    const NestingLevel level(m_depth, m_archive);
    LoadObject(element, cls, token);
}

void GraphLoader::loadPlainPointer(const StoredField& field, void** pointer) {
    const ADDEntry& entry = *field.entry;
    std::uint32_t tag = 0;
    m_stream >> tag;
    // Done even if the field is dropped, so that the linker sees every tag that the stream refers
    // to.
    if (tag != Archive::Tag::Null) m_linker.acceptTag(tag);
    if (!pointer) return;

    // The target may not be loaded yet, so the pointer stays null until finish lets the linker set
    // it.
    if (!entry.IsOwner()) {
        *pointer = nullptr;
        if (tag != Archive::Tag::Null) m_linker.addReferrer({pointer, &entry, tag, m_position.group});
    } else if (tag != Archive::Tag::Null) {
        // The field has become an owner since. A stored reference cannot make it one, as the
        // object belongs to another field, so only null is accepted.
        m_archive.fail(Archive::InvalidDD, entry.getName() + " was no owner when it was stored");
    } else if (entry.getPointerType() != APointerType::ConstructedOwner) {
        // The stored null replaces what the field holds by now. A ConstructedOwner keeps its
        // object.
        Archive::releaseOwned(pointer, entry);
    }
}

inline void GraphLoader::readImage(void* target, UInt64 size) {
    // Read takes a 32-bit size, to which 2^32 + 16 would be cut down as 16, so larger sizes are
    // refused before the call.
    if (size > UINT32_MAX || m_stream.Read(target, unsigned(size)) != size) [[unlikely]]
        m_archive.fail(Archive::CorruptData,
                       AString().format("file is too short to read blob with size=%u", unsigned(size)));
}

// The sum runs on from one container to the next, so many small claims reach the limit just as one
// large claim does.
void GraphLoader::chargeEmptyElements(UInt64 bytes) {
    m_emptyElementBytes += bytes;
    if (m_emptyElementBytes > maxEmptyElementBytes)
        m_archive.fail(Archive::CorruptData, "too many empty elements");
}

// Keeps the first of equal keys.
void GraphLoader::orderContainer(const ADDEntry& entry, void* field, bool containsPointers) {
    // A container in order costs only the check. If fixOrdering returns false, equal keys remain,
    // and the surplus entries go to m_removedEntries.
    const ContainerManager& manager = *entry.getContainerManager();
    if (manager.checkOrdering(field) || manager.fixOrdering(field)) return;
    m_removedEntries.takeDuplicates({&entry, field});

    // The flag only selects the message; the duplicates are already taken out.
    if (containsPointers) {
        dbgWarn(AString().format(
            "Container %s was found to contain duplicate entry(ies)! Although it seems the attempt to fix "
            "the problem was succesfull, the fact the container was corrupted is an indicator of a "
            "potentially serious bug and the cause of it should be investigated. This is the procedure "
            "Dravenko recommended in such situations: \"This problem might happened because some array field "
            "was changed to a set without DD change; or (less likely) the ordering relation of a set was "
            "changed. In order to fix it, you need to change the field in question to an Arr, moving it to a "
            "detached class, and in the original class, rename the set or map field to something else. Then "
            "write a field upgrade function that copies the array into the set or map.\"",
            entry.getName()));
    } else {
        dbgWarn(AString().format(
            "Container %s was found to contain duplicate entries! Though the problem has been fixed, the "
            "fact the container was corrupted is an indicator of potentially serious a bug and the cause "
            "should be investigated.",
            entry.getName()));
    }
}
