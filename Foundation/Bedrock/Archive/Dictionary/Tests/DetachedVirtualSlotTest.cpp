/*
 * Registers slots for runtime classes and looks them up by kind, directly or through a base class.
 * Lookups of an inherited kind start a promotion to derived classes, after which new slots come
 * too late. The kinds are local to the tests, so no slots are carried over.
 */
#include "Bedrock/Archive/Dictionary/DetachedVirtualSlot.h"

#include "Bedrock/Core/Life/AObject.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <optional>
#include <thread>

using testing::ElementsAre;
using Kind = DetachedVirtualSlot::StaticRegistrar;

namespace {

class Slot : public DetachedVirtualSlot {
public:
    Slot(const ARuntimeClass* cls, Kind& kind) : DetachedVirtualSlot(cls), m_kind(kind) {
        // Has to happen here and not in the base constructor, where the virtual getStaticRegistrar
        // would not yet reach this class and m_kind would not be set.
        registerInstance();
    }
    Kind* getStaticRegistrar() const override { return &m_kind; }
    using DetachedVirtualSlot::get;
    using DetachedVirtualSlot::unregisterInstance;

private:
    Kind& m_kind;
};

const ARuntimeClass* const g_base = AObject::s_GetARunTimeClass();
const ARuntimeClass g_derived({.runtimeName = "Derived", .getBase = AObject::s_GetARunTimeClass});

TEST(DetachedVirtualSlot, IsInheritedOnlyIfItsKindSaysSoAndOnlyWhileItLives) {
    Kind own("Own", Kind::Mode::OwnClassOnly), inherited("Inherited", Kind::Mode::Inherited);
    const Slot ownSlot(g_base, own);
    std::optional<Slot> inheritedSlot(std::in_place, g_base, inherited);
    EXPECT_EQ(Slot::get(g_base, own), &ownSlot);
    EXPECT_EQ(Slot::get(&g_derived, own), nullptr);
    {
        std::vector<std::jthread> threads;
        // Four threads make the first inherited lookup at once; the jthreads join at the end of
        // the block, before the slot is destroyed.
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&] { EXPECT_EQ(Slot::get(&g_derived, inherited), &*inheritedSlot); });
    }
    inheritedSlot.reset();
    EXPECT_EQ(Slot::get(&g_derived, inherited), nullptr);
}

TEST(DetachedVirtualSlot, KeepsTheFirstSlotAndWarnsOfMisuse) {
    ReportRecorder reports;
    Kind kind("Kind", Kind::Mode::Inherited);
    const Slot first(g_base, kind);
    // The second slot for a class is refused with a warning, and unregistering it must not remove
    // the first.
    Slot(g_base, kind).unregisterInstance();
    // This lookup starts the promotion, so the slot after it is refused for coming late, although
    // its class has none.
    EXPECT_EQ(Slot::get(&g_derived, kind), &first);
    Slot(&g_derived, kind).unregisterInstance();
    EXPECT_THAT(reports.warnings,
                ElementsAre(u"Trying to modify already defined virtual.",
                            u"Trying to unregister wrong virtual.",
                            u"Registration of detached virtual slots after promotion started.",
                            u"Trying to unregister never defined virtual."));
}

} // namespace
