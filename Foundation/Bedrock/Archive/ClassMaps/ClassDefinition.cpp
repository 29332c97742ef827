/*
 * Turns the bytes of the format stream into a tree of ClassDefinition objects, without looking at
 * the running classes. readClassDefinition starts a reader whose readDefinition, readReference and
 * readField call each other, since a base class or a field can bring a further definition along.
 * Each name joins the caller's list as its definition begins, so its position there gives the
 * class tag. Name lengths and upgrade counts are checked before use, and bad input ends in the
 * archive's fail.
 */
#include "Bedrock/Archive/ClassMaps/ClassDefinition.h"

#include "Bedrock/Archive/Dictionary/PseudoClasses.h"
#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"

#include <algorithm>

namespace {

namespace Version = Archive::Version;

constexpr std::uint32_t maxUpgrades = 9999;
constexpr Int64 maxUpgradesWithWideCount = 500;

// Types from ADataType::Class upwards may lie there by value or behind a pointer type in range.
// Those below it may have no pointer, and must be containers or plain data.
bool isValid(FieldType type) {
    const ADataType data = type.getDataType();
    if (type.getPointerType() < APointerType::None || type.getPointerType() > APointerType::RefCounted)
        return false;
    return data >= ADataType::Class ||
           (!type.IsPtrType() && (type.IsRecursive() || FieldType::IsPlainDataType(data)));
}

// The count is also 0 for fixed arrays in files older than Version::FixedCountsInClasses, which do
// not carry it, so readDefinition has to check the name as well.
bool isEmptyArray(const DefinedField& field) {
    return field.type.getCollType() == ACollType::FixedArray && field.fixedCount == 0;
}

class DefinitionReader {
public:
    DefinitionReader(AArchiveImpl& archive, std::vector<std::string>& definedNames)
        : m_archive(archive), m_stream(archive.getStream(ArchiveStream::Format)),
          m_version(archive.getVersion()), m_definedNames(definedNames) {}

    ClassDefinition readDefinition() {
        const NestingLevel level(m_depth, m_archive);
        ClassDefinition definition;
        std::uint16_t schema = 0;
        m_stream >> schema;
        definition.name = readClassName();
        if (definition.name.empty()) return definition;
        if (schema != 0) {
            FYI::fyiComment(AString().format("loadNewClass from future: %d > 0", int(schema)));
            m_archive.fail(Archive::FutureFile);
        }
        // The class about to be added gets the tag s_firstClassTag plus the number of names so
        // far, so s_firstClassTag + 3 after three names. It must leave the top bit free for
        // s_newClassBit.
        if (DDImpl::s_firstClassTag + m_definedNames.size() > ClassReference::s_maxTag)
            m_archive.fail(Archive::CorruptData, "too many classes");
        // Has to come before the base and the fields are read, since definitions nested in them
        // take the tags after this one.
        m_definedNames.push_back(definition.name);
        definition.base = readReference();
        std::uint32_t fieldCount = 0;
        m_stream >> definition.schemaNumber >> fieldCount;
        while (fieldCount-- > 0) {
            DefinedField field = readField();
            // An empty array holds no data, so such a field can carry a class reference and
            // nothing else. It is kept apart from the fields that are matched against running
            // ones.
            if (field.name == DefinedField::s_referredClass && field.element && isEmptyArray(field))
                definition.referredClasses.push_back(std::move(field.element->embeddedClass));
            else
                definition.fields.push_back(std::move(field));
        }
        definition.upgrades = readUpgradeGuids();
        return definition;
    }

private:
    ClassReference readReference() {
        ClassReference reference;
        m_stream >> reference.tag;
        // The tag keeps the bit: 0x8014 announces a definition for tag 0x14, while 0x0014 refers
        // back to it.
        if (!(reference.tag & ClassReference::s_newClassBit)) return reference;
        reference.definition = std::make_unique<ClassDefinition>(readDefinition());
        if (reference.definition->name.empty())
            m_archive.fail(Archive::CorruptData, "a class definition has no name");
        return reference;
    }

    std::string readClassName() {
        std::uint16_t length = 0;
        m_stream >> length;
        if (length > ClassDefinition::s_maxNameLength) {
            dbgWarn("Stored class name is too long; cannot load CRuntimeClass.");
            m_archive.fail(Archive::CorruptData);
        }
        std::string name(length, '\0');
        if (m_stream.Read(name.data(), length) != length) {
            dbgWarn("Could not read stored class name.");
            m_archive.fail(Archive::CorruptData, "File is too short!");
        }
        if (name == "std::pair< AnalyticalDirection::Enum, AnalyticalProjection >") {
            dbgWarn("Renaming AnalyticalDirection::Enum");
            name = "std::pair< AnalyticalDirection, AnalyticalProjection >";
        }
        return name;
    }

    std::string readFieldName() {
        std::uint32_t length = 0;
        m_stream >> length;
        if (length == 0 || length > ClassDefinition::s_maxNameLength) {
            m_archive.fail(Archive::CorruptData,
                           AString().format("length of DDEntry name is out of range 0 and %u",
                                            ClassDefinition::s_maxNameLength));
        }
        std::string name(length, '\0');
        if (m_stream.Read(name.data(), length) != length)
            m_archive.fail(Archive::CorruptData, "File is too short!");
        return name;
    }

    DefinedField readField() {
        const NestingLevel level(m_depth, m_archive);
        DefinedField field;
        field.name = readFieldName();
        std::uint32_t word = 0;
        m_stream >> word;
        field.type = FieldType::fromWord(word);
        if (!isValid(field.type))
            m_archive.fail(Archive::InvalidDD, "no field can be " + field.type.getDescription());
        if (field.type.getCollType() == ACollType::FixedArray && m_version >= Version::FixedCountsInClasses)
            m_stream >> field.fixedCount;
        if (field.type.IsRecursive()) field.element = std::make_unique<DefinedField>(readField());
        // Each container level has a reference of its own in the stream, read after that of its
        // element. So a definition comes with the innermost level, and the outer ones can refer
        // back to it by tag.
        if (field.innermost().type.IsEmbeddedObject()) field.embeddedClass = readReference();
        return field;
    }

    std::uint32_t readUpgradeCount() {
        if (m_version < Version::UpgradeGuids) return 0;
        if (m_version > Version::UpgradeGuids || DebugModes::Load32BitFile.isSet()) {
            std::uint32_t count = 0;
            m_stream >> count;
            if (count > maxUpgrades) m_archive.fail(Archive::InvalidDD);
            return count;
        }
        Int64 count = 0;
        m_stream >> count;
        // A 32-bit count read as 64 bits takes in the four bytes after it, which usually puts it
        // far outside 0 to 500 and so reveals the mismatch.
        if (count >= 0 && count <= maxUpgradesWithWideCount) return std::uint32_t(count);
        dbgWarn("Invalid data dictionaries. If you encounter this while loading a file that was saved by "
                "32-bit Ostin in May, 2012, you can recover it by loading the file with the debug mode "
                "Load32BitFile. If you then save the file (the debug mode has no effect on saving), it will "
                "no longer have this problem. See SPR 224460");
        m_archive.fail(Archive::InvalidDD);
    }

    Arr<GUIDvalue> readUpgradeGuids() {
        Arr<GUIDvalue> guids;
        for (std::uint32_t left = readUpgradeCount(); left > 0; --left) {
            GUID guid = {};
            SerialSimple<GUID>::Instance()->Serialize(&guid, m_stream, {});
            guids.appendOne(guid);
        }
        // matchUpgrades finds stored guids by binary search, which needs this order.
        std::sort(guids.begin(), guids.end());
        return guids;
    }

    AArchiveImpl& m_archive;
    MyArchive& m_stream;
    int m_version;
    std::vector<std::string>& m_definedNames;
    int m_depth = 0;
};

} // namespace

// The nesting depth starts at 0 for each call, while the list of names goes on from earlier calls.
// After an exception it may hold names of an unfinished definition, which the caller has to drop.
ClassDefinition readClassDefinition(AArchiveImpl& archive, std::vector<std::string>& definedNames) {
    return DefinitionReader(archive, definedNames).readDefinition();
}
