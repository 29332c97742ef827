// Files that hold objects of a module which comes and goes.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"

#include <dlfcn.h>
#include <thread>

namespace {

struct Roof : AObject {
    BEDROCK_PERSISTENT(Roof, AObject)
    Owner<AObject> m_frame;
    int m_pitch = 0;
};
BEDROCK_DEFINE_PERSISTENT(Roof) {
    DD_ENTRY(m_frame);
    DD_ENTRY(m_pitch);
}

void* loadModule() {
    DictionaryAnalysis::invalidate(/*mustNotBeInitialized=*/false);
    return dlopen(TRUSS_MODULE, RTLD_NOW);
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

} // namespace
