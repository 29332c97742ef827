/*
 * Exercises the XML wrapper from building a document to saving, reloading and searching it, with
 * real files in a test folder. Many of the tests make a round trip: a document is built or parsed,
 * turned into text or a file, and parsed again, so that what is compared has passed through both
 * the writer and the reader. Others pin down limits: which DTD content is read, how long a node
 * lives, how namespaces survive a move, how far entities may expand, and what a failed save leaves
 * on disk.
 */
#include "Bedrock/Exchange/Xml/XMLDocument.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Platform/Files/Paths.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ScarceMemory.h"

#include <gmock/gmock.h>

namespace {

TEST(XMLDocument, IsBuiltIndentedSavedLoadedAndSearched) {
    XMLDocument built;
    const Owner<XMLElement> model = built.createElement("model");
    ASSERT_EQ(built.appendChild(model.get()), Err::Success);
    // Two walls and one door give a repeated and a unique name: further down, getElement must
    // refuse "wall" and getElementAndText must find "door".
    for (const TCHAR* const name : {u"wall", u"wall", u"door"}) {
        const Owner<XMLElement> part = built.createElement(name);
        part->setAttribute(u"height", 3);
        // The blanks make this name invalid, so the call must change nothing. The tag expected in
        // the file closes right after the height.
        part->setAttribute(u"not a name", 1);
        // The é takes two bytes in UTF-8, and < and & must be escaped on output. The same three
        // characters are expected back after the reload.
        part->addText(u"é<&");
        model->appendChild(part.get());
    }
    const AString unformatted = built.getXML();
    ASSERT_EQ(built.format()->save(inTestFolder(u"model.xml")), Err::Success);
    EXPECT_EQ(built.getXML(), unformatted);
    EXPECT_THAT(contentOf(inTestFolder(u"model.xml")), testing::HasSubstr("\n  <door height=\"3\">"));

    XMLDocument loaded;
    ASSERT_EQ(loaded.load(inTestFolder(u"model.xml"), /*relaxed=*/false, nullptr), Err::Success);
    const Owner<XMLNode> root = loaded.selectSingleNode("/model");
    // Indenting put white space between the elements. If loading kept it as texts, getChildren
    // would return more than 3.
    EXPECT_EQ(root->getChildren().size(), 3);
    EXPECT_EQ(loaded.getElementsByTagName("wall")->getLength(), 2);
    // The path does match attributes, but an attribute has no wrapper, so the result is null.
    EXPECT_FALSE(loaded.selectSingleNode("//@height"));
    // An expression that cannot be parsed gives null, not an empty list.
    EXPECT_FALSE(loaded.selectNodes("//["));

    AString text;
    EXPECT_EQ(getElement(root->getNode(), "wall", nullptr), Err::Failure);
    EXPECT_EQ(getElementAndText(root->getNode(), "door", nullptr, &text), Err::Success);
    EXPECT_EQ(text, u"é<&");
}

TEST(XMLDocument, SavesWhatWasDeclaredInAnotherEncodingAsUtf8) {
    XMLDocument document;
    // The text arrives as characters, whatever encoding it declares. If save wrote UTF-8 but left
    // ISO-8859-1 in the declaration, the é would come back as two characters.
    ASSERT_EQ(document.loadXML(u"<?xml version='1.0' encoding='ISO-8859-1'?><p:a xmlns:p='u'>é</p:a>"),
              Err::Success);
    ASSERT_EQ(document.save(inTestFolder(u"a.xml")), Err::Success);
    ASSERT_EQ(document.load(inTestFolder(u"a.xml"), /*relaxed=*/false, nullptr), Err::Success);
    AString text;
    EXPECT_EQ(getElementAndText(document.getNode(), "p:a", nullptr, &text), Err::Success);
    EXPECT_EQ(text, u"é");
}

TEST(XMLDocument, ReadsNoExternalEntityButKeepsToItsOwnDefinition) {
    writeContent(inTestFolder(u"secret"), "<unclosed"); // would fail the load if it were read
    const AString secret = platform::toNative(inTestFolder(u"secret")).c_str();
    XMLDocument document;
    // The entity is declared inside the text but points to the file. The load succeeds with the
    // reference in place and the file unread.
    EXPECT_EQ(
        document.loadXML("<!DOCTYPE a [<!ELEMENT a ANY><!ENTITY e SYSTEM '" + secret + "'>]><a>&e;</a>"),
        Err::Success);
    EXPECT_EQ(document.loadXML("<!DOCTYPE a SYSTEM '" + secret + "'><a/>"), Err::Success);
    // The definition within the text does count: it declares the element as empty, so the text in
    // it makes the load fail.
    EXPECT_EQ(document.loadXML("<!DOCTYPE a [<!ELEMENT a EMPTY>]><a>text</a>"), Err::Failure);
}

TEST(XMLDocument, ANodeOutlivesTheDocumentThatItWasMovedFrom) {
    // Declared outside both scopes, so that at the end it is the last reference to the tree.
    Owner<XMLNode> child;
    {
        XMLDocument target;
        ASSERT_EQ(target.loadXML("<target/>"), Err::Success);
        {
            XMLDocument source;
            ASSERT_EQ(source.loadXML("<a xmlns:p='u'><p:b c='1'><d/></p:b></a>"), Err::Success);
            // Taken before the move, so this wrapper has to follow its node into the other
            // document.
            child = source.selectSingleNode("//d");
            // The path selects p:b, which takes d along. Only the root stays in the source, hence
            // the length of 1 below.
            ASSERT_EQ(target.selectSingleNode("/*")->appendChild(source.selectSingleNode("/a/*").get()),
                      Err::Success);
            EXPECT_EQ(source.getElementsByTagName("*")->getLength(), 1);
        }
        XMLDocument reread;
        ASSERT_EQ(reread.loadXML(target.getXML()), Err::Success);
        // The prefix p was declared on the element left behind. The moved one must bring the
        // declaration along, or the text could not be parsed again with the namespace u.
        EXPECT_TRUE(reread.selectSingleNode("/target/*[namespace-uri()='u'][@c=1]/d"));
    }
    // Both documents are gone by now. The root is that of the tree to which the node was moved.
    EXPECT_EQ(child->selectSingleNode("/*")->getNodeName(), u"target");
}

TEST(XMLDocument, ElementsKeepTheirNamesInADocumentWithAnotherNamespace) {
    XMLDocument source, target;
    ASSERT_EQ(source.loadXML("<plan xmlns='u:plan' xmlns:h='u:house'><room h:id='1' id='2'/></plan>"),
              Err::Success);
    ASSERT_EQ(target.loadXML("<house xmlns='u:house' xmlns:p='u:plan'/>"), Err::Success);
    const Owner<XMLNode> house = target.selectSingleNode("/*");
    // The room has no prefix and belongs to u:plan by default, while the default here is u:house.
    // It must get a default declaration of its own and not turn into p:room, although p stands for
    // the same namespace.
    house->appendChild(source.selectSingleNode("/*/*").get());
    // Created without a namespace, the door takes the one of its new parent, so the output shows
    // no xmlns on it.
    house->appendChild(target.createElement("door").get());
    const Owner<XMLElement> wall = target.createElement("wall");
    wall->setAttribute(u"xmlns", u"u:wall");
    house->appendChild(wall.get());
    EXPECT_EQ(target.getElementsByTagName("room")->getLength(), 1);
    EXPECT_THAT(StringUtil::toUtf8(target.format()->getXML()),
                testing::EndsWith("<house xmlns=\"u:house\" xmlns:p=\"u:plan\">\n"
                                  "  <room xmlns=\"u:plan\" xmlns:h=\"u:house\" h:id=\"1\" id=\"2\"/>\n"
                                  "  <door/>\n"
                                  "  <wall xmlns=\"u:wall\"/>\n</house>\r\n"));
}

TEST(XMLDocument, CharactersThatXmlCannotHoldDoNotSpoilTheText) {
    XMLDocument document, copy;
    const Owner<XMLElement> root = document.createElement("r");
    document.appendChild(root.get());
    // XML 1.0 allows neither U+0001 nor U+FFFF. Written as they are, they would make the second
    // parse fail; each must come back as U+FFFD.
    root->setAttribute(u"a", u"1\u0001");
    root->addText(u"2\uFFFF");
    ASSERT_EQ(copy.loadXML(document.getXML()), Err::Success);
    EXPECT_EQ(copy.selectNodes(u"/r[@a='1\uFFFD' and .='2\uFFFD']")->getLength(), 1);
}

TEST(XMLDocument, NamesIncludeTheirPrefix) {
    XMLDocument document;
    ASSERT_EQ(document.loadXML("<x:r xmlns='u:old' xmlns:x='u:x' x:a='1'/>"), Err::Success);
    const Owner<XMLNode> found = document.selectSingleNode("/x:r");
    ASSERT_TRUE(found);
    auto& root = static_cast<XMLElement&>(*found);
    EXPECT_EQ(root.getAttribute(u"x:a"), u"1");
    // The attribute is found by its full name only, and a missing one reads as an empty string.
    EXPECT_EQ(root.getAttribute(u"a"), u"");
    // The root is in u:x through its prefix, so a new default namespace leaves its name alone, and
    // the text must still parse.
    root.setAttribute(u"xmlns", u"u:new");
    EXPECT_EQ(root.getAttribute(u"xmlns"), u"u:new");
    EXPECT_EQ(XMLDocument().loadXML(document.getXML()), Err::Success);
}

TEST(XMLDocument, EntitiesNeitherExplodeNorVanish) {
    const AString head =
        "<!DOCTYPE r [<!ELEMENT r ANY><!ATTLIST r a CDATA 'd'><!ENTITY e '" + AString(u'x', 50000) + "'>]>";
    AString references;
    for (int i = 0; i < 2000; ++i) references += "&e;";
    XMLDocument document;
    // About 56,000 characters of input would expand to 2,000 times 50,000, which is 100,000,000.
    // One reference in the attribute and one in the content, as in the next load, are accepted.
    EXPECT_EQ(document.loadXML(head + "<r a='" + references + "'/>"), Err::Failure);
    ASSERT_EQ(document.loadXML(head + "<r a='&e;'>&e;</r>"), Err::Success);
    EXPECT_FALSE(document.format());
}

TEST(XMLDocument, ThrowsWithoutMemoryAndKeepsTheSavedFile) {
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    GTEST_SKIP() << "the sanitizer needs the whole address space";
#endif
    XMLDocument document;
    const Owner<XMLElement> root = document.createElement("model");
    document.appendChild(root.get());
    // The large text is made before memory becomes scarce, so that the failure falls into save and
    // not into the preparation.
    root->addText(AString(u'x', 20'000'000));
    writeContent(inTestFolder(u"model.xml"), "old");
    {
        // The scope ends before the file is read back, since reading needs memory too.
        const ScarceMemory scarce(20 << 20);
        EXPECT_THROW(document.save(inTestFolder(u"model.xml")), std::bad_alloc);
        // The loop has no end but the exception, so a failed allocation must surface as one and
        // not as a null element.
        EXPECT_THROW(while (true) document.createElement("wall"), std::bad_alloc);
    }
    EXPECT_EQ(contentOf(inTestFolder(u"model.xml")), "old");
}

TEST(XMLDocument, AFolderIsNoDocument) {
    // The path exists but is a folder. The failure must also be reported when the caller passes no
    // place for the reason.
    EXPECT_EQ(XMLDocument().load("/", /*relaxed=*/false, nullptr), Err::Failure);
}

} // namespace
