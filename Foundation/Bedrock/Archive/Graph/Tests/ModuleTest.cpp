// Files that hold objects of a module which comes and goes.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Graph/StdSerializer.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"
#include "Bedrock/Core/Values/ElementId.h"

#include <dlfcn.h>
#include <filesystem>
#include <thread>

using namespace spelled;

namespace {

// m_frame can own an object of any class, so a class of a module hangs below a root that is always
// there. m_covering refers to a class itself, not to an object.
struct Roof : AObject {
    BEDROCK_PERSISTENT(Roof, AObject)
    Owner<AObject> m_frame;
    ARuntimeClassRef m_covering = nullptr;
    ElementId m_id;
    int m_pitch = 0;
};
BEDROCK_DEFINE_PERSISTENT(Roof) {
    DD_ENTRY(m_frame);
    DD_ENTRY(m_covering);
    DD_ENTRY(m_id);
    DD_ENTRY(m_pitch);
}

void* loadModule(const char* path = TRUSS_MODULE) {
    // A module brings new classes, so the analysis made so far is discarded before it is loaded.
    // The argument allows that an analysis exists already.
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
    return dlopen(path, RTLD_NOW);
}

const ARuntimeClass* findClass(const AString& qualifiedName) {
    // The walk starts at the newest class, so if two modules define the same qualified name, the
    // one registered last is found. The result is null if there is none.
    for (auto* cls = ARuntimeClass::getNewestARuntimeClass(); cls; cls = cls->getNextARuntimeClass())
        if (cls->getQualifiedName() == qualifiedName) return cls;
    return nullptr;
}

// This takes the way of the standard serializer, without the class maps of a TestWriter. Tests use
// it to compare what works within the process with what works in files.
std::string storedForThisProcess(const AObject& object) {
    TestFile file;
    MyArchive stream(&file, MyArchive::store | MyArchive::bNoFlushOnDelete);
    StdSerializer(stream, nullptr, nullptr).storePrimitive(&object);
    // The stream does not flush when it is destroyed, so it has to be closed before the bytes are
    // read.
    stream.Close();
    return file.bytes;
}

Owner<Roof> loadedInThisProcess(const std::string& bytes) {
    TestFile file(bytes);
    MyArchive stream(&file, MyArchive::load);
    GenericOwner roof =
        StdSerializer(stream, nullptr, nullptr).load(Roof::s_GetARunTimeClass(), /*exact=*/true);
    // The cast is sound because the load was asked for exactly a Roof and throws for another
    // class.
    return Owner<Roof>(static_cast<Roof*>(roof.relinquish()));
}

using Module = ArchiveTest;

TEST_F(Module, ItsObjectsAreDroppedWhileItIsGoneAndLoadWhenItIsBack) {
    void* module = loadModule();
    std::string bytes;
    {
        // The roof lives in a block of its own, because the destructor of the truss is code of the
        // module and must run before dlclose.
        Roof roof;
        roof.m_frame = static_cast<AObject*>(
            dictionaryAnalysis().getRuntimeClassForPersistentName("Truss")->createObject());
        roof.m_pitch = 30;
        bytes = stored(roof);
    }
    dlclose(module);
    // With RTLD_NOLOAD the call returns null unless the library is still in memory, so this proves
    // that the module is really gone.
    ASSERT_EQ(dlopen(TRUSS_MODULE, RTLD_NOW | RTLD_NOLOAD), nullptr);

    const Owner<Roof> bare = TestReader(bytes).load<Roof>();
    // The frame is dropped, but the file describes its fields, so the pitch behind it is still
    // read correctly.
    EXPECT_FALSE(bare->m_frame);
    EXPECT_EQ(bare->m_pitch, 30);

    module = loadModule();
    // Storing the loaded roof gives the same bytes only if the truss came back whole. The
    // temporary roof is gone before the module is closed below.
    EXPECT_EQ(stored(*TestReader(bytes).load<Roof>()), bytes);
    dlclose(module);
}

TEST_F(Module, WhatTheProcessHasStoredIsReadAsTheSameClassesWhenOthersCome) {
    const auto storedRoof = [] {
        Roof roof;
        // findClass returns the newest Truss, so the same lambda stores an object of whichever
        // module is loaded at the time.
        roof.m_frame = static_cast<AObject*>(findClass("Truss")->createObject());
        return storedForThisProcess(roof);
    };
    void* const module = loadModule();
    const std::string bytes = storedRoof();
    dlclose(module);
    loadModule(NAMESAKE_MODULE);
    const std::string ofOthers = testing::TempDir() + "OtherTruss.so"; // with a class of the same name
    // The copy has another path and is another file, so it is loaded as a library of its own, with
    // its own Truss.
    std::filesystem::copy_file(TRUSS_MODULE, ofOthers, std::filesystem::copy_options::overwrite_existing);
    void* const other = loadModule(ofOthers.c_str());
    // The name alone would match, but the bytes were stored with the class of the first module, so
    // they must not be read as this one.
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { loadedInThisProcess(bytes); }), Archive::BadClass);
    const std::string otherBytes = storedRoof();
    // The library stays mapped after its file is removed. Its class must still be recognised when
    // the analysis is made anew without the file.
    std::filesystem::remove(ofOthers); // as an update does
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
    EXPECT_EQ(loadedInThisProcess(otherBytes)->m_frame->getRuntimeClass_(), findClass("Truss"));
    dlclose(other);

    loadModule();
    // Once the first module is back, the bytes stored at the beginning are readable again.
    EXPECT_EQ(loadedInThisProcess(bytes)->m_frame->getRuntimeClass_(), findClass("Truss"));

    TestWriter writer;
    writer.maps->storeAllClasses(writer.archive);
    constexpr auto integrity = Archive::Integrity::ByteCounted;
    // The bytes go into the file as they are, behind the description of all classes. The maps
    // loaded from that description must give them the same meaning as the process did.
    writer.archive.StoreRaw(bytes.data(), std::uint32_t(bytes.size()),
                            {.m_integrity = integrity, .m_blockWriter = &writer.sections});
    TestReader reader(writer.close());
    // The classes were stored first, so they have to be read before the model.
    reader.maps->loadAllClasses(reader.archive, /*reportAdded=*/true);
    EXPECT_FALSE(reader.maps->oldLoadFormat());
    const Owner<Roof> ofFile = reader.load<Roof>({.m_integrity = integrity});
    EXPECT_EQ(ofFile->m_frame->getRuntimeClass_(), findClass("Truss"));
}

TEST_F(Module, ItsClassesStayForThreadsThatGoOnWhenTheProcessEnds) {
    const auto run = [] {
        loadModule();
        // The counter is shared by the four threads; the loop further down waits until they have
        // done 20 rounds in total.
        static std::atomic<int> rounds = 0;
        for (int i = 0; i < 4; ++i)
            std::thread([] {
                // The threads never end by themselves, so they are detached and still at work when
                // exit runs.
                for (;; ++rounds) {
                    Roof roof;
                    roof.m_frame = static_cast<AObject*>(
                        ARuntimeClass::findClassByPersistentName("Truss", /*quiet=*/false)->createObject());
                    const std::string bytes = stored(roof);
                    // An abort ends the process with a signal instead of code 7, so a wrong round
                    // trip fails the test too.
                    if (stored(*TestReader(bytes).load<Roof>()) != bytes) std::abort();
                }
            }).detach();
        while (rounds < 20) std::this_thread::yield();
        // exit runs the destructors of static objects while the threads go on storing and loading,
        // which is the moment under test.
        std::exit(7);
    };
    // Each run is a process of its own that must end with code 7 and write nothing to the error
    // output. It is repeated because the outcome depends on timing.
    for (int i = 0; i < 5; ++i) EXPECT_EXIT(run(), testing::ExitedWithCode(7), "^$");
}

// What is stored under a name must come back as an object of the same class, or not be stored at all.
TEST_F(Module, AClassIsRefusedIfItsNameInFilesLeadsToAnother) {
    loadModule(NAMESAKE_MODULE);
    // A case without a refusal must survive a file. second::Cabinet is refused not for its own
    // name but for that of second::Label, which it needs.
    const struct {
        const char* name;
        const char* refusal = nullptr;
    } cases[] = {
        {"first::Settings"},
        {"second::Settings", "Class second::Settings cannot be stored, since files know first::Settings by"},
        {"first::Rail"},
        {"second::Rail"},
        {"second::SETTINGS"},
        {"second::Identifier", "Class second::Identifier cannot be stored, since files know Identifier by"},
        {"second::Cabinet", "Class second::Label cannot be stored, since files know first::Label by"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const ARuntimeClass* const cls = findClass(test.name);
        Roof roof;
        roof.m_frame = static_cast<AObject*>(cls->createObject());
        roof.m_id = ElementId(5);

        // Within the process each of these classes can be stored, including those that a file
        // refuses below.
        EXPECT_EQ(loadedInThisProcess(storedForThisProcess(roof))->m_frame->getRuntimeClass_(), cls);

        if (test.refusal) {
            EXPECT_EQ(thrownCause<Archive::Exception>([&] { stored(roof); }), Archive::InvalidDD);
            EXPECT_TRUE(mentions(reports.warnings, test.refusal));
        } else {
            const Owner<Roof> loaded = storedAndLoaded(roof);
            EXPECT_EQ(loaded->m_frame->getRuntimeClass_(), cls);
            EXPECT_EQ(loaded->m_id, roof.m_id);
        }
    }
    // Storing all classes must not fail because of the refused ones; it leaves them out, and with
    // them the classes that embed them.
    TestWriter writer;
    writer.maps->storeAllClasses(writer.archive);
    EXPECT_TRUE(writer.maps->lookupClass(findClass("first::Settings")));
    for (const char* refused : {"second::Settings", "second::Label", "second::Cabinet"})
        EXPECT_FALSE(writer.maps->lookupClass(findClass(refused))) << refused;
}

TEST_F(Module, AClassWhoseNameIsTooLongForFilesKeepsNoOtherFromBeingStored) {
    loadModule(NAMESAKE_MODULE);
    Roof roof;
    roof.m_pitch = 30;
    // The roof does not use the class with the long name, so the mere presence of that class must
    // not disturb it.
    EXPECT_EQ(loadedInThisProcess(storedForThisProcess(roof))->m_pitch, 30);
    TestWriter writer;
    writer.maps->storeAllClasses(writer.archive);
    EXPECT_FALSE(writer.maps->lookupClass(findClass("first::Office"))) << "it embeds such a class";

    roof.m_frame = static_cast<AObject*>(findClass("first::Office")->createObject());
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { storedForThisProcess(roof); }), Archive::InvalidDD);
    TestWriter contents, format;
    contents.archive.setFormatArchive(&format.stream);
    // The second attempt shows that the first has not left the class in the maps, where it would
    // then pass as already described.
    for (const char* attempt : {"first", "second"})
        EXPECT_EQ(thrownCause<Archive::Exception>([&] { contents.store(roof); }), Archive::InvalidDD)
            << attempt;
}

// One add-in may have stored the file while the other was not there, or before it got a name of its own.
TEST_F(Module, AnObjectIsLoadedAsTheClassThatHasItsNameTodayOrElseItsFields) {
    loadModule(NAMESAKE_MODULE);
    const std::string name = field("m_name", String), color = field("m_color", Int);
    const std::string gauge = field("m_gauge", Int), old = field("m_old", Int);
    const std::string label = define({.name = "Label", .tag = 15, .fields = {field("m_number", Int)}});
    const std::string labels = define({.name = "std::pair< int, Label >",
                                       .tag = 14,
                                       .fields = {field("first", Int), field("second", Object) + label}});
    // The tag is 14 here because this label comes first in its file, and the pair below refers to
    // it by that number.
    const std::string ownLabel =
        define({.name = "Label", .tag = 14, .fields = {field("m_number", Int)}}); // second::Label
    // The pair has no definition of the label but the tag of the one above, so both fields of that
    // case speak of one class.
    const std::string spares =
        define({.name = "std::pair< bool, Label >",
                .tag = 15,
                .fields = {field("first", Bool), field("second", Object) + u16(14)}}); // of first::Label
    const std::string sleeper = define({.name = "Sleeper", .tag = 14, .fields = {old}});
    // It shares name and tag with sleeper but has a string where that one has an int, which is how
    // a case selects between namesakes.
    const std::string woodenSleeper =
        define({.name = "Sleeper", .tag = 14, .fields = {field("m_wood", String)}});
    const std::string laterPins =
        define({.name = "std::pair< int, Pin >",
                .tag = 14,
                .fields = {field("first", Int),
                           field("second", Object) + define({.name = "Pin", .tag = 15, .schema = 1})}});
    const std::string firstSleeper = define({.name = "FirstSleeper", .tag = 15, .fields = {old}});
    const char* const absent = "a class that this program does not have";
    // The fields decide between classes of one name. Settings with m_name is first::Settings and
    // with m_color second::Settings, while m_old alone tells nothing and leaves the first. Rail
    // with both m_gauge and m_old stays in doubt, so the object is dropped and the warning names
    // both classes. A null mayBe means that no such warning may appear.
    const struct {
        NewClass stored;
        const char* loadedAs; // null: the object is dropped
        const char* mayBe = nullptr;
    } cases[] = {
        {{.name = "Settings", .fields = {name}}, "first::Settings"},
        {{.name = "Settings", .fields = {color}}, "second::Settings"},
        {{.name = "Settings", .fields = {color, old}}, "second::Settings"},
        {{.name = "Settings", .fields = {name, old}}, "first::Settings"},
        {{.name = "Settings", .fields = {old}}, "first::Settings"},
        {{.name = "Settings", .schema = 1, .fields = {color}}, "second::Settings", "first::Settings"},
        {{.name = "Rail", .fields = {name}}, "first::Rail"},
        {{.name = "Rail", .fields = {field("m_name", Object) + woodenSleeper}},
         nullptr,
         "first::Rail or second::Rail"},
        {{.name = "Rail", .fields = {gauge}}, "second::Rail"},
        {{.name = "Rail", .fields = {gauge, old}}, nullptr, "first::Rail or second::Rail"},
        {{.name = "Rail", .schema = 1, .fields = {gauge}}, nullptr, "first::Rail or second::Rail"},
        {{.name = "Identifier", .fields = {field("m_text", String)}}, "second::Identifier"},
        {{.name = "SETTINGS", .fields = {old}}, "second::SETTINGS"},
        {{.name = "SecondRail", .fields = {gauge}}, "second::Rail"},
        {{.name = "Nut", .fields = {gauge}}, "second::Nut"},
        {{.name = "Rack", .fields = {field("m_longest", Object | Plain)}}, "second::Rack", absent},
        {{.name = "Rack", .fields = {field("m_longest", Object | Plain), old}}, "second::Rack", absent},
        {{.name = "Rack", .fields = {old}}, nullptr, "second::Rack"},
        {{.name = "Rack"}, "second::Rack", absent},
        {{.name = "Rack", .schema = 1}, nullptr, "second::Rack"},
        {{.name = "Rack", .base = define({.name = "Note", .tag = 14})}, nullptr, "second::Rack"},
        {{.name = "Bolt", .fields = {old}}, "first::Bolt"},
        {{.name = "Bolt", .fields = {name, color}}, "first::Bolt", "second::Bolt"},
        {{.name = "Bolt", .fields = {name, color, gauge}}, "first::Bolt", "second::Bolt"},
        {{.name = "Bolt", .fields = {field("m_name", Int), color, gauge}},
         nullptr,
         "first::Bolt or second::Bolt"},
        {{.name = "Latch", .base = define({.name = "Hook", .tag = 14, .schema = 1})},
         "second::Latch",
         "first::Latch"},
        {{.name = "Cabinet", .fields = {field("m_labels", Object | Collection) + labels}}, "second::Cabinet"},
        {{.name = "Gone",
          .fields = {field("m_label", Object) + ownLabel, field("m_spares", Object | Collection) + spares}},
         nullptr},
        {{.name = "Gone", .fields = {field("m_pins", Object | Collection) + laterPins}},
         nullptr,
         "second::Pin"},
        {{.name = "Track",
          .fields = {field("m_last", Object) + sleeper, field("m_first", Object) + firstSleeper}},
         "second::Track"},
        {{.name = "Track",
          .fields = {field("m_gone", Object) + woodenSleeper, field("m_spare", Object) + u16(14)}},
         "second::Track",
         "first::Sleeper"},
        {{.name = "Track",
          .fields = {field("m_gone", Object) + woodenSleeper, field("m_last", Object) + u16(14)}},
         "first::Track",
         "first::Sleeper"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.stored.name + " as " + (test.loadedAs ? test.loadedAs : "nothing"));
        reports.warnings.clear();
        NewClass frame = test.stored;
        // Roof is the first class and has tag 12, so the frame gets 13 and the definitions inside
        // it start at 14.
        frame.tag = 13;
        // The data are four zero bytes for each field: a zero number, an empty string, a null
        // pointer or an empty collection. A field added to a case must fit that size.
        const Owner<Roof> roof =
            TestReader(define({.name = "Roof", .fields = {field("m_frame", Object | Owned)}}) +
                       u32(untagged) + define(frame) + std::string(4 * frame.fields.size(), '\0'))
                .load<Roof>();
        // A dropped object compares as an empty name, which is also what a null loadedAs stands
        // for.
        EXPECT_EQ(roof->m_frame ? roof->m_frame->getRuntimeClass_()->getQualifiedName() : AString(),
                  AString(test.loadedAs));
        const AString doubt = "may be objects of ";
        // Without a mayBe the text is just the beginning of the warning, so this then checks that
        // nothing was doubted at all.
        EXPECT_EQ(mentions(reports.warnings, doubt + AString(test.mayBe)), test.mayBe != nullptr);
    }
}

TEST_F(Module, AFileOfALaterVersionIsRefusedIfNoOtherClassHasAnyOfTheFields) {
    loadModule(NAMESAKE_MODULE);
    // The file claims schema 1 and describes one field that no Settings class has, so no namesake
    // offers a better explanation than a newer program.
    const std::string settings = define({.name = "Settings", .schema = 1, .fields = {field("m_old", Int)}});
    EXPECT_EQ(TestReader(settings + u32(1)).loadFailure(), Archive::FutureFile);
}

// Any other object would be dropped.
TEST_F(Module, TheRootMayBeOfAClassThatHadTheNameBeforeItsFieldsChanged) {
    loadModule(NAMESAKE_MODULE);
    // The same description makes a frame disappear in the table above. A root cannot be dropped
    // without losing the file, so it is taken for the class of that name.
    const std::string bytes = define({.name = "Rack", .fields = {field("m_old", Int)}}) + u32(1);
    EXPECT_EQ(TestReader(bytes).load<AObject>()->getRuntimeClass_(), findClass("second::Rack"));
}

TEST_F(Module, AFileThatKnowsAClassByItsPresentNameMeansAnotherByTheBareName) {
    loadModule(NAMESAKE_MODULE);
    const std::string gauge = field("m_gauge", Int);
    for (const bool warns : {true, false}) {
        reports.warnings.clear();
        // A list of all classes is read without the two-byte tag that define puts in front, hence
        // substr. The tags follow from the order: Rail 12, SecondRail 13, Bolt 14, SecondBolt 15.
        TestReader reader(define({.name = "Rail", .fields = {gauge}}).substr(2) +
                          define({.name = "SecondRail", .fields = {gauge}}).substr(2) +
                          define({.name = "Bolt", .fields = {gauge}}).substr(2) +
                          define({.name = "SecondBolt", .fields = {gauge}}).substr(2) + u32(0));
        reader.maps->warnOnClassMismatch(warns);
        reader.maps->loadAllClasses(reader.archive, /*reportAdded=*/false);
        // second::Rail has its own name in this file, so the bare Rail can only mean first::Rail.
        // The field does not fit that class, and the tag gets no class.
        EXPECT_EQ(reader.maps->classOfTag(12), nullptr);
        EXPECT_EQ(reader.maps->classOfTag(13), findClass("second::Rail"));
        EXPECT_EQ(reader.maps->classOfTag(14), findClass("first::Bolt"));
        // Turning the warning off changes nothing about the classes found above, just the report.
        EXPECT_EQ(mentions(reports.warnings, "dropped, but may be objects of first::Rail."), warns);
    }
}

// Its fields have the same types, but hold objects of another class.
TEST_F(Module, AModelOpensIfAClassIsTakenForAnother) {
    loadModule(NAMESAKE_MODULE);
    const std::string part = define({.name = "Part", .tag = 14, .schema = 3, .fields = {field("m_id", Int)}});
    // The frame holds two parts with the object tags 2 and 3, a pointer to the second one, and
    // then their ids 5 and 6. The class in the program cannot own parts, so they are read and
    // dropped.
    const Owner<Roof> roof =
        TestReader(define({.name = "Roof", .fields = {field("m_frame", Object | Owned)}}) + u32(untagged) +
                   define({.name = "Rack",
                           .tag = 13,
                           .fields = {field("m_rails", Object | Owned | Collection),
                                      field("m_longest", Object | Plain)}}) +
                   u32(2) + u32(2) + part + u32(3) + u16(14) + u32(3) + u32(5) + u32(6))
            .load<Roof>();
    EXPECT_EQ(roof->m_frame->getRuntimeClass_()->getQualifiedName(), u"second::Rack");
    EXPECT_TRUE(mentions(reports.warnings, "m_rails cannot own an object of class Part, and it is dropped"));
}

TEST_F(Module, AClassThatMayBeAnotherDoesNotExcuseDamageElsewhere) {
    loadModule(NAMESAKE_MODULE);
    const std::string start =
        define({.name = "Roof", .fields = {field("m_frame", Object | Owned)}}) + u32(untagged) +
        define({.name = "Assembly", .tag = 13, .fields = {field("m_parts", Object | Owned | Collection)}});
    // These fields make the class first::Bolt with second::Bolt as a possibility, as the table
    // above shows. Neither belongs into an array of parts.
    const std::string bolt =
        define({.name = "Bolt",
                .tag = 14,
                .fields = {field("m_name", String), field("m_color", Int), field("m_gauge", Int)}});
    const std::string note = define({.name = "Note", .tag = 15});
    const Owner<Roof> roof = TestReader(start + u32(1) + u32(2) + bolt + std::string(12, '\0')).load<Roof>();
    // The class of the bolt was in doubt, so the mismatch is put down to that, and the element
    // becomes null.
    EXPECT_FALSE(static_cast<Assembly&>(*roof->m_frame).m_parts[0]);
    // The second object is a Note, about which there is no doubt. It cannot be in m_parts either,
    // and the doubt about the bolt does not cover it.
    EXPECT_EQ(
        TestReader(start + u32(2) + u32(2) + bolt + u32(3) + note + std::string(12, '\0')).loadFailure(),
        Archive::CorruptData);
}

std::string withStoredName(std::string bytes, const std::string& name, const std::string& newName) {
    // The length in front belongs to the search, so Rail is not found within FirstRail. The name
    // must occur, since replace throws if find has failed. Only the first occurrence changes,
    // which suffices because later uses refer to the class by its tag.
    const std::string stored = u16(std::uint16_t(name.size())) + name;
    return bytes.replace(bytes.find(stored), stored.size(), u16(std::uint16_t(newName.size())) + newName);
}

// The track embeds values and pairs of values, and its base class is renamed as well.
TEST_F(Module, AModelLoadsAfterItsClassesWereGivenNamesOfTheirOwn) {
    loadModule(NAMESAKE_MODULE);
    Roof roof;
    roof.m_frame = static_cast<AObject*>(findClass("first::Track")->createObject());
    const std::string bytes = stored(roof);
    std::string older = withStoredName(bytes, "FirstSleeper", "Sleeper");
    // The name of the pair contains that of the sleeper but has a length of its own, so it needs a
    // replacement of its own.
    older = withStoredName(older, "std::pair< int, FirstSleeper >", "std::pair< int, Sleeper >");
    older = withStoredName(older, "FirstRail", "Rail");
    TestReader reader(older);
    // Storing writes the present names again, so equal bytes show that each class was recognised
    // under its older name.
    EXPECT_EQ(stored(*reader.load<Roof>()), bytes);
    EXPECT_TRUE(reader.maps->oldLoadFormat());
    EXPECT_FALSE(mentions(reports.warnings, "may be objects of "));
}

// An object of which no field tells more is taken for one of first::Bolt.
TEST_F(Module, ObjectsAreOfTheClassThatTheirFieldDeclaresThoughOthersWereTakenForAnother) {
    loadModule(NAMESAKE_MODULE);
    Roof roof;
    roof.m_frame = static_cast<AObject*>(findClass("second::Kit")->createObject());
    // Under the bare name the file no longer says which Bolt is meant.
    const std::string bytes = withStoredName(stored(roof), "SecondBolt", "Bolt");
    const std::string again = stored(*TestReader(bytes).load<Roof>());
    // The kit's field declares second::Bolt, so the objects get that class in spite of the bare
    // name, and are stored under its own name again.
    EXPECT_NE(again.find("SecondBolt"), again.npos);

    std::string withOtherType = bytes;
    // With another type for m_color the description no longer fits second::Bolt so well. The bolts
    // are then dropped with a warning, but the kit still has to load.
    withOtherType.replace(bytes.find(field("m_color", Int)), field("m_color", Int).size(),
                          field("m_color", Float));
    EXPECT_TRUE(TestReader(withOtherType).load<Roof>()->m_frame);
    EXPECT_TRUE(mentions(reports.warnings, "m_bolts cannot own an object of class first::Bolt"));
}

// Only the cabinet tells which label is meant.
TEST_F(Module, AReferenceToAClassDoesNotDecideOfWhichClassObjectsAre) {
    loadModule(NAMESAKE_MODULE);
    Roof roof;
    // A file that refers to first::Label as a class seems to speak for that label, but no object
    // in it needs to be one.
    roof.m_covering = findClass("first::Label");
    roof.m_frame = static_cast<AObject*>(findClass("first::Drawer")->createObject());
    // The drawer is renamed to Cabinet, so its fields are what ties the stored label to
    // second::Label.
    const Owner<Roof> loaded = TestReader(withStoredName(stored(roof), "Drawer", "Cabinet")).load<Roof>();
    EXPECT_EQ(loaded->m_frame->getRuntimeClass_(), findClass("second::Cabinet"));
}

} // namespace
