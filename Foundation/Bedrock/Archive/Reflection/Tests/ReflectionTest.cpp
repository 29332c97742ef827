/*
 * Tests the reflection views on real objects: listing fields, assigning pointers and filling a
 * set. Piece and Assembly supply the kinds of field needed, and pointerIn turns a field name into
 * a Pointer that writes into the given object. Piece::s_alive counts living objects, Assemblies
 * included, so an object destroyed too early or too late shows up as a wrong number. The counts
 * are absolute: a Piece left over from one test would upset the next.
 */
#include "Bedrock/Archive/Reflection/Reflection.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Dictionary/DictionaryLookup.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Values/ElementId.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

using namespace Reflection;

struct Piece : AObject {
    BEDROCK_PERSISTENT(Piece, AObject)
    Piece() { ++s_alive; }
    ~Piece() override { --s_alive; }
    ThreadSafeReferenceCount& getRefCt() const { return m_refCount; }

    static inline int s_alive = 0;
    AString m_history;
    RefPtr<Piece> m_shared;
    mutable ThreadSafeReferenceCount m_refCount;
};

struct Assembly : Piece {
    BEDROCK_PERSISTENT(Assembly, Piece)

    Owner<Piece> m_owned;
    Owner<Piece> m_constructed;
    Assembly* m_plain = nullptr;
    vmk::Set<int> m_set;
    Arr<Arr<ElementId>> m_rows;
};

BEDROCK_DEFINE_PERSISTENT(Piece) {
    DD_ENTRY(m_history);
    DD_ENTRY(m_shared);
    DD_ENTRY(m_refCount);
    dd.afterLoad([](Piece& piece, int) { piece.m_history += "base "; });
}

BEDROCK_DEFINE_PERSISTENT(Assembly, .schema = 2) {
    DD_ENTRY(m_owned);
    DD_ENTRY(m_constructed).constructedOwner();
    DD_ENTRY(m_plain);
    DD_ENTRY(m_set);
    DD_ENTRY(m_rows);
    dd.upgrader(0, 1, [](Assembly& assembly, const ClassUpgradeContext&) { assembly.m_history += "old "; });
    // Covering all schemas makes this upgrader unconditional, unlike the one from 0 to 1 above.
    dd.upgrader(0, ADDUpgrader::s_allSchemas,
                [](Assembly& assembly, const ClassUpgradeContext&) { assembly.m_history += "derived"; });
}

namespace {

// The lookup starts at Assembly but also finds fields of its base, such as m_history.
Field fieldNamed(const char* name) { return Field(Assembly::s_GetARunTimeClass()->getDDEntry(name)); }

Pointer pointerIn(Assembly& assembly, const char* name) {
    return fieldNamed(name).getType().getPointer(fieldNamed(name).getSubObjectAddress(&assembly));
}

TEST(Reflection, ShowsTheFieldsOfTheActualClassAndItsBases) {
    const ReportRecorder reports;
    Assembly assembly;
    const Type type = Type(AObject::s_GetARunTimeClass()).getActualType(&assembly);
    std::string names;
    for (const Field field : type) names += field.getNameStd() + " ";
    // The fields of Assembly come before those of Piece. m_refCount has an entry too, but is left
    // out as the reference count.
    EXPECT_EQ(names, "m_owned m_constructed m_plain m_set m_rows m_history m_shared ");
    EXPECT_TRUE(*type.begin() == FullADDEntryLookup("Assembly", "m_owned"));
    EXPECT_THROW(++type.end(), InvalidOperationException);
    try {
        // The type is a class and not a pointer, so the question itself must throw.
        type.isOwner();
        ADD_FAILURE();
    } catch (const InvalidOperationException& failure) {
        EXPECT_EQ(failure.getFunctionId().getFile(), "Reflection");
        EXPECT_EQ(failure.getFunctionId().getLine(), 196);
        EXPECT_EQ(failure.getFunctionId().getFunction(),
                  "bool __cdecl Reflection::Type::isOwner(void) const");
    }

    EXPECT_EQ(fieldNamed("m_history").getType().getRuntimeClass(), AString::s_GetARunTimeClass());
    EXPECT_EQ(fieldNamed("m_rows").getType().getContainedType().getContainedType().getRuntimeClass(),
              ElementId::s_GetARunTimeClass());
    // Piece has no ElementId among its own fields, but an owned Piece may be an Assembly, which
    // has them in m_rows. m_plain can point to an Assembly too, but does not own it.
    EXPECT_TRUE(fieldNamed("m_owned").getType().mayIndirectlyOwn(ElementId::s_GetARunTimeClass()));
    EXPECT_FALSE(fieldNamed("m_plain").getType().mayIndirectlyOwn(ElementId::s_GetARunTimeClass()));

    type.runUnconditionalUpgrades(&assembly);
    // The base runs first. "old " is missing because an upgrader for particular schemas is not
    // unconditional.
    EXPECT_EQ(assembly.m_history, "base derived");
}

TEST(Reflection, APointerIsAssignedByTheRulesOfItsKind) {
    for (const char* name : {"m_owned", "m_constructed", "m_shared"}) {
        SCOPED_TRACE(name);
        Assembly assembly;
        Pointer pointer = pointerIn(assembly, name);
        pointer = new Piece;
        pointer = new Assembly;
        // Assigning the object already held must neither destroy it nor change who holds it. The
        // two alive are the Assembly on the stack and this one.
        pointer = pointer.asPointer();
        EXPECT_EQ(Piece::s_alive, 2);
        pointer = nullptr;
        // A constructed owner answers null with a new object, so two stay alive; the other kinds
        // become null and leave one.
        EXPECT_EQ(pointer.isNull(), !pointer.isConstructedOwner());
        EXPECT_EQ(Piece::s_alive, pointer.isNull() ? 1 : 2);
    }

    Assembly list;
    list.m_shared = new Piece;
    list.m_shared->m_shared = new Piece;
    // The first Piece holds the second. Releasing the first before counting the new reference to
    // the second would destroy both, so the count must go up first.
    pointerIn(list, "m_shared") = list.m_shared->m_shared.get();
    EXPECT_EQ(Piece::s_alive, 2) << "the new object was held only by the former one";
}

TEST(Reflection, NoObjectGetsTwoOwners) {
    const ReportRecorder reports;
    Assembly a, b;
    a.m_owned = makeOwner<Assembly>();
    a.m_shared = new Piece;
    // m_owned is declared with Piece but holds an Assembly. The class of the actual object
    // decides, so m_plain may point to it.
    pointerIn(b, "m_plain") = pointerIn(a, "m_owned");
    EXPECT_EQ(b.m_plain, a.m_owned.get());
    pointerIn(b, "m_shared") = pointerIn(a, "m_shared");
    EXPECT_EQ(a.m_shared->getRefCt().get(), 2);

    EXPECT_THROW(pointerIn(b, "m_owned") = pointerIn(a, "m_owned"), InvalidOperationException);
    EXPECT_THROW(pointerIn(b, "m_shared") = pointerIn(a, "m_owned"), InvalidOperationException);
    // Here the object really is a plain Piece, which m_plain cannot point to.
    EXPECT_THROW(pointerIn(b, "m_plain") = pointerIn(a, "m_shared"), InvalidOperationException)
        << "not an Assembly";
}

TEST(Reflection, ASetIsFilledInPlaceAndThenSorted) {
    vmk::Set<int> set;
    const Collection collection = fieldNamed("m_set").getType().getCollection(&set);
    EXPECT_TRUE(collection.begin() == collection.end());
    const auto fill = [&](std::vector<int> values) {
        collection.clearAndResize(values.size());
        // Writing through the addresses ignores the order of the set, so it must not be searched
        // or compared until fixOrdering has run.
        for (auto element = collection.begin(); element != collection.end(); ++element)
            *static_cast<int*>(*element) = values[element.getIndex()];
        return collection.fixOrdering();
    };
    EXPECT_TRUE(fill({5, 2, 9}));
    EXPECT_EQ(set, vmk::Set<int>({2, 5, 9}));
    // The repeated 4 is dropped, which leaves two elements and makes the result false.
    EXPECT_FALSE(fill({4, 1, 4}));
    EXPECT_EQ(set, vmk::Set<int>({1, 4}));
}

} // namespace
