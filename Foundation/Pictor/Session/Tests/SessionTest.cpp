/*
 * Takes the session through its life: starting, ending, lending memory, choosing a codec for a
 * file and filling mutex slots. All tests share one global session, so each starts it with
 * initializeSession and must end it with destroySession, or the next would get the old one.
 * FakeCodec gives fixed answers, so the choice of a codec depends on nothing but the extension,
 * the answers, the weak mark and the order.
 */
#include "Pictor/Session/Session.h"

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Session/Allocators.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/ScopedMutex.h"

#include <gtest/gtest.h>

using namespace Pictor;

namespace {

// Gives the code of the exception that instance() throws without a session, or 0 if it throws
// none. Exceptions are thrown as pointers, so whoever catches one has to delete it.
unsigned codeOfMissingSession() {
    try {
        PICTORSession::instance();
    } catch (PICTORSettingsException* exception) {
        const std::unique_ptr<PICTORSettingsException> owner(exception);
        return exception->code();
    }
    return 0;
}

// Makes testFile throw instead of answering, so it must differ from each FileTest value the tests
// use.
constexpr int throws = -1;

class FakeCodec : public CodecBase {
public:
    FakeCodec(const char* extension, int answer, bool isWeak = false)
        : CodecBase(m_facts), m_extension(extension), m_answer(answer) {
        // Set here and not earlier: the base is built before m_facts, whose own initializer then
        // clears it.
        m_facts.hasWeakSignature = isWeak;
    }
    using CodecBase::openRead;
    FileTest testFile(const FileSpecifier&, ReadArgument*) const override {
        if (m_answer == throws) throw new FormatCodecException("damaged", CodecFailure::InvalidArgument);
        return FileTest(m_answer);
    }
    bool matchesExtension(const char* extension) const override {
        // Compares exactly, so the extension of IMAGE.PNG has to arrive in lower case to match.
        return std::string_view(extension) == m_extension;
    }
    std::unique_ptr<ReadImageFileInterface> openRead(const FileSpecifier&, ReadArgument*) const override {
        return {};
    }

private:
    FileTest testContent(const BoundedReader&, const ReadSource&) const override { return FileOfOtherFormat; }

    CodecFacts m_facts{};
    const std::string_view m_extension;
    const int m_answer;
};

} // namespace

TEST(Session, StartsAgainAfterItsEnd) {
    EXPECT_EQ(codeOfMissingSession(), 2u);
    PICTORSession* const session = initializeSession(FileSpecifier(), 0);
    // A second start gives the running session and is not counted: one destroySession ends it.
    EXPECT_EQ(initializeSession(FileSpecifier(), 0), session);
    destroySession();
    EXPECT_EQ(codeOfMissingSession(), 2u);
    initializeSession(FileSpecifier(), 0);
    EXPECT_EQ(PICTORSession::instance().imageCount(), 0);
    destroySession();
}

TEST(Session, BlocksRememberTheirAllocator) {
    // Counts the blocks that are out, so 0 at the end means that the block came back to the
    // allocator that gave it.
    struct Counting : DefaultMemoryAllocator {
        void* allocate(std::size_t bytes) override {
            ++blocks;
            return DefaultMemoryAllocator::allocate(bytes);
        }
        void free(void*& block) override { --blocks, DefaultMemoryAllocator::free(block); }
        int blocks = 0;
    } first, second;
    PICTORSession& session = *initializeSession(FileSpecifier(), 0);
    session.setMemoryAllocator(&first);
    void* block = session.allocate(100);
    EXPECT_EQ(session.setMemoryAllocator(&second), &first);
    EXPECT_EQ(first.blocks, 1);
    destroySession();
    // Works without a session and after the switch to second. The block itself must lead back to
    // first, which therefore has to outlive it.
    PICTORSession::free(block);
    EXPECT_EQ(first.blocks, 0);
    EXPECT_EQ(second.blocks, 0);
}

TEST(Session, FindsTheCodecOfAFile) {
    const FakeCodec png("png", FileReadable), wrongPng("png", FileOfOtherFormat), broken("png", throws),
        strong("", FileEncodingUnsupported), weakPartial("", FileEncodingUnsupported, true),
        weakExact("", FileReadable, true), weakOther("", FileOfOtherFormat, true);
    // Result 0 stands for a codec that can read the file, 1 for one that knows it but not its
    // encoding, 2 for none. In the third case a partial match with a strong signature beats an
    // exact one with a weak signature.
    const struct {
        const char* name;
        std::vector<const FakeCodec*> codecs;
        const FakeCodec* found;
        int result;
    } cases[] = {
        {"by extension, whatever the others say", {&strong, &png}, &png, 0},
        {"past one that throws", {&broken, &png}, &png, 0},
        {"by content when the extension is wrong", {&wrongPng, &weakExact, &strong}, &strong, 1},
        {"exactly before partly", {&weakOther, &weakPartial, &weakExact}, &weakExact, 0},
        {"partly", {&weakOther, &weakPartial}, &weakPartial, 1},
        {"not at all", {&wrongPng, &weakOther, &broken}, nullptr, 2},
    };
    for (const auto& [name, codecs, found, result] : cases) {
        PICTORSession& session = *initializeSession(FileSpecifier(), 0);
        for (const FakeCodec* codec : codecs)
            EXPECT_TRUE(session.registerCodec(const_cast<FakeCodec*>(codec)));
        ImageFormatCodec* codec = nullptr;
        // The dot in the folder name must not be taken for the start of the extension.
        EXPECT_EQ(session.findCodec(FileSpecifier(StringBuffer(u"C:\\a.b\\IMAGE.PNG")), codec), result)
            << name;
        EXPECT_EQ(codec, found) << name;
        // A descriptor has no codec. The variable may still hold the codec found above, so this
        // also shows that it gets cleared.
        EXPECT_EQ(session.findCodec(FileSpecifier(StringBuffer(u"<a/>"), FileSpecifier::descriptor), codec),
                  2);
        EXPECT_FALSE(codec);
        destroySession();
    }
}

TEST(ScopedMutex, FillsASlotOnce) {
    initializeSession(FileSpecifier(), 0);
    // An empty slot gets a new mutex from the first ScopedMutex, and the caller owns it from then
    // on.
    MutexLock* slot = nullptr;
    { const ScopedMutex lock(slot); }
    const std::unique_ptr<MutexLock> first(slot);
    ASSERT_TRUE(first);
    { const ScopedMutex lock(slot), again(slot); }
    // The two locks in one thread did not block each other, and neither replaced the mutex.
    EXPECT_EQ(slot, first.get());
    { const ScopedMutex none(static_cast<MutexLock*>(nullptr)); }
    destroySession();
}
