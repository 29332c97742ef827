/*
 * Checks that esCheckAndTranslateValue converts units, refuses bad numbers, long strings and
 * entities of the wrong schema, and unshares on request. Most tests go through checked, which
 * leaves unsharing off. The parameters carry either a pair of units or the GUID of the schema that
 * an entity must have, and they apply to the elements inside arrays and maps.
 */
#include "Bedrock/ExtensibleStorage/ESValueCheck.h"

#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/ExtensibleStorage/Tests/EveryFieldType.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

#include <cfloat>

namespace {

template <class T>
constexpr ESCopierParameters<T> toMillimeters = {DisplayUnitType::DUT_METERS,
                                                 DisplayUnitType::DUT_MILLIMETERS};

// The parameter type depends on the element, so an Arr<XYZ> takes parameters for XYZ. The compiler
// deduces T from the value alone, which is why the parameters can be left out.
template <class T>
T checked(const T& value, const ESCopierParameters<typename ESFieldShape<T>::Value>& parameters = {}) {
    return esCheckAndTranslateValue(value, parameters, /*unshare=*/false);
}

TEST(ESValueCheck, ConvertsEveryCoordinateAndElement) {
    EXPECT_FLOAT_EQ(checked(1.5f, toMillimeters<float>), 1500);
    EXPECT_DOUBLE_EQ(checked(UV(1, 2), toMillimeters<UV>).v(), 2000);
    EXPECT_DOUBLE_EQ(checked(Arr<XYZ>{XYZ(), XYZ(1, 2, 3)}, toMillimeters<XYZ>)[1].z(), 3000);
    // Only the mapped value is converted, from 0.25 to 250; the key stays 4.
    EXPECT_DOUBLE_EQ(checked(vmk::Map<int, double>{{4, 0.25}}, toMillimeters<double>)[4], 250);
    EXPECT_EQ(checked(DBL_MAX), DBL_MAX);
    // Negative zero compares equal to zero, so only the sign bit shows that it was kept.
    EXPECT_TRUE(std::signbit(checked(-0.0)));
}

TEST(ESValueCheck, RefusesWhatIsNotFiniteBeforeOrAfterTheConversion) {
    // The first four values are bad on arrival, while the last three are finite and overflow when
    // multiplied by 1000. FLT_MAX times 1000 would still fit a double, so the check must look at
    // the float result.
    const Refusal refusals[] = {
        refusalOf([] { checked(double(NAN)); }),
        refusalOf([] { checked(-INFINITY); }),
        refusalOf([] { checked(UV(0, NAN)); }),
        refusalOf([] { checked(XYZ(0, 0, INFINITY)); }),
        refusalOf([] { checked(DBL_MAX, toMillimeters<double>); }),
        refusalOf([] { checked(FLT_MAX, toMillimeters<float>); }),
        refusalOf([] { checked(XYZ(0, DBL_MAX, 0), toMillimeters<XYZ>); }),
    };
    for (const Refusal& refusal : refusals)
        EXPECT_EQ(refusal.summary, u"ArgumentException(value): Invalid floating-point value.");
    EXPECT_EQ(refusals[0].id.getFunction(), u"const double __cdecl esCheckAndTranslateValue(const double "
                                            u"&,const struct ESCopierParameters<double> &,bool)");
}

TEST(ESValueCheck, LimitsStringsUnlessADebugModeIsSet) {
    const AString problem = "String is too long; 16777217 exceeds max length of 16mb characters.";
    // 16 times 1024 times 1024 is 16777216, the longest text accepted; one more character is
    // refused.
    AString text(u'x', 16'777'216);
    EXPECT_EQ(checked(text).getLength(), 16'777'216);
    text += u'x';
    EXPECT_EQ(refusalOf([&] { checked(text); }).summary, "ArgumentException(value): " + problem);
    // Map keys obey the same limit, even though the parameters describe only the int values.
    const vmk::Map<AString, int> asKey = {{text, 1}};
    EXPECT_EQ(refusalOf([&] {
                  esCheckAndTranslateValue(asKey, ESCopierParameters<int>(), /*unshare=*/true);
              }).summary,
              "ArgumentException(value): " + problem);

    const ReportRecorder reports;
    // The mode turns the refusal into a warning and lets the full text through, so it must be set
    // after the refusals above.
    DebugModes::DebugModeManager::getInstance().setMode("DontAbortLoadForTooManyExceptions", /*on=*/true);
    EXPECT_EQ(checked(text).getLength(), 16'777'217);
    EXPECT_EQ(reports.warnings, std::vector{problem});
}

TEST(ESValueCheck, RefusesAnEntityOfAnotherSchema) {
    const ESCopierParameters<ESEntity> other = {GUIDvalue(u"00000000-0000-0000-0000-000000000001")};
    EXPECT_EQ(refusalOf([&] { checked(Arr<ESEntity>{ESEntity(), makeTag(1)}, other); }).summary,
              u"ArgumentException(value): Trying to store an Entity of GUID "
              u"7a67a67a-0001-4001-8001-000100010001 into a "
              u"Field of GUID 00000000-0000-0000-0000-000000000001.");
    // An invalid entity passes although a schema is demanded, so the array above is refused for
    // its second element.
    EXPECT_FALSE(checked(ESEntity(), other).isValid());
    EXPECT_TRUE(checked(makeTag(1)).isValid());
}

TEST(ESValueCheck, UnsharesOnRequestAtAnyDepth) {
    const ESEntity entity = entityWithEverySample();
    // The field name is the one that caseOf builds for an array of entities, and element 1 is the
    // second sample tag.
    const auto innerBlock = [](const ESEntity& outer) {
        return outer.get<Arr<ESEntity>>("_1ESEntity")[1].getBlob();
    };
    EXPECT_EQ(checked(entity).getBlob(), entity.getBlob());
    // Comparing the blocks of a nested entity proves that unsharing reaches past the outer entity.
    EXPECT_NE(innerBlock(esCheckAndTranslateValue(entity, {}, /*unshare=*/true)), innerBlock(entity));
}

} // namespace
