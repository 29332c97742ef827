// The part of ArchiveClassMaps that writes class references and definitions. See "Classes" in FORMAT.md.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/ClassMaps/ClassDefinition.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PersistentClass.h"
#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <set>
#include <string_view>

namespace {

std::string_view textOf(const char* name) { return name ? name : ""; }

// The container manager is asked without an object, since the length of a fixed array belongs to
// its type. Everything else gets 0, and writeADDEntry does not write that count.
std::uint32_t fixedCountOf(const ADDEntry& entry) {
    const bool isFixed = entry.getCollType() == ACollType::FixedArray;
    return isFixed ? std::uint32_t(entry.getContainerManager()->size(nullptr)) : 0;
}

// The characters go out without a terminator, so the 16-bit length before them has to be exact. It
// fits because checkStorable has refused names longer than s_maxNameLength before a definition
// gets here.
void storeClassName(const ARuntimeClass& cls, MyArchive& stream) {
    const std::string_view name = cls.getClassPersistentName();
    stream << std::uint16_t(0) << std::uint16_t(name.size());
    stream.Write(name.data(), unsigned(name.size()));
}

// In the order of their names. The analysis also gives their tables the upgrades.
std::vector<const ARuntimeClass*> serializableClasses() {
    const Arr<const ARuntimeClass*>& classes = dictionaryAnalysis().getSerializableClasses();
    return {classes.begin(), classes.end()};
}

// Returns the class that files know by the name of this one; null if that is this one.
const ARuntimeClass* findNamesake(const ARuntimeClass& cls) {
    const ARuntimeClass* const owner =
        dictionaryAnalysis().getRuntimeClassForPersistentName(cls.getGivenPersistentName());
    return owner == &cls ? nullptr : owner;
}

// A null name counts as an empty one through textOf, so it is refused like one.
bool hasStorableNames(const ARuntimeClass& cls) {
    const auto fits = [](std::string_view name) {
        return !name.empty() && name.size() <= ClassDefinition::s_maxNameLength;
    };
    return fits(textOf(cls.getClassRuntimeName())) && fits(textOf(cls.getClassPersistentName()));
}

// Leaves out what a store refuses for its name, and then the classes that consist of such.
void removeRefused(std::vector<const ARuntimeClass*>& classes, bool acceptsNamesakes) {
    // Removing one class can make another unacceptable that was already passed, so the passes
    // repeat until one removes nothing. If A embeds B, B embeds C, and C has no name, the order A,
    // B, C takes four passes: the first removes C, the second B, the third A, and the fourth finds
    // nothing.
    std::set<const ARuntimeClass*> removed;
    const auto embedsRemoved = [&](const ADDEntry& field) {
        return field.IsStorable() && field.IsEmbeddedObject() && removed.contains(field.GetRefClass());
    };
    const auto remove = [&](const ARuntimeClass* cls) {
        const bool isRefused = !hasStorableNames(*cls) || (!acceptsNamesakes && findNamesake(*cls)) ||
                               removed.contains(cls->getBaseClass()) ||
                               std::ranges::any_of(Archive::ownFieldsOf(cls), embedsRemoved);
        if (isRefused) removed.insert(cls);
        return isRefused;
    };
    while (std::erase_if(classes, remove) > 0) {}
}

// Whether a store accepts the class and its bases, whatever they consist of.
bool isAccepted(const ARuntimeClass& cls) {
    // Each base needs a table of its own, because storeDefinition hands it to storeClass, which
    // fails for a class without one. The recursion applies the same tests all the way up.
    const ARuntimeClass* const base = Archive::walkedBaseOf(&cls);
    return hasStorableNames(cls) && !findNamesake(cls) &&
           (!base || (base->getDDTable() && isAccepted(*base)));
}

// Whether a store accepts the definition of the class and of those that it consists of.
bool canBeDefined(const ARuntimeClass& cls) {
    // The table of the class itself is not asked for: writeADDTable writes a null table as a class
    // without fields. Classes of embedded objects do need acceptance, since writeADDEntry defines
    // them along with this one.
    const auto embedsRefused = [](const ADDEntry& entry) {
        return entry.IsEmbeddedObject() && !isAccepted(*entry.GetRefClass());
    };
    return !cls.getESSchema() && isAccepted(cls) && !Archive::hasFieldThat(embedsRefused, &cls);
}

bool isClassRef(const ADDEntry& entry) { return entry.getDataType() == ADataType::ClassRef; }

// Calls `visit` for the references to classes that are stored in a record of the object.
template <class Visit> void visitClassRefs(void* object, const ARuntimeClass* cls, const Visit& visit);

// Returns early if neither the innermost type nor the class of the innermost object can hold a
// reference, so that large containers of plain data are not walked element by element.
template <class Visit> void visitClassRefsIn(const ADDEntry& entry, void* field, const Visit& visit) {
    const ADDEntry& innermost = entry.innermostEntry();
    const bool isObject = innermost.IsEmbeddedObject();
    if (!isClassRef(innermost) && !(isObject && Archive::hasFieldThat(isClassRef, innermost.GetRefClass())))
        return;
    const std::size_t count = Archive::countOf(entry, field);
    if (count == 0) return;
    Archive::ElementCursor element(entry, field);
    for (std::size_t i = 0; i < count; ++i) {
        // The cursor moves on before an element is used and not after it, so it does not step past
        // the last one.
        if (i > 0) ++element;
        if (entry.IsRecursive())
            visitClassRefsIn(*entry.getSubEntry(), element.address(), visit);
        else if (isObject)
            visitClassRefs(element.address(), entry.GetRefClass(), visit);
        else
            visit(*static_cast<const ARuntimeClassRef*>(element.address()));
    }
}

// Goes from the class up through its bases and looks at the own fields of each, so an inherited
// field is visited once, with the class that declares it.
template <class Visit> void visitClassRefs(void* object, const ARuntimeClass* cls, const Visit& visit) {
    for (; cls; cls = Archive::walkedBaseOf(cls))
        for (const ADDEntry& entry : Archive::ownFieldsOf(cls))
            if (entry.IsStorable()) visitClassRefsIn(entry, Archive::fieldOf(object, entry), visit);
}

} // namespace

// Looks in the object for references to classes that have no definition yet, so that these can be
// written with the class of the object. The walk is skipped once all classes are stored, or if the
// class is known and has no field for such references.
const PersistentClass& ArchiveClassMaps::storeClassOf(const void* object, const ARuntimeClass& cls,
                                                      AArchiveImpl& archive) {
    const PersistentClass* const known = lookupClass(&cls);
    ClassList undefined;
    if (!m_hasStoredAll && (!known || known->holdsClassRefs)) {
        visitClassRefs(const_cast<void*>(object), &cls, [&](const ARuntimeClass* referred) {
            // A null reference, a class that already has a record and a repeated one add nothing.
            // A class that canBeDefined rejects is left out here, so it does not make the store of
            // the object fail.
            if (referred && !lookupClass(referred) &&
                std::ranges::find(undefined, referred) == undefined.end() && canBeDefined(*referred))
                undefined.push_back(referred);
        });
    }
    if (undefined.empty()) return storeClass(&cls, ArchiveStream::Contents, archive);
    // This also happens to a class that is already known: it is defined once more under a new tag,
    // because the referred classes can only travel inside a definition.
    return storeNewClass(cls, ArchiveStream::Contents, archive, undefined);
}

const PersistentClass& ArchiveClassMaps::storeClass(const ARuntimeClass* cls, ArchiveStream stream,
                                                    AArchiveImpl& archive) {
    const PersistentClass* const known = lookupClass(cls);
    // A class that was only written as a referred one does not count as known here, unless
    // referred classes are being written right now. Its first object or embedding therefore leads
    // to a full definition with a tag of its own.
    if (known && (!known->isOnlyReferredTo || m_isStoringReferred)) {
        archive.getStream(stream) << known->tag;
        return *known;
    }
    if (!cls || !cls->getDDTable()) {
        dbgAssertionFailed();
        archive.fail(Archive::InvalidDD, AString().format("class %s is not persistent", cls->GetDebugName()));
    }
    return storeNewClass(*cls, stream, archive);
}

// Refuses a definition that no reader would accept.
void ArchiveClassMaps::checkStorable(const ARuntimeClass& cls, const AArchiveImpl& archive) const {
    // Each failed test warns about its own cause and then falls through to the common failure at
    // the end. Only a class that passes them all reaches checkStoredName, which words its own
    // message.
    const std::size_t runtimeLength = textOf(cls.getClassRuntimeName()).size();
    const std::size_t persistentLength = textOf(cls.getClassPersistentName()).size();
    if (runtimeLength == 0 || runtimeLength > ClassDefinition::s_maxNameLength)
        dbgWarn(AString().format("length of DDEntry class name is out of range 0 and %u",
                                 ClassDefinition::s_maxNameLength));
    else if (persistentLength == 0)
        dbgWarn("Class name has 0 lenght; file will fail to load.");
    else if (persistentLength > ClassDefinition::s_maxNameLength)
        dbgWarn("Excessively long class name; file will fail to load.");
    else if (DDImpl::s_firstClassTag + m_storedClasses.size() > ClassReference::s_maxTag)
        dbgWarn("Too many classes for one archive.");
    else
        return checkStoredName(cls, archive);
    archive.fail(Archive::InvalidDD, AString().format("class %s cannot be stored", cls.GetDebugName()));
}

// Does the same for the classes that the definition will bring along.
void ArchiveClassMaps::checkPartsOf(const ARuntimeClass& cls, const AArchiveImpl& archive,
                                    std::set<const ARuntimeClass*>& checked) const {
    // `checked` keeps a class that is reached on several paths from being examined twice, and ends
    // the recursion. Classes with a record are skipped, since their definition has already been
    // written.
    const auto check = [&](const ARuntimeClass* part) {
        if (lookupClass(part) || !checked.insert(part).second) return;
        checkStorable(*part, archive);
        checkPartsOf(*part, archive, checked);
    };
    if (const ARuntimeClass* const base = Archive::walkedBaseOf(&cls)) check(base);
    // Only embedded objects matter, as writeADDEntry stores no class for a field that is a
    // pointer.
    for (const ADDEntry& field : Archive::ownFieldsOf(&cls))
        if (field.IsStorable() && field.IsEmbeddedObject()) check(field.GetRefClass());
}

// A load would take the objects for those of the class that its name leads to.
void ArchiveClassMaps::checkStoredName(const ARuntimeClass& cls, const AArchiveImpl& archive) const {
    // Namesakes are accepted while generating, in step with classesToStore, which then keeps them
    // in its list.
    if (m_isGenerating) return;
    const ARuntimeClass* const namesake = findNamesake(cls);
    if (!namesake) return;
    // The members are checked first, so that the message names the class that needs another name
    // and not the pair made from it. If no member has a namesake, the message is about the pair
    // itself.
    if (textOf(cls.getClassRuntimeName()).starts_with("std::pair<")) // it has the name of its members
        for (const ADDEntry& member : cls.getDDTable()->fields())
            checkStoredName(*member.innermostEntry().GetRefClass(), archive);
    const AString problem = AString().format(
        "Class %s cannot be stored, since files know %s by the name \"%s\". Give one of them "
        "another name in files, with .persistentName.",
        cls.getQualifiedName(), namesake->getQualifiedName(), cls.getGivenPersistentName());
    dbgWarn(problem);
    archive.fail(Archive::InvalidDD, problem);
}

const PersistentClass& ArchiveClassMaps::storeNewClass(const ARuntimeClass& cls, ArchiveStream stream,
                                                       AArchiveImpl& archive, const ClassList& referred) {
    checkStorable(cls, archive);
    // Other threads may be using maps that hold all classes, and a format stream of its own keeps what is
    // written. There, no part may be refused once the class is entered.
    std::set<const ARuntimeClass*> checked;
    // Only the outermost definition needs this walk, since checkPartsOf goes down through bases
    // and embedded classes by itself.
    if (stream == ArchiveStream::Contents && (m_hasStoredAll || archive.HasFormatArchive()))
        checkPartsOf(cls, archive, checked);
    // newStoredClass computes the same tag again from the number of stored classes, so nothing may
    // be entered between this line and that call. With 4 classes stored, both arrive at
    // s_firstClassTag + 4.
    archive.getStream(stream) << std::uint16_t((DDImpl::s_firstClassTag + m_storedClasses.size()) |
                                               ClassReference::s_newClassBit);
    return storeDefinition(cls, archive, referred);
}

const PersistentClass& ArchiveClassMaps::storeDefinition(const ARuntimeClass& cls, AArchiveImpl& archive,
                                                         const ClassList& referred) {
    MyArchive& format = archive.getStream(ArchiveStream::Format);
    // The class is entered before its base and fields are written. Its tag thus comes before the
    // tags of the classes it brings along, and a mention of it further down finds the record. The
    // reference stays valid while more classes are added, because each record is allocated on its
    // own.
    PersistentClass& record = newStoredClass(cls);
    storeClassName(cls, format);

    const ARuntimeClass* const base = cls.getBaseClass();
    // AObject as a base is written as 0, just like no base at all, so it gets no definition on
    // this path.
    if (base && base != AObject::s_GetARunTimeClass())
        record.base = const_cast<PersistentClass*>(&storeClass(base, ArchiveStream::Format, archive));
    else
        format << std::uint16_t(0);
    writeADDTable(cls.getDDTable(), archive, record, referred);
    return record;
}

PersistentClass& ArchiveClassMaps::newStoredClass(const ARuntimeClass& cls) {
    const auto tag = std::uint16_t(DDImpl::s_firstClassTag + m_storedClasses.size());
    PersistentClass& record =
        *m_storedClasses.emplace_back(std::make_unique<PersistentClass>(tag, isA3PartyObjectClass(&cls)));
    record.runtimeClass = &cls;
    record.holdsClassRefs = Archive::hasFieldThat(isClassRef, &cls);
    // A class that is defined again gets its newest record here. The older one stays in
    // m_storedClasses, since its tag has been used and later tags depend on the number of records.
    m_classStoreMap[&cls] = &record;
    return record;
}

void ArchiveClassMaps::forgetStoredClassesFrom(int count) {
    // Records go from the back only, since a tag is the position of its record: after cutting back
    // to 4, the next class gets s_firstClassTag + 4 again. A class that was defined twice loses
    // its map entry even if its earlier record stays, so its next store defines it anew.
    while (storedClassCount() > count) {
        m_classStoreMap.erase(m_storedClasses.back()->runtimeClass);
        m_storedClasses.pop_back();
    }
}

// `table` is null for AObject, and for other classes without fields of which there are only references.
void ArchiveClassMaps::writeADDTable(const ADDTable* table, AArchiveImpl& archive, PersistentClass& record,
                                     const ClassList& referred) {
    MyArchive& format = archive.getStream(ArchiveStream::Format);
    if (!table) {
        // The zeros take the places of the schema number, the number of fields and the number of
        // upgrades, so the layout is the same as with a table.
        format << std::int32_t(0) << std::uint32_t(0) << std::uint32_t(0);
        return;
    }
    record.setVersion(table->getSchemaNumber());
    // The fields are collected before any is written, because their number precedes them in the
    // stream.
    for (const ADDEntry& entry : table->fields())
        if (entry.IsStorable()) record.addField({.entry = &entry, .fixedCount = fixedCountOf(entry)});

    // Referred classes count as fields, since they are written like fields: 5 storable fields and
    // 2 referred classes give 7.
    format << table->getSchemaNumber() << std::uint32_t(record.getFields().size() + referred.size());
    for (const PersistentClass::FieldInfo& field : record.getFields()) writeADDEntry(*field.entry, archive);
    // The flag stays set if an outer definition has set it, and gets its former value back at the
    // end. While it is set, storeClass reuses classes that are only referred to.
    const TemporaryValueSetter storingReferred(m_isStoringReferred, m_isStoringReferred || !referred.empty());
    const std::size_t first = m_storedClasses.size();
    for (const ARuntimeClass* cls : referred) writeReferredClass(*cls, archive);
    // This marks everything entered since `first`, so also the bases and embedded classes that the
    // referred ones brought along.
    if (!referred.empty())
        for (std::size_t i = first; i < m_storedClasses.size(); ++i)
            m_storedClasses[i]->isOnlyReferredTo = true;

    format << std::uint32_t(table->getClassUpgrades().size());
    for (const DDImpl::ClassUpgrade& upgrade : table->getClassUpgrades())
        format.Write(&upgrade.guid.asGUID(), sizeof(GUID));
}

// In the guise of a field that no object has: an array without elements. They are collections, since a class
// may not embed itself.
void ArchiveClassMaps::writeReferredClass(const ARuntimeClass& cls, AArchiveImpl& archive) {
    MyArchive& format = archive.getStream(ArchiveStream::Format);
    archive.StoreCharString(DefinedField::s_referredClass, ArchiveStream::Format);
    // The order is that of writeADDEntry: name, type, count of a fixed array, then the element
    // with its own name and type. The count of 0 makes the array empty.
    format << FieldType(ADataType::Typedef, APointerType::None, ACollType::FixedArray).word()
           << std::uint32_t(0);
    archive.StoreCharString(DefinedField::s_referredClass, ArchiveStream::Format);
    format << FieldType(ADataType::Class, APointerType::None, ACollType::Collection).word();
    // An earlier class of the same list may have brought this one along, hence the lookup.
    // storeClass would not do here, because it refuses a class without a table.
    const PersistentClass* known = lookupClass(&cls);
    if (known)
        format << known->tag;
    else
        known = &storeNewClass(cls, ArchiveStream::Format, archive);
    // The tag follows a second time for the outer array, as each level of a nested container names
    // the class.
    format << known->tag;
}

void ArchiveClassMaps::writeADDEntry(const ADDEntry& entry, AArchiveImpl& archive) {
    MyArchive& format = archive.getStream(ArchiveStream::Format);
    archive.StoreCharString(entry.getNameStd().c_str(), ArchiveStream::Format);
    FieldType type = entry.getFieldDetails();
    // Clears the flag in the copy only, not in the dictionary. FieldReader would otherwise set
    // loadOwnedInPlace for the field.
    type.setFlag(FieldFlag::DepthFirst, /*isSet=*/false);
    format << type.word();
    if (type.getCollType() == ACollType::FixedArray) format << fixedCountOf(entry);
    if (entry.IsRecursive()) writeADDEntry(*entry.getSubEntry(), archive);
    // This comes after the recursion, so the classes of a nested container follow its innermost
    // entry, from the inside out.
    if (entry.IsEmbeddedObject()) storeClass(entry.GetRefClass(), ArchiveStream::Format, archive);
}

ArchiveClassMaps::ClassList ArchiveClassMaps::classesToStore() const {
    ClassList classes = serializableClasses();
    removeRefused(classes, /*acceptsNamesakes=*/m_isGenerating);
    return classes;
}

void ArchiveClassMaps::storeAllClasses(AArchive& archive) {
    const auto store = [&](const ARuntimeClass* cls) {
        checkStorable(*cls, *archive.m_impl);
        storeDefinition(*cls, *archive.m_impl);
    };
    const ClassList classes = classesToStore();
    // The generated tags can only be met from an empty list, where the index in `generated` is
    // also the position of the record.
    if (!m_isGenerating && m_storedClasses.empty()) {
        // A class that another has brought along too early is defined again.
        const ClassList generated = withGeneratedTags(classes);
        for (std::size_t i = 0; i < generated.size(); ++i)
            if (m_storedClasses.size() == i)
                store(generated[i] ? generated[i] : AObject::s_GetARunTimeClass());
    }
    for (const ARuntimeClass* cls : classes)
        if (!lookupClass(cls)) store(cls);
    // From now on storeClassOf no longer searches objects for references.
    m_hasStoredAll = true;
    // Ends the list: the zeros stand where storeClassName would put its leading zero and the
    // length, and no stored class has a name of length 0.
    archive.m_impl->getStream(ArchiveStream::Format) << std::uint16_t(0) << std::uint16_t(0);
}
