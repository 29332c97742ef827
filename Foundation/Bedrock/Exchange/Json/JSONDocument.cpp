/*
 * Parses JSON text into a tree of values. The text is converted to UTF-8, the reader turns it into
 * events, and a builder vets these before a RapidJSON document stores them in the new tree's pool.
 * A handler that returns false ends the parse. The new tree replaces the old one only after the
 * whole text was read, so a failed parse leaves the document as it was.
 */
#include "Bedrock/Exchange/Json/JSONDocument.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Exchange/Json/RapidJson.h"
#include "Platform/Base/Utf8.h"

#include <charconv>
#include <cmath>

namespace JSON {
namespace {

// Passes the parser's events on to a document. It bounds the parser's recursion, and converts the numbers:
// RapidJSON's own conversion either misrounds them or, at full precision, mishandles extreme exponents.
class Builder : public rapidjson::BaseReaderHandler<rapidjson::UTF8<>, Builder> {
public:
    explicit Builder(rapidjson::Document& document) : m_document(document) {}

    bool Null() { return m_document.Null(); }
    bool Bool(bool flag) { return m_document.Bool(flag); }
    bool String(const char* text, unsigned length, bool) {
        // Copied, because the reader's buffer for the decoded text does not outlast the call.
        return !holdsSurrogate({text, length}) && m_document.String(text, length, /*copy=*/true);
    }
    // A container at depth s_maxDepth is still accepted, and one level more is refused. The count
    // need not be lowered then, since the parse is over.
    bool StartObject() { return ++m_depth <= Document::s_maxDepth && m_document.StartObject(); }
    bool StartArray() { return ++m_depth <= Document::s_maxDepth && m_document.StartArray(); }
    bool EndObject(unsigned members) {
        --m_depth;
        return m_document.EndObject(members);
    }
    bool EndArray(unsigned elements) {
        --m_depth;
        return m_document.EndArray(elements);
    }

    // Takes the narrowest reading that fits the whole text. "1.5" fails as an integer because
    // reading stops at the point. 9223372036854775808 is one too large for the signed type and is
    // stored unsigned, while -9223372036854775809 becomes a double.
    bool RawNumber(const char* text, unsigned length, bool) {
        const auto reads = [&](auto& number) {
            const auto [end, error] = std::from_chars(text, text + length, number);
            return error == std::errc() && end == text + length;
        };
        if (std::int64_t integer; reads(integer)) return m_document.Int64(integer);
        if (std::uint64_t large; *text != '-' && reads(large)) return m_document.Uint64(large);
        double number = 0;
        if (!reads(number))
            number = wcstod(CString(text, int(length)), nullptr); // an underflow or an overflow
        // 1e400 has become infinity and fails the parse; 1e-400 has become 0 and is accepted.
        return std::isfinite(number) && m_document.Double(number);
    }

private:
    // RapidJSON refuses the first half of a surrogate pair alone, but not the second, which has no UTF-8.
    static bool holdsSurrogate(std::string_view utf8) {
        // In UTF-8 the surrogates would be ED followed by A0 to BF. The last character before
        // them, U+D7FF, is ED 9F BF and passes.
        for (std::size_t at = utf8.find('\xED'); at < utf8.size(); at = utf8.find('\xED', at + 1))
            if (utf8[at + 1] >= '\xA0') return true;
        return false;
    }

    rapidjson::Document& m_document;
    int m_depth = 0;
};

void noteParseError(const rapidjson::ParseResult& error, const AString& text, const std::string& utf8) {
    if (!(FYI::g_FyiFilter & FYI::VerboseNotes)) return;
    const auto note = [](const AString& comment) {
        FYI::fyiComment(comment, /*timeStamped=*/false, /*bare=*/false, JournalCommentOutput::WhenVerbose);
    };
    // The offset counts bytes of UTF-8 and the length counts units of the AString, so the two
    // differ in scale beyond ASCII.
    note(AString().format("rapidjson parse error code = %d offset = %d length = %d", error.Code(),
                          error.Offset(), text.getLength()));
    note(AString().format("Full string = \"%s\"\n\nFrom error = \"%s\"", text,
                          StringUtil::fromUtf8(utf8.substr(std::min(error.Offset(), utf8.size())))));
}

} // namespace

// A new document is an empty object, not null.
Document::Document() : Value(std::make_shared<Tree>()) { SetObject(); }

Err Document::parse(const AString& text) {
    // The length is passed along, so a NUL inside the text survives and is noticed after the
    // parse.
    const std::string utf8 = platform::utf8({text.astr(), std::size_t(text.getLength())});
    rapidjson::ParseResult result;
    auto generate = [&](rapidjson::Document& document) {
        rapidjson::StringStream stream(utf8.c_str());
        Builder builder(document);
        result = rapidjson::Reader().Parse<rapidjson::kParseNumbersAsStringsFlag>(stream, builder);
        // The parser takes a NUL for the end of the text.
        if (result && stream.Tell() != utf8.size())
            result.Set(rapidjson::kParseErrorDocumentRootNotSingular, stream.Tell());
        return !result.IsError();
    };
    auto tree = std::make_shared<Tree>();
    tree->pool = Tree::newPool(/*chunkBytes=*/65536);
    tree->parsedBytes = utf8.size();
    // Allocates from the tree's pool, so the values stay valid when `parsed` is gone, for as long
    // as the tree lives.
    rapidjson::Document parsed(tree->pool.get());
    parsed.Populate(generate);
    if (result.IsError()) {
        noteParseError(result, text, utf8);
        return Err::Failure;
    }
    // RapidJSON's assignment moves the root and does not copy it.
    tree->root = static_cast<RapidValue&>(parsed);
    Value::operator=(Document(std::move(tree)));
    return Err::Success;
}

} // namespace JSON
