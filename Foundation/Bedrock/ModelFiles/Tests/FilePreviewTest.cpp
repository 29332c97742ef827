/*
 * Checks that a model's preview image is found, decoded, resized and encoded, and that damaged
 * input yields no bitmap. The fixture holds a preview of 20 by 10 pixels; stored turns an object
 * into archive bytes, saveModel wraps them in a compound file, and shown asks for the preview and
 * reports its size as text. After each test the count of live GDI objects has to be zero, so a
 * leaked bitmap fails the test that caused it.
 */
#include "Bedrock/ModelFiles/FilePreview.h"

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Graph/AArchive.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/ModelFiles/NonelementStreamRevisions.h"
#include "Bedrock/ModelFiles/TopFile.h"
#include "Bedrock/Properties/Assets/AProperties.h"
#include "Bedrock/Raster/ARasterImage.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/CompoundFile.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

namespace {

using namespace std::string_literals;

class Preview : public testing::Test {
    void SetUp() override {
        initializePreview();
        preview.m_pAImage = makeOwner<ARasterImage>(CreateBitmap(20, 10, 1, 32));
    }
    void TearDown() override {
        // The image has to go before the preview code is shut down and the objects are counted.
        preview = {};
        uninitializePreview();
        EXPECT_EQ(platform::liveGdiObjectCount(), 0);
    }

protected:
    static std::string stored(const AObject& root) {
        CFile file(inTestFolder(u"stream"), CFile::modeCreate | CFile::modeWrite);
        MyArchive stream(&file, MyArchive::store);
        AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
        archive.StoreHeader(nullptr, 0);
        archive.StoreModel(&root, {});
        // File and stream are still open when the content is read below, so the archive has to be
        // closed first.
        archive.Close();
        return contentOf(inTestFolder(u"stream"));
    }

    void saveModel(const std::string& bytes, const TCHAR* streamName = u"OstinPreview4.0") const {
        const platform::NamedStream streams[] = {{streamName, bytes}};
        ASSERT_TRUE(platform::writeCompoundFile(model, streams));
    }

    // The size of the bitmap; empty on failure.
    AString shown(const SIZE* size = nullptr, AString* base64 = nullptr) const {
        HBITMAP handle = nullptr;
        const bool isPrepared = prepareFilePreview(model, &handle, size, base64);
        // Success and a handle have to go together: a true result without a bitmap, or a bitmap
        // after a failure, is an error.
        EXPECT_EQ(isPrepared, handle != nullptr);
        BITMAP bitmap;
        return CBitmap(handle).GetBitmap(&bitmap) ? AString().format("%dx%d", bitmap.bmWidth, bitmap.bmHeight)
                                                  : AString();
    }

    const AString model = inTestFolder(u"House.2019.ozn");
    FilePreview preview;
};

TEST_F(Preview, IsReadFromEitherStreamOfACompoundFile) {
    for (const TCHAR* name : {u"OstinPreview4.0", u"OstinPreview"}) {
        saveModel(stored(preview), name);
        EXPECT_EQ(shown(), u"20x10");
    }
    // Asking for 128 by 128 returns the stored size, another size is produced exactly, and a width
    // of zero is refused without touching the text.
    const SIZE usual = {128, 128}, other = {64, 48}, none = {0, 48};
    AString base64 = u"unchanged";
    const ReportRecorder reports;
    EXPECT_EQ(shown(&none, &base64) + base64, u"unchanged");
    EXPECT_EQ(shown(&usual), u"20x10");
    EXPECT_EQ(shown(&other, &base64), u"64x48");
    EXPECT_EQ(base64.left(10), u"iVBORw0KGg"); // a PNG file
}

TEST_F(Preview, IsReadFromTheCompanionFolderOfAFlatModel) {
    NonelementStreamRevisions revisions;
    // Revision 12 in the top file leads to "preview.0012.dat". Until that folder exists the result
    // is empty.
    revisions.setRevision(StreamIdentifier::Preview, FileVersionNumbers(12));
    TopFile top;
    top.setRevisions(revisions);
    CFile file(model, CFile::modeCreate | CFile::modeWrite);
    top.write(&file);
    EXPECT_EQ(shown(), u"");
    FileUtil::createDirectory(inTestFolder(u"House.2019_backup"));
    writeContent(inTestFolder(u"House.2019_backup\\preview.0012.dat"), stored(preview));
    EXPECT_EQ(shown(), u"20x10");
}

TEST_F(Preview, GivesItsStoredBytesInBase64) {
    // The lengths 0, 1, 2 and 6 cover no, two, one and no padding signs. The bytes FB FF BF split
    // into the values 62, 63, 62, 63 and so give "+/+/", the two signs outside letters and digits.
    for (const auto& [bytes, expected] :
         {std::pair{""s, u""}, {"a", u"YQ=="}, {"ab", u"YWI="}, {"abc\xFB\xFF\xBF", u"YWJj+/+/"}}) {
        preview.m_pAImage->getCompressedRawData() = Arr<char>(bytes.data(), int(bytes.size()));
        HBITMAP bitmap = nullptr;
        AString base64;
        EXPECT_TRUE(bitmapFromFilePreview(&preview, &bitmap, &base64));
        EXPECT_EQ(base64, expected);
        // The caller owns the bitmap; left alone, it would be counted in TearDown.
        DeleteObject(bitmap);
    }
}

TEST_F(Preview, AnythingElseIsRefusedWithoutHarm) {
    const ReportRecorder reports;
    EXPECT_EQ(shown(), u"");
    // A readable archive isn't enough: the first has an image as its root instead of a preview,
    // the second a preview without an image.
    for (const std::string& bytes : {stored(*preview.m_pAImage), stored(FilePreview())}) {
        saveModel(bytes);
        EXPECT_EQ(shown(), u"");
    }
    {
        AProperties outermost; // whose destructors would overflow the stack
        std::vector<AProperties*> nested = {&outermost};
        // The parent, nested.back(), is evaluated before the argument adds the child to the
        // vector, so each object goes into the one before it, 150,000 levels deep.
        for (int i = 0; i < 150'000; ++i) nested.back()->add(nested.emplace_back(new AProperties));
        saveModel(stored(outermost));
        // Clears from the innermost outwards, so each object releases a child that is already
        // empty and no deep recursion starts. It has to wait until the nest is stored.
        for (; nested.size() > 0; nested.pop_back()) nested.back()->clear();
        EXPECT_EQ(shown(), u"");
    }
    const std::string whole = stored(preview);
    // The compound file around the bytes is intact, so the damage reaches the archive reader. A
    // cut stream gives nothing; one with a flipped bit gives nothing or a bitmap of the original
    // size, never another size.
    for (std::size_t at = 0; at < whole.size(); ++at) {
        saveModel(whole.substr(0, at));
        EXPECT_EQ(shown(), u"") << at;
        std::string altered = whole;
        altered[at] ^= 0x04;
        saveModel(altered);
        EXPECT_THAT(shown(), testing::AnyOf(u"", u"20x10")) << at;
    }
}

} // namespace
