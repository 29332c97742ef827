/*
 * Checks when registered bundles are created, found and filled from the profile. The test bundles
 * count their creations and read one height, so a second creation or a missed read shows up.
 */
#include "Bedrock/Options/Settings/OptionsBundle.h"

#include "Testing/TestInstallation.h"

namespace {

// The number goes into the GUID, so each instance is a type of its own with its own counter.
template <DWORD number> class Bundle : public OptionsBundle {
public:
    static OptionsBundle* create() {
        ++s_created;
        return new Bundle;
    }
    static const Bundle* find() {
        // The temporary only supplies the type; it bypasses create and is not counted.
        return static_cast<Bundle*>(getOptions()->getOptionsBundle(Bundle().getBundleType()));
    }

    static inline int s_created = 0;
    int height = 0;

private:
    OptionsBundleType getBundleType_() const override { return OptionsBundleType(GUID{number, 0, 0, {}}); }
    void readProfileData_() override { height = Options::getProfileInt(u"Stairs", u"Height", 0); }
};

} // namespace

TEST(OptionsBundle, IsCreatedOnceAndReadsAtEachLoad) {
    install();
    const RegisterOptionsBundle none([]() -> OptionsBundle* { return nullptr; });
    const RegisterOptionsBundle first(Bundle<1>::create), again(Bundle<1>::create);
    EXPECT_EQ(Bundle<1>::find(), nullptr);
    loadOptions("[Stairs]\nHeight=1\n");
    EXPECT_EQ(Bundle<1>::find()->height, 1);

    // Registered after a load, it must be created and read at once.
    const RegisterOptionsBundle late(Bundle<2>::create);
    EXPECT_EQ(Bundle<2>::find()->height, 1);

    loadOptions("[Stairs]\nHeight=2\n");
    EXPECT_EQ(std::pair(Bundle<1>::find()->height, Bundle<2>::find()->height), std::pair(2, 2));
    EXPECT_EQ(std::pair(Bundle<1>::s_created, Bundle<2>::s_created), std::pair(1, 1));
    EXPECT_EQ(Bundle<3>::find(), nullptr);
}
