// Files that hold objects of a module which comes and goes.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Graph/StdSerializer.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"
#include "Bedrock/Core/Values/ElementId.h"

#include <dlfcn.h>
#include <thread>

namespace {

struct Roof : AObject {
    BEDROCK_PERSISTENT(Roof, AObject)
    Owner<AObject> m_frame;
    ElementId m_id;
    int m_pitch = 0;
};
BEDROCK_DEFINE_PERSISTENT(Roof) {
    DD_ENTRY(m_frame);
    DD_ENTRY(m_id);
    DD_ENTRY(m_pitch);
}

void* loadModule(const char* path = TRUSS_MODULE) {
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
    return dlopen(path, RTLD_NOW);
}

const ARuntimeClass* findClass(const AString& qualifiedName) {
    for (auto* cls = ARuntimeClass::getNewestARuntimeClass(); cls; cls = cls->getNextARuntimeClass())
        if (cls->getQualifiedName() == qualifiedName) return cls;
    return nullptr;
}

using Module = ArchiveTest;

TEST_F(Module, ItsObjectsAreDroppedWhileItIsGoneAndLoadWhenItIsBack) {
    void* module = loadModule();
    std::string bytes;
    {
        Roof roof;
        roof.m_frame = static_cast<AObject*>(
            dictionaryAnalysis().getRuntimeClassForPersistentName("Truss")->createObject());
        roof.m_pitch = 30;
        bytes = stored(roof);
    }
    dlclose(module);
    ASSERT_EQ(dlopen(TRUSS_MODULE, RTLD_NOW | RTLD_NOLOAD), nullptr);

    const Owner<Roof> bare = TestReader(bytes).load<Roof>();
    EXPECT_FALSE(bare->m_frame);
    EXPECT_EQ(bare->m_pitch, 30);

    module = loadModule();
    EXPECT_EQ(stored(*TestReader(bytes).load<Roof>()), bytes);
    dlclose(module);
}

TEST_F(Module, ItsClassesStayForThreadsThatGoOnWhenTheProcessEnds) {
    const auto run = [] {
        loadModule();
        static std::atomic<int> rounds = 0;
        for (int i = 0; i < 4; ++i)
            std::thread([] {
                for (;; ++rounds) {
                    Roof roof;
                    roof.m_frame = static_cast<AObject*>(
                        ARuntimeClass::findClassByPersistentName("Truss", /*quiet=*/false)->createObject());
                    const std::string bytes = stored(roof);
                    if (stored(*TestReader(bytes).load<Roof>()) != bytes) std::abort();
                }
            }).detach();
        while (rounds < 20) std::this_thread::yield();
        std::exit(7);
    };
    for (int i = 0; i < 5; ++i) EXPECT_EXIT(run(), testing::ExitedWithCode(7), "^$");
}

// What is stored under a name must come back as an object of the same class, or not be stored at all.
TEST_F(Module, AClassIsRefusedIfItsNameInFilesLeadsToAnother) {
    loadModule(NAMESAKE_MODULE);
    const struct {
        const char* name;
        const char* sharesNameWith = nullptr;
    } cases[] = {
        {"first::Settings"},  {"second::Settings", "first::Settings"}, {"first::Rail"}, {"second::Rail"},
        {"second::SETTINGS"}, {"second::Identifier", "Identifier"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const ARuntimeClass* const cls = findClass(test.name);
        Roof roof;
        roof.m_frame = static_cast<AObject*>(cls->createObject());
        roof.m_id = ElementId(5);

        TestFile file;
        MyArchive out(&file, MyArchive::store | MyArchive::bNoFlushOnDelete);
        StdSerializer(out, nullptr, nullptr).storePrimitive(&roof);
        out.Close();
        file.SeekToBegin();
        MyArchive in(&file, MyArchive::load);
        const GenericOwner copy =
            StdSerializer(in, nullptr, nullptr).load(Roof::s_GetARunTimeClass(), /*exact=*/true);
        EXPECT_EQ(static_cast<Roof*>(copy.get())->m_frame->getRuntimeClass_(), cls) << "within the process";

        if (test.sharesNameWith) {
            EXPECT_EQ(thrownCause<Archive::Exception>([&] { stored(roof); }), Archive::InvalidDD);
            EXPECT_TRUE(mentions(reports.warnings,
                                 AString().format("Class %s cannot be stored, since files know %s by",
                                                  test.name, test.sharesNameWith)));
        } else {
            const Owner<Roof> loaded = storedAndLoaded(roof);
            EXPECT_EQ(loaded->m_frame->getRuntimeClass_(), cls);
            EXPECT_EQ(loaded->m_id, roof.m_id);
        }
    }
    TestWriter writer;
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { writer.maps->storeAllClasses(writer.archive); }),
              Archive::InvalidDD);
}

} // namespace
