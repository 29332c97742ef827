/*
 * Runs the dictionary analysis over a few small classes and checks which of them can reach an id,
 * which owner fields are depth first, and what is noted about the DDGraph file that caches the
 * results. Most tests call analyseAgain, which drops the results in memory and initializes anew,
 * so its text tells whether the file was used or recomputed. Tests of the cache mostly call it
 * once beforehand, so that the next note has a single cause. One test has checkDD report faulty
 * classes instead.
 */
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Archive/Values/ClassDefinitionRef.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <functional>

#include <gtest/gtest.h>

using namespace DictionaryAnalysisDefs;

namespace {

#define CLASS_WITH_FIELD(Class, Base, Type)                                                                  \
    struct Class : Base {                                                                                    \
        BEDROCK_PERSISTENT(Class, Base)                                                                      \
        Type m_field = {};                                                                                   \
    };                                                                                                       \
    BEDROCK_DEFINE_PERSISTENT(Class) { DD_ENTRY(m_field); }

struct Vessel : AObject {
    BEDROCK_PERSISTENT(Vessel, AObject)
};
BEDROCK_DEFINE_PERSISTENT(Vessel) {}

CLASS_WITH_FIELD(Embeds, Vessel, ElementId)
using Shelves = Arr<Owner<Vessel>>[2];
// Vessel has no fields, so Owns reaches an id only through the classes derived from Vessel. Its
// Owner lies two containers deep, in an Arr within a fixed array.
CLASS_WITH_FIELD(Owns, AObject, Shelves)
CLASS_WITH_FIELD(Pointed, AObject, ElementId)
CLASS_WITH_FIELD(Points, AObject, Pointed*)
CLASS_WITH_FIELD(OwnsPointed, AObject, Owner<Pointed>)
CLASS_WITH_FIELD(Chain, AObject, Owner<Chain>)

struct Inherits : Embeds {
    BEDROCK_PERSISTENT(Inherits, Embeds)
};
BEDROCK_DEFINE_PERSISTENT(Inherits) {}

// A class of the application's, which is registered while the object lives.
struct LateClass {
    LateClass(const char* name, std::vector<ADDEntry> fields, ARuntimeClass::BaseFn base = nullptr,
              ARuntimeClass::CreateFn create = nullptr, ARuntimeClass::DestroyFn destroy = nullptr)
        : entries(forgettingAnalysis(std::move(fields))), table(8, entries.data(), int(entries.size()), 0) {
        ARuntimeClassMemberInit(&cls, name, 64, 0, create, base, destroy, &table, nullptr,
                                /*pseudoClass=*/false,
                                /*newDetachedVTable=*/false);
        const ARuntimeClassInit init(&cls);
    }
    // Runs while entries is initialized, hence before table is built. Making a table after the
    // full analysis is fatal, so forgetting the analysis in the constructor's body would be too
    // late.
    static std::vector<ADDEntry> forgettingAnalysis(std::vector<ADDEntry> fields) {
        DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
        return fields;
    }

    std::vector<ADDEntry> entries;
    ADDTable table;
    ARuntimeClass cls;
};

// Asks whether an Identifier can be reached from a T or, with ownerOf, from an owner of a T, which
// may also hold a derived object. Vessel gives false by itself but true for its owner, since
// Embeds derives from it.
template <class T> bool holdsIds(bool ownerOf = false) {
    return dictionaryAnalysis().isAccessible({ownerOf, T::s_GetARunTimeClass()},
                                             Identifier::s_GetARunTimeClass());
}

template <class T> bool isDepthFirst() {
    dictionaryAnalysis().initialize();
    return T::s_GetARunTimeClass()->getDDEntry("m_field")->innermostEntry().isDepthFirst();
}

void expectRightResults() {
    EXPECT_TRUE(holdsIds<Embeds>() && holdsIds<Inherits>() && holdsIds<Owns>() && holdsIds<OwnsPointed>());
    EXPECT_TRUE(holdsIds<Vessel>(/*ownerOf=*/true) && holdsIds<Identifier>(/*ownerOf=*/true));
    // Points shows that a plain pointer is not followed, as the Pointed behind it does hold an id.
    // Identifier shows that a class does not count as reaching itself.
    EXPECT_FALSE(holdsIds<Vessel>() || holdsIds<Points>() || holdsIds<Chain>() || holdsIds<Identifier>());
    EXPECT_TRUE(isDepthFirst<Owns>());
    // Points has a pointer to the class that OwnsPointed owns, and a Chain owns another Chain.
    // Neither case arises below Owns.
    EXPECT_FALSE(isDepthFirst<OwnsPointed>() || isDepthFirst<Chain>());
}

// Returns what a new analysis notes about the cache.
AString analyseAgain() {
    const CommentRecorder journal;
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
    dictionaryAnalysis().initialize();
    AString text;
    // Only comments that mention DDGraph count, so an empty text means that the cache was
    // accepted.
    for (const AString& comment : journal.comments)
        if (comment.find(u"DDGraph") >= 0) text += comment;
    return text;
}

const AString unreadable = "DDGraph is out-of-date or corrupt. Recomputing DDGraph.";
const AString dictionaryChanged = "Data dictionary changed. Recomputing DDGraph.";

// The first call finds no file only if no earlier run left one. The second reads what the first
// wrote and must lead to the same results.
TEST(Accessibility, FollowsBasesEmbeddedObjectsAndOwnersWhetherComputedOrCached) {
    EXPECT_EQ(analyseAgain(), "No DDGraph found. Computing DDGraph.");
    expectRightResults();
    EXPECT_EQ(analyseAgain(), "");
    expectRightResults();
}

TEST(Accessibility, KnowsATargetOnlyOnceItIsRegistered) {
    const auto holdsVessel = [] {
        return dictionaryAnalysis().isAccessible({/*ownerOf=*/false, Owns::s_GetARunTimeClass()},
                                                 Vessel::s_GetARunTimeClass());
    };
    analyseAgain();
    const ReportRecorder reports;
    EXPECT_FALSE(holdsVessel());
    const RegisterAccessibleToClass registration(Vessel::s_GetARunTimeClass());
    EXPECT_EQ(analyseAgain(), "DDGraph set of target classes changed. Recomputing DDGraph.");
    EXPECT_TRUE(holdsVessel());
    ASSERT_EQ(reports.warnings.size(), 1u);
    EXPECT_EQ(reports.warnings[0].find(u"Can't find accessible class Vessel."), 0);
}

TEST(DDGraphCache, IsRecomputedAfterChangesThatFilesDoNotShow) {
    analyseAgain();
    {
        const LateClass late("Late", {});
        EXPECT_EQ(analyseAgain(), dictionaryChanged);
        EXPECT_TRUE(isDepthFirst<Owns>());
    }
    {
        // Embeds derives from Vessel, so this pointer may lead to an object that Owns holds, and
        // Owns is no longer depth first. Being nonsaved makes no difference.
        const LateClass late(
            "Late", {ADDEntry(makeFieldEntry<Embeds*>("m_cache", 0), ADDEntryOptions_{.nonsaved = true})});
        EXPECT_EQ(analyseAgain(), dictionaryChanged);
        EXPECT_FALSE(isDepthFirst<Owns>());
    }
    analyseAgain();
    struct Helper : DataAccessTokenHelper {
        using DataAccessTokenHelper::DataAccessTokenHelper;
        DataAccessTokenBase trade(void*, const ARuntimeClass*,
                                  const DataAccessTokenBase& token) const override {
            return token;
        }
    } helper(Embeds::s_GetARunTimeClass());
    EXPECT_EQ(analyseAgain(), dictionaryChanged);
    EXPECT_TRUE(dictionaryAnalysis().isAccessible({/*ownerOf=*/false, Owns::s_GetARunTimeClass()},
                                                  DataAccessTokenBase::s_GetARunTimeClass()));
}

TEST(DDGraphCache, AppliesIfTwoClassesHaveOneName) {
    const ReportRecorder reports;
    const LateClass namesake("Owns", {makeFieldEntry<Owner<Pointed>>("m_field", 0)});
    analyseAgain();
    EXPECT_EQ(analyseAgain(), "");
    expectRightResults();

    // The second round differs from the file left by the first only in the class that m_owner
    // refers to. Both are called Owns, so its expectation shows that classes of one name are told
    // apart.
    for (const ARuntimeClass* target : {Owns::s_GetARunTimeClass(), &namesake.cls}) {
        ADDEntry owner = makeFieldEntry<Owner<Owns>>("m_owner", 0);
        owner.setRefClass(target);
        const LateClass late("Late", {owner});
        EXPECT_EQ(analyseAgain(), dictionaryChanged);
    }
}

TEST(DDGraphCache, IsRecomputedWhereverItIsDamaged) {
    analyseAgain();
    const AString path = DictionaryAnalysis::getDDGraphPath();
    const std::string intact = contentOf(path);
    const auto commentOn = [&](const std::string& content) {
        writeContent(path, content);
        const AString comment = analyseAgain();
        EXPECT_TRUE(contentOf(path) == intact);
        return comment;
    };
    // Flips the lowest bit of one byte. In a file of 1000 bytes, the loop below would try offsets
    // 8, 105 and so on to 784, then 881 and each one after it.
    const auto flipped = [&](std::size_t offset) {
        std::string bytes = intact;
        bytes[offset] ^= 1;
        return bytes;
    };
    EXPECT_EQ(commentOn(flipped(0)), "DDGraph is corrupt. Recomputing DDGraph.");
    EXPECT_EQ(commentOn(flipped(4)), "DDGraph is out-of-date. Recomputing DDGraph.");
    // Each analysis takes milliseconds, so only the end is damaged at every byte.
    for (std::size_t offset = 8; offset < intact.size(); offset += offset + 200 < intact.size() ? 97 : 1)
        ASSERT_EQ(commentOn(flipped(offset)), unreadable) << offset;
    // The next test builds a file from a head of 8 bytes, an archive and a tail of 16, so 23 bytes
    // are one too few even without an archive.
    for (const std::size_t size :
         {std::size_t(0), std::size_t(3), std::size_t(8), std::size_t(23), intact.size() - 1})
        EXPECT_EQ(commentOn(intact.substr(0, size)), unreadable) << size;
}

TEST(DDGraphCache, IsRecomputedIfItsChecksumIsRightButItsContentCannotBe) {
    analyseAgain();
    const AString path = DictionaryAnalysis::getDDGraphPath();
    const std::string intact = contentOf(path);
    // Puts the archive of root between the head of the intact file and the 8 bytes before its
    // checksum, then adds a new checksum. So only the content can be at fault.
    const auto commentOn = [&](const AObject& root) {
        TestWriter writer;
        writer.maps->storeAllClasses(writer.archive);
        writer.store(root);
        std::string bytes = intact.substr(0, 8) + writer.close() + intact.substr(intact.size() - 16, 8);
        UInt64 hash = 0xCBF29CE484222325;
        // The checksum covers all bytes before it. Without the cast, a signed char would turn byte
        // 0x80 into a number with all upper bits set and change the sum.
        for (const char byte : bytes) hash = (hash ^ std::uint8_t(byte)) * 0x100000001B3;
        writeContent(path, bytes + spelled::image(hash));
        return analyseAgain();
    };
    const auto commentAfter = [&](const std::function<void(DDGraphSerializable&)>& change) {
        TestReader reader(intact.substr(8));
        reader.maps->loadAllClasses(reader.archive, /*reportAdded=*/false);
        const Owner<DDGraphSerializable> cache = reader.load<DDGraphSerializable>();
        change(*cache);
        return commentOn(*cache);
    };
    // An unchanged copy must be accepted, or the refusals below would prove nothing about the
    // changes.
    EXPECT_EQ(commentAfter([](auto&) {}), "");
    EXPECT_EQ(commentOn(Vessel()), unreadable);
    EXPECT_EQ(commentAfter([](auto& cache) { cache.m_accMatrix.resize(5); }), unreadable);
    EXPECT_EQ(commentAfter([](auto& cache) { cache.m_depthFirstFields.insert("Chain::m_field"); }),
              unreadable);
    EXPECT_EQ(commentAfter([](auto& cache) { cache.m_depthFirstFields.insert("OwnsPointed::m_field"); }),
              unreadable);
    EXPECT_EQ(commentAfter([](auto& cache) { cache.m_nClasses = 1; }).find(u"Ostin has "), 0);
    expectRightResults();
}

TEST(DDGraphCache, ThatCannotBeWrittenCostsOnlyAComment) {
    // Makes a directory at the path of the cache itself, so no file can be written there. The call
    // throws if a file already has that path, so the test must start without a cache.
    std::filesystem::create_directories(
        platform::toNative(DictionaryAnalysis::getDDGraphPath() + "\\obstacle"));
    EXPECT_GE(analyseAgain().find(u"Problem writing "), 0);
    expectRightResults();
}

struct Careless {
    BEDROCK_PERSISTENT_VALUE(Careless)
    Careless() : m_set(1) {}
    int m_set, m_unset;
};
BEDROCK_DEFINE_PERSISTENT(Careless) {
    DD_ENTRY(m_set);
    DD_ENTRY(m_unset);
}

TEST(DictionaryChecks, ReportTheMistakesOfClassAuthors) {
    // Static because elementClass has to convert to a plain function pointer. It can therefore
    // capture nothing, and could not use a local object.
    static const LateClass element(
        "Element", {makeFieldEntry<ClassDefinitionRef>("m_class", 0), makeFieldEntry<int>("m_id", 16)});
    const auto elementClass = []() -> const ARuntimeClass* { return &element.cls; };
    const LateClass allowed("EnergyAnalysisSurface", {makeFieldEntry<int>("m_id", 24)}, elementClass);
    const LateClass conflicting("Roof", {makeFieldEntry<int>("m_id", 24)}, elementClass);
    // An int at 0 and a double at 8 leave 4 bytes of padding, which the order double, int avoids.
    // Gapped has two ints, so reordering cannot help, yet bytes 4 to 7 separate them.
    const LateClass disordered("Disordered",
                               {makeFieldEntry<int>("m_small", 0), makeFieldEntry<double>("m_large", 8)});
    const LateClass gapped("Gapped", {makeFieldEntry<int>("m_a", 0), makeFieldEntry<int>("m_c", 8)});
    const ReportRecorder reports;
    dictionaryAnalysis().checkDD();

    std::vector<AString> warnings = reports.warnings;
    // Takes the single warning that contains the part off the list, so that the final check for an
    // empty list catches each unexpected one.
    const auto expectWarning = [&](const AString& part) {
        EXPECT_EQ(std::erase_if(warnings, [&](const AString& warning) { return warning.find(part) >= 0; }),
                  1u)
            << testing::PrintToString(part);
    };
    expectWarning("probable uninitialized integer found during object copy at (Careless::m_unset)");
    expectWarning("ClassDefinitionRef is accessible from owner-of-Element");
    expectWarning("Serialized field Roof::m_id (derived class) conflicts with Element::m_id (base class).");
    expectWarning("Class Disordered has its fields in the wrong order. A legal ordering is:\r\n"
                  "Type   Current index  Field name and type\r\nBlob/8   1            m_large : "
                  "double \n\r\nBlob/4   0");
    expectWarning("Class Gapped has proper field ordering, yet it has multiple blobs.");
    EXPECT_EQ(warnings, std::vector<AString>());
    EXPECT_TRUE(dictionaryAnalysis().fieldNameDuplicatesSomeBaseClassFieldName(&allowed.entries[0]));
    expectRightResults();
}

} // namespace
