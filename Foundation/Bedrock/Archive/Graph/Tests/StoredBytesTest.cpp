// Bytes written by hand from FORMAT.md: what is stored must equal them, and they must load.
#include "Bedrock/Archive/Graph/ArchiveUtil.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"
#include "Platform/System/System.h"

using namespace spelled;
using Archive::Integrity;

namespace {

using StoredBytes = ArchiveTest;

constexpr std::uint32_t magic = 0x05221962;

struct Header {
    int version = 26;
    std::uint32_t characterCode = 1;
    std::string data = {};
    std::string legacyStrings = {};
    std::uint32_t lastMagic = magic;
};

// The data goes through narrow, which puts a length in front. legacyStrings must come already
// encoded, because their number and width depend on the version and the character code.
std::string bytesOf(const Header& header) {
    std::string bytes =
        u32(magic) + u32(header.version) + u32(header.characterCode) + narrow("C") + u32(2) + u32(8);
    for (const std::uint16_t size : {1, 1, 2, 4, 4, 4, 8, 8}) bytes += u16(size) + u16(size);
    OSVERSIONINFOW os = {};
    // GetVersionExW fails unless the size is set before the call. The system's values are asked
    // for at run time because StoreHeader writes those of the machine it runs on.
    os.dwOSVersionInfoSize = sizeof os;
    GetVersionExW(&os);
    SYSTEM_INFO system = {};
    GetSystemInfo(&system);
    bytes += u32(os.dwMajorVersion) + u32(os.dwMinorVersion) + u32(os.dwPlatformId);
    bytes += u16(system.wProcessorArchitecture) + u32(system.dwProcessorType) + u32(system.dwPageSize);
    return bytes + narrow(header.data) + header.legacyStrings + u32(header.lastMagic);
}

struct HeaderReader : TestReader {
    explicit HeaderReader(const std::string& bytes) : TestReader(bytes) { archive.ForgetHeader(); }
};

TEST_F(StoredBytes, OfAHeader) {
    TestWriter writer;
    writer.archive.StoreHeader("app", 3);
    EXPECT_EQ(writer.close(), bytesOf({.data = "app"}));
    EXPECT_EQ(writer.archive.getHeader(), nullptr);

    TestWriter withoutData;
    withoutData.archive.StoreHeader(nullptr, 5);
    EXPECT_EQ(withoutData.close(), bytesOf({}));
    // 12 bytes for magic, version and character code, 5 for the locale, 8 for the two numbers
    // after it, 32 for the sizes, 22 for the system, 4 for the length of the empty data and 4 for
    // the last magic.
    EXPECT_EQ(withoutData.file.bytes.size(), 87u);
}

TEST_F(StoredBytes, AHeaderIsUsableOnlyIfItsDataFitsTheCaller) {
    // Stored data may be longer than the caller asks for, but not shorter: 6 bytes for 2 are cut,
    // 2 bytes for 4 give no header. With size 0 only a header without data will do. A refusal here
    // is a null, not an exception.
    const struct {
        const char* name;
        std::string bytes;
        std::uint32_t size;
        const char* data; // null: no header
    } cases[] = {
        {"same size", bytesOf({.data = "abcd"}), 4, "abcd...."},
        {"longer data is cut", bytesOf({.data = "abcdef"}), 2, "ab......"},
        {"shorter data", bytesOf({.data = "ab"}), 4, nullptr},
        {"data without a buffer", bytesOf({.data = "ab"}), 0, nullptr},
        {"version 25", bytesOf({.version = 25}), 0, "........"},
        {"first magic", "nope" + bytesOf({}), 0, nullptr},
        {"too short for one", "nop", 0, nullptr},
        {"last magic", bytesOf({.lastMagic = 1}), 0, nullptr},
    };
    for (const auto& test : cases) {
        char data[] = "........";
        // The reader is a temporary that is gone after this statement, while the header is still
        // used below, so the header must not depend on its archive.
        const auto header =
            HeaderReader(test.bytes).archive.LoadHeader(test.size ? data : nullptr, test.size);
        ASSERT_EQ(header != nullptr, test.data != nullptr) << test.name;
        if (!header) continue;
        EXPECT_STREQ(data, test.data) << test.name;
        EXPECT_STREQ(header->getLocale(), "C");
    }
}

TEST_F(StoredBytes, AHeaderFromTheFutureOrCutOffThrows) {
    const auto failure = [](const std::string& bytes) {
        char data[2];
        return thrownCause<CArchiveException>([&] { HeaderReader(bytes).archive.LoadHeader(data, 2); });
    };
    EXPECT_EQ(failure(bytesOf({.version = 27})), Archive::FutureFile);
    const std::string whole = bytesOf({.data = "data"});
    // Pieces shorter than the magic are no header at all and give null, as "nop" does above. From
    // there on a header has begun, so every cut must throw, up to one byte before the end.
    for (std::size_t length = sizeof AArchiveHeader::s_magic; length < whole.size(); ++length)
        EXPECT_NE(failure(whole.substr(0, length)), NothingThrown) << length;
    EXPECT_EQ(failure(whole.substr(0, 12) + u32(0xFFFFFFFF) + "C"), Archive::CorruptData);
}

TEST_F(StoredBytes, OldHeadersHoldStringsAndMayHaveNarrowCharacters) {
    const std::string note = define({.name = "Note", .fields = {field("m_text", String)}});
    // Three headers follow one another in one stream. Version 3 holds one string, which loads as
    // the second; version 9 holds both, narrow because of character code 0. The current one at the
    // end shows that narrow characters do not outlast their header.
    HeaderReader reader(
        bytesOf({.version = 3, .legacyStrings = wide("only")}) +
        bytesOf({.version = 9, .characterCode = 0, .legacyStrings = narrow("a") + narrow("\xE9")}) +
        bytesOf({}) + note + wide("wide again"));
    EXPECT_EQ(reader.archive.LoadHeader(nullptr, 0)->m_secondLegacyString, u"only");
    reader.archive.ForgetHeader();
    const auto header = reader.archive.LoadHeader(nullptr, 0);
    EXPECT_EQ(header->m_firstLegacyString, u"a");
    // The byte 0xE9 is widened as a signed char: -23 becomes 0xFFE9, not 0x00E9.
    EXPECT_EQ(header->m_secondLegacyString, u"\uFFE9");
    reader.archive.ForgetHeader();
    reader.archive.LoadHeader(nullptr, 0);
    EXPECT_EQ(reader.load<Note>()->m_text, u"wide again");
}

const std::string partClass = define({.name = "Part",
                                      .tag = 14,
                                      .schema = 3,
                                      .fields = {field("m_peer", Object | Plain), field("m_id", Int)}});

// An assembly of two beams that share a style; the first points to the second and has a note.
std::string assemblyBytes(std::uint32_t referenceCount) {
    // Class tags go up in the order in which the classes are first written: Beam 13, its base Part
    // 14, Point 15 within its fields, then Style 16 and Note 17 where the first beam points to
    // them.
    const std::string pointClass =
        define({.name = "Point", .tag = 15, .fields = {field("m_x", Double), field("m_y", Double)}});
    const std::string beamClass =
        define({.name = "Beam",
                .tag = 13,
                .base = partClass,
                .fields = {field("m_style", Object | Shared), field("m_note", Object | Owned),
                           field("m_ends", Object | Fixed) + u32(2) + pointClass}});
    const std::string styleClass =
        define({.name = "Style",
                .tag = 16,
                .fields = {field("m_sample", Object | Owned), field("m_count", RefCount)}});
    const std::string noteClass = define({.name = "Note", .tag = 17, .fields = {field("m_text", String)}});

    std::string bytes =
        define({.name = "Assembly", .fields = {field("m_parts", Object | Owned | Collection)}});
    // Two parts: object 2 with its class in full, then object 3 with only the number of that
    // class. Their contents come later, object by object, in the order in which the objects were
    // first mentioned.
    bytes += u32(2) + u32(2) + beamClass + u32(3) + u16(13);                     // the assembly, tag 1
    bytes += u32(3) + u32(10) + u32(4) + styleClass + u32(untagged) + noteClass; // the first beam
    bytes += f64(1) + f64(2) + f64(3) + f64(4);
    bytes += u32(0) + u32(11) + u32(4) + u32(0) + std::string(32, 0); // the second
    bytes += u32(0) + u32(referenceCount);                            // the style
    return bytes + wide("hi");                                        // the note
}

TEST_F(StoredBytes, OfAGraphWithEveryKindOfPointer) {
    // The stored count of 77 does not survive loading. The pointers of the two beams are counted
    // anew, so it is 2 below and 2 when stored again.
    const Owner<Assembly> assembly = TestReader(assemblyBytes(/*referenceCount=*/77)).load<Assembly>();
    ASSERT_EQ(assembly->m_parts.size(), 2);
    const Beam& first = beamAt(*assembly, 0);
    const Beam& second = beamAt(*assembly, 1);
    EXPECT_EQ(first.m_id, 10);
    EXPECT_EQ(first.m_peer, &second);
    EXPECT_EQ(first.m_note->m_text, u"hi");
    EXPECT_EQ(first.m_ends[1].m_x, 3);
    EXPECT_EQ(second.m_style, first.m_style);
    EXPECT_EQ(first.m_style->getRefCt().get(), 2);

    EXPECT_EQ(stored(*assembly), assemblyBytes(/*referenceCount=*/2));
}

struct Grid : AObject {
    BEDROCK_PERSISTENT(Grid, AObject)
    Arr<Arr<Switches>> m_rows;
};
BEDROCK_DEFINE_PERSISTENT(Grid, .persistentName = "OldGrid") { DD_ENTRY(m_rows); }

TEST_F(StoredBytes, OfANestedContainerInARenamedClass) {
    const std::string switches =
        define({.name = "Switches",
                .tag = 13,
                .fields = {field("m_id", 3), field("m_isOn", Bool), field("m_key", Char)}});
    const std::string start = define({.name = "OldGrid",
                                      .fields = {field("m_rows", Typedef | Collection) +
                                                 field("_", Object | Collection) + switches + u16(13)}}) +
                              u32(2) + u32(0) + u32(1) + u16(5);
    Grid grid;
    grid.m_rows = {{}, {{5, true, 'k'}}};
    EXPECT_EQ(stored(grid), start + u8(1) + "k");

    // A bool may also be stored as 'T'. It loads as true and is written back as 1, while a 2 is
    // refused.
    EXPECT_EQ(stored(*TestReader(start + "Tk").load<Grid>()), start + u8(1) + "k");
    EXPECT_EQ(TestReader(start + u8(2) + "k").loadFailure(), Archive::CorruptData);
}

// Adler-32: a is one plus the sum of the bytes, b the sum of the values a takes, both modulo
// 65521, the largest prime below 65536. For "a", which is 97, both are 98 and the result is
// 0x00620062.
std::uint32_t adler32Of(const std::string& bytes) {
    std::uint32_t a = 1;
    std::uint32_t b = 0;
    for (const unsigned char byte : bytes) {
        a = (a + byte) % 65521;
        b = (b + a) % 65521;
    }
    return b << 16 | a;
}

std::string noteBytes(int version = 26) {
    // Before version 25 a class has no list of upgrades. Version 25 counts them in eight bytes and
    // version 26 in four; the count is zero here.
    const std::string upgrades = version < 25 ? "" : std::string(version == 25 ? 8 : 4, 0);
    return define({.name = "Note", .fields = {field("m_text", String)}, .upgrades = upgrades}) + wide("hi");
}

TEST_F(StoredBytes, OfAFramedSection) {
    const std::string graph = noteBytes();
    const std::string count = u32(std::uint32_t(graph.size()));
    std::uint32_t byteCount = 0;
    EXPECT_EQ(stored(Note("hi"), {.m_integrity = Integrity::ByteCounted, .m_byteCountOut = &byteCount}),
              count + graph + count);
    EXPECT_EQ(byteCount, graph.size());
    EXPECT_EQ(stored(Note("hi"), {.m_integrity = Integrity::Checksummed}),
              u32(adler32Of(graph)) + count + graph + count);
}

TEST_F(StoredBytes, TheVersionDecidesTheFrame) {
    // The versions lie on both sides of each change: a count in front from 12, a checksum before
    // it from 17, a second count at the end from 18. Version 11 has no frame even though one is
    // asked for.
    for (const int version : {11, 12, 16, 17, 18, 24, 25, 26}) {
        const std::string graph = noteBytes(version);
        const std::string count = u32(std::uint32_t(graph.size()));
        TestReader reader((version >= 17 ? u32(adler32Of(graph)) : "") + (version >= 12 ? count : "") +
                              graph + (version >= 18 ? count : ""),
                          version);
        EXPECT_EQ(reader.load<Note>({.m_integrity = Integrity::Checksummed})->m_text, u"hi") << version;
        EXPECT_FALSE(reader.isCorrupted || reader.stream.canDeliver(1)) << version;
    }
}

TEST_F(StoredBytes, Version25MayHaveANarrowUpgradeCount) {
    // Version 25 reads eight bytes where only four were written, so the count takes in bytes that
    // belong to what follows. The warning names the mode under which the same bytes load.
    EXPECT_EQ(TestReader(noteBytes(26), 25).loadFailure(), Archive::InvalidDD);
    EXPECT_TRUE(mentions(reports.warnings, "Load32BitFile"));
    setMode("Load32BitFile");
    EXPECT_EQ(TestReader(noteBytes(26), 25).loadFailure(), NothingThrown);
}

// A beam with two embedded points and, read after those, a style whose sample points back to the beam.
TEST_F(StoredBytes, OldVersionsNumberEmbeddedObjectsAndMoveClassesAndCounts) {
    for (const int version : {1, 5, 6, 10, 11, 12, 13, 14, 15}) {
        const auto old = [](NewClass cls) {
            cls.upgrades = "";
            return define(cls);
        };
        // From version 11 a class is written where a pointer first needs it, before that at the
        // start of the object's own contents. One of the two helpers gives the class, the other
        // nothing.
        const auto atOwner = [&](const std::string& cls) { return version >= 11 ? cls : ""; };
        const auto atRecord = [&](const std::string& cls) { return version >= 11 ? "" : cls; };
        const std::string part = old({.name = "Part", .fields = {field("m_peer", Object | Plain)}});
        const std::string point =
            old({.name = "Point", .fields = {field("m_x", Double), field("m_y", Double)}});
        const std::string style = old({.name = "Style", .fields = {field("m_sample", Object | Owned)}});
        const std::string partAgain = u16(version == 1 ? 12 : 13);
        // Before version 13 the embedded points take object numbers as well: the beam is 1, its
        // ends are 2 and 3, the style is 4. Later the style is 2.
        const std::uint32_t styleTag = version < 13 ? 4 : 2;

        std::string bytes =
            old({.name = "Beam",
                 .base = part,
                 .fields = {field("m_ends", Object | Fixed) + (version >= 6 ? u32(2) : "") + point,
                            field("m_style", Object | Shared)}});
        bytes += u32(0) + (version >= 6 ? "" : u32(2)) + f64(1) + f64(2) + f64(3) + f64(4) + u32(styleTag) +
                 atOwner(style);
        bytes += atRecord(style) + u32(styleTag + 1) + atOwner(partAgain);
        bytes += atRecord(partAgain) + u32(1);

        const Owner<Beam> beam = TestReader(bytes, version).load<Beam>();
        EXPECT_EQ(beam->m_ends[1].m_y, 4) << version;
        EXPECT_EQ(beam->m_style->m_sample->m_peer, beam.get()) << version;
    }
}

TEST_F(StoredBytes, AnOwnerMarkedDepthFirstHasItsObjectInPlace) {
    const std::string note = define({.name = "Note", .fields = {field("m_text", String)}});
    // The note's contents follow its class at once, before m_id, instead of after the beam as in
    // assemblyBytes. m_id is listed with Beam's fields although it is a member of the base, and
    // loads all the same.
    const std::string bytes =
        define({.name = "Beam", .fields = {field("m_note", Object | Owned | InPlace), field("m_id", Int)}}) +
        u32(2) + note + wide("hi") + u32(9);
    const Owner<Beam> beam = TestReader(bytes).load<Beam>();
    EXPECT_EQ(beam->m_note->m_text, u"hi");
    EXPECT_EQ(beam->m_id, 9);
}

TEST_F(StoredBytes, OfStringsInAByteStream) {
    TestWriter writer;
    ArchiveUtil::writeString(writer.stream, "abcdef");
    EXPECT_EQ(writer.close(), wide("abcdef"));

    // A limit of 0 means none, and a length equal to the limit is still allowed. A length that is
    // negative or runs past the end of the stream is refused, and the text is then emptied, not
    // left as it was.
    const struct {
        std::string bytes;
        int maxLength;
        const char* text; // null: refused
    } cases[] = {
        {wide("abcdef"), 0, "abcdef"}, {wide("abcdef"), 6, "abcdef"}, {wide(""), 0, ""},
        {wide("abcdef"), 5, nullptr},  {u32(0xFFFFFFFF), 0, nullptr}, {u32(0x7FFFFFFF) + "ab", 0, nullptr},
    };
    for (const auto& test : cases) {
        TestReader reader(test.bytes);
        AString text = "before";
        EXPECT_EQ(ArchiveUtil::readString(reader.stream, text, test.maxLength), test.text != nullptr);
        EXPECT_EQ(text, AString(test.text ? test.text : ""));
    }
}

} // namespace
