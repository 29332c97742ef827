// Objects that no class definition describes: those of outside components, and those of schemas.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"

using namespace spelled;

namespace {

using ForeignObject = ArchiveTest;

// The component's manager stores this part of an object, while derived classes such as Photo add
// fields that the archive stores itself.
struct Picture : A3PartyObject, Counted {
    BEDROCK_PERSISTENT(Picture, A3PartyObject)
    int m_pixel = 0; // the manager's to store
};
// The entry puts m_pixel into the class description in the file, but the value travels in the
// manager's frame.
BEDROCK_DEFINE_PERSISTENT(Picture) { DD_ENTRY(m_pixel); }

struct Photo : Picture {
    BEDROCK_PERSISTENT(Photo, Picture)
    AString m_caption;
};
BEDROCK_DEFINE_PERSISTENT(Photo) { DD_ENTRY(m_caption); }

// In C++ it still derives from Picture, but its persistent base is AObject, so the program's class
// no longer leads to A3PartyObject.
struct Poster : Picture {
    BEDROCK_PERSISTENT(Poster, AObject) // no longer the component's
};
BEDROCK_DEFINE_PERSISTENT(Poster) {}

struct Album : AObject {
    BEDROCK_PERSISTENT(Album, AObject)
    Arr<Owner<Photo>> m_photos;
};
BEDROCK_DEFINE_PERSISTENT(Album) { DD_ENTRY(m_photos); }

// Stores nothing of a blank picture.
struct PictureManager final : A3Party::ArchiveMgr {
    void storeObject(const void* object, MyArchive& stream) override {
        // A pixel of 7 takes four bytes and a pixel of 0 takes none, which gives the test a frame
        // of length zero.
        if (const int pixel = static_cast<const Picture*>(object)->m_pixel) stream << pixel;
    }
    void* loadObject(const ARuntimeClass* cls, MyArchive& stream) override {
        // The owner frees the picture if reading the pixel throws; relinquish hands it to the
        // caller once that has succeeded.
        Owner<Picture> picture(static_cast<Picture*>(cls->createObject()));
        stream >> picture->m_pixel;
        return picture.relinquish();
    }
} g_pictureManager;

// The caller passes u32(0) for a current file and an empty string for one of version 19, whose
// class descriptions lack this part.
std::string albumClass(const std::string& upgrades) {
    return define(
        {.name = "Album", .fields = {field("m_photos", Object | Owned | Collection)}, .upgrades = upgrades});
}
std::string photoClass(const std::string& upgrades, const char* name = "Photo") {
    // A description contains that of its base, so they are built from the root outwards. Tags
    // count in the order of reading instead: Album 12, Photo 13, Picture 14, A3PartyObject 15.
    const std::string root = define({.name = "A3PartyObject", .tag = 15, .upgrades = upgrades});
    const std::string picture = define({.name = "Picture",
                                        .tag = 14,
                                        .base = root,
                                        .fields = {field("m_pixel", Int)},
                                        .upgrades = upgrades});
    return define({.name = name,
                   .tag = 13,
                   .base = picture,
                   .fields = {field("m_caption", String)},
                   .upgrades = upgrades});
}

TEST_F(ForeignObject, OfAnOutsideComponentIsFramedBehindItsClass) {
    A3Party::ArchiveMgr::setFinder(
        [](const ARuntimeClass*) -> A3Party::ArchiveMgr* { return &g_pictureManager; });
    Album album;
    // The first photo gets a frame with data and the second an empty one.
    for (const int pixel : {7, 0}) {
        album.m_photos.appendOne(makeOwner<Photo>());
        album.m_photos.last()->m_pixel = pixel;
        album.m_photos.last()->m_caption = "c";
    }
    // Each picture is written as its class, the length of its frame and the frame: 4 and 7 for the
    // first, 0 for the second, which names its class by tag 13. The captions follow after both
    // frames.
    const auto bytesWith = [](const char* className) {
        return albumClass(u32(0)) + u32(2) + u32(untagged) + photoClass(u32(0), className) + u32(4) + u32(7) +
               u32(untagged) + u16(13) + u32(0) + wide("c") + wide("c");
    };
    EXPECT_EQ(stored(album), bytesWith("Photo"));

    // In this older layout both classes come first, and each frame is followed directly by the
    // caption of its photo.
    const std::string beforeVersion20 = albumClass("") + u32(2) + u32(untagged) + photoClass("") +
                                        u32(untagged) + u16(13) + u32(4) + u32(7) + wide("c") + u32(0) +
                                        wide("c");
    for (const auto& [bytes, version] : {std::pair(bytesWith("Photo"), 26), std::pair(beforeVersion20, 19)}) {
        const Owner<Album> loaded = TestReader(bytes, version).load<Album>();
        EXPECT_EQ(loaded->m_photos[0]->m_pixel, 7);
        EXPECT_EQ(loaded->m_photos[0]->m_caption, u"c");
        // A picture with an empty frame comes back as null, though its caption is still in the
        // file and has to be read past.
        EXPECT_FALSE(loaded->m_photos[1]);
    }

    // The class is unknown, but the length of the frame and the described fields are enough to
    // skip the object.
    TestReader ofGoneClass(bytesWith("Gone"));
    EXPECT_FALSE(ofGoneClass.load<Album>()->m_photos[0]);
    // Nothing is left in the stream, so the captions of the dropped objects were consumed as well.
    EXPECT_FALSE(ofGoneClass.stream.canDeliver(1));
    // The frame claims far more bytes than the file has, and must be refused before anything
    // relies on that length.
    EXPECT_EQ(TestReader(albumClass(u32(0)) + u32(1) + u32(untagged) + photoClass(u32(0)) + u32(0xFFFFFFF0))
                  .loadFailure(),
              Archive::CorruptData);
}

TEST_F(ForeignObject, IsReadByTheComponentThatItsClassHasLeft) {
    A3Party::ArchiveMgr::setFinder(
        [](const ARuntimeClass*) -> A3Party::ArchiveMgr* { return &g_pictureManager; });
    const std::string component = define({.name = "A3PartyObject", .tag = 13});
    // This file still describes A3PartyObject as the base of Poster, followed by a frame of four
    // bytes with the pixel 7.
    const std::string poster = define({.name = "Poster", .base = component}) + u32(4) + u32(7);
    // The base described in the file decides that the manager reads the object, not the base that
    // the class has now.
    EXPECT_EQ(TestReader(poster).load<Poster>()->m_pixel, 7);
    // The reverse is refused: the program's Picture belongs to the component, but the file
    // describes it without that base.
    EXPECT_EQ(TestReader(define({.name = "Picture"})).loadFailure(), Archive::InvalidDD);
}

struct Blob : AObject, Counted {
    BEDROCK_PERSISTENT(Blob, AObject)
};
BEDROCK_DEFINE_PERSISTENT(Blob) {}

struct Entity : AObject {
    BEDROCK_PERSISTENT(Entity, AObject)
    Owner<Blob> m_blob;
};
BEDROCK_DEFINE_PERSISTENT(Entity) { DD_ENTRY(m_blob); }

// The class and its GUID are global because the hooks below are lambdas without captures.
ARuntimeClass g_schemaClass;
const GUIDvalue g_schemaGuid("12345678-0000-0000-0000-000000000000");

struct SchemaObject : Blob {
    // The hand-made class is returned in place of Blob's, which is how a store can tell this
    // object from a plain Blob.
    const ARuntimeClass* getRuntimeClass_() const override { return &g_schemaClass; }
    Arr<Switches> m_switches;
    Point m_point;
};

TEST_F(ForeignObject, OfASchemaHasItsGuidInThePlaceOfItsClass) {
    // The offsets 8 and 16 are written by hand and must match the layout of SchemaObject: one
    // pointer for the virtual table, then m_switches, then m_point.
    const ADDEntry entries[] = {makeFieldEntry<Arr<Switches>>("switches", 8),
                                makeFieldEntry<Point>("point", 16)};
    ADDTable table;
    table.setEntries(entries, 2);
    ARuntimeClassMemberInit(&g_schemaClass, "Schema", sizeof(SchemaObject), 0, nullptr,
                            Blob::s_GetARunTimeClass, nullptr, &table, nullptr, /*pseudoClass=*/false,
                            /*newDetachedVTable=*/true);
    // The factory and the hooks set below ignore the schema they are handed, so the address of the
    // table can serve as one.
    ARuntimeClassInit(&g_schemaClass, nullptr, nullptr, reinterpret_cast<ESSchema*>(&table));
    ARuntimeClass::setSchemaObjectFactory([](ESSchema*) -> void* { return new SchemaObject; });
    // This class is put together at run time, so its entries are analysed by an explicit call
    // before the first load.
    dictionaryAnalysis().initOneClass(&g_schemaClass, /*hasBase=*/false);
    Archive::SchemaClasses::s_hooks = {
        .blobClass = Blob::s_GetARunTimeClass,
        .guidOf = [](const ESSchema&) { return g_schemaGuid; },
        .findClass = [](const GUIDvalue& guid, const DataAccessTokenBase&) -> const ARuntimeClass* {
            return guid == g_schemaGuid ? &g_schemaClass : nullptr;
        },
        .convertForLoad = [](const ESSchema&, ADocument*) -> std::unique_ptr<Archive::SchemaConversion> {
            return nullptr;
        }};

    // The GUID takes the 16 bytes where a class description would be. Behind it come one switch
    // with id 5, on, and key k, and then the point (1, 2).
    const auto bytesWith = [](const std::string& guid) {
        return define({.name = "Entity", .fields = {field("m_blob", Object | Owned)}}) + u32(untagged) +
               guid + u32(1) + u16(5) + u8(1) + "k" + f64(1) + f64(2);
    };
    const std::string bytes = bytesWith(image(g_schemaGuid.asGUID()));
    const Owner<Entity> entity = TestReader(bytes).load<Entity>();
    // A cast of a reference throws if the object is of another class, so this checks the factory's
    // work too.
    EXPECT_EQ(dynamic_cast<SchemaObject&>(*entity->m_blob).m_switches[0].m_key, 'k');
    EXPECT_EQ(dynamic_cast<SchemaObject&>(*entity->m_blob).m_point.m_y, 2);
    EXPECT_EQ(stored(*entity), bytes);

    // The findClass hook returns null for a GUID that it does not know, and the load then fails
    // with a warning that names the GUID.
    EXPECT_EQ(TestReader(bytesWith(std::string(16, 0))).loadFailure(), Archive::CorruptData);
    EXPECT_TRUE(mentions(reports.warnings, "Missing ESSchema: GUID 00000000-"));
    // A plain Blob has no schema and thus no GUID to be stored by, so the store refuses it.
    entity->m_blob = new Blob;
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { stored(*entity); }), Archive::InvalidDD);
}

} // namespace
