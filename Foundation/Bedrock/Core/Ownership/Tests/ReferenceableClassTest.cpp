/*
 * Follows links through the life of their target: copied, dropped, disabled, abandoned and
 * destroyed, the last also while a link goes on another thread. Links to one object share a
 * record, so clearing its target reaches them all at once.
 */
#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

#include <memory>
#include <thread>

namespace {

TEST(ProxyLink, ReadsNullOnceItsTargetIsGone) {
    ReportRecorder reports;
    auto target = std::make_unique<ReferenceableClass>();
    const ProxyLink link(target.get());
    const ProxyLink copy = link;
    { const ReferenceableClass likeTarget(*target); }
    // The short-lived copy of the target above started without a record, so its destruction left
    // these links alone.
    EXPECT_EQ(link.validPtr(), target.get());
    target.reset();
    EXPECT_EQ(link.ptr(), nullptr);
    EXPECT_EQ(copy.ptr(), nullptr);
    EXPECT_THROW(link.validPtr(), InvalidObjectException);
}

TEST(ProxyLink, FindsTheTargetAgainAfterAllLinksWereDropped) {
    ReferenceableClass target;
    ProxyLink link(&target);
    link.acquire(nullptr);
    EXPECT_EQ(link.ptr(), nullptr);
    link.acquire(&target);
    EXPECT_EQ(link.ptr(), &target);

    target.disableReferences();
    EXPECT_EQ(link.ptr(), nullptr);
    target.enableReferences();
    EXPECT_EQ(link.ptr(), &target);

    target.abandonReferences();
    // The target has let go of its old record, so this link gets a new one, while `link` keeps the
    // old one and stays null.
    const ProxyLink later(&target);
    EXPECT_EQ(link.ptr(), nullptr);
    EXPECT_EQ(later.ptr(), &target);
    link.abandon();
    EXPECT_EQ(later.ptr(), &target);
}

TEST(WeakPointer, LeadsToTheWholeObject) {
    struct Base {
        virtual ~Base() = default;
        int first = 1;
    };
    // The referenceable part is the second base, so the pointer in the link has to be adjusted to
    // reach `value`.
    struct Target : Base, ReferenceableClass {
        int value = 7;
    };
    auto target = std::make_unique<Target>();
    const WeakPointer<Target> pointer(target.get());
    EXPECT_EQ(pointer->value, 7);
    target.reset();
    EXPECT_FALSE(pointer);
}

TEST(ProxyLink, MayGoWhileItsTargetGoesOnAnotherThread) {
    // Either thread may be the last to let go of the record; many rounds give both orders a
    // chance.
    for (int round = 0; round < 300; ++round) {
        auto target = std::make_unique<ReferenceableClass>();
        auto link = std::make_unique<ProxyLink>(target.get());
        std::thread other([&] { link.reset(); });
        target.reset();
        other.join();
    }
}

} // namespace
