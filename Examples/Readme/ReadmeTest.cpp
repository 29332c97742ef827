/*
 * Tries out the functions of the readme: one test saves a wall to memory and loads it back, the
 * other writes a picture and reads its width.
 */
#pragma GCC diagnostic ignored "-Wmissing-declarations" // the examples have no header
#include "ReadmeExamples.h"

#include "Bedrock/Archive/Graph/GenericOwner.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Platform/Files/CMemFile.h"
#include "Testing/FileContent.h"

namespace {

TEST(Readme, TheSavedWallLoads) {
    Wall wall;
    wall.m_height = 2.5;
    CMemFile file;
    save(wall, file);

    // Saving leaves the position at the end of the data, and the load has to start at the header.
    file.SeekToBegin();
    MyArchive stream(&file, MyArchive::load);
    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
    ASSERT_TRUE(archive.LoadHeader(nullptr, 0));
    bool isCorrupted = false;
    GenericOwner root = archive.LoadModel({}, &isCorrupted);
    ASSERT_EQ(root.getClass(), Wall::s_GetARunTimeClass());
    // The class was checked just above, so the cast holds; relinquish passes the object on to the
    // new Owner.
    EXPECT_EQ(Owner<Wall>(static_cast<Wall*>(root.relinquish()))->m_height, 2.5);
}

TEST(Readme, ThePictureIsRead) {
    manageManagers().initAll();
    ARasterImage::initializePictor();
    const AString path = inTestFolder(u"plan.png").GetString();
    ASSERT_TRUE(ARasterImage(30, 20, ImageBitsPerPixel::Bits32, /*compress=*/true)
                    .save(path, ImageFileFormat::Png, ImageFileQuality::Default));
    EXPECT_EQ(widthOf(path), 30);
    ARasterImage::destroyPictor();
    manageManagers().exitAll();
}

} // namespace
