/*
 * Checks that objects described by a data dictionary survive the way to JSON and back. Small
 * classes are declared first with the dictionaries that list their fields; the tests then build
 * objects of them, write them with JSON::toJSON() and compare the text or the object read from it.
 * JSON::fromJSON() is used in two forms: one creates an object from the text, the other changes an
 * object that exists already. The helpers textOf() and parsed() swap the quotes so that expected
 * texts stay readable, and ReportRecorder collects the warnings that a test expects or rules out.
 */
#include "Bedrock/Exchange/Objects/JSONReader.h"
#include "Bedrock/Exchange/Objects/JSONTools.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Walks/ObjectSameness.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Exchange/Json/JSONUtil.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

// Counts its own references for RefPtr, so that several owners can share one node. A node can also
// sit in an Owner, as the children of a Tree do, or on the stack.
struct Node : AObject {
    BEDROCK_PERSISTENT(Node, AObject)
    ThreadSafeReferenceCount& getRefCt() const { return m_refCount; }

    RefPtr<Node> m_shared;
    ElementId m_id;
    // Mutable because getRefCt() is const but hands out a reference through which the count
    // changes.
    mutable ThreadSafeReferenceCount m_refCount;
};

// Follows both pointers, so a set with this order can hold no null and no pointer to a destroyed
// node. The id of a node must also stay as it is while the node is in such a set.
struct ById {
    bool operator()(const Node* a, const Node* b) const { return a->m_id < b->m_id; }
};

// Brings together the kinds of field that the tests need: owned children, plain pointers to nodes
// owned elsewhere, a pointer into the middle of another object, a set ordered by its targets and a
// fixed array.
struct Tree : Node {
    BEDROCK_PERSISTENT(Tree, Node)

    AString m_name;
    Node* m_favourite = nullptr;
    ElementId* m_favouriteId = nullptr; // a part of it
    Tree* m_other = nullptr;
    vmk::Map<int, Owner<Node>> m_children;
    Owner<Node> m_cache;
    vmk::Set<Node*, ById> m_marked;
    double m_size[2] = {};
    char m_mark = 0;
};

struct Mark {
    BEDROCK_PERSISTENT_VALUE(Mark)
    int m_place = 0;
    Node* m_node = nullptr;
};
// Looks at the place alone, so a Mark whose node is null can still be sorted, unlike a pointer
// ordered by ById.
struct ByPlace {
    bool operator()(const Mark& a, const Mark& b) const { return a.m_place < b.m_place; }
};

// Holds the same nodes in containers with different orders. m_any compares addresses and tolerates
// a null, m_sorted and the keys of m_pairs are compared through their targets, and m_marks is
// ordered without regard to its pointers.
struct Selection : AObject {
    BEDROCK_PERSISTENT(Selection, AObject)
    Arr<Owner<Node>> m_nodes;
    vmk::Set<Node*> m_any;
    vmk::Set<Node*, ById> m_sorted;
    vmk::Map<Node*, Node*, ById> m_pairs;
    vmk::Set<Mark, ByPlace> m_marks;
};

class ADocument : public AObject {
public:
    BEDROCK_PERSISTENT(ADocument, AObject)
};
struct Element : AObject {
    BEDROCK_PERSISTENT(Element, AObject)
    Element* m_self = nullptr;
    ADocument* m_document = nullptr;
};

struct Sketch : Element {
    BEDROCK_PERSISTENT(Sketch, Element)
    Sketch() {} // leaves its pointers unset
    Element* m_host;
    ADocument* m_source;
};

// First of three classes in a line that each declare an m_width. The fields hide one another in
// C++ but are separate values, so a SteelDoor has three of them.
struct Door : AObject {
    BEDROCK_PERSISTENT(Door, AObject)
    int m_width = 0;
};
struct FireDoor : Door {
    BEDROCK_PERSISTENT(FireDoor, Door)
    int m_width = 0;
};
struct SteelDoor : FireDoor {
    BEDROCK_PERSISTENT(SteelDoor, FireDoor)
    int m_width = 0;
};
struct Handle {
    BEDROCK_PERSISTENT_VALUE(Handle)
    int type = 0;
};
// Has a field with the name of the key that tells the class of an object in the JSON text, and a
// value member with such a field too.
struct Window : AObject {
    BEDROCK_PERSISTENT(Window, AObject)
    AString type;
    Handle m_handle;
};
BEDROCK_DEFINE_PERSISTENT(Handle) { DD_ENTRY(type); }
BEDROCK_DEFINE_PERSISTENT(Window) {
    DD_ENTRY(type);
    DD_ENTRY(m_handle);
}
BEDROCK_DEFINE_PERSISTENT(Door) { DD_ENTRY(m_width); }
BEDROCK_DEFINE_PERSISTENT(FireDoor) { DD_ENTRY(m_width); }
BEDROCK_DEFINE_PERSISTENT(SteelDoor) { DD_ENTRY(m_width); }

BEDROCK_DEFINE_PERSISTENT(Node) {
    DD_ENTRY(m_shared);
    DD_ENTRY(m_id);
    // Listed in the dictionary, yet the expected texts below have no key for it: the count belongs
    // to the pointers in memory and is built anew on reading.
    DD_ENTRY(m_refCount);
    dd.allowMultipleBlobs();
}
BEDROCK_DEFINE_PERSISTENT(Tree) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_favourite);
    // The nonsaved fields of this class are missing from the text that toJSON() writes by default.
    // A reader can still be told to accept them, as the test of m_marked does with its field
    // filter.
    DD_ENTRY(m_favouriteId).nonsaved();
    DD_ENTRY(m_other);
    DD_ENTRY(m_children);
    DD_ENTRY(m_cache).nonsaved();
    DD_ENTRY(m_marked).nonsaved();
    DD_ENTRY(m_size);
    DD_ENTRY(m_mark);
}
BEDROCK_DEFINE_PERSISTENT(Mark) {
    DD_ENTRY(m_place);
    DD_ENTRY(m_node);
}
BEDROCK_DEFINE_PERSISTENT(Selection) {
    DD_ENTRY(m_nodes);
    DD_ENTRY(m_any);
    DD_ENTRY(m_sorted);
    DD_ENTRY(m_pairs);
    DD_ENTRY(m_marks);
}
BEDROCK_DEFINE_PERSISTENT(ADocument) {}
BEDROCK_DEFINE_PERSISTENT(Element) {
    DD_ENTRY(m_self);
    DD_ENTRY(m_document);
}
BEDROCK_DEFINE_PERSISTENT(Sketch) {
    DD_ENTRY(m_host);
    DD_ENTRY(m_source);
}

struct Picture : A3PartyObject {
    BEDROCK_PERSISTENT(Picture, A3PartyObject)
};
struct Album : AObject {
    BEDROCK_PERSISTENT(Album, AObject)
    Owner<Picture> m_picture;
};
BEDROCK_DEFINE_PERSISTENT(Picture) {}
BEDROCK_DEFINE_PERSISTENT(Album) { DD_ENTRY(m_picture); }

namespace {

// Texts here have single quotes and no white space.
std::string textOf(const JSON::Value& json) {
    std::string text = StringUtil::toUtf8(JSON::stringify(json));
    // Blanks inside string values go as well, so names used in these tests must not depend on
    // them.
    std::erase_if(text, [](char c) { return c == ' ' || c == '\n'; });
    std::ranges::replace(text, '"', '\'');
    return text;
}

// Turns all apostrophes into double quotes, so no string value in a test may contain one. A text
// that does not parse fails the test but does not stop it.
JSON::Document parsed(std::string text) {
    std::ranges::replace(text, '\'', '"');
    JSON::Document json;
    EXPECT_EQ(json.parse(text.c_str()), Err::Success) << text;
    return json;
}

// Builds a root with id 1, a shared node with id 2 and a child with id 3 under key 7. Root and
// child share node 2, and m_favourite points to the child, which gives the text both a shared
// owner and a plain reference to write.
Owner<Tree> makeTree() {
    auto tree = makeOwner<Tree>();
    tree->m_name = u"Eiche\U0001F333";
    tree->m_id = ElementId(1);
    tree->m_shared = new Node;
    tree->m_shared->m_id = ElementId(2);
    tree->m_children[7] = makeOwner<Node>();
    tree->m_children[7]->m_id = ElementId(3);
    tree->m_children[7]->m_shared = tree->m_shared;
    tree->m_favourite = tree->m_children[7].get();
    tree->m_size[1] = 0.1;
    // Reads as -1 where char is signed, which is the value in the expected text.
    tree->m_mark = char(0xFF);
    return tree;
}

TEST(JSONObjects, AModelIsWrittenAndReadBack) {
    const ReportRecorder reports;
    const Owner<Tree> tree = makeTree();
    const std::string text = textOf(JSON::toJSON(tree.get()));
    // An object that others refer to carries a number under '&', and {'*':n} stands for it
    // elsewhere. Tree's own fields come before those of Node, so the shared node is written in
    // full inside the child, as 1, and the root's m_shared is just {'*':1}. m_favourite names the
    // child as 2 before the child itself appears, so a reader must resolve references after it has
    // seen the objects.
    EXPECT_EQ(
        text,
        "{'type':'Tree','m_name':'Eiche\U0001F333','m_favourite':{'*':2},'m_other':null,'m_children':[{'"
        "first':7,"
        "'second':{'type':'Node','m_shared':{'type':'Node','m_shared':null,'m_id':2,'&':1},'m_id':3,'&':2}}],"
        "'m_size':[0.0,0.1],'m_mark':-1,'m_shared':{'*':1},'m_id':1}");

    JSON::Document json = parsed(text);
    const Owner<AObject> copy = JSON::fromJSON(json);
    EXPECT_TRUE(areObjectsSame(tree.get(), copy.get(), Tree::s_GetARunTimeClass(), ExactComparison));
    // Root and child must lead to one copied node. Had each got a copy of its own, the count would
    // be 1.
    EXPECT_EQ(static_cast<Tree&>(*copy).m_shared->getRefCt().get(), 2);
    JSON::testRoundTrip(tree.get(), Tree::s_GetARunTimeClass());
    EXPECT_TRUE(reports.warnings.empty());
}

TEST(JSONObjects, FieldsOfOneNameKeepTheirValues) {
    SteelDoor steel;
    steel.Door::m_width = 1;
    steel.FireDoor::m_width = 2;
    steel.m_width = 3;
    JSON::Value json = JSON::toJSON(&steel);
    // A name that a base class uses too is written with its class in front, and the field of the
    // deepest base keeps the plain name. Thus 3 belongs to SteelDoor, 2 to FireDoor and 1 to Door.
    EXPECT_EQ(textOf(json), "{'type':'SteelDoor','SteelDoor::m_width':3,'FireDoor::m_width':2,'m_width':1}");
    const Owner<AObject> copy = JSON::fromJSON(json);
    EXPECT_FALSE(dictionaryAnalysis().isInitialized()) << "and no module could be loaded";
    EXPECT_TRUE(areObjectsSame(&steel, copy.get(), SteelDoor::s_GetARunTimeClass(), ExactComparison));
    // Texts with the plain name repeated must remain readable. Their order tells the fields apart,
    // from the derived class down to the base: 3, 2, 1. Writing the result again gives the
    // qualified names.
    JSON::Document former = parsed("{'type':'SteelDoor','m_width':3,'m_width':2,'m_width':1}");
    EXPECT_EQ(textOf(JSON::toJSON(JSON::fromJSON(former).get())), textOf(json));
    FireDoor fire;
    fire.m_width = 2;
    EXPECT_EQ(textOf(JSON::toJSON(&fire)), "{'type':'FireDoor','FireDoor::m_width':2,'m_width':0}");
}

// The text itself is not compared here. What counts is that "round" and 3 come back although
// 'type' also names the class.
TEST(JSONObjects, AFieldMayBeCalledType) {
    Window window;
    window.type = u"round";
    window.m_handle.type = 3;
    JSON::Document json = parsed(textOf(JSON::toJSON(&window)));
    const Owner<AObject> copy = JSON::fromJSON(json);
    EXPECT_TRUE(areObjectsSame(&window, copy.get(), Window::s_GetARunTimeClass(), ExactComparison));
}

// An object derived from A3PartyObject is written as null, and its loss must be reported by
// exactly one warning.
TEST(JSONObjects, WarnOfTheDataOfAnOutsideComponent) {
    const ReportRecorder reports;
    Album album;
    album.m_picture = makeOwner<Picture>();
    EXPECT_EQ(textOf(JSON::toJSON(&album)), "{'type':'Album','m_picture':null}");
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(JSONObjects, RingsEndAndEndlessChainsAreRefused) {
    const ReportRecorder reports;
    Node root;
    root.m_shared = new Node;
    // The node now owns itself. Its inner m_shared is written as {'*':1} before the '&' that gives
    // the node this number.
    root.m_shared->m_shared = root.m_shared;
    EXPECT_EQ(textOf(JSON::toJSON(&root)),
              "{'type':'Node','m_shared':{'type':'Node','m_shared':{'*':1},'m_id':-1,'&':1},'m_id':-1}");
    // Breaks the ring by hand; otherwise the node would keep its own count above zero and leak.
    root.m_shared->m_shared = nullptr;

    Node* last = &root;
    // Hangs 2000 nodes below the root, one inside the other. The first step also releases the node
    // of the former ring. Writing must end in an exception and not in an exhausted stack.
    for (int i = 0; i < 2000; ++i) last = (last->m_shared = new Node).get();
    EXPECT_THROW(JSON::toJSON(&root), InvalidOperationException);
}

TEST(JSONObjects, APartialTextChangesOnlyWhatItNames) {
    const Owner<Tree> tree = makeTree(), expected = makeTree();
    // Values of the wrong kind leave their field alone: a number for the name, a string for the
    // children, null for the id. In m_size the 4 is taken, 'x' keeps the 0.1 and the 6 lies beyond
    // the two places. The mark wraps to 300 - 256 = 44.
    const std::string text = "{'m_name':5,'m_children':'none','m_size':[4,'x',6],'m_mark':300,'m_id':null}";
    JSON::Document json = parsed(text);
    JSON::fromJSON(tree.get(), json);
    expected->m_size[0] = 4;
    expected->m_mark = 44;
    EXPECT_TRUE(areObjectsSame(tree.get(), expected.get(), Tree::s_GetARunTimeClass(), ExactComparison));
    // Reading must leave the document as it was; it is used again below.
    EXPECT_EQ(textOf(json), text);

    Element element;
    JSON::fromJSON(&element, json);
    // The text says nothing of m_self, yet a null pointer of this kind is set to the object
    // itself. The next lines show that pointers set beforehand are kept.
    EXPECT_EQ(element.m_self, &element);
    Element other;
    ADocument document;
    element.m_self = &other;
    element.m_document = &document;
    JSON::fromJSON(&element, json);
    EXPECT_EQ(element.m_self, &other);
    EXPECT_EQ(element.m_document, &document);

    // Created through its runtime class. The constructor sets neither pointer, but after reading,
    // the Element pointer must lead to the sketch itself and the document pointer must be null.
    const std::unique_ptr<Sketch> sketch(static_cast<Sketch*>(Sketch::s_GetARunTimeClass()->createObject()));
    JSON::fromJSON(sketch.get(), json);
    EXPECT_EQ(sketch->m_host, sketch.get());
    EXPECT_EQ(sketch->m_source, nullptr);
}

TEST(JSONObjects, AnIntegerMayBeWrittenWithAFractionOrAnExponent) {
    // A whole number is accepted however it is written: -1.2e1 is -12. The others must leave the 7
    // in place. 4294967301 is 2^32 + 5, so a careless cast to 32 bits would show up as 5.
    const std::pair<const char*, int> cases[] = {
        {"5.0", 5}, {"-1.2e1", -12}, {"5.5", 7}, {"4294967301.0", 7}, {"1e300", 7}};
    for (const auto& [number, expected] : cases) {
        Tree tree;
        tree.m_id = ElementId(7);
        tree.m_mark = 7;
        JSON::Document json = parsed(std::string("{'m_id':") + number + ",'m_mark':" + number + "}");
        JSON::fromJSON(&tree, json);
        EXPECT_EQ(tree.m_id, ElementId(expected)) << number;
        EXPECT_EQ(tree.m_mark, expected) << number;
    }
}

TEST(JSONObjects, NoPointerLeadsToAReplacedObject) {
    // The first text replaces the child under key 7. The second removes it and then fails on an
    // unknown class, so the pointers must be cleared even when reading throws. The third leaves
    // the children alone.
    const std::pair<const char*, bool> cases[] = {
        {"{'m_children':[{'first':7,'second':{'type':'Node'}}]}", true},
        {"{'m_children':[],'m_shared':{'type':'Shrub'}}", true},
        {"{'m_name':'Ulme','m_shared':null}", false}};
    for (const auto& [text, isReplaced] : cases) {
        const Owner<Tree> tree = makeTree();
        // The set orders by what its pointers lead to, so a leftover pointer to the destroyed
        // child would be followed at the next comparison. The root stays in the set in all cases,
        // hence the size of 1 after a replacement.
        tree->m_marked.insert(tree->m_favourite);
        tree->m_marked.insert(tree.get());
        Node* const former = tree->m_favourite;
        // Points into the child and not to its start, so comparing the addresses of whole objects
        // would not find it.
        tree->m_favouriteId = &former->m_id;
        JSON::Document json = parsed(text);
        try {
            JSON::fromJSON(tree.get(), json);
        } catch (const InvalidOperationException&) {}
        EXPECT_EQ(tree->m_favourite, isReplaced ? nullptr : former) << text;
        // The address of former->m_id is formed just in the case where the child is still alive.
        EXPECT_EQ(tree->m_favouriteId, isReplaced ? nullptr : &former->m_id) << text;
        EXPECT_EQ(tree->m_marked.size(), isReplaced ? 1 : 2) << text;
    }
}

TEST(JSONObjects, PointersToAReplacedObjectStayWhileOthersShareIt) {
    // In the first case the child under key 7 still shares the node, in the second the catalogue
    // does. In the third nobody is left and the part goes. In the last a ring keeps both nodes
    // alive though nothing outside leads to them, and the pointers must be cleared all the same.
    const struct {
        const char* text;
        bool isInCatalogue = false, isRing = false, isGone = false;
    } cases[] = {{.text = "{'m_shared':null}"},
                 {.text = "{'m_shared':null,'m_children':[]}", .isInCatalogue = true},
                 {.text = "{'m_shared':null,'m_children':[]}", .isGone = true},
                 {.text = "{'m_shared':null,'m_children':[]}", .isRing = true, .isGone = true}};
    for (const auto& test : cases) {
        const Owner<Tree> tree = makeTree();
        const RefPtr<Node> catalogue = test.isInCatalogue ? tree->m_shared : nullptr;
        // Moves m_favourite from the child to a new part that hangs below the shared node, so its
        // life depends on the owners of that node.
        Node* const part = tree->m_favourite = (tree->m_shared->m_shared = new Node).get();
        tree->m_favouriteId = &part->m_id;
        if (test.isRing) part->m_shared = tree->m_shared;
        JSON::Document json = parsed(test.text);
        JSON::fromJSON(tree.get(), json);
        EXPECT_EQ(tree->m_favourite, test.isGone ? nullptr : part) << &test - cases;
        EXPECT_EQ(tree->m_favouriteId, test.isGone ? nullptr : &part->m_id) << &test - cases;
        // Frees the ring. The member is emptied first and the last reference dies with the local
        // variable; a plain assignment of null could destroy the part while its own member is
        // being assigned.
        if (test.isRing) const RefPtr<Node> end = std::exchange(part->m_shared, nullptr);
    }
}

TEST(JSONObjects, ASetOrderedByItsTargetsHoldsNoneThatIsMissing) {
    const ReportRecorder reports;
    // The set names node 1, which exists, and 9, which does not; ById could not compare a null, so
    // one entry is left. When the unknown class makes reading throw, the set must be empty.
    for (const bool isRefused : {false, true}) {
        Tree tree;
        JSON::Document json =
            parsed("{'m_children':[{'first':1,'second':{'type':'Node','&':1}}],'m_marked':[{'*':1},{'*':9}"
                   "],'m_shared':" +
                   std::string(isRefused ? "{'type':'Shrub'}}" : "null}"));
        try {
            // The filter accepts all fields, since m_marked is nonsaved and would otherwise be
            // passed over.
            JSON::fromJSON(&tree, json, nullptr, JSON::defaultElementIdReader,
                           [](const Reflection::Field&) { return true; });
        } catch (const InvalidOperationException&) {}
        EXPECT_EQ(tree.m_marked.size(), isRefused ? 0u : 1u);
    }
}

TEST(JSONObjects, ASetWithAnOrderOfItsOwnComesBackWithoutWhatLiesOutside) {
    Node outside[2];
    Selection selection;
    selection.m_nodes.appendOne(makeOwner<Node>());
    Node* const inside = selection.m_nodes[0].get();
    int id = 0;
    for (Node* node : {&outside[0], &outside[1], inside}) {
        // The id must be set before the node is inserted, because m_sorted and m_pairs order by
        // it.
        node->m_id = ElementId(++id);
        selection.m_any.insert(node);
        selection.m_sorted.insert(node);
        selection.m_pairs[node] = &outside[0];
        selection.m_marks.insert({id, node});
    }
    // Leaves one outside node in m_any. Two would both come back as null and so be the same key
    // twice.
    selection.m_any.erase(&outside[1]);
    JSON::Value json = JSON::toJSON(&selection);
    const Owner<AObject> object = JSON::fromJSON(json);
    const auto& copy = static_cast<const Selection&>(*object);
    Node* const copied = copy.m_nodes[0].get();
    // The outside node has become null, which an order by address can hold. Sets and maps ordered
    // by ById lose such entries instead, and the marks keep all three places.
    EXPECT_TRUE(copy.m_any == vmk::Set<Node*>({nullptr, copied}));
    ASSERT_EQ(copy.m_sorted.size(), 1u);
    EXPECT_EQ(*copy.m_sorted.begin(), copied);
    ASSERT_EQ(copy.m_pairs.size(), 1u);
    EXPECT_EQ(copy.m_pairs.begin()->first, copied);
    EXPECT_EQ(copy.m_marks.size(), 3u);
}

TEST(JSONObjects, HostileReferencesStayUnresolved) {
    const std::string child = "{'first':1,'second':{'type':'Node','&':1}}";
    // In turn: an unknown number, a number given as a string, an object where a reference belongs,
    // a target of the wrong class, a shared pointer and then a second owner for a child that has
    // its owner already, and last, references to a child dropped because its key 1 is taken. All
    // must end in null and a warning.
    const std::string cases[] = {"'m_favourite':{'*':9}",
                                 "'m_favourite':{'*':'1'}",
                                 "'m_favourite':{'type':'Node'}",
                                 "'m_other':{'*':1},'m_children':[" + child + "]",
                                 "'m_shared':{'*':1},'m_children':[" + child + "]",
                                 "'m_children':[" + child + ",{'first':2,'second':{'*':1}}]",
                                 "'m_favourite':{'*':1},'m_children':[{'first':1}," + child + "]",
                                 "'m_favourite':{'*':1},'m_children':[{'first':1}," + child +
                                     ",{'first':1,'second':{'type':'Tree','m_favourite':{'*':1}}}]"};
    for (const std::string& members : cases) {
        SCOPED_TRACE(members);
        const ReportRecorder reports;
        Tree tree;
        JSON::Document json = parsed("{" + members + "}");
        JSON::fromJSON(&tree, json);
        EXPECT_TRUE(!tree.m_favourite && !tree.m_other && !tree.m_shared);
        EXPECT_FALSE(reports.warnings.empty());
    }
    const ReportRecorder reports;
    // "Shrub" is no known class, and "Element" is known but is not a Node. Both refuse the whole
    // text with an exception, not just a warning.
    for (const char* type : {"Shrub", "Element"}) {
        JSON::Document json = parsed(std::string("{'type':'Tree','m_shared':{'type':'") + type + "'}}");
        EXPECT_THROW(JSON::fromJSON(json), InvalidOperationException);
    }
}

TEST(JSONObjects, ARepeatedKeyIsDroppedWithAWarning) {
    const ReportRecorder reports;
    Tree tree;
    // The first entry with key 7 wins, so the id is 1. The reference to 3 must still find the
    // child under key 8, which comes after the dropped one.
    JSON::Document json =
        parsed("{'m_favourite':{'*':3},'m_children':[{'first':7,'second':{'type':'Node','m_id':1}},"
               "{'first':7,'second':{'type':'Node','m_id':2}},{'first':8,'second':{'type':'Node','&':3}}]}");
    JSON::fromJSON(&tree, json);
    ASSERT_EQ(tree.m_children.size(), 2u);
    EXPECT_EQ(tree.m_children[7]->m_id, ElementId(1));
    EXPECT_EQ(tree.m_favourite, tree.m_children[8].get());
    EXPECT_EQ(reports.warnings,
              std::vector<AString>{u"Container m_children was found to contain duplicate entries!"});
}

TEST(JSONObjects, EachElementIdIsVisitedOnce) {
    const Owner<Tree> tree = makeTree();
    JSON::Value json = JSON::toJSON(tree.get());
    // The callback below calls GetInt(), so the visitor has to hand over 1.0 as a whole number.
    json["m_id"] = 1.0; // as other programs may write it
    // Node is the declared type, but the 'type' in the text leads to the fields of Tree and so to
    // the children. The shared node is written in full once and else as a reference, so its id
    // goes from 2 to 12 and not to 22.
    JSON::visitElementIds(json, Reflection::Type(Node::s_GetARunTimeClass()),
                          [](JSON::Value& id) { id = id.GetInt() + 10; });
    for (Node* node : {static_cast<Node*>(tree.get()), tree->m_shared.get(), tree->m_favourite})
        node->m_id = ElementId(node->m_id.asInteger() + 10);
    EXPECT_EQ(textOf(json), textOf(JSON::toJSON(tree.get())));
}

} // namespace
