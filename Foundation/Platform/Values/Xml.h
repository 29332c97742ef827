// XML documents as trees: built, read, searched with XPath, transformed and written. A node is a value that
// refers to its place in the tree and keeps the whole document alive; copies refer to the same place. A
// failed operation returns false or an empty node. Only when memory runs out is std::bad_alloc thrown.
#pragma once

#include "Platform/Base/Text.h"

#include <memory>
#include <vector>

struct _xmlDoc;
struct _xmlNode;

namespace platform {

class XmlDocument;

class XmlNode {
public:
    enum class Type {
        None = 0,
        Element = 1,
        Attribute = 2,
        Text = 3,
        ProcessingInstruction = 7,
        Comment = 8,
        Document = 9
    };

    XmlNode() = default;
    explicit operator bool() const { return m_node; }
    friend bool operator==(const XmlNode& a, const XmlNode& b) { return a.m_node == b.m_node; }

    Type type() const;
    CString name() const;  // "#document" and "#text" for those without one
    CString value() const; // the text of a text node, an attribute or a comment
    std::vector<XmlNode> children() const;

    XmlDocument ownerDocument() const; // of a node that is not empty

    // Moves `child` here, also from another document; the two documents then keep each other alive. Returns
    // false for a node that holds this one, and for a second root element.
    bool append(const XmlNode& child);

    // A name includes its prefix. Here and in `createText`, a character that XML cannot hold becomes U+FFFD.
    bool attribute(const TCHAR* name, CString& value) const;
    void setAttribute(const TCHAR* name, const TCHAR* value);

    // Prefixes are those declared at this node, or for a document at its root element.
    // `isValid`, if given, receives whether the expression could be evaluated to a set of nodes.
    std::vector<XmlNode> select(const TCHAR* xpath, bool* isValid = nullptr) const;

private:
    friend class XmlDocument;
    using Tree = std::shared_ptr<struct XmlTree>;
    XmlNode(Tree tree, _xmlNode* node) : m_tree(std::move(tree)), m_node(node) {}
    std::vector<XmlNode> wrap(const std::vector<_xmlNode*>& nodes) const;

    Tree m_tree;
    _xmlNode* m_node = nullptr;
};

class XmlDocument : public XmlNode {
public:
    XmlDocument(); // without content, not even a declaration

    // Nodes that stand nowhere yet.
    XmlNode createElement(const TCHAR* name);
    XmlNode createText(const TCHAR* text);
    XmlNode createProcessingInstruction(const TCHAR* target, const TCHAR* data);

    // Both replace the content. Entities are not expanded, nothing outside the text is read, and texts that
    // are only white space are dropped, except under xml:space="preserve". A text that holds its whole DTD
    // must conform to it, unless `relaxed`. On failure `reason` receives the cause.
    bool load(const TCHAR* path, bool relaxed = false, CString* reason = nullptr);
    bool parse(const TCHAR* text, CString* reason = nullptr);

    CString text() const;
    bool save(const TCHAR* path) const; // in UTF-8

    // Runs the XSLT style sheet over this document; the result is a new one. It is null on failure, and for a
    // document whose content refers to entities.
    std::unique_ptr<XmlDocument> transform(const XmlDocument& styleSheet) const;

private:
    friend class XmlNode;
    enum class Blanks { Keep, Drop };
    explicit XmlDocument(XmlNode document) : XmlNode(std::move(document)) {}
    void adopt(void* document);
    bool take(const std::string& bytes, const char* encoding, Blanks blanks, bool relaxed, CString* reason);
};

} // namespace platform
