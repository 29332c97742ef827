/*
 * Puts the wrapper classes over the platform's XML nodes and documents, which do the parsing,
 * searching and writing. Nodes found by a search leave through one function that picks the wrapper
 * by node type, while lists keep the bare nodes and wrap them on request. The platform's results
 * are turned into error codes, null owners or empty strings here. The free functions at the end
 * work on platform nodes directly, and the last of them combines two of the others.
 */
#include "Bedrock/Exchange/Xml/XMLDocument.h"

using platform::XmlNode;

namespace {

// Copies each attribute and node unchanged and descends into it, so that only the indent setting
// of the output alters the text.
constexpr TCHAR indentingStyleSheet[] =
    uR"(<xsl:stylesheet xmlns:xsl="http://www.w3.org/1999/XSL/Transform" version="1.0">)"
    uR"(<xsl:output method="xml" indent="yes"/>)"
    uR"-(<xsl:template match="@* | node()"><xsl:copy><xsl:apply-templates select="@* | node()"/></xsl:copy></xsl:template>)-"
    uR"(</xsl:stylesheet>)";

Err errOf(bool succeeded) { return succeeded ? Err::Success : Err::Failure; }

Owner<XMLNode> wrap(const XmlNode& node) {
    if (node.type() == XmlNode::Type::Element) return makeOwner<XMLElement>(node);
    if (node.type() == XmlNode::Type::Text) return makeOwner<XMLTextNode>(node);
    return nullptr;
}

} // namespace

// The null test comes first, so a null child gives a failure and is never dereferenced.
Err XMLNode::appendChild(XMLNode* child) { return errOf(child && getNode().append(child->getNode())); }

Owner<XMLNodeList> XMLNode::getChildNodes() const { return makeOwner<XMLNodeList>(getNode().children()); }

OwnerArr<XMLNode> XMLNode::getChildren() const {
    OwnerArr<XMLNode> children;
    // Nodes without a wrapper, such as comments, are left out, so positions here can differ from
    // those in getChildNodes.
    for (const XmlNode& child : getNode().children())
        if (Owner<XMLNode> wrapped = wrap(child)) children.appendOne(std::move(wrapped));
    return children;
}

Owner<XMLNodeList> XMLNode::selectNodes(const AString& xpath) const {
    // The flag separates an invalid expression, which gives null, from a valid one without a
    // match, which gives a list of length 0.
    bool isValid = false;
    std::vector<XmlNode> nodes = getNode().select(xpath, &isValid);
    return isValid ? makeOwner<XMLNodeList>(std::move(nodes)) : nullptr;
}

Owner<XMLNode> XMLNode::selectSingleNode(const AString& xpath) const {
    // Looks at the first match alone: if that is an attribute, the result is null even when an
    // element follows.
    return XMLNodeList(getNode().select(xpath)).getItem(0);
}

Owner<XMLNode> XMLNodeList::getItem(LONG index) const {
    // Null can also mean a node without a wrapper. In a list of an element, a comment and an
    // element, index 1 gives null although the length is 3, so a loop must go by the length.
    return index >= 0 && index < getLength() ? wrap(m_nodes[std::size_t(index)]) : nullptr;
}

void XMLElement::addText(const TCHAR* text) {
    // The text node is made by the element's own document. A null pointer still adds a node, with
    // empty text.
    m_node.append(m_node.ownerDocument().createText(text ? text : u""));
}

AString XMLElement::getAttribute(const TCHAR* name) const {
    CString value;
    // The result is dropped, so a missing attribute and an empty one look alike. The free
    // getAttribute tells them apart.
    m_node.attribute(name, value);
    return value;
}

XMLDocument::XMLDocument() {
    m_document.append(m_document.createProcessingInstruction(u"xml", u"version='1.0' encoding='UTF-8'"));
}

Owner<XMLElement> XMLDocument::createElement(const AString& name) {
    const XmlNode element = m_document.createElement(name);
    return element ? makeOwner<XMLElement>(element) : nullptr;
}

Owner<XMLTextNode> XMLDocument::createTextNode(const AString& text) {
    return makeOwner<XMLTextNode>(m_document.createText(text));
}

Owner<XMLNodeList> XMLDocument::getElementsByTagName(const AString& name) const {
    std::vector<XmlNode> elements =
        m_document.select(u"//*"); // the name must not become part of an expression
    // Compares the full name with its prefix: "a" does not find <p:a>.
    if (name != u"*")
        std::erase_if(elements, [&](const XmlNode& element) { return element.name() != name.astr(); });
    return makeOwner<XMLNodeList>(std::move(elements));
}

Owner<XMLDocument> XMLDocument::format() const {
    platform::XmlDocument styleSheet;
    if (!styleSheet.parse(indentingStyleSheet)) return nullptr;
    const std::unique_ptr<platform::XmlDocument> indented = m_document.transform(styleSheet);
    if (!indented) return nullptr;
    Owner<XMLDocument> result = makeOwner<XMLDocument>();
    // Replaces the declaration that the constructor made. The result now refers to the transformed
    // tree, which therefore outlives `indented`.
    result->m_document = *indented;
    return result;
}

Err XMLDocument::load(const AString& path, bool relaxed, AString* error) {
    CString reason;
    if (m_document.load(path, relaxed, &reason)) return Err::Success;
    // After a success `error` still holds its old content, so it means nothing without the
    // returned code.
    if (error) *error = reason;
    return Err::Failure;
}

Err XMLDocument::loadXML(const AString& text) { return errOf(m_document.parse(text)); }
Err XMLDocument::save(const AString& path) const { return errOf(m_document.save(path)); }

Err getNodeText(const XmlNode& node, AString* text) {
    // The text of an element or a document lies in its children, so these types are refused;
    // attributes and texts pass.
    if (!node || node.type() == XmlNode::Type::Element || node.type() == XmlNode::Type::Document)
        return Err::Failure;
    if (text) *text = node.value();
    return Err::Success;
}

Err getAttribute(const XmlNode& node, const AString& name, AString* value) {
    CString found;
    if (!node.attribute(name, found)) return Err::Failure;
    if (value) *value = found;
    return Err::Success;
}

Err getElement(const XmlNode& parent, const AString& name, XmlNode* element) {
    // This is a copy of the list, so erasing from it takes nothing out of the tree. Only direct
    // children are considered, not deeper ones.
    std::vector<XmlNode> named = parent.children();
    std::erase_if(named, [&](const XmlNode& child) {
        return child.type() != XmlNode::Type::Element || child.name() != name.astr();
    });
    if (named.size() != 1) return Err::Failure;
    if (element) *element = named[0];
    return Err::Success;
}

Err getElementAndText(const XmlNode& parent, const AString& name, XmlNode* element, AString* text) {
    XmlNode found;
    if (failed(getElement(parent, name, &found))) return Err::Failure;
    const std::vector<XmlNode> content = found.children();
    // An element without content fails here and does not count as empty text; so does
    // <a>x<b/></a>, which has two children.
    if (content.size() != 1 || content[0].type() != XmlNode::Type::Text) return Err::Failure;
    // Set only now that the content is known to be one text, for which getNodeText cannot fail.
    if (element) *element = found;
    return getNodeText(content[0], text);
}
