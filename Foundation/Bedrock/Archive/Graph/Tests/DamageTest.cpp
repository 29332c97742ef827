// Damaged and crafted files. These tests mean most under the address sanitizer.
#include "Bedrock/Archive/Graph/Tests/TestModel.h"
#include "Testing/PeakMemory.h"

#include <chrono>
#include <cstdlib>

using namespace spelled;

namespace {

// The tests that change bytes pass each damaged file to load, which accepts a refusal as readily
// as a model, and TearDown then judges what may never happen on the way.
class Damage : public ArchiveTest {
protected:
    void TearDown() override {
        ArchiveTest::TearDown();
        // load leaves reports.crashes alone when it clears the other reports, so a crash noted
        // during one of thousands of files still shows here.
        EXPECT_TRUE(reports.crashes.empty());
        EXPECT_FALSE(Archive::Exception::exists());
    }

    // Anything may load or be refused, but what loads must be sound: it can be stored, and destroyed.
    void load(const std::string& bytes, Archive::Integrity integrity) {
        try {
            TestReader reader(bytes);
            reader.archive.ForgetHeader();
            // A damaged header that is refused ends the attempt here without a failure.
            if (reader.archive.LoadHeader(nullptr, 0)) {
                const GenericOwner root = reader.archive.LoadModel({.m_integrity = integrity});
                // Storing the result follows the pointers of the loaded model, so one that leads
                // astray shows at once. The root is destroyed at the end of this block, still
                // inside the try.
                if (root) TestWriter().archive.StoreModel(root.get(), root.getClass(), {});
            }
        } catch (CArchiveException* failure) {
            // Archive exceptions are thrown as pointers, so the catcher has to take ownership.
            // TearDown expects that none is left.
            const OwnedException owned(failure);
            // A store throws BadReference for a pointer to something outside the model, whereas a
            // load throws BadLoadReference. This cause therefore means that the load let a bad
            // pointer through; other causes count as a refusal.
            EXPECT_NE(failure->m_cause, Archive::BadReference) << "a loaded pointer leads out of the model";
        }
        // One test calls this thousands of times on the same fixture, so the reports of each file
        // are dropped before the next.
        reports.warnings.clear();
        reports.files.clear();
        journal.comments.clear();
    }
};

// The file starts with its header, so the damage done by the callers reaches the header as well as
// the model.
std::string modelFile(Archive::Integrity integrity) {
    TestWriter writer;
    writer.archive.StoreHeader(nullptr, 0);
    writer.store(*makeModel(), {.m_integrity = integrity});
    return writer.close();
}

TEST_F(Damage, AnyByteChangedOrTheFileCutOffAnywhere) {
    for (const auto integrity : {Archive::Integrity::Plain, Archive::Integrity::Checksummed}) {
        const std::string whole = modelFile(integrity);
        for (std::size_t i = 0; i < whole.size(); ++i) {
            // The prefixes run from the empty file to the one that lacks just its last byte.
            load(whole.substr(0, i), integrity);
            // A byte of 0x05 becomes 0x06, 0x04, 0x07, 0x15, 0x85 and, by the last change, 0x00.
            // Where the byte is 0 already, the last change does nothing and the whole file is
            // loaded.
            for (const int change : {1, -1, 2, 0x10, 0x80, -whole[i]}) {
                std::string bytes = whole;
                bytes[i] = char(bytes[i] + change);
                load(bytes, integrity);
            }
            // An assertion stops at the first position that leaks; otherwise the count would stay
            // off and each later position would fail too.
            ASSERT_EQ(Counted::s_alive, 0) << i;
        }
    }
}

// BEDROCK_DAMAGE_SECONDS makes it go on for that long.
TEST_F(Damage, SeveralRandomChanges) {
    const char* const seconds = std::getenv("BEDROCK_DAMAGE_SECONDS");
    // Without the variable the end is now, so the count alone decides when the loop stops.
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
    const std::string whole = modelFile(Archive::Integrity::Plain);
    // The fixed seed gives the same 3000 files on each ordinary run. A timed run takes a new seed,
    // so that it covers other files each time.
    std::mt19937 random(seconds ? std::random_device()() : 1);
    // The limit is a divisor and must not be zero.
    const auto below = [&](std::size_t limit) { return random() % limit; };

    int count = 0;
    // Both conditions must fail before the loop ends: at least 3000 files are tried, and more as
    // long as time remains.
    for (; count < 3000 || std::chrono::steady_clock::now() < end; ++count) {
        std::string bytes = whole;
        // One file in eight gets a version from 1 to 26. The second below(2) is 0 half of the
        // time, which leaves 25 or 26; otherwise up to 24 is taken off, as in 25 + 0 - 24 = 1.
        if (below(8) == 0) bytes[4] = char(25 + below(2) - below(2) * below(25)); // the version
        for (std::size_t changes = 1 + below(4); changes > 0; --changes) {
            // The file must not become empty here. Four erasures of 24 bytes take 96 at most, so
            // the whole file has to be longer than that.
            const std::size_t place = below(bytes.size());
            const std::size_t length = 1 + below(24);
            switch (below(6)) {
            case 0:
                bytes[place] = char(random());
                break;
            case 1:
                bytes[place] = char(below(20));
                break; // a tag, a count or a type
            case 2:
                // The shift binds tighter than the exclusive or, so exactly one bit of the byte is
                // flipped.
                bytes[place] = char(bytes[place] ^ 1 << below(8));
                break;
            case 3:
                // The string clips a length that reaches past its end, so an erasure near the end
                // cuts the file off.
                bytes.erase(place, length);
                break;
            case 4:
                // The inserted bytes come from the undamaged file, so they often form valid pieces
                // in the wrong place, and everything behind them moves.
                bytes.insert(place, whole, below(whole.size()), length);
                break;
            default:
                // Near the end of the whole file fewer than length bytes can be copied, in which
                // case the file also shrinks.
                bytes.replace(place, length, whole, below(whole.size()), length);
            }
        }
        load(bytes, Archive::Integrity::Plain);
        ASSERT_EQ(Counted::s_alive, 0);
    }
    RecordProperty("files", count);
}

std::string repeated(const std::string& piece, int count) {
    std::string bytes;
    while (count-- > 0) bytes += piece;
    return bytes;
}

// Each class embeds two objects of the next, the last one nothing.
std::string emptyClassOfDepth(int depth, int tag, const std::string& upgrades = u32(0)) {
    if (depth == 0) return define({.name = "Empty", .upgrades = upgrades});
    // The first field holds the full definition of the next class and the second just refers to
    // its tag. The text thus grows by one class per level while the objects double: depth 60 gives
    // 2^60 of the last class.
    return define({.name = "Empty",
                   .fields = {field("a", Object) + emptyClassOfDepth(depth - 1, tag + 1, upgrades),
                              field("b", Object) + u16(std::uint16_t(tag + 1))},
                   .upgrades = upgrades});
}

TEST_F(Damage, CraftedFilesAreRefusedWithoutTakingTimeOrMemory) {
    // The root is the first class of the file and has tag 12, so a class defined within its field
    // gets 13. Cases that write u16(12) refer back to their own root class.
    const auto model = [](const std::string& description) {
        return define({.name = "Model", .fields = {description}});
    };
    const std::string parts = field("m_parts", Object | Owned | Collection);
    const std::string part = define({.name = "Part"});
    const std::string note = define({.name = "Note"});
    const std::string point = define({.name = "Point", .fields = {field("m_x", Double)}});
    // The field names tag 12, the tree itself, so each count of 1 in the data opens one more
    // level.
    const std::string tree =
        define({.name = "Tree", .fields = {field("m_branches", Object | Collection) + u16(12)}});
    const std::string pair = define({.name = "std::pair< int, Part* >", .fields = {field("first", Int)}});
    const std::string ring =
        define({.name = "Ring",
                .fields = {field("m_next", Object | Shared), field("m_parts", Object | Collection) + pair}});
    // This is 2,147,483,632, just below the largest signed 32-bit number, so it passes as a count
    // and only the bytes that follow can disprove it.
    const std::string many = u32(0x7FFFFFF0);
    // NothingThrown marks files that must load, because what is huge in them is dropped. In the
    // case of objects that claim the same bytes, each of 1000 levels claims 100,000 branches; the
    // 400,000 zero bytes can hold that many counts of four bytes once, but not 1000 times.
    const struct {
        const char* name;
        std::string bytes;
        int cause;
        int version = 26;
    } cases[] = {
        {"a huge array", model(field("m_outline", Object | Collection) + point) + many + f64(1),
         Archive::CorruptData},
        {"a huge set", model(field("m_selection", Object | Plain | Collection)) + many, Archive::CorruptData},
        {"a huge string", model(field("m_title", String)) + u32(16'000'000) + "ab", Archive::CorruptData},
        {"a string above the limit", model(field("m_title", String)) + u32(0x80000000), Archive::CorruptData},
        {"a huge array of empty objects",
         model(field("m_outline", Object | Collection) + define({.name = "Point"})) + many,
         Archive::CorruptData},
        {"the same, dropped", model(field("m_gone", Object | Collection) + note) + many, NothingThrown},
        {"2^60 empty objects", model(field("m_gone", Object) + emptyClassOfDepth(60, 13)), NothingThrown},
        {"the same where each has a tag", emptyClassOfDepth(60, 12, ""), Archive::CorruptData, 12},
        {"deep objects", tree + repeated(u32(1), 100'000), Archive::CorruptData},
        {"deep objects that all claim the same bytes",
         tree + repeated(u32(100'000), 1000) + std::string(400'000, '\0'), Archive::CorruptData},
        {"the same with huge claims", tree + repeated(u32(100'000'000), 1000) + std::string(400'000, '\0'),
         Archive::CorruptData},
        {"deep containers", model(repeated(field("_", Typedef | Collection), 100'000)), Archive::CorruptData},
        {"deep definitions", repeated(u16(0x800C) + u16(0) + u16(1) + "X", 100'000), Archive::CorruptData},
        {"deep objects in place",
         define({.name = "Chain", .fields = {field("m_next", Object | Owned | InPlace)}}) +
             repeated(u32(untagged) + u16(12), 100'000),
         Archive::CorruptData},
        {"a fixed array of no length", model(field("m_names", Object | Fixed) + u32(0) + note),
         Archive::InvalidDD},
        {"its own base", define({.name = "Part", .base = define({.name = "Beam", .base = u16(12)})}),
         Archive::InvalidDD},
        {"contains itself", define({.name = "Gone", .fields = {field("m_self", Object) + u16(12)}}),
         Archive::InvalidDD},
        {"a field twice", define({.name = "Assembly", .fields = {parts, parts}}), Archive::InvalidDD},
        {"a field in class and base, under names that look the same",
         define({.name = "Model",
                 .base = define({.name = "Assembly", .fields = {parts}}),
                 .fields = {field({"m_parts", 8}, Object | Owned | Collection)}}),
         Archive::InvalidDD},
        {"a name of 64 bytes", define({.name = std::string(64, 'x')}), Archive::CorruptData},
        {"an unknown class tag", u16(12), Archive::BadClass},
        {"a data type as the root", u16(4) + u32(0), Archive::CorruptData},
        {"a class that cannot be made", define({.name = "AObject"}), Archive::CorruptData},
        {"an owner of another class", model(parts) + u32(1) + u32(2) + note, Archive::CorruptData},
        {"a pointer to another class",
         model(field("m_selection", Object | Plain | Collection)) + u32(1) + u32(1), Archive::CorruptData},
        {"two owners", model(parts) + u32(2) + u32(2) + part + u32(2), Archive::CorruptData},
        {"an owner of the root",
         define({.name = "Chain", .fields = {field("m_next", Object | Owned)}}) + u32(1),
         Archive::CorruptData},
        {"a tag out of order", model(parts) + u32(1) + u32(3) + part, Archive::CorruptData},
        {"a cycle, cut off", ring + u32(2) + u16(12) + u32(0) + u32(2), Archive::CorruptData},
    };
    // This is read after the cases are built, so that their own strings do not count.
    const Int64 memoryBefore = peakMemoryKB();
    for (const auto& test : cases) {
        // These checks do not stop the loop, so each case is tried and the name tells which one
        // failed.
        EXPECT_EQ(TestReader(test.bytes, test.version).loadFailure(), test.cause) << test.name;
        EXPECT_EQ(Counted::s_alive, 0) << test.name;
    }
    // The limit is 500 MB for the whole table. An array of the claimed size would take 2 GB even
    // at one byte for each element.
    EXPECT_LT(peakMemoryKB() - memoryBefore, 500 * 1024);
}

} // namespace
