// A small XML reader for image descriptors and the texts inside image files. Errors end it quietly: the tree
// holds what stood before them. External entities are not loaded.
#pragma once

#include <deque>
#include <initializer_list>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Pictor {

// What the document type declares of one attribute.
struct XmlAttributeRule {
    std::optional<std::string> defaultValue;
    bool isCharacterData = false;
};
using XmlAttributeRules = std::map<std::string, XmlAttributeRule, std::less<>>;

struct XmlElement {
    std::string name;
    std::vector<std::pair<std::string, std::string>> attributes;
    const XmlAttributeRules* rules = nullptr;
    std::string text; // all pieces, joined
    XmlElement* parent = nullptr;
    XmlElement* firstChild = nullptr;
    XmlElement* lastChild = nullptr;
    XmlElement* next = nullptr; // of the same parent
};

class XmlDocument {
public:
    XmlDocument() { m_elements.emplace_back(); }
    XmlDocument(XmlDocument&&) = default; // a copy's elements would point into the original
    // Nameless when the text has no element.
    const XmlElement& root() const { return m_elements.front(); }

private:
    friend class XmlParser;
    std::deque<XmlElement> m_elements; // flat, so that no depth of nesting can exhaust the stack
    std::map<std::string, XmlAttributeRules, std::less<>> m_rules; // by element name
};

// UTF-8, or UTF-16 with its byte-order mark.
XmlDocument xmlParseString(std::string_view text);

// These answer null when there is no such thing.
const XmlElement* xmlChild(const XmlElement& element, std::string_view name);
// Follows a path of names and indices; a negative index takes the first child and ends the path.
const XmlElement* xmlGet(const XmlElement& element,
                         std::initializer_list<std::pair<std::string_view, int>> path);
// The value given, or the default that the document declares.
const std::string* xmlAttribute(const XmlElement& element, std::string_view name);

} // namespace Pictor
