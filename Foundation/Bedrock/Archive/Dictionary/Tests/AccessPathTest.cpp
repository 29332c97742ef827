/*
 * Builds access paths from steps that are linked backwards, each new one holding its predecessor,
 * and checks their printed form and release.
 */
#include "Bedrock/Archive/Dictionary/AccessPath.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"

#include <gtest/gtest.h>

using namespace Archive;

namespace {

using Step = RefCountedSubscriptedFieldAccessor;

const ARuntimeClass g_root({.runtimeName = "R"}), g_part({.runtimeName = "P"});

ADDEntry classField(const char* name, APointerType pointer) {
    return {name, 0, {ADataType::Class, pointer}, nullptr, nullptr, &g_part};
}

TEST(AccessPath, PrintsOwnedEmbeddedAndPlainSteps) {
    const ADDEntry parts = classField("m_parts", APointerType::Owner),
                   box = classField("m_box", APointerType::None),
                   next = classField("m_next", APointerType::Plain);
    const Subscript row(3), column(1);
    // The column starts at 1 and is raised to 2 by the increment, which leaves the row at 3; hence
    // [3][2].
    SubscriptedFieldAccessor first({&g_root, &g_root, &parts}, &row, &column);
    ++first;
    Step::Ptr last = new Step(first, nullptr);
    for (const ADDEntry* field : {&box, &next, &box})
        last = new Step(SubscriptedFieldAccessor({&g_part, &g_part, field}), last);

    const AccessPath path(last.get());
    // An owning pointer prints an arrow and the class name, an embedded object a dot, and a plain
    // pointer just an arrow.
    EXPECT_EQ(path.debugName(), u"R::m_parts[3][2]->P::m_box.m_next->m_box");
    EXPECT_EQ(path.rootClass(), &g_root);
    EXPECT_EQ(AccessPath(nullptr).debugName(), u"");
    EXPECT_EQ(AccessPath().rootClass(), nullptr);
}

TEST(AccessPath, ReleasesAVeryLongChainUpToItsSharedPart) {
    const Step::Ptr root = new Step;
    Step::Ptr last = root;
    for (int i = 0; i < 1'000'000; ++i) last = new Step({}, last);
    EXPECT_EQ(root->getRefCt().get(), 2);
    // A million steps go at once, so releasing them by recursion could exhaust the stack. It stops
    // at root, which the variable still holds.
    last.release();
    EXPECT_EQ(root->getRefCt().get(), 1);
}

} // namespace
