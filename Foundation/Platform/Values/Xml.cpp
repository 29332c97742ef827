#include "Platform/Values/Xml.h"

#include "Platform/Base/Utf8.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/Paths.h"

#include <algorithm>
#include <climits>
#include <clocale>
#include <cmath>
#include <fstream>
#include <langinfo.h>
#include <libxml/parser.h>
#include <libxml/SAX2.h>
#include <libxml/tree.h>
#include <libxml/xpath.h>
#include <libxml/xpathInternals.h>
#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/xsltutils.h>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace platform {

namespace {

template <class T, auto Free> struct Freed {
    void operator()(T* value) const { Free(value); }
};
template <class T, auto Free> using Holder = std::unique_ptr<T, Freed<T, Free>>;
void freeText(xmlChar* text) { xmlFree(text); }
using XmlText = Holder<xmlChar, freeText>;

const xmlChar* bytes(const std::string& text) { return reinterpret_cast<const xmlChar*>(text.c_str()); }
CString wide(const xmlChar* text) {
    return CString(reinterpret_cast<const char*>(text ? text : bytes("")), CP_UTF8);
}

// XML cannot hold these characters even as references, so a file with one could not be read again.
std::string storableText(const TCHAR* text) {
    std::u16string characters = text ? text : u"";
    for (TCHAR& c : characters)
        if ((c < u' ' && c != u'\t' && c != u'\n' && c != u'\r') || c >= 0xFFFE) c = u'\uFFFD';
    std::string stored = utf8(characters);
    if (stored.size() > INT_MAX) throw std::bad_alloc(); // the library would take it for empty
    return stored;
}

// The library keeps the attributes "xmlns" and "xmlns:prefix" apart from the others.
xmlNs* declarationNamed(const xmlNode* element, const CString& name) {
    for (xmlNs* declared = element->nsDef; declared; declared = declared->next)
        if (name == (declared->prefix ? u"xmlns:" + wide(declared->prefix) : CString(u"xmlns")))
            return declared;
    return nullptr;
}

// Returns what `call` does. When memory runs out, the library leaves out what it has none for, and goes on;
// only its last error shows that.
template <class Call> auto withMemory(const Call& call) {
    xmlResetLastError();
    auto made = call();
    const xmlError* const error = xmlGetLastError();
    if (error && error->code == XML_ERR_NO_MEMORY) throw std::bad_alloc();
    return made;
}

// Declares at the element the namespaces that its former ancestors declared. The library's own calls are
// content with another prefix in the new place, or with none for an attribute, which then has no namespace.
void declareNamespaces(xmlNode* moved) {
    std::unordered_map<const xmlNs*, xmlNs*> declared;
    const auto find = [&](xmlNs* former) {
        if (!former) return former;
        xmlNs*& ns = declared[former];
        if (!ns) ns = xmlSearchNs(moved->doc, moved, former->prefix);
        if (!ns || !xmlStrEqual(ns->href, former->href)) ns = xmlNewNs(moved, former->href, former->prefix);
        return ns;
    };
    for (xmlNode* node = moved; node;) {
        const bool isElement = node->type == XML_ELEMENT_NODE;
        if (isElement) {
            for (xmlNs* own = node->nsDef; own; own = own->next) declared[own] = own;
            node->ns = find(node->ns);
            for (xmlAttr* each = node->properties; each; each = each->next) each->ns = find(each->ns);
        }
        if (isElement && node->children) {
            node = node->children;
            continue;
        }
        while (node != moved && !node->next) node = node->parent;
        node = node == moved ? nullptr : node->next;
    }
}

// XPath turns numbers into text as the thread's locale says. They have a point until the result is destroyed;
// all else stays as it is, for the functions that a program adds to style sheets.
auto useDecimalPoint() {
    using Former = Holder<std::remove_pointer_t<locale_t>, uselocale>;
    if (*nl_langinfo(RADIXCHAR) == '.') return Former();
    static const locale_t withPoint = newlocale(LC_NUMERIC_MASK, "C", duplocale(uselocale(nullptr)));
    return Former(uselocale(withPoint));
}

// libxml2 hands errors over as const from 2.14 on.
void ignoreError(void*, auto*) {}
void ignoreMessage(void*, const char*, ...) {}

} // namespace

// Owns a document, and the nodes that were made for it but stand nowhere. When a node moves to another
// document, the handles that refer to it or below it still hold the old tree. So the new tree takes over all
// that the old one owns, and the old one only keeps the new one alive.
struct XmlTree {
    std::vector<xmlDoc*> documents;
    std::vector<xmlNode*> made;
    std::shared_ptr<XmlTree> mergedInto;

    explicit XmlTree(xmlDoc* document) : documents{document} {}
    XmlTree(const XmlTree&) = delete;
    XmlTree& operator=(const XmlTree&) = delete;
    ~XmlTree() {
        std::erase_if(made, [](const xmlNode* node) { return node->parent; }); // these die with it
        for (xmlNode* node : made) xmlFreeNode(node);
        for (xmlDoc* document : documents) xmlFreeDoc(document);
    }
};

namespace {

std::shared_ptr<XmlTree> ownerOf(std::shared_ptr<XmlTree> tree) {
    while (tree->mergedInto) tree = tree->mergedInto;
    return tree;
}

void merge(const std::shared_ptr<XmlTree>& from, const std::shared_ptr<XmlTree>& into) {
    if (from == into) return;
    into->documents.insert(into->documents.end(), from->documents.begin(), from->documents.end());
    into->made.insert(into->made.end(), from->made.begin(), from->made.end());
    from->documents.clear();
    from->made.clear();
    from->mergedInto = into;
}

// The parser bounds the depth.
void dropBlankTexts(xmlNode* parent) {
    for (xmlNode *child = parent->children, *next; child; child = next) {
        next = child->next;
        if (child->type == XML_ELEMENT_NODE) dropBlankTexts(child);
        if (child->type != XML_TEXT_NODE || !xmlIsBlankNode(child) || xmlNodeGetSpacePreserve(parent) == 1)
            continue;
        xmlUnlinkNode(child);
        xmlFreeNode(child);
    }
}

// The library expands the entities in an attribute whenever it is read, and copies the text so far for each
// piece. Charges that work to `budget`, and returns false once it is spent.
bool chargeExpansion(const xmlNode* piece, Int64& length, Int64& budget) {
    for (; piece; piece = piece->next) {
        if (piece->type != XML_ENTITY_REF_NODE) length += xmlStrlen(piece->content);
        budget -= 16 + length;
        if (budget < 0) return false;
        const xmlEntity* const entity =
            piece->type == XML_ENTITY_REF_NODE ? xmlGetDocEntity(piece->doc, piece->name) : nullptr;
        if (entity && !chargeExpansion(entity->children, length, budget)) return false;
    }
    return true;
}

// The parser bounds the depth.
bool chargeAttributes(const xmlNode* parent, Int64& budget) {
    for (const xmlNode* child = parent->children; child; child = child->next) {
        if (child->type != XML_ELEMENT_NODE) continue;
        for (const xmlAttr* attribute = child->properties; attribute; attribute = attribute->next)
            if (Int64 length = 0; !chargeExpansion(attribute->children, length, budget)) return false;
        if (!chargeAttributes(child, budget)) return false;
    }
    return true;
}

// The parser fails once it holds more than 10 MB that it has parsed already. It only drops them before a tag
// while less than 500 bytes lie ahead, so it never gets more than half of that.
int readPiece(void* text, char* buffer, int size) {
    auto& unread = *static_cast<std::string_view*>(text);
    const std::size_t length = unread.copy(buffer, std::min<std::size_t>(size, 250));
    unread.remove_prefix(length);
    return int(length);
}

constexpr TCHAR tooManyAttributes[] = u"The elements of the document have too many attributes.";

// The parser compares each attribute of an element with all others.
struct AttributeBudget {
    Int64 left;
    bool charge(Int64 attributes) {
        left -= attributes * attributes;
        return left >= 0;
    }
};

bool isBigEndianUtf16(std::string_view text) {
    return text.starts_with("\xFE\xFF") || text.starts_with('\0');
}
bool isUtf16(std::string_view text) {
    return isBigEndianUtf16(text) || text.starts_with("\xFF\xFE") || (text.size() > 1 && text[1] == 0);
}

// One byte for each unit of a UTF-16 text, so that markup can be found in it as in other encodings.
std::string narrowed(std::string_view text) {
    const bool isBigEndian = isBigEndianUtf16(text);
    std::string result;
    for (std::size_t i = 0; i + 1 < text.size(); i += 2)
        result += text[i + !isBigEndian] == 0 ? text[i + isBigEndian] : ' ';
    return result;
}

// What stands in the declaration with which a text may begin. The library keeps none in the tree.
std::string declarationOf(std::string_view text) {
    constexpr std::string_view utf8Mark = "\xEF\xBB\xBF", begin = "<?xml ";
    std::string start;
    if (isUtf16(text)) {
        start = narrowed(text.substr(0, 1000));
        if (start.starts_with(' ')) start.erase(0, 1); // the byte-order mark
    } else {
        start = text.substr(text.starts_with(utf8Mark) ? utf8Mark.size() : 0, 1000);
    }
    const std::size_t end = start.find("?>");
    return start.starts_with(begin) && end != start.npos ? start.substr(begin.size(), end - begin.size())
                                                         : "";
}

// Charges the tags that the text holds. An approximation: it takes every quoted text in a tag for an
// attribute.
bool chargeTags(std::string_view text, AttributeBudget& budget) {
    if (isUtf16(text)) return chargeTags(narrowed(text), budget);
    constexpr std::pair<std::string_view, std::string_view> passages[] = {
        {"!--", "-->"}, {"![CDATA[", "]]>"}, {"?", "?>"}};
    for (std::size_t at = text.find('<'); at != text.npos; at = text.find('<', at)) {
        ++at;
        const auto* const passage = std::ranges::find_if(
            passages, [&](const auto& each) { return text.substr(at).starts_with(each.first); });
        if (passage != std::end(passages)) {
            at = std::min(text.find(passage->second, at), text.size());
            continue;
        }
        Int64 attributes = 0;
        for (char quote = 0; at < text.size() && text[at] != '<' && (quote || text[at] != '>'); ++at) {
            if (quote) {
                if (text[at] == quote) quote = 0;
            } else if (text[at] == '"' || text[at] == '\'') {
                quote = text[at];
                ++attributes;
            }
        }
        if (!budget.charge(attributes)) return false;
    }
    return true;
}

struct Parse {
    AttributeBudget attributes;
    CString firstError = {};
};

// The parser goes on after an error, and meets others that only follow from it.
void noteError(void* context, auto* error) {
    CString& first = static_cast<Parse*>(static_cast<xmlParserCtxt*>(context)->_private)->firstError;
    if (error->level == XML_ERR_FATAL && first.IsEmpty())
        first = wide(bytes("Line " + std::to_string(error->line) + ": " + error->message));
}

// Charges an element with the attributes that its definition adds, before the parser makes them.
void startElement(void* context, const xmlChar* name, const xmlChar* prefix, const xmlChar* uri,
                  int namespaceCount, const xmlChar** namespaces, int attributeCount, int defaultedCount,
                  const xmlChar** attributes) {
    auto* const parser = static_cast<xmlParserCtxt*>(context);
    if (!static_cast<Parse*>(parser->_private)->attributes.charge(attributeCount))
        return xmlStopParser(parser);
    xmlSAX2StartElementNs(context, name, prefix, uri, namespaceCount, namespaces, attributeCount,
                          defaultedCount, attributes);
}

// The parser hands a long text over in pieces, and refuses to join more than 10 MB of them otherwise.
void appendText(void* context, const xmlChar* text, int length) {
    auto* const parser = static_cast<xmlParserCtxt*>(context);
    parser->options |= XML_PARSE_HUGE;
    xmlSAX2Characters(context, text, length);
    parser->options &= ~XML_PARSE_HUGE;
}

Int64 countNames(const xmlElementContent* content) {
    Int64 names = 0;
    for (; content; content = content->c2) // the parser bounds the depth of the other branch
        names += content->type == XML_ELEMENT_CONTENT_ELEMENT ? 1 : countNames(content->c1);
    return names;
}

// The time to prepare the check of an element grows with the cube of the names that it may hold. Mixed
// content needs no preparation.
bool canBeChecked(const xmlDtd* definition) {
    double work = 0;
    for (const xmlNode* child = definition->children; child; child = child->next) {
        if (child->type != XML_ELEMENT_DECL) continue;
        const auto& element = reinterpret_cast<const xmlElement&>(*child);
        if (element.etype == XML_ELEMENT_TYPE_ELEMENT) work += std::pow(countNames(element.content), 3);
    }
    return work <= 2e9;
}

bool holdsEntityReference(const xmlNode* parent) {
    for (const xmlNode* child = parent->children; child; child = child->next)
        if (child->type == XML_ENTITY_REF_NODE ||
            (child->type == XML_ELEMENT_NODE && holdsEntityReference(child)))
            return true;
    return false;
}

// The parser's own validation would read external entities and definitions, so it is done afterwards.
bool conformsToItsDefinition(xmlDoc* document) {
    const xmlDtd* const definition = document->intSubset;
    if (!definition || definition->SystemID || definition->ExternalID) return true;
    if (!canBeChecked(definition)) return false;
    const Holder<xmlValidCtxt, xmlFreeValidCtxt> validator(xmlNewValidCtxt());
    validator->error = ignoreMessage;
    validator->warning = ignoreMessage;
    return xmlValidateDocument(validator.get(), document);
}

// The text is always written in UTF-8, whatever it was read from.
CString declarationInUtf8(std::string data) {
    const std::size_t open = data.find_first_of("'\"", data.find("encoding"));
    const std::size_t close = open == data.npos ? open : data.find(data[open], open + 1);
    if (close != data.npos) data.replace(open + 1, close - open - 1, "UTF-8");
    return CString(data.c_str(), CP_UTF8);
}

} // namespace

XmlNode::Type XmlNode::type() const { return m_node ? Type(m_node->type) : Type::None; }

CString XmlNode::name() const {
    if (type() == Type::Document) return u"#document";
    if (type() == Type::Text) return u"#text";
    if (!m_node) return {};
    const bool hasPrefix =
        (type() == Type::Element || type() == Type::Attribute) && m_node->ns && m_node->ns->prefix;
    return hasPrefix ? wide(m_node->ns->prefix) + u":" + wide(m_node->name) : wide(m_node->name);
}

XmlDocument XmlNode::ownerDocument() const {
    return XmlDocument(XmlNode(m_tree, reinterpret_cast<xmlNode*>(m_node->doc)));
}

CString XmlNode::value() const {
    if (!m_node || type() == Type::Element || type() == Type::Document) return {};
    return wide(XmlText(xmlNodeGetContent(m_node)).get());
}

std::vector<XmlNode> XmlNode::wrap(const std::vector<xmlNode*>& nodes) const {
    std::vector<XmlNode> wrapped;
    for (xmlNode* node : nodes) wrapped.push_back(XmlNode(m_tree, node));
    return wrapped;
}

std::vector<XmlNode> XmlNode::children() const {
    std::vector<xmlNode*> found;
    for (xmlNode* child = m_node ? m_node->children : nullptr; child; child = child->next)
        found.push_back(child);
    return wrap(found);
}

bool XmlNode::append(const XmlNode& child) {
    if (type() != Type::Element && type() != Type::Document) return false;
    if (!child || child.type() == Type::Document || child.type() == Type::Attribute) return false;
    for (const xmlNode* above = m_node; above; above = above->parent)
        if (above == child.m_node) return false;
    if (type() == Type::Document) {
        const xmlNode* const root = xmlDocGetRootElement(m_node->doc);
        if (child.type() == Type::Text || (child.type() == Type::Element && root && root != child.m_node))
            return false;
    }
    // By hand: the library's own call joins neighbouring texts and frees the one that was given.
    xmlNode* const node = child.m_node;
    xmlUnlinkNode(node);
    if (node->doc != m_node->doc) {
        merge(ownerOf(child.m_tree), ownerOf(m_tree));
        xmlSetTreeDoc(node, m_node->doc);
    }
    node->parent = m_node;
    node->prev = m_node->last;
    (m_node->last ? m_node->last->next : m_node->children) = node;
    m_node->last = node;
    declareNamespaces(node);
    return true;
}

bool XmlNode::attribute(const TCHAR* name, CString& value) const {
    if (type() != Type::Element || !name) return false;
    if (const xmlNs* const declared = declarationNamed(m_node, name)) {
        value = wide(declared->href);
        return true;
    }
    for (xmlAttr* each = m_node->properties; each; each = each->next) {
        const XmlNode attribute(m_tree, reinterpret_cast<xmlNode*>(each));
        if (attribute.name() != name) continue;
        value = attribute.value();
        return true;
    }
    const XmlText text(xmlGetNoNsProp(m_node, bytes(utf8(name)))); // a default of the DTD
    if (text) value = wide(text.get());
    return text != nullptr;
}

void XmlNode::setAttribute(const TCHAR* name, const TCHAR* value) {
    if (type() != Type::Element || !name || xmlValidateName(bytes(utf8(name)), /*space=*/0) != 0) return;
    if (xmlNs* const declared = declarationNamed(m_node, name)) {
        xmlChar* const href = withMemory([&] { return xmlStrdup(bytes(storableText(value))); });
        const XmlText former(const_cast<xmlChar*>(std::exchange(declared->href, href)));
        return;
    }
    withMemory([&] { return xmlSetProp(m_node, bytes(utf8(name)), bytes(storableText(value))); });
}

std::vector<XmlNode> XmlNode::select(const TCHAR* xpath, bool* isValid) const {
    if (isValid) *isValid = false;
    if (!m_node) return {};
    const Holder<xmlXPathContext, xmlXPathFreeContext> context(xmlXPathNewContext(m_node->doc));
    context->node = m_node;
    context->error = ignoreError;
    const xmlNode* const scope = type() == Type::Document ? xmlDocGetRootElement(m_node->doc) : m_node;
    for (const xmlNode* above = scope; above && above->type == XML_ELEMENT_NODE; above = above->parent)
        for (const xmlNs* declared = above->nsDef; declared; declared = declared->next)
            if (declared->prefix && !xmlXPathNsLookup(context.get(), declared->prefix))
                xmlXPathRegisterNs(context.get(), declared->prefix, declared->href);
    const auto formerLocale = useDecimalPoint();
    const Holder<xmlXPathObject, xmlXPathFreeObject> result(
        xmlXPathEvalExpression(bytes(utf8(xpath)), context.get()));
    if (isValid) *isValid = result && result->type == XPATH_NODESET;
    if (!result || !result->nodesetval) return {};
    const xmlNodeSet& set = *result->nodesetval;
    std::vector<xmlNode*> nodes(set.nodeTab, set.nodeTab + set.nodeNr);
    std::erase_if(nodes, [](const xmlNode* node) {
        return node->type == XML_NAMESPACE_DECL;
    }); // these die with the result
    return wrap(nodes);
}

XmlDocument::XmlDocument() {
    adopt(withMemory([] { return xmlNewDoc(bytes("1.0")); }));
}

void XmlDocument::adopt(void* document) {
    auto* const tree = static_cast<xmlDoc*>(document);
    m_tree = std::make_shared<XmlTree>(tree);
    // Otherwise attributes are written in ASCII.
    if (!tree->encoding) tree->encoding = xmlStrdup(bytes("UTF-8"));
    m_node = static_cast<xmlNode*>(document);
}

XmlNode XmlDocument::createElement(const TCHAR* name) {
    const std::string text = utf8(name);
    if (xmlValidateName(bytes(text), 0)) return {};
    xmlNode* const node =
        withMemory([&] { return xmlNewDocNode(m_node->doc, nullptr, bytes(text), nullptr); });
    return XmlNode(m_tree, ownerOf(m_tree)->made.emplace_back(node));
}

XmlNode XmlDocument::createText(const TCHAR* text) {
    xmlNode* const node = withMemory([&] { return xmlNewDocText(m_node->doc, bytes(storableText(text))); });
    return XmlNode(m_tree, ownerOf(m_tree)->made.emplace_back(node));
}

XmlNode XmlDocument::createProcessingInstruction(const TCHAR* target, const TCHAR* data) {
    xmlNode* const node =
        withMemory([&] { return xmlNewDocPI(m_node->doc, bytes(utf8(target)), bytes(utf8(data))); });
    return XmlNode(m_tree, ownerOf(m_tree)->made.emplace_back(node));
}

bool XmlDocument::take(const std::string& text, const char* encoding, Blanks blanks, bool relaxed,
                       CString* reason) {
    if (text.size() > INT_MAX) return false;
    const Holder<xmlParserCtxt, xmlFreeParserCtxt> parser(xmlNewParserCtxt());
    const auto refuse = [&](const TCHAR* why) {
        if (reason) *reason = why;
        return false;
    };
    Parse parse{.attributes = {.left = 1'000'000'000 + 300 * std::ssize(text)}};
    if (!chargeTags(text, parse.attributes)) return refuse(tooManyAttributes);
    parser->_private = &parse;
    parser->sax->startElementNs = startElement;
    parser->sax->serror = noteError;
    // Whatever xmlKeepBlanksDefault says: `blanks` decides.
    parser->keepBlanks = 1;
    parser->sax->ignorableWhitespace = parser->sax->characters = appendText;
    const int options = XML_PARSE_NONET | XML_PARSE_NODICT; // nodes may change documents
    std::string_view unread = text;
    Holder<xmlDoc, xmlFreeDoc> parsed(
        xmlCtxtReadIO(parser.get(), readPiece, nullptr, &unread, nullptr, encoding, options));
    if (parse.attributes.left < 0)
        return refuse(tooManyAttributes); // what was parsed so far looks like a whole document
    if (!parsed) return refuse(parse.firstError);
    if (Int64 budget = 10'000'000 + 20 * std::ssize(text);
        !chargeAttributes(reinterpret_cast<const xmlNode*>(parsed.get()), budget))
        return refuse(u"The entities of the document expand too far.");
    if (!relaxed && !conformsToItsDefinition(parsed.get()))
        return refuse(u"The document does not conform to its definition.");
    adopt(parsed.release());
    if (blanks == Blanks::Drop) dropBlankTexts(m_node);
    if (const std::string declared = declarationOf(text); !declared.empty()) {
        const CString data = declarationInUtf8(declared);
        const XmlNode declaration = createProcessingInstruction(u"xml", data);
        if (xmlNode* const first = m_node->children) xmlAddPrevSibling(first, declaration.m_node);
    }
    return true;
}

bool XmlDocument::load(const TCHAR* path, bool relaxed, CString* reason) {
    std::ifstream file(toNative(path), std::ios::binary);
    std::string text;
    for (char block[16384]; file.read(block, sizeof block).gcount() > 0;) text.append(block, file.gcount());
    if (!file.eof()) {
        if (reason) *reason = u"The file cannot be read.";
        return false;
    }
    return take(text, nullptr, Blanks::Drop, relaxed, reason);
}

bool XmlDocument::parse(const TCHAR* text, CString* reason) {
    if (text && *text == u'\uFEFF') ++text; // a byte-order mark
    return take(utf8(text), "UTF-8", Blanks::Drop, /*relaxed=*/false, reason);
}

CString XmlDocument::text() const {
    return withMemory([this] {
        const Holder<xmlOutputBuffer, xmlOutputBufferClose> buffer(xmlAllocOutputBuffer(nullptr));
        for (xmlNode* node = m_node->children; node; node = node->next) {
            xmlNodeDumpOutput(buffer.get(), m_node->doc, node, 0, 0, nullptr);
            xmlOutputBufferWriteString(buffer.get(), "\r\n");
        }
        return wide(xmlOutputBufferGetContent(buffer.get()));
    });
}

bool XmlDocument::save(const TCHAR* path) const {
    if (refusesAsTooLong(path)) return false;
    FileReplacement file(toNative(path));
    return file.write(utf8(text().GetString())) && file.commit();
}

std::unique_ptr<XmlDocument> XmlDocument::transform(const XmlDocument& styleSheet) const {
    if (m_node->doc->intSubset && holdsEntityReference(m_node)) return nullptr; // it would vanish
    const auto formerLocale = useDecimalPoint();
    xsltSetGenericErrorFunc(nullptr, ignoreMessage);
    // The sheet takes the document over, so it gets a copy.
    Holder<xmlDoc, xmlFreeDoc> sheetTree(xmlCopyDoc(styleSheet.m_node->doc, 1));
    const Holder<xsltStylesheet, xsltFreeStylesheet> sheet(xsltParseStylesheetDoc(sheetTree.get()));
    if (!sheet) return nullptr;
    sheetTree.release();
    // Read again, because elements that were made here have no namespace in the tree.
    XmlDocument source;
    if (!source.take(utf8(text().GetString()), "UTF-8", Blanks::Keep, /*relaxed=*/true, nullptr))
        return nullptr;
    // To a style sheet the declaration is no node.
    if (xmlNode* const first = source.m_node->children;
        first->type == XML_PI_NODE && xmlStrEqual(first->name, bytes("xml")))
        xmlUnlinkNode(first);
    const Holder<xsltTransformContext, xsltFreeTransformContext> context(
        xsltNewTransformContext(sheet.get(), source.m_node->doc));
    const Holder<xsltSecurityPrefs, xsltFreeSecurityPrefs> nothingOutside(xsltNewSecurityPrefs());
    for (const xsltSecurityOption option :
         {XSLT_SECPREF_READ_FILE, XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY,
          XSLT_SECPREF_READ_NETWORK, XSLT_SECPREF_WRITE_NETWORK})
        xsltSetSecurityPrefs(nothingOutside.get(), option, xsltSecurityForbid);
    xsltSetCtxtSecurityPrefs(nothingOutside.get(), context.get());
    const Holder<xmlDoc, xmlFreeDoc> result(
        xsltApplyStylesheetUser(sheet.get(), source.m_node->doc, nullptr, nullptr, nullptr, context.get()));
    xmlChar* written = nullptr;
    int length = 0;
    if (!result || xsltSaveResultToString(&written, &length, result.get(), sheet.get())) return nullptr;
    const XmlText text(written);
    auto document = std::make_unique<XmlDocument>();
    if (!written || !document->take({reinterpret_cast<const char*>(written), std::size_t(length)}, nullptr,
                                    Blanks::Keep, /*relaxed=*/true, nullptr))
        return nullptr;
    return document;
}

} // namespace platform
