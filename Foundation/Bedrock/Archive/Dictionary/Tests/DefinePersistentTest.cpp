/*
 * Defines persistent classes with the macros and compares the resulting dictionary with the real
 * objects. The description of a class runs at registration: it lists fields, detached fields,
 * upgraders and a property template, from which the types, offsets and element classes are
 * deduced. Further tests feed these results back into an object, as loading an old archive would.
 * Others register faulty classes by hand, or load and unload a module that brings its own classes.
 */
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Archive/Dictionary/PersistentClass.h"
#include "Bedrock/Archive/Dictionary/PropertyTemplate.h"
#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Core/Text/Username.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <dlfcn.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

enum class Finish { Rough, Smooth };

class Part : public AObject {
public:
    BEDROCK_PERSISTENT(Part, AObject)
    virtual int weight() const = 0;
    // The counter is mutable so that a const object can be shared and counted too.
    ThreadSafeReferenceCount& getRefCt() const { return m_refCount; }

private:
    mutable ThreadSafeReferenceCount m_refCount;
};

// As the second base of Beam it lies behind Part, so its member has an offset that is not zero and
// is listed by Beam itself.
struct Tagged { // not persistent itself
    virtual ~Tagged() = default;
    short m_tag = 0;
};

// Part has to be the first base, because a persistent base must lie at the start of the object.
// The members cover one kind of field after another, and their order in memory is the order
// expected of the finished table.
class Beam : public Part, public Tagged {
public:
    BEDROCK_PERSISTENT(Beam, Part)
    int weight() const override { return m_weight; }

    AString m_name;
    Owner<Part> m_owned;
    Owner<Part> m_built;
    RefPtr<Part> m_shared;
    const Beam* m_neighbour = nullptr;
    OwnerArr<Beam> m_children;
    Arr<AString> m_notes;
    Arr<Arr<int>> m_rows;
    Arr<int> m_lists[2];
    UsernameSet m_editors;
    vmk::Map<AString, double> m_lengths;
    vmk::Map<Finish, vmk::Map<unsigned, Beam*>> m_nested;
    ARuntimeClassRef m_kind = nullptr;
    DataAccessToken m_token;
    double m_matrix[3][4] = {};
    Arr<ElementId> m_cache;
    Finish m_finish = Finish::Rough;
    DWORD m_bits = 0;
    int m_weight = 7;
    bool m_isLoaded = false;

private:
    // Private, so objects are made through the runtime class, which gets its access from the macro
    // above.
    Beam() = default;
};

struct BeamTemplate : PropertyTemplate {
    using PropertyTemplate::PropertyTemplate;
    // Null drops a field from the template. Of the fields of Beam just m_name is kept, and the
    // additional "volume" follows it.
    Owner<FieldDescription> getFieldDescriptionForTemplate(const FieldDescription& field) const override {
        return field.getName() == u"m_name" ? makeOwner<FieldDescription>(field) : nullptr;
    }
    std::vector<FieldDescription> getAdditionalFieldsForTemplate() const override {
        return {{u"volume", 0, ADataType::Double}};
    }
};

// Before its base class, and not in the order of the members.
BEDROCK_DEFINE_PERSISTENT(Beam, .schema = 3, .persistentName = "Girder") {
    DD_ENTRY(m_isLoaded);
    // The stored name differs from the member, so lookups in the dictionary need "m_mass".
    DD_ENTRY_AS(m_weight, "m_mass");
    // Stores the DWORD under the type word 0x0005 with element class "long".
    DD_ENTRY(m_bits).asLong();
    DD_ENTRY(m_finish);
    DD_ENTRY(m_tag);
    DD_ENTRY(m_name);
    DD_ENTRY(m_owned);
    // Makes the pointer kind 0x0200 instead of the 0x0100 that m_owned gets for the same C++ type.
    DD_ENTRY(m_built).constructedOwner();
    DD_ENTRY(m_shared);
    DD_ENTRY(m_neighbour);
    DD_ENTRY(m_children);
    DD_ENTRY(m_notes);
    DD_ENTRY(m_rows);
    DD_ENTRY(m_lists);
    DD_ENTRY(m_editors);
    DD_ENTRY(m_lengths);
    DD_ENTRY(m_nested);
    DD_ENTRY(m_kind);
    DD_ENTRY(m_token);
    DD_ENTRY(m_matrix);
    // The two settings add 0x120000 to the word 0x500E of an ordinary array.
    DD_ENTRY(m_cache).nonsaved().noncopied();
    // A detached field has no member in Beam. Its value lives in a separate block, and this
    // function turns it into present state: true gives weight 100, false gives 1.
    dd.detached<bool>("m_isHeavy", [](Beam& beam, bool& isHeavy, const ClassUpgradeContext&) {
        beam.m_weight = isHeavy ? 100 : 1;
    });
    dd.detached<AString[2]>("m_names", [](Beam& beam, AString(&names)[2], const ClassUpgradeContext&) {
        beam.m_name = names[1];
    });
    // The bounds are the lowest and highest schema, both included, so this one serves 0 and 1 and
    // the next one 2. Together they end just below the present schema 3.
    dd.upgrader(0, 1, [](Beam& beam, const ClassUpgradeContext& context) {
        beam.m_bits = DWORD(context.getFromSchema());
    });
    dd.upgrader(2, 2, [](Beam&, const ClassUpgradeContext&) {});
    // Runs for the object as a whole, not for a range of schemas; the table holds it as
    // wholeClass.
    dd.afterLoad([](Beam& beam, int) { beam.m_isLoaded = true; });
    dd.propertyTemplate(makeOwner<BeamTemplate>(s_GetARunTimeClass()));
}

// Follows the definition of the derived class on purpose, so that registration cannot rely on the
// base coming first.
BEDROCK_DEFINE_PERSISTENT(Part) { DD_ENTRY(m_refCount); }

const ARuntimeClass& g_beamClass = *Beam::s_GetARunTimeClass();

Owner<Beam> makeBeam() { return Owner<Beam>(static_cast<Beam*>(g_beamClass.createObject())); }

TEST(DefinePersistent, DeducesTypeClassAndPlaceOfEachField) {
    const Owner<Beam> beam = makeBeam();
    // The rows follow the offsets, not the order of the description, starting with m_tag from the
    // second base. In the word, the low byte is the data type, 0x0100 to 0x0400 the kind of
    // pointer, and 0x1000, 0x5000 and 0x6000 a fixed array, a collection and a string. So
    // m_children with 0x510E is a collection (0x5000) of owning pointers (0x0100) to a class
    // (0x0E).
    const struct {
        const char* name;
        const void* member;
        std::size_t size;
        std::uint32_t word;
        const char* elementClass;
        // Set for numbers, bools, enums and fixed arrays of them, which can be handled as one
        // block of bytes. A plain data type is not enough: m_kind is one and still does not
        // qualify.
        bool isRawBlock = false;
    } fields[] = {
        {"m_tag", &beam->m_tag, 2, 0x0003, "short", true},
        {"m_name", &beam->m_name, 8, 0x6008, "TCHAR"},
        {"m_owned", &beam->m_owned, 8, 0x010E, "Part"},
        {"m_built", &beam->m_built, 8, 0x020E, "Part"},
        {"m_shared", &beam->m_shared, 8, 0x040E, "Part"},
        {"m_neighbour", &beam->m_neighbour, 8, 0x030E, "Girder"},
        {"m_children", &beam->m_children, 8, 0x510E, "Girder"},
        {"m_notes", &beam->m_notes, 8, 0x500E, "AStringWrapper"},
        {"m_rows", &beam->m_rows, 8, 0x500D, "int"},
        {"m_lists", &beam->m_lists, 16, 0x100D, "int"},
        {"m_editors", &beam->m_editors, 8, 0x500E, "Username"},
        {"m_lengths", &beam->m_lengths, 8, 0x500E, "std::pair< AString, double >"},
        {"m_nested", &beam->m_nested, 8, 0x500E, "std::pair< int, Map< unsigned int, Girder* > >"},
        {"m_kind", &beam->m_kind, 8, 0x000A, "ARuntimeClassRef"},
        {"m_token", &beam->m_token, 8, 0x000E, "DataAccessTokenBase"},
        {"m_matrix", &beam->m_matrix, 96, 0x100D, "double", true},
        {"m_cache", &beam->m_cache, 8, 0x12500E, "ElementId"},
        {"m_finish", &beam->m_finish, 4, 0x0004, "int", true},
        {"m_bits", &beam->m_bits, 4, 0x0005, "long", true},
        {"m_mass", &beam->m_weight, 4, 0x0004, "int", true},
        {"m_isLoaded", &beam->m_isLoaded, 1, 0x0001, "bool", true},
    };
    // Detached fields are not counted here, as they have a table of their own. The equal number
    // also keeps the pointer that walks beside the rows inside the table.
    ASSERT_EQ(g_beamClass.getDDTable()->numEntries(), int(std::size(fields)));
    const ADDEntry* entry = g_beamClass.getDDTable()->entries();
    for (const auto& field : fields) {
        SCOPED_TRACE(field.name);
        void* const place = reinterpret_cast<char*>(beam.get()) + entry->getFieldOffset();
        EXPECT_EQ(entry->getNameStd(), field.name);
        EXPECT_EQ(place, field.member);
        EXPECT_EQ(entry->sizeOfField(), field.size);
        EXPECT_EQ(entry->getFieldDetails().word(), field.word);
        EXPECT_STREQ(entry->GetRefClass()->getClassPersistentName(), field.elementClass);
        EXPECT_EQ(
            ADDEntry::isBlobbable(/*embeddedAllowed=*/false, entry, entry->getContainerManager(), place),
            field.isRawBlock);
        // A field serializer belongs to plain data; an innermost entry of type Class has none.
        EXPECT_EQ(entry->innermostEntry().getFieldSerializer() == nullptr,
                  entry->innermostEntry().getDataType() == ADataType::Class);
        ++entry;
    }
    // Each dimension is an entry of its own: the outer one holds 3 rows, the inner one 4 doubles,
    // so an element of the outer one takes 4 times 8, or 32 bytes.
    EXPECT_EQ(g_beamClass.getDDEntry("m_matrix")->getSubEntry()->getFieldDetails().word(), 0x1007u);
    EXPECT_EQ(g_beamClass.getDDEntry("m_matrix")->sizeOfElement(), 32u);
}

TEST(DefinePersistent, RegistersTheClassWithItsBase) {
    EXPECT_EQ(ARuntimeClass::findClassByPersistentName("Girder", /*quiet=*/true), &g_beamClass);
    EXPECT_EQ(g_beamClass.getDDTable()->getSchemaNumber(), 3);
    EXPECT_EQ(Part::s_GetARunTimeClass()->createObject(), nullptr) << "it is abstract";
    // The search goes on into the base class and returns the base's own entry, not a copy. The
    // next line shows that it respects case.
    EXPECT_EQ(g_beamClass.getDDEntry("m_refCount"), Part::s_GetARunTimeClass()->getDDTable()->entries());
    EXPECT_EQ(g_beamClass.getDDEntry("M_NAME"), nullptr);

    // createObject gives an untyped pointer, so this cast adjusts nothing. It is right just
    // because Part lies at the start of a Beam.
    auto* const part = static_cast<Part*>(g_beamClass.createObject());
    EXPECT_EQ(part->getRuntimeClass_(), &g_beamClass);
    EXPECT_EQ(part->weight(), 7);
    EXPECT_EQ(reinterpret_cast<char*>(part) + g_beamClass.getRefCountOffset(),
              static_cast<void*>(&part->getRefCt()));
    g_beamClass.destroyObject(part);
}

TEST(DefinePersistent, HandsDetachedFieldsAndUpgradersToTheObject) {
    const Owner<Beam> beam = makeBeam();
    PersistentClass stored(&g_beamClass, nullptr);
    // The stored class is at schema 1, which is what getFromSchema hands to the upgrader and what
    // ends up in m_bits.
    stored.setVersion(1);
    const ClassUpgradeContext context(beam.get(), &g_beamClass, &stored, {});
    EXPECT_EQ(context.getTopLevelAObject(), beam.get());

    const ADetached& detached = *g_beamClass.getDDTable()->getDetached();
    auto* const block = static_cast<char*>(detached.create());
    const ADDEntry& names = *detached.getTable()->findDDEntry("m_names");
    // The bool comes first in the block, so the names start at the next place aligned for an
    // AString.
    EXPECT_EQ(names.getFieldOffset(), alignof(AString));
    reinterpret_cast<AString*>(block + names.getFieldOffset())[1] = u"former";
    // Each handler gets the object and the address of its own field in the block. The untouched
    // bool is false, so the weight falls from 7 to 1.
    for (const ADDEntry& entry : detached.getTable()->fields())
        (*entry.getOnDetachedField())(beam.get(), block + entry.getFieldOffset(), context);
    // The block goes before the checks, so the name in the beam must be a copy that does not
    // depend on it.
    detached.destroy(block);
    EXPECT_EQ(beam->m_name, u"former");
    EXPECT_EQ(beam->m_weight, 1);

    const ADDUpgraders& upgraders = g_beamClass.getDDTable()->getUpgraders();
    EXPECT_TRUE(upgraders.upgraders[0].appliesTo(1));
    EXPECT_FALSE(upgraders.upgraders[0].appliesTo(2));
    upgraders.upgraders[0].functor(beam.get(), context);
    upgraders.wholeClass(beam.get(), 1);
    EXPECT_EQ(beam->m_bits, 1u);
    EXPECT_TRUE(beam->m_isLoaded);
}

// A class without a template of its own gets one that lists its fields; Beam's template filters
// and extends the list.
TEST(DefinePersistent, GivesEachClassAPropertyTemplate) {
    const auto namesIn = [](const ARuntimeClass* cls) {
        std::vector<AString> names;
        for (const FieldDescription& field : cls->getPropertyTemplate()->getFieldDescriptions())
            names.push_back(field.getName());
        return names;
    };
    EXPECT_THAT(namesIn(Part::s_GetARunTimeClass()), ElementsAre(u"m_refCount"));
    EXPECT_THAT(namesIn(&g_beamClass), ElementsAre(u"m_name", u"volume"));
}

// The definitions of these two would end the process while it loads.
struct Misplaced : Tagged, Part {
    using RecordedClass = Misplaced;
    using RecordedBase = Part;
    static void _describe(ClassDescription<Misplaced>&) {}
};

struct Repeated {
    using RecordedClass = Repeated;
    using RecordedBase = void;
    static void _describe(ClassDescription<Repeated>& dd) {
        // Both entries name the same member, and the different stored name does not make that
        // acceptable.
        DD_ENTRY(m_value);
        DD_ENTRY_AS(m_value, "m_again");
    }
    int m_value;
};

TEST(DefinePersistent, RefusesALayoutThatWouldCorruptObjects) {
    ReportRecorder reports;
    ARuntimeClass cls({.runtimeName = "Faulty"});
    // Registers by hand within the test, where ReportRecorder is present and the crash arrives as
    // an exception.
    EXPECT_THROW(DDImpl::ClassRegistration(&cls, 0, DDImpl::ClassAccess<Misplaced>::describe),
                 DbgCrashException);
    EXPECT_THROW(DDImpl::ClassRegistration(&cls, 0, DDImpl::ClassAccess<Repeated>::describe),
                 DbgCrashException);
    EXPECT_THAT(reports.crashes,
                ElementsAre(HasSubstr("does not lie at the start"), HasSubstr("lists a field twice")));
    // A refused class must not stay behind in the registry, where others could find it by name.
    EXPECT_EQ(ARuntimeClass::findClassByRuntimeName("Faulty", /*quiet=*/true), nullptr);
}

const ARuntimeClass* classNamed(const char* name) {
    return ARuntimeClass::findClassByPersistentName(name, /*quiet=*/true);
}

// Unloading has to remove the class, since its data goes with the module. The second round shows
// that the same name can be registered again without a warning. In one process this has to run
// before the next test, which leaves the module loaded.
TEST(DefinePersistent, ClassLeavesWithItsModuleAndComesBack) {
    ReportRecorder reports;
    for (int round = 0; round < 2; ++round) {
        void* const module = dlopen(PERSISTENT_MODULE, RTLD_NOW);
        ASSERT_NE(classNamed("OldRafter"), nullptr);
        EXPECT_EQ(classNamed("OldRafter")->getDDTable()->numEntries(), 2);
        dlclose(module);
        EXPECT_EQ(classNamed("OldRafter"), nullptr);
    }
    EXPECT_THAT(reports.warnings, ElementsAre());
}

TEST(DefinePersistent, ModuleStaysWhileAPairClassNeedsItsCode) {
    void* const module = dlopen(PERSISTENT_MODULE, RTLD_NOW);
    // The symbol is a variable that holds a function pointer, so the address from dlsym is
    // dereferenced once to copy the pointer out.
    const auto pairClass = *static_cast<const ARuntimeClass* (*const*)()>(dlsym(module, "g_makePairClass"));
    const ARuntimeClass* const cls = pairClass();
    dlclose(module);
    // Creating and destroying a pair runs code of the module after dlclose, so the pair class must
    // have kept it loaded.
    cls->destroyObject(cls->createObject());
    EXPECT_EQ(cls->getDDEntry("second")->GetRefClass(), classNamed("OldRafter"));
}

} // namespace
