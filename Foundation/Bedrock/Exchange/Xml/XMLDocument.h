// XML documents that can be built, loaded, saved, searched with XPath and re-indented. A wrapper keeps its
// node, and that node's document, alive; copies refer to the same node. A failure is Err::Failure, a null
// owner or an empty string. Loading reads no external entity or definition, and drops text that is only white
// space between elements. A control character that XML cannot hold is stored as U+FFFD. One thread at a time
// uses a document and its nodes.
//
//     XMLDocument document;
//     const Owner<XMLElement> wall = document.createElement("wall");
//     wall->setAttribute(u"height", 3);
//     document.appendChild(wall.get());
//     document.format()->save(path);
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/Err.h"
#include "Platform/Values/Xml.h"

class XMLNodeList;

// Only elements and texts are wrapped: where a node of another type is found, the result is null.
class XMLNode {
public:
    virtual ~XMLNode() = default;
    virtual platform::XmlNode getNode() const = 0;

    AString getNodeName() const { return getNode().name(); }
    // Moves `child` to the end of this node's children. It may come from another document.
    Err appendChild(XMLNode* child);
    Owner<XMLNodeList> getChildNodes() const; // of all types
    OwnerArr<XMLNode> getChildren() const;    // the elements and texts
    Owner<XMLNodeList> selectNodes(const AString& xpath) const;
    Owner<XMLNode> selectSingleNode(const AString& xpath) const;
};

class XMLNodeList {
public:
    explicit XMLNodeList(std::vector<platform::XmlNode> nodes) : m_nodes(std::move(nodes)) {}
    LONG getLength() const { return LONG(m_nodes.size()); }
    Owner<XMLNode> getItem(LONG index) const; // null out of range

private:
    std::vector<platform::XmlNode> m_nodes;
};

class XMLElement final : public XMLNode {
public:
    explicit XMLElement(platform::XmlNode node) : m_node(std::move(node)) {}
    platform::XmlNode getNode() const override { return m_node; }

    void addText(const TCHAR* text);
    AString getAttribute(const TCHAR* name) const;
    // An invalid name is ignored.
    void setAttribute(const TCHAR* name, const TCHAR* value) { m_node.setAttribute(name, value); }
    void setAttribute(const TCHAR* name, int value) { setAttribute(name, AString().assign(value)); }

private:
    platform::XmlNode m_node;
};

class XMLTextNode final : public XMLNode {
public:
    explicit XMLTextNode(platform::XmlNode node) : m_node(std::move(node)) {}
    platform::XmlNode getNode() const override { return m_node; }

private:
    platform::XmlNode m_node;
};

class XMLDocument final : public XMLNode {
public:
    XMLDocument(); // holds only the XML declaration
    platform::XmlNode getNode() const override { return m_document; }

    // The new nodes are not attached yet.
    Owner<XMLElement> createElement(const AString& name);
    Owner<XMLTextNode> createTextNode(const AString& text);
    Owner<XMLNodeList> getElementsByTagName(const AString& name) const; // "*" finds all

    AString getXML() const { return m_document.text(); }
    Owner<XMLDocument> format() const; // returns an indented copy; null if the content refers to entities

    // On failure the content is unchanged. Unless `relaxed`, a file with a DTD of its own must conform to it.
    // `error`, if not null, receives the reason.
    Err load(const AString& path, bool relaxed, AString* error);
    Err loadXML(const AString& text);
    Err save(const AString& path) const; // in UTF-8; a failure leaves an old file as it was

private:
    platform::XmlDocument m_document;
};

// These write their outputs only on success. An output may be null.
Err getNodeText(const platform::XmlNode& node, AString* text);
Err getAttribute(const platform::XmlNode& node, const AString& name, AString* value);
// Succeeds if exactly one child element has the name.
Err getElement(const platform::XmlNode& parent, const AString& name, platform::XmlNode* element);
// The same, and that element must have exactly one child, a text.
Err getElementAndText(const platform::XmlNode& parent, const AString& name, platform::XmlNode* element,
                      AString* text);
