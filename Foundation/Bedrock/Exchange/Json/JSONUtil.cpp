/*
 * Writes values as JSON text, indented for reading or compact for files, and splits and compares
 * texts by white space. Both forms send the value through `traverse` into a FiniteWriter. The
 * compact form is completed in memory before the target file is replaced.
 */
#include "Bedrock/Exchange/Json/JSONUtil.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Exchange/Json/RapidJson.h"
#include "Platform/Base/Exceptions.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/Paths.h"

#include <cmath>
#include <rapidjson/prettywriter.h>
#include <rapidjson/stringbuffer.h>

namespace JSON {
namespace {

// Hides the writer's Double, which is not virtual, so `traverse` must be given this type itself.
// The plain writer would refuse such a number and leave the text incomplete.
template <class Writer> struct FiniteWriter : Writer {
    using Writer::Writer;
    bool Double(double number) {
        if (std::isfinite(number)) return Writer::Double(number);
        dbgWarn("A number that is not finite is written to JSON as null.");
        return Writer::Null();
    }
};

} // namespace

Err parse(const AString& text, Document* document) {
    if (document) return document->parse(text);
    dbgWarn("Where is the JSON Doc?");
    return Err::Failure;
}

std::string stringify(const RapidValue& value) {
    rapidjson::StringBuffer buffer;
    FiniteWriter<rapidjson::PrettyWriter<rapidjson::StringBuffer>> writer(buffer);
    writer.SetIndent(' ', 3);
    traverse(value, writer);
    return {buffer.GetString(), buffer.GetSize()};
}

AString stringify(const Value& value) { return StringUtil::fromUtf8(stringify(value.rjValue())); }

void stringify(const Value& value, const std::u16string& path) {
    rapidjson::StringBuffer buffer;
    FiniteWriter<rapidjson::Writer<rapidjson::StringBuffer>> writer(buffer);
    traverse(value.rjValue(), writer);

    if (platform::refusesAsTooLong(path.c_str()))
        CFileException::ThrowOsError(LONG(GetLastError()), path.c_str());
    const std::string native = platform::toNative(path.c_str());
    platform::FileReplacement file(native);
    // The steps stop at the first failure, and the commit comes last, so a failed write never
    // reaches the replacement of the old file.
    if (file.descriptor() < 0 || !file.write({buffer.GetString(), buffer.GetSize()}) || !file.commit())
        CFileException::ThrowOsError(LONG(platform::errorOfPath(native)), path.c_str());
}

std::vector<std::string> tokenizeJSONString(const AString& text) {
    constexpr char whiteSpace[] = " \t\n\v\f\r";
    const std::string utf8 = StringUtil::toUtf8(text);
    std::vector<std::string> tokens;
    for (std::size_t start = 0; start < utf8.size();) {
        const std::size_t end = utf8.find_first_of(whiteSpace, start);
        // For the last token `end` is npos, which substr cuts to the rest of the text, and the
        // next search then ends the loop. " a b" gives "", "a" and "b"; "a " gives just "a".
        tokens.push_back(utf8.substr(start, end - start));
        start = utf8.find_first_not_of(whiteSpace, end);
    }
    return tokens;
}

int compareJSONStrings(const AString& a, const AString& b) {
    if (FYI::g_FyiFilter & FYI::VerboseNotes)
        FYI::fyiComment(AString().format("OstinVorlo: compareJSONStrings \"%s\" \"%s\"", a, b),
                        /*timeStamped=*/false,
                        /*bare=*/false, JournalCommentOutput::WhenVerbose);
    // Compares token by token. {"a": 1} precedes {"a":1}, because its first token {"a": is a
    // prefix of the other's only token.
    const auto order = tokenizeJSONString(a) <=> tokenizeJSONString(b);
    return int(order > 0) - int(order < 0);
}

} // namespace JSON
