/*
 * Checks what the XML reader makes of text, entities, attributes and broken documents, and what
 * the session reads from descriptors written in XML. The reader is expected to return a document
 * in each case, however broken the input, so the tests look at the text and attributes that
 * remain, or just that the call comes back.
 */
#include "Pictor/Session/Xml.h"
#include "Pictor/Session/Session.h"
#include "Pictor/Session/StringBuffer.h"

#include <gtest/gtest.h>

using namespace Pictor;

TEST(Xml, ReadsTextAsItIsMeant) {
    // References without a meaning, such as &none; and &#0;, stay as written. Of two declarations
    // of x the first counts. An element left open still gives its text, while an end tag that does
    // not match ends it.
    const struct {
        const char *document, *text;
    } cases[] = {
        {"<a>x&amp;y&#x41;&#228;&#0;&none;&lt;</a>", "x&yA\xC3\xA4&#0;&none;<"},
        {"<a>ab<b/>cd</a>", "abcd"},
        {"<a>1\r\n2\r3<![CDATA[<&amp;>]]><!-- no --></a>", "1\n2\n3<&amp;>"},
        {"<!DOCTYPE a [<!ENTITY % p '<!ENTITY e \"in&#38;\">'> %p;]><a>&e;</a>", "in&"},
        {"<!DOCTYPE a [<!ENTITY x 'y'> <!ENTITY x 'z'>]><?pi?><a>&x;", "y"},
        {"\xFF\xFE<\0a\0>\0\xE4\0", "\xC3\xA4"},
        {"", ""},
        {"<a>kept</b>lost</a>", "kept"},
    };
    for (const auto& [document, text] : cases) {
        // The UTF-16 document holds zero bytes that would cut it short, so its 10 bytes are given
        // as a length.
        const std::string_view source = document[0] == '\xFF' ? std::string_view(document, 10) : document;
        EXPECT_EQ(xmlParseString(source).root().text, text) << document;
    }
}

TEST(Xml, KnowsDeclaredAttributes) {
    const XmlDocument document = xmlParseString(
        "<!DOCTYPE a [<!ATTLIST a id NMTOKENS #IMPLIED kind (x|y) 'x' note CDATA #FIXED \"n  n\">]>"
        "<a id='  one\n two '/>");
    // In a list of tokens the outer spaces go and each inner run of white space becomes one space.
    // The CDATA value below keeps both of its spaces.
    EXPECT_EQ(*xmlAttribute(document.root(), "id"), "one two");
    // Comes from the declaration, as the tag has no such attribute.
    EXPECT_EQ(*xmlAttribute(document.root(), "kind"), "x");
    EXPECT_EQ(*xmlAttribute(document.root(), "note"), "n  n");
    EXPECT_FALSE(xmlAttribute(document.root(), "other"));
}

TEST(Xml, EndsQuicklyOnHostileDocuments) {
    std::string bomb = "<!DOCTYPE a [<!ENTITY e0 ''>";
    // Each entity names the one before it twice, so e59 asks for 2^59 expansions of an empty text.
    // A limit on the length of the result would never be reached.
    for (int i = 1; i < 60; ++i) {
        const std::string inner = "&e" + std::to_string(i - 1) + ";";
        bomb += "<!ENTITY e" + std::to_string(i) + " '" + inner + inner + "'>";
    }
    xmlParseString(bomb + "]><a>&e59;</a>");
    // Entities that name each other have no value, so the reference stays as text.
    EXPECT_EQ(xmlParseString("<!DOCTYPE a [<!ENTITY b '&c;'><!ENTITY c '&b;'>]><a>&b;</a>").root().text,
              "&b;");
    xmlParseString("<!DOCTYPE a [<!ENTITY % p '%q;'><!ENTITY % q '%p;'>%p;]><a/>");
    xmlParseString("<a>" + std::string(1 << 20, '&'));
    std::string deep;
    // This depth would exhaust the stack if each open element took a nested call.
    for (int i = 0; i < 200'000; ++i) deep += "<a>";
    xmlParseString(deep);
}

TEST(ImageDescriptor, NamesItsComponents) {
    const FileSpecifier none;
    PICTORSession& session = *initializeSession(none, 0);
    const auto descriptor = [](const char16_t* text) {
        return FileSpecifier(StringBuffer(text), FileSpecifier::descriptor);
    };
    const FileSpecifier two = descriptor(
        u"<any><image><component><data><file path='\u00E4&amp;b.tif' frame='2'/></data></component>"
        u"<component><data><file path='b.tif'/></data></component></image></any>");
    FileSpecifier component;
    // Neither 2 nor 0, so both answers below show that the frame is written, with 0 where the file
    // names none.
    unsigned frame = 7;
    EXPECT_EQ(session.countDescriptorComponents(two), 2);
    EXPECT_TRUE(session.getDescriptorComponent(two, 0, component, frame));
    EXPECT_TRUE(component == FileSpecifier(StringBuffer(u"\u00E4&b.tif")));
    EXPECT_EQ(frame, 2u);
    EXPECT_TRUE(session.getDescriptorComponent(two, 1, component, frame));
    EXPECT_EQ(component.path().wide(), u"b.tif");
    EXPECT_EQ(frame, 0u);
    EXPECT_FALSE(session.getDescriptorComponent(two, 2, component, frame));
    // A component that names no file does not count.
    EXPECT_EQ(session.countDescriptorComponents(descriptor(u"<image><component/></image>")), 0);
    EXPECT_EQ(session.countDescriptorComponents(none), 0);
    destroySession();
}
