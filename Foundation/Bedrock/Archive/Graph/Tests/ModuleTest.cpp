// Files that hold objects of a module which comes and goes.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"

#include <dlfcn.h>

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

} // namespace
