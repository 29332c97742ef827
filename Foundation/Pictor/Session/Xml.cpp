/*
 * Builds a tree of elements from a text in one forward pass. The text is first brought to UTF-8
 * and cut at its first NUL; the parser then goes from one '<' to the next and keeps the element
 * whose end tag is awaited. Entities and attribute rules from the document type act on what is
 * read after them, so they must stand before the root to count for it. Malformed markup ends the
 * pass and leaves the tree built so far. The lookup functions at the end walk the finished tree
 * and return pointers into it.
 */
#include "Pictor/Session/Xml.h"

#include "Pictor/Session/StringBuffer.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>

namespace Pictor {

namespace {

constexpr std::string_view spaces = " \t\r\n";
constexpr std::size_t largestExpansion = 1 << 20; // characters of entities in a document
constexpr std::size_t deepestExpansion = 64;
// A ';' further from its '&' than this is not looked for, which bounds the search that each bare
// ampersand costs.
constexpr std::size_t longestReference = 256;

// Bytes with the high bit set pass, so names in UTF-8 beyond ASCII work without being decoded.
bool isNameStart(char c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_' || c == ':' || (c & 0x80);
}

void appendUtf8(std::string& text, std::uint32_t code) {
    if (code < 0x80) {
        text += char(code);
        return;
    }
    // With `tail` following bytes the sequence holds 5 * tail + 6 bits. U+20AC needs 14 bits: tail
    // 1 holds 11, tail 2 holds 16, so it becomes E2 82 AC.
    int tail = 1;
    while (tail < 5 && code >> (5 * tail + 6)) ++tail;
    text += char((0xFF00 >> (tail + 1)) | (code >> (6 * tail)));
    while (tail--) text += char(0x80 | ((code >> (6 * tail)) & 0x3F));
}

// The code point of "&#60" or "&#x3C"; 0 for anything else.
std::uint32_t codePoint(std::string_view reference) {
    const bool isHex = reference.starts_with('x');
    std::uint64_t code = 0;
    for (const char c : reference.substr(isHex)) {
        const char lower = char(c | 0x20);
        const bool isLetter = isHex && lower >= 'a' && lower <= 'f';
        if (!isLetter && (c < '0' || c > '9')) return 0;
        code = code * (isHex ? 16 : 10) + std::uint64_t(isLetter ? lower - 'a' + 10 : c - '0');
        // Checked after each digit, so `code` cannot overflow however long the number is. "x3C"
        // gives 3 * 16 + 12 = 60.
        if (code > 0x7FFFFFFF) return 0;
    }
    return std::uint32_t(code);
}

// Reads forward through a text. A search that fails moves to the end.
struct Cursor {
    std::string_view text;
    std::size_t at = 0;

    bool isAtEnd() const { return at >= text.size(); }
    char peek() const { return isAtEnd() ? '\0' : text[at]; }
    bool take(std::string_view word) {
        // `substr` throws for a start beyond the end, and `at` can be one beyond it after a failed
        // search.
        if (text.substr(std::min(at, text.size())).substr(0, word.size()) != word) return false;
        at += word.size();
        return true;
    }
    // This also brings a cursor that is past the end back to the end, so `isPastEnd` must be asked
    // before it.
    void skipSpaces() { at = std::min(text.find_first_not_of(spaces, at), text.size()); }
    std::string_view takeUntil(std::string_view end) {
        const std::size_t start = std::min(at, text.size());
        const std::size_t found = text.find(end, start);
        // One more than the size marks failure. Searching "ab<" for "<" ends at 3, the size of
        // that text; searching "ab" also ends at 3, but there it is past the end.
        at = found == text.npos ? text.size() + 1 : found + end.size();
        return text.substr(start, found == text.npos ? found : found - start);
    }
    bool isPastEnd() const { return at > text.size(); } // after a failed takeUntil
    // The name may come out empty, and its characters are not checked. The cursor must not be past
    // the end here, or `substr` throws.
    std::string_view takeName() {
        const std::size_t start = at;
        at = std::min(text.find_first_of(" \t\r\n/>='\"[<%;", at), text.size());
        return text.substr(start, at - start);
    }
    // Without a quote the cursor stays where it is, so skipping loops step on by themselves. With
    // an unclosed quote it goes past the end, which stops those loops.
    std::optional<std::string_view> takeQuoted() {
        const char quote = peek();
        if (quote != '"' && quote != '\'') return {};
        ++at;
        const std::string_view value = takeUntil({&quote, 1});
        return isPastEnd() ? std::nullopt : std::optional(value);
    }
};

} // namespace

class XmlParser {
public:
    explicit XmlParser(std::string_view text) : m_cursor{text} {}

    XmlDocument parse() {
        m_cursor.takeUntil("<");
        while (!m_cursor.isPastEnd() && markup()) {
            // Text after the last '<' is still decoded before the loop sees that the search
            // failed. Text outside the root is dropped.
            const std::string_view text = m_cursor.takeUntil("<");
            if (m_current) decode(text, m_current->text, false);
        }
        // Moving the containers keeps their elements in place, so the pointers between elements
        // and to their rules stay valid. The parser is spent afterwards.
        return std::move(m_document);
    }

private:
    // What follows a '<'; false ends the document.
    bool markup() {
        if (m_cursor.take("!--")) {
            m_cursor.takeUntil("-->");
            return !m_cursor.isPastEnd();
        }
        if (m_cursor.take("![CDATA[")) {
            // The data is added as it stands, without replacing references. An unclosed section
            // still gives the rest of the text.
            const std::string_view data = m_cursor.takeUntil("]]>");
            if (m_current) m_current->text += data;
            return !m_cursor.isPastEnd();
        }
        if (m_cursor.take("!DOCTYPE")) return documentType();
        if (m_cursor.take("?")) {
            m_cursor.takeUntil("?>");
            return !m_cursor.isPastEnd();
        }
        if (m_cursor.take("/")) return closingTag();
        return isNameStart(m_cursor.peek()) && openingTag();
    }

    bool openingTag() {
        // A second element at the top level ends the document.
        if (!m_current && m_hasRoot) return false;
        // The document is created with one empty element, which the root fills. Later ones are
        // appended to a deque, which does not move the elements that others already point to.
        XmlElement& element =
            m_hasRoot ? m_document.m_elements.emplace_back() : m_document.m_elements.front();
        m_hasRoot = true;
        element.name = m_cursor.takeName();
        if (m_current) {
            element.parent = m_current;
            (m_current->lastChild ? m_current->lastChild->next : m_current->firstChild) = &element;
            m_current->lastChild = &element;
        }
        // The rules must be set before the attributes are read, since they decide how values are
        // normalized.
        const auto rules = m_document.m_rules.find(element.name);
        if (rules != m_document.m_rules.end()) element.rules = &rules->second;
        if (!attributes(element)) return false;
        // An empty element never becomes the current one, so what follows it is its sibling.
        if (m_cursor.take("/>")) return true;
        m_current = &element;
        return m_cursor.take(">");
    }

    bool attributes(XmlElement& element) {
        for (m_cursor.skipSpaces(); isNameStart(m_cursor.peek()); m_cursor.skipSpaces()) {
            const std::string_view name = m_cursor.takeName();
            m_cursor.skipSpaces();
            if (!m_cursor.take("=")) return false;
            m_cursor.skipSpaces();
            const auto value = m_cursor.takeQuoted();
            if (!value) return false;
            // The empty iterator is a placeholder; the test below looks at `rules` first and does
            // not compare it.
            const auto rule = element.rules ? element.rules->find(name) : XmlAttributeRules::const_iterator();
            const bool isTokens =
                element.rules && rule != element.rules->end() && !rule->second.isCharacterData;
            element.attributes.emplace_back(name, attributeValue(*value, isTokens));
        }
        return true;
    }

    bool closingTag() {
        const std::string_view name = m_cursor.takeName();
        m_cursor.skipSpaces();
        // Tags must nest exactly: for "<a><b></a>" the name differs from the open "b" and reading
        // ends there.
        if (!m_current || m_current->name != name || !m_cursor.take(">")) return false;
        m_current = m_current->parent;
        return true;
    }

    std::string attributeValue(std::string_view source, bool isTokens) {
        std::string value;
        decode(source, value, true);
        if (!isTokens) return value;
        // `decode` has already made spaces of literal tabs and line ends, so "  a   b " shrinks to
        // " a b " and then to "a b".
        const auto bothSpaces = [](char a, char b) { return a == ' ' && b == ' '; };
        value.erase(std::unique(value.begin(), value.end(), bothSpaces), value.end());
        if (value.ends_with(' ')) value.pop_back();
        if (value.starts_with(' ')) value.erase(0, 1);
        return value;
    }

    // Appends the text with its references replaced. An entity's replacement is decoded in turn; one that
    // leads back to itself, and whatever goes beyond the limit, stays as it is written.
    void decode(std::string_view source, std::string& target, bool isAttribute) {
        // A stack of texts being read, each with the name of its entity. The source stays at the
        // bottom with an empty name, so "&;" and an '&' without ';' count as already open below
        // and are copied as written.
        std::vector<std::pair<Cursor, std::string_view>> open{{Cursor{source}, {}}};
        while (!open.empty()) {
            Cursor& cursor = open.back().first;
            if (cursor.isAtEnd()) {
                open.pop_back();
                continue;
            }
            char c = cursor.text[cursor.at++];
            if (c == '&') {
                const std::string_view rest = cursor.text.substr(cursor.at, longestReference);
                const std::size_t length = rest.find(';');
                const std::string_view name =
                    length == rest.npos ? std::string_view() : rest.substr(0, length);
                const std::size_t end = cursor.at + length + 1;
                // The character goes straight to the target and is not read again: "&amp;lt;"
                // gives "&lt;", not "<". For the same reason "&#9;" remains a tab in an attribute.
                if (const std::uint32_t code = name.starts_with('#') ? codePoint(name.substr(1)) : 0) {
                    cursor.at = end;
                    appendUtf8(target, code);
                    continue;
                }
                const auto entity = m_entities.find(name);
                const bool isOpen =
                    open.size() > deepestExpansion ||
                    std::any_of(open.begin(), open.end(), [&](auto& any) { return any.second == name; });
                // `spend` stands last so that a reference that is not expanded for another reason
                // costs nothing.
                if (entity != m_entities.end() && !isOpen && spend(entity->second.size())) {
                    // The position must be stored before `emplace_back`, which may move the stack
                    // and leave `cursor` dangling.
                    cursor.at = end;
                    open.emplace_back(Cursor{entity->second}, entity->first);
                    continue;
                }
            }
            if (c == '\r') {
                // Of "\r\n" only the '\n' is kept, and a lone '\r' becomes '\n'.
                if (cursor.peek() == '\n') continue;
                c = '\n';
            }
            target += isAttribute && spaces.find(c) != spaces.npos ? ' ' : c;
        }
    }

    bool spend(std::size_t characters) {
        // The extra one makes empty entities cost something too. The sum never falls, so once it
        // is over the limit every later expansion is refused.
        m_expanded += characters + 1;
        return m_expanded <= largestExpansion;
    }

    bool documentType() {
        // Quoted identifiers are stepped over whole, so a '[' or '>' inside them does not count.
        while (!m_cursor.isAtEnd() && m_cursor.peek() != '[' && m_cursor.peek() != '>')
            if (!m_cursor.takeQuoted()) ++m_cursor.at;
        if (m_cursor.take("[")) {
            // The subset is read through a copy of the cursor; `declaration` writes the position
            // back when it meets the closing ']'.
            std::vector<Cursor> open{m_cursor};
            while (!open.empty())
                if (!declaration(open)) return false;
            m_cursor.skipSpaces();
        }
        return m_cursor.take(">");
    }

    // One declaration of the internal subset. Parameter entities are read before what follows them.
    bool declaration(std::vector<Cursor>& open) {
        Cursor& cursor = open.back();
        cursor.skipSpaces();
        if (cursor.isAtEnd()) {
            open.pop_back();
            // The end of a parameter entity returns to the text that named it; the end of the
            // document's own text here is an error.
            return !open.empty();
        }
        // The ']' counts only in the document's own text, not inside a parameter entity.
        if (open.size() == 1 && cursor.take("]")) {
            m_cursor = cursor;
            open.pop_back();
            return true;
        }
        if (cursor.take("%")) {
            const auto entity = m_parameterEntities.find(cursor.takeUntil(";"));
            if (cursor.isPastEnd()) return false;
            if (entity == m_parameterEntities.end()) return true;
            // Parameter entities that lead to each other in a circle are stopped by this budget,
            // as no names are compared here.
            if (!spend(entity->second.size())) return false;
            // This may move the stack, so `cursor` must not be used after it.
            open.push_back(Cursor{entity->second});
            return true;
        }
        if (cursor.take("<!--")) {
            cursor.takeUntil("-->");
            return !cursor.isPastEnd();
        }
        if (cursor.take("<?")) {
            cursor.takeUntil("?>");
            return !cursor.isPastEnd();
        }
        if (cursor.take("<!ENTITY")) return entityDeclaration(cursor);
        if (cursor.take("<!ATTLIST")) return attributeDeclaration(cursor);
        if (!cursor.take("<!")) return false;
        return skipDeclaration(cursor);
    }

    static bool skipDeclaration(Cursor& cursor) {
        while (!cursor.isAtEnd() && cursor.peek() != '>')
            if (!cursor.takeQuoted()) ++cursor.at;
        return cursor.take(">");
    }

    bool entityDeclaration(Cursor& cursor) {
        cursor.skipSpaces();
        const bool isParameter = cursor.take("%");
        cursor.skipSpaces();
        const std::string name(cursor.takeName());
        cursor.skipSpaces();
        // An external entity has a keyword here instead of a quote, so nothing is stored and the
        // declaration is skipped.
        if (const auto value = cursor.takeQuoted()) {
            const std::string self = (isParameter ? "%" : "&") + name + ";";
            // The value is stored unexpanded. `emplace` keeps the first declaration of a name, so
            // the five predefined entities cannot be replaced.
            if (value->find(self) == value->npos)
                (isParameter ? m_parameterEntities : m_entities).emplace(name, std::string(*value));
        }
        return skipDeclaration(cursor);
    }

    bool attributeDeclaration(Cursor& cursor) {
        cursor.skipSpaces();
        // Several lists for one element add to the same rules.
        XmlAttributeRules& rules = m_document.m_rules[std::string(cursor.takeName())];
        for (cursor.skipSpaces(); isNameStart(cursor.peek()); cursor.skipSpaces()) {
            const std::string name(cursor.takeName());
            XmlAttributeRule rule;
            cursor.skipSpaces();
            // An enumeration such as "(a|b)" is skipped without keeping its choices; its values
            // are treated as tokens.
            if (cursor.take("(")) {
                cursor.takeUntil(")");
            } else {
                rule.isCharacterData = cursor.takeName() == "CDATA";
            }
            cursor.skipSpaces();
            if (cursor.take("#") && cursor.takeName() == "FIXED") cursor.skipSpaces();
            // The default is decoded now, with the entities declared up to this point.
            if (const auto value = cursor.takeQuoted())
                rule.defaultValue = attributeValue(*value, !rule.isCharacterData);
            rules.emplace(name, std::move(rule));
        }
        return skipDeclaration(cursor);
    }

    using Entities = std::map<std::string, std::string, std::less<>>;

    Cursor m_cursor;
    XmlDocument m_document;
    // Null before the root opens and again after it closes.
    XmlElement* m_current = nullptr;
    bool m_hasRoot = false;
    // Written as character references, so that the resulting '<' or '&' is plain text. Each use
    // costs 5 + 1 = 6 of the budget.
    Entities m_entities{
        {"lt", "&#60;"}, {"gt", "&#62;"}, {"quot", "&#34;"}, {"apos", "&#39;"}, {"amp", "&#38;"}};
    Entities m_parameterEntities;
    std::size_t m_expanded = 0;
};

XmlDocument xmlParseString(std::string_view text) {
    std::string converted;
    if (text.starts_with("\xFF\xFE") || text.starts_with("\xFE\xFF")) {
        std::u16string wide(text.size() / 2, u'\0');
        // The place of the low byte in each pair: first after FF FE, second after FE FF. An odd
        // last byte is dropped by the division above.
        const std::size_t low = text[0] == '\xFF' ? 0 : 1;
        for (std::size_t i = 0; i < wide.size(); ++i)
            wide[i] = char16_t(std::uint8_t(text[2 * i + low]) | std::uint8_t(text[2 * i + 1 - low]) << 8);
        converted = StringBuffer(std::u16string_view(wide).substr(1)).utf8();
        // `converted` must outlive the parser, which reads through a view. The tree owns its
        // strings.
        text = converted;
    }
    return XmlParser(text.substr(0, text.find('\0'))).parse();
}

const XmlElement* xmlChild(const XmlElement& element, std::string_view name) {
    const XmlElement* child = element.firstChild;
    while (child && child->name != name) child = child->next;
    return child;
}

const XmlElement* xmlGet(const XmlElement& element,
                         std::initializer_list<std::pair<std::string_view, int>> path) {
    const XmlElement* found = &element;
    for (const auto& [name, index] : path) {
        if (name.empty()) break;
        found = xmlChild(*found, name);
        // The index counts siblings of the same name from 0, so {"item", 2} finds the third
        // "item".
        for (int skip = index; found && skip > 0; --skip) do
                found = found->next;
            while (found && found->name != name);
        if (!found || index < 0) break;
    }
    return found;
}

const std::string* xmlAttribute(const XmlElement& element, std::string_view name) {
    // With a repeated attribute the first one wins.
    for (const auto& [key, value] : element.attributes)
        if (key == name) return &value;
    if (!element.rules) return nullptr;
    const auto rule = element.rules->find(name);
    return rule != element.rules->end() && rule->second.defaultValue ? &*rule->second.defaultValue : nullptr;
}

} // namespace Pictor
