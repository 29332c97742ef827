/*
 * Checks who deletes or restores what, and how often, by counting live objects and watching flags.
 * The inner scopes matter: the destructors run at their ends, and the expectation behind them sees
 * the outcome. The closure tests check calls through the base form and a predicate tied to a
 * living set.
 */
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Containers/Closure.h"
#include "Bedrock/Core/Containers/FriendOf.h"
#include "Bedrock/Core/Ownership/Latch.h"
#include "Bedrock/Core/Ownership/RefPtr.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"

#include <gtest/gtest.h>
#include <set>

namespace {

// Tracks live instances in an int of the test, which must outlive them. Copies count themselves
// too, because the destructor subtracts for each.
struct Counted {
    explicit Counted(int& alive) : m_alive(&alive) { ++*m_alive; }
    Counted(const Counted& other) : m_refCt(other.m_refCt), m_alive(other.m_alive) { ++*m_alive; }
    virtual ~Counted() { --*m_alive; }
    ThreadSafeReferenceCount& getRefCt() { return m_refCt; }

    ThreadSafeReferenceCount m_refCt;
    int* m_alive;
    int value = 0;
};

struct Derived : Counted {
    using Counted::Counted;
};

TEST(Owner, DeletesWhatItHoldsOnce) {
    int alive = 0;
    {
        Owner<Counted> owner = makeOwner<Derived>(alive);
        owner = new Counted(alive);
        EXPECT_EQ(alive, 1);
        Owner<Counted> other = std::move(owner);
        EXPECT_FALSE(owner);
        // `other` gives the pointer up here; if it kept it, both owners would delete the object.
        Owner<Counted> rescued(other.relinquish());
    }
    EXPECT_EQ(alive, 0);
}

TEST(Owner, RefusesTheObjectItHolds) {
    int alive = 0;
    Owner<Counted> owner(new Counted(alive));
    EXPECT_THROW(owner = owner.get(), DualOwnership);
    Owner<Counted> second(owner.get());
    EXPECT_THROW(owner = std::move(second), DualOwnership);
    // The refused move still has to empty `second`, or both owners would delete the object at the
    // end.
    EXPECT_FALSE(second);
    EXPECT_EQ(alive, 1);
}

TEST(RefPtr, LastReferenceDeletesAndWritersGetTheirOwnCopy) {
    int alive = 0;
    {
        const RefPtr<Counted> shared(new Counted(alive));
        RefPtr<Counted> second = shared;
        second.release();
        EXPECT_EQ(alive, 1);

        COWPtr<Counted> reader(new Counted(alive));
        COWPtr<Counted> writer = reader;
        writer.unshare()->value = 7;
        EXPECT_EQ(reader->value, 0);
        EXPECT_EQ(writer.unshare(), writer.get());
        // The object in `shared`, the one left to `reader` and the single copy made for `writer`;
        // the second `unshare` added none.
        EXPECT_EQ(alive, 3);
    }
    EXPECT_EQ(alive, 0);
}

TEST(TemporaryValueSetter, RestoresOnceAfterAMove) {
    bool flag = false, other = false;
    {
        TemporaryValueSetter<bool> outer(other, true);
        {
            TemporaryValueSetter<bool> setter(flag, true);
            // Restores `other` first, then takes over the duty for `flag`, so the emptied `setter`
            // does nothing when its block ends.
            outer = std::move(setter);
            EXPECT_FALSE(other);
        }
        EXPECT_TRUE(flag);
    }
    EXPECT_FALSE(flag);
}

TEST(Closure, WrapsALambda) {
    int calls = 0;
    const auto isPositive = vmk::closure<vmk::Closure1<int, bool>>([&](int i) {
        ++calls;
        return i > 0;
    });
    const vmk::Closure1<int, bool>& form = isPositive;
    EXPECT_TRUE(form(3));
    EXPECT_FALSE(form(-3));
    EXPECT_EQ(calls, 2);
}

TEST(Closure, IsMemberOfFollowsItsSet) {
    std::set<int> set;
    const vmk::IsMemberOf isMember(set);
    EXPECT_FALSE(isMember(3));
    set.insert(3);
    EXPECT_TRUE(isMember(3));
}

} // namespace
