/*
 * Checks the owners, child lists and seeders beneath the channel access, mostly without a home.
 * The lists are driven through passes by hand, the type graph is compared as text, and the limits
 * on sub-types and slots are tried on both sides of the boundary.
 */
#include "Bedrock/Mux/Objects/MuxOwner.h"

#include "Bedrock/Mux/Objects/ManageMultiplexing.h"
#include "Bedrock/Mux/Objects/Tests/Home.h"

namespace {

using namespace Mux;

TEST(MuxList, HoldsTheChildrenOfTheLastPassInTheirOrder) {
    MuxOwner a, b, c;
    // "Left" means departed: "last left" drops b and keeps a.
    const struct {
        const char* name;
        Arr<MuxOwner*> children;
        // True where the second pass registers a leading part of a, b: the array must then stay
        // where it is. False makes no claim about the buffer.
        bool keepsBuffer = false;
    } cases[] = {{"unchanged", {&a, &b}, true}, {"last left", {&a}, true},  {"all left", {}, true},
                 {"first left", {&b}},          {"one came", {&a, &c, &b}}, {"swapped", {&b, &a}}};
    for (const auto& [name, children, keepsBuffer] : cases) {
        MuxList list({});
        const auto runPass = [&](const Arr<MuxOwner*>& registering) {
            list.beginPass();
            for (MuxOwner* const child : registering) list.add(*child);
            list.endPass();
        };
        runPass({&a, &b});
        const auto buffer = list.children().data();
        runPass(children);
        EXPECT_TRUE(list.children() == children) << name;
        EXPECT_TRUE(!keepsBuffer || list.children().data() == buffer) << name;
    }
}

// The second adoption deletes the first roster. The refused null must leave the second one in
// place, hence a count of 1.
TEST(MuxOwner, DeletesTheObjectThatItHeldBefore) {
    const ReportRecorder reports;
    MuxOwner owner;
    owner.adopt(makeOwner<Counted<Roster>>());
    owner.adopt(makeOwner<Counted<Roster>>());
    EXPECT_THROW(owner.adopt(nullptr), DbgCrashException);
    EXPECT_EQ(g_liveObjects, 1);
    EXPECT_EQ(owner.object()->selfOwner(), &owner);
}

TEST(MuxSeeder, HasTheLinksAndListsOfItsTypeAlsoAfterASecondLayout) {
    // The kind is an index into the string: 1 is o, 2 is r, 3 is c. Seed 5 with an owning link
    // becomes "5o".
    const auto spell = [](const Arr<LinkTemplate>& entries) {
        std::string text;
        for (const LinkTemplate& entry : entries)
            text += std::to_string(int(entry.seed)) + "?orc"[int(entry.kind)];
        return text;
    };
    // A repeated layout has to replace the entries; if it appended them, they would show up twice
    // in the texts below.
    layOutTypeGraph();
    std::vector<std::string> layouts;
    for (const MuxSeeder* const seeder : allSeeders())
        layouts.push_back(spell(seeder->linkTemplate()) + "|" + spell(seeder->listTemplate()) +
                          (seeder->isSessionWide() ? " shared" : ""));
    // Each seed is followed by its kind: owning, reference or cached.
    EXPECT_THAT(layouts, testing::ElementsAre("|5o", "8c0c1o|4r11o", "8c2o3o4r|", "5o|1o2o6o9o",
                                              "6o|10r shared", "7o|3o shared", "11o10r|", "9o|7o"));
}

// Co-parts have the indexes 0 to 6, so 3 * 256 + 6 = 774 is the last sub-type accepted and 775 is
// refused.
TEST(MuxSeeder, RefusesASubTypeBeyondItsCount) {
    const ReportRecorder reports;
    Instantiator<CoPart> instantiator;
    registerInstantiator(subTypeOf(TypeId::CoPart, 6), instantiator);
    EXPECT_THROW(registerInstantiator(subTypeOf(TypeId::CoPart, 7), instantiator), DbgCrashException);
}

TEST(StoragePlex, HasAtMost255Slots) {
    const Home home;
    const ReportRecorder reports;
    Instantiator<StoragePlex, Slots<256>> tooMany;
    registerInstantiator(SubType::StoragePlex, tooMany);
    EXPECT_THROW(ChannelAccess::makeAHomeInCurrentThread(), DbgCrashException);
    // Home had already made a channel with three slots. The failed call leaves neither that one
    // nor a half-made one.
    EXPECT_EQ(manageMultiplexing().mainChannel(), nullptr);

    Instantiator<StoragePlex, Slots<255>> most;
    registerInstantiator(SubType::StoragePlex, most);
    ChannelAccess::makeAHomeInCurrentThread();
    // With 255 slots the last index is 254.
    EXPECT_EQ(home.makeDocument(254)->getTemplateSlot(), 254u);
}

} // namespace
