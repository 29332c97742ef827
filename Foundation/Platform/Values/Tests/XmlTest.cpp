/*
 * Exercises the XML classes through files and strings: building and saving trees, parsing, XPath,
 * validation, limits on costly input, and style sheets. Most tests compare the exact text of a
 * document, which ends each top-level node with "\r\n". Two tests change settings of the whole
 * process, the blank handling of libxml2 and the numeric locale, to show that results do not
 * depend on them.
 */
#include "Platform/Values/Xml.h"

#include "Platform/Base/Utf8.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

#include <algorithm>
#include <clocale>
#include <cstdio>
#include <libxml/parser.h>

using platform::XmlDocument;
using platform::XmlNode;

TEST(Xml, WhatIsBuiltIsReadBackTheSame) {
    const CString path = inTestFolder(u"built.xml");
    {
        XmlDocument document;
        EXPECT_TRUE(
            document.append(document.createProcessingInstruction(u"xml", u"version='1.0' encoding='UTF-8'")));
        XmlNode root = document.createElement(u"Call");
        // Holds characters that markup must escape, and one that takes two UTF-16 units.
        root.setAttribute(u"Name", u"Arr<int>::\"operator&&\" \U0001F3E0");
        EXPECT_TRUE(root.append(document.createText(u"a < b")));
        EXPECT_TRUE(root.append(document.createText(u"c")));
        EXPECT_EQ(root.children().size(), 2u) << "neighbouring texts stay apart";
        EXPECT_TRUE(document.append(root));
        EXPECT_TRUE(document.save(path));
    }
    XmlDocument document;
    ASSERT_TRUE(document.load(path));
    ASSERT_EQ(document.children().size(), 2u);
    EXPECT_EQ(document.children()[0].type(), XmlNode::Type::ProcessingInstruction);
    EXPECT_EQ(document.children()[0].value(), u"version='1.0' encoding='UTF-8'");
    const XmlNode root = document.children()[1];
    // Drops the document's own hold on the tree. `root` shares the tree, so it has to stay
    // readable.
    document = XmlDocument();
    CString name;
    EXPECT_TRUE(root.attribute(u"Name", name)) << "a node keeps its document";
    EXPECT_EQ(name, u"Arr<int>::\"operator&&\" \U0001F3E0");
    // In the file nothing separates the two texts, so they come back as one node.
    EXPECT_EQ(root.children()[0].value(), u"a < bc");
    EXPECT_FALSE(root.attribute(u"name", name));
}

TEST(Xml, RefusesWhatMakesNoTree) {
    XmlDocument document, other;
    XmlNode root = document.createElement(u"a"), inner = document.createElement(u"b");
    EXPECT_FALSE(document.createElement(u"a b"));
    EXPECT_TRUE(document.append(root) && root.append(inner));
    // `inner` already stands below `root`, so this would close a circle. `append` finds it by
    // walking up the parents.
    EXPECT_FALSE(inner.append(root));
    EXPECT_FALSE(inner.append(inner));
    EXPECT_FALSE(document.append(document.createElement(u"c")));
    // This pair never enters a document. When `other` is destroyed, its tree must free "e" as part
    // of "d" and not a second time by itself.
    XmlNode nowhere = other.createElement(u"d");
    EXPECT_TRUE(nowhere.append(other.createElement(u"e")));
    EXPECT_EQ(document.text(), u"<a><b/></a>\r\n");
    CString reason;
    EXPECT_FALSE(document.parse(u"<a>\n<b></a><c d=1/>", &reason));
    EXPECT_EQ(reason.Find(u"Line 2: Opening and ending tag mismatch"), 0) << "the first error, not the last";
    // A failed parse leaves the former tree in place, because the new one is adopted after the
    // last check.
    EXPECT_EQ(document.text(), u"<a><b/></a>\r\n");
}

TEST(Xml, KeepsTheDeclarationOfEachEncoding) {
    const CString text = u"<?xml version='1.0' encoding='UTF-8'?>\r\n<a b=\"\u00FC\"/>\r\n";
    const std::string narrow = platform::utf8(text.GetString());
    // As bytes this is UTF-16 although its declaration says UTF-8, so reading has to follow the
    // byte-order mark.
    const std::u16string marked = u"\uFEFF" + std::u16string(text.GetString());
    XmlDocument document;
    for (const std::string& content :
         {narrow, "\xEF\xBB\xBF" + narrow,
          std::string(reinterpret_cast<const char*>(marked.data()), 2 * marked.size())}) {
        writeContent(inTestFolder(u"declared.xml"), content);
        ASSERT_TRUE(document.load(inTestFolder(u"declared.xml")));
        EXPECT_EQ(document.text(), text);
    }
    ASSERT_TRUE(document.parse(marked.c_str()));
    EXPECT_EQ(document.text(), text);
}

TEST(Xml, SelectsByXPath) {
    XmlDocument document;
    ASSERT_TRUE(document.parse(u"<a><b n='1'/><b n='2'><c/></b></a>"));
    EXPECT_EQ(document.select(u"//b[@n='2']/c").size(), 1u);
    // A relative path starts at the node it is called on, here <a>.
    EXPECT_EQ(document.children()[0].select(u"b").size(), 2u);
    EXPECT_EQ(document.select(u"//b/@n")[1].type(), XmlNode::Type::Attribute);
    // A malformed path gives an empty list, just like one that finds nothing.
    EXPECT_TRUE(document.select(u"//[").empty());
}

TEST(Xml, HoldsAFileToTheStructureItDeclaresAndExpandsNothing) {
    const CString path = inTestFolder(u"declared.xml");
    XmlDocument document;
    // <a> is declared empty but has a child: refused by default, accepted when `relaxed` is true.
    writeContent(path, "<!DOCTYPE a [<!ELEMENT a EMPTY>]><a><b/></a>");
    EXPECT_FALSE(document.load(path));
    EXPECT_TRUE(document.load(path, true));
    writeContent(path, "<a><b/></a>");
    EXPECT_TRUE(document.load(path));
    // The entity names a file outside the document. Loading succeeds, but the content of that file
    // must not turn up in the text.
    writeContent(path, "<!DOCTYPE a [<!ENTITY x SYSTEM 'file:///etc/passwd'>]><a>&x;</a>");
    EXPECT_TRUE(document.load(path, true));
    EXPECT_EQ(document.text().Find(u"root:"), -1);
    EXPECT_FALSE(document.load(u"C:\\no\\such.xml"));
}

TEST(Xml, RefusesSmallFilesThatWouldTakeMinutes) {
    // The running number makes each name different, since a repeated attribute name would be an
    // error of its own.
    const auto repeated = [](int count, const char* before, const char* after) {
        std::string text;
        for (int i = 0; i < count; ++i) text += before + std::to_string(i) + after;
        return text;
    };
    // Puts a zero byte after each character, which gives little-endian UTF-16 for ASCII text only.
    const auto inUtf16 = [](const std::string& text) {
        std::string wide = "\xFF\xFE";
        for (const char c : text) (wide += c) += '\0';
        return wide;
    };
    // Each short <b/> receives all the default attributes, so a small file asks for `defaults`
    // times `elements` of them.
    const auto withDefaults = [&](int defaults, int elements) {
        return "<!DOCTYPE a [<!ELEMENT a (#PCDATA|b)*><!ELEMENT b EMPTY><!ATTLIST b " +
               repeated(defaults, " c", " CDATA 'd'") + ">]><a>" + repeated(elements, "<b/>", "") + "</a>";
    };
    const struct {
        const char* name;
        std::string content;
        // Rows that leave this out are expected to be refused.
        bool isRead = false;
    } cases[] = {
        {"structure", "<!DOCTYPE a [<!ELEMENT a (b" + repeated(3000, "?,b", "") + "?)>]><a/>"},
        {"attributes", "<a" + repeated(100'000, " b", "=''") + "/>"},
        {"defaults", withDefaults(5000, 100'000)},
        {"quotes in a comment", inUtf16("<a><!--" + repeated(50'000, " '", "'") + "--></a>"), true},
        {"many attributes", "<a" + repeated(5000, " b", "=''") + "/>", true},
        {"many defaults", withDefaults(20, 10'000), true},
        {"mixed content", "<!DOCTYPE a [<!ELEMENT a (#PCDATA" + repeated(3000, "|b", "") + ")*>]><a/>", true},
        {"a long tag behind a text of 11 MB",
         "<a>" + std::string(11'000'000, 'x') + "<b c='" + std::string(600, 'x') + "'/></a>", true},
    };
    for (const auto& test : cases) {
        const CString path = inTestFolder(u"costly.xml");
        writeContent(path, test.content);
        XmlDocument document;
        // No time is measured. A limit that stopped working shows as a wrong result or as a very
        // slow run.
        EXPECT_EQ(document.load(path), test.isRead) << test.name;
    }
}

TEST(Xml, AStyleSheetIndents) {
    xmlKeepBlanksDefault(0); // as programs call it that indent files by themselves
    XmlDocument document, sheet;
    ASSERT_TRUE(document.parse(u"<?xml version='1.0'?><a><b/></a>"));
    ASSERT_TRUE(sheet.parse(
        u"<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>"
        u"<xsl:output method='xml' indent='yes'/><xsl:template match='@* | node()'><xsl:copy>"
        u"<xsl:apply-templates select='@* | node()'/></xsl:copy></xsl:template></xsl:stylesheet>"));
    const auto indented = document.transform(sheet);
    ASSERT_TRUE(indented);
    // The plain "\n" come from the style sheet's indenting, the "\r\n" from `text()`. Dropping
    // blank texts when the result is read again would lose the indent.
    EXPECT_EQ(indented->text(), u"<?xml version=\"1.0\"?>\r\n<a>\n  <b/>\n</a>\r\n");
    EXPECT_EQ(document.text(), u"<?xml version='1.0'?>\r\n<a><b/></a>\r\n");
    // An ordinary document is no style sheet, so there is no result.
    EXPECT_FALSE(document.transform(document));
}

TEST(Xml, NumbersHaveAPointInEveryLocale) {
    // The machine may have no such locale, so this one is made of the system's neutral one.
    std::string numbers = contentOf(u"/usr/lib/locale/C.utf8/LC_NUMERIC");
    // Swaps one byte for another, so the length of the file and the positions in it stay the same.
    std::ranges::replace(numbers, '.', ',');
    const CString folder = inTestFolder(u"comma");
    std::filesystem::create_directory(platform::toNative(folder));
    writeContent(folder + u"\\LC_NUMERIC", numbers);
    // Has to be set before `setlocale`, which then looks for the locale "comma" in this folder.
    setenv("LOCPATH", platform::toNative(GetTempPathW()).c_str(), 1);
    if (!std::setlocale(LC_NUMERIC, "comma")) GTEST_SKIP() << "the system keeps its locales in another form";
    unsetenv("LOCPATH"); // the C library loses memory with it

    XmlDocument document, sheet;
    ASSERT_TRUE(document.parse(u"<wall height='2.5'/>"));
    // Makes XPath turn 2.5 into text. With the comma of the locale it would be "2,5" and match
    // nothing.
    EXPECT_EQ(document.select(u"/wall[@height = string(5 div 2)]").size(), 1u);
    ASSERT_TRUE(sheet.parse(
        u"<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'><xsl:template "
        u"match='wall'><half><xsl:value-of select='@height div 2'/></half></xsl:template></xsl:stylesheet>"));
    EXPECT_EQ(document.transform(sheet)->children().back().children()[0].value(), u"1.25");
    char text[8];
    // `snprintf` follows the locale in force, so a comma here shows that `select` and `transform`
    // have put it back.
    std::snprintf(text, sizeof text, "%.1f", 2.5);
    EXPECT_STREQ(text, "2,5") << "the program's own locale is in force again";
}
