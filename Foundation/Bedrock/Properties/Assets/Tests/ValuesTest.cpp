/*
 * Pins down what properties do at their edges: creation by type number, equality, assignment, and
 * conversion to colors, dates and matrices. The pairwise test clones one sample, assigns another
 * to the clone and compares the result, so it relies on clone, assign and isEqual together.
 * Samples come from allKinds, which hands over a fresh asset at each call, so a test may consume
 * or alter its own. Warnings are counted by a recorder and exceptions are captured as text by
 * refusalOf.
 */
#include "Bedrock/Geometry/Transforms/Trf.h"
#include "Bedrock/Properties/Assets/Tests/Samples.h"
#include "Testing/Refusal.h"

#include <cmath>
#include <set>

TEST(PropertyFactory, MakesEachTypeOrWarns) {
    // These numbers yield no object and exactly one warning each; the other types in the loop must
    // yield an object and no warning. Below, -2 stands for "nothing made" because the loop never
    // reaches it.
    const std::set unmade = {-1, 0, 13, 17, 18, 19, 21};
    for (int type = -1; type <= 21; ++type) {
        const ReportRecorder reports;
        const Owner<AProperty> made(AProperty::getProperty(PropertyType::Enum(type)));
        EXPECT_EQ(reports.warnings.size(), unmade.count(type));
        EXPECT_EQ(made ? int(made->getType()) : -2, unmade.contains(type) ? -2 : type);
    }
    EXPECT_EQ(AProperty::getTypeName(PropertyType::Float3), u"FloatArray");
    EXPECT_EQ(APropertyInteger().getValue(), -1);
    // The default time is the current one; 0.1 is in days, so the two clock readings may differ by
    // 2.4 hours.
    EXPECT_NEAR(APropertyTime().getValue().m_dt, COleDateTime::GetCurrentTime().m_dt, 0.1);
}

TEST(PropertyValues, CompareAndAssignSafelyAcrossKinds) {
    const Owner<RenderingAsset> kinds = allKinds();
    // Two kinds accept each other's values when their forms match: Enumeration with Integer, and
    // Asset with Properties. Any other kind accepts only its own.
    const auto formOf = [](const AProperty& property) {
        if (property.getType() == PropertyType::Enumeration) return PropertyType::Integer;
        return property.getType() == PropertyType::Asset ? PropertyType::Properties : property.getType();
    };
    for (int i = 0; i < kinds->size(); ++i) {
        for (int j = 0; j < kinds->size(); ++j) {
            const AProperty &a = *kinds->get(i), &b = *kinds->get(j);
            const Owner<AProperty> copy(a.clone());
            EXPECT_EQ(copy->isEqual(b), i == j) << i << ' ' << j;
            copy->assign(b);
            // Assignment between different forms must leave the copy as it was, name included;
            // otherwise the copy takes both name and value from `b`.
            const AProperty& expected = formOf(a) == formOf(b) ? b : a;
            EXPECT_TRUE(expected.isEqual(*copy)) << i << ' ' << j;
            EXPECT_EQ(copy->getName(), expected.getName());
        }
    }
}

TEST(PropertyValues, CanBeAssignedFromAPartOfThemselves) {
    APropertyReference outer(u"outer", new APropertyReference(u"inner", new APropertyInteger(u"n", 4)));
    outer.assign(outer);
    // The source is owned by the value being replaced, so it has to survive until it has been
    // copied. Afterwards `outer` holds n = 4 directly, without `inner` between them.
    outer.assign(*outer.getValue());
    EXPECT_TRUE(outer.getValue()->isEqual(APropertyInteger(u"n", 4)));

    APropertyDistance parent;
    parent.getChild() = new APropertyDistance(u"child", 2, DisplayUnitType::DUT_METERS);
    parent.assign(*parent.getChild());
    EXPECT_EQ(parent.getValue(), 2);
    EXPECT_EQ(parent.getUnit(), DisplayUnitType::DUT_METERS);

    RenderingAsset asset;
    asset.add(allKinds().relinquish());
    asset.assign(*asset.get(0));
    EXPECT_TRUE(asset.isEqual(*allKinds()));
}

TEST(PropertyValues, CompareWithinTheirTolerance) {
    const auto equal = [](double a, double b) {
        return APropertyDouble1(u"", a).isEqual(APropertyDouble1(u"", b));
    };
    // The tolerance of doubles is relative: 5 in 1e10 passes, 2e-5 in 1 does not, and nothing but
    // zero is near zero. Floats do accept 2e-5, and times differ only from somewhere between 0.4
    // and 0.6 seconds.
    EXPECT_TRUE(equal(1e10, 1e10 + 5));
    EXPECT_FALSE(equal(1, 1.00002));
    EXPECT_FALSE(equal(0, 1e-300));
    EXPECT_FALSE(equal(INFINITY, 1));
    EXPECT_TRUE(APropertyFloat(u"", 1).isEqual(APropertyFloat(u"", 1.00002f)));
    EXPECT_TRUE(APropertyTime(u"", 9.0).isEqual(APropertyTime(u"", 9 + 0.4 / 86400)));
    EXPECT_FALSE(APropertyTime(u"", 9.0).isEqual(APropertyTime(u"", 9 + 0.6 / 86400)));
}

TEST(PropertyValues, ReadAsColorDateAndMatrix) {
    APropertyDouble3 three(u"", XYZ(1.5, 0.5, 0.999).asVec3dPtr());
    // Channels are scaled by 255, truncated and cut to their low byte, not clamped: 1.5 gives 382,
    // and 382 - 256 = 126.
    EXPECT_EQ(three.getValueAsColor(), 126u | 127 << 8 | 254 << 16);
    // The fraction .75 is 18:00, which is lost because only year, month and day are stored.
    three.setValueAsDate(44259.75);
    EXPECT_EQ(three.getValueAsDoubles(), (Arr<double>{2021, 3, 4}));
    EXPECT_EQ(three.getValueAsDate().m_dt, 44259);
    three.setValueAsXYZ_({2021, 2, 30});
    EXPECT_EQ(three.getValueAsDate().GetStatus(), COleDateTime::invalid);
    // An invalid date is stored as three times -1, which replaces the 30 February set above.
    three.setValueAsDate(three.getValueAsDate());
    EXPECT_EQ(three.getValueAsDoubles(), (Arr<double>{-1, -1, -1}));

    APropertyDouble4 four(u"", DWORD(0x770000FF));
    // Three numbers do not fit a property of four, so the color stays. Its fourth component reads
    // 1, although the top byte of the DWORD was 0x77.
    four.setValueAsDoubles_({5, 6, 7});
    EXPECT_EQ(four.getValueAsDoubles(), (Arr<double>{1, 0, 0, 1}));

    const APropertyDouble44 matrix(u"", Trf(IdentityTrf));
    // The last diagonal element, index 15, is expected to be 0 rather than 1.
    for (int i = 0; i < 16; ++i) EXPECT_EQ(matrix.getValue()[i], i == 0 || i == 5 || i == 10);
}

// The expected texts contain the parameter names, so a different name in the message fails here.
TEST(PropertyValues, RefuseEnumeratorsWithoutAName) {
    EXPECT_EQ(refusalOf([] { APropertyDistance().setUnit(DisplayUnitType::Enum(-3)); }).summary,
              u"ArgumentOutOfRangeException(unit): Please refer to DisplayUnitType.");
    EXPECT_EQ(refusalOf([] { APropertyList(PropertyType::Enum(13), u""); }).summary,
              u"ArgumentOutOfRangeException(propertyType): Please refer to PropertyType.");
    EXPECT_EQ(refusalOf([] { RenderingAsset(u"", RenderingAssetType::Enum(17)); }).summary,
              u"ArgumentOutOfRangeException(eType): Please refer to RenderingAssetType.");
}
