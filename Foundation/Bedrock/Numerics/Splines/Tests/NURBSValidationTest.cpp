#include "Bedrock/Numerics/Splines/NURBSValidation.h"

#include "Bedrock/Interface/PublicFrame.h"
#include "Testing/ReportRecorder.h"

#include <climits>
#include <cmath>
#include <gtest/gtest.h>

namespace {

TEST(NURBSValidation, SaysWhatIsWrongWithKnots) {
    const struct {
        Arr<double> knots;
        int degree, continuity;
        AString reason;
    } cases[] = {{{0, 0, 0, 1, 1, 1}, 2, 5, ""},
                 {{0, 5e-10, 1, 0.9999999995}, 1, 0, ""},
                 {{0, 0, 0, 0, 0.5, 0.5, 1, 1, 1, 1}, 3, 1, ""},
                 {{0, 0, 0, 0, 0.5, 0.5, 1, 1, 1, 1}, 3, 2, "at most degree - 2."},
                 {{0, 0, 0, 0, 1, 1, 1}, 2, 0, "at most degree - 0."},
                 {{0, 0, 0.5, 1, 1, 1}, 2, 0, "start and end"},
                 {{0, 0, 0, 0.5, 1, 1}, 2, 0, "start and end"},
                 {{0, 0, 0, 1, 1, 1, 1}, 2, 0, "start and end"},
                 {{1, 1, 0.5, 0.5}, 1, 0, "increasing order"},
                 {{0, 0, NAN, 1, 1}, 1, 0, "increasing order"},
                 {{0, 0, 1, 1}, INT_MAX, 0, "not enough knots"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        AString message = "left over";
        EXPECT_EQ(NURBSValidation::areKnotsValidForNurbSpline(c.knots, c.degree, c.continuity, /*warn=*/false,
                                                              &message),
                  c.reason.isEmpty());
        EXPECT_TRUE(c.reason.isEmpty() ? message.isEmpty() : message.find(c.reason) >= 0);
    }
    const ReportRecorder reports;
    EXPECT_THROW(NURBSValidation::areKnotsValidForNurbSpline({}, 3, 0, /*warn=*/false, nullptr),
                 ArgumentNullException);
}

TEST(NURBSValidation, JudgesWeights) {
    const struct {
        Arr<double> weights;
        bool rational, notRational;
    } cases[] = {{{1, 0, -1e-10}, true, false}, {{0, 0, 0}, false, true},
                 {{2, 2, 2}, true, true},       {{}, false, true},
                 {{1, -1, 1}, false, false},    {{1, NAN, 1}, false, false},
                 {{1, 1}, false, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        EXPECT_EQ(NURBSValidation::areWeightsValidForNurbSpline(Arr<XYZ>(3), c.weights), c.rational);
        EXPECT_EQ(NURBSValidation::areWeightsValidForNurbSpline(Arr<XYZ>(3), c.weights, /*rational=*/false),
                  c.notRational);
    }
}

template <class Call> AString refusedArgumentOf(const Call& call) {
    try {
        call();
        return "";
    } catch (const ArgumentException& refusal) {
        return refusal.getArgument();
    }
}

TEST(NURBSValidation, TheExceptionNamesTheArgument) {
    const ReportRecorder reports;
    const FunctionId id = THIS_FUNCTION_ID;
    const Arr<double> line = {0, 0, 1, 1}, bent = {0, 0, 1, 2, 2};
    const auto curve = [&](const Arr<double>& knots, int numPoints, const Arr<double>& weights) {
        return refusedArgumentOf([&] {
            NURBSValidation::validate_isValidNurbsCurveData_(
                id, 1, "degree", knots, "knots", Arr<XYZ>(numPoints), "points", weights, "weights");
        });
    };
    EXPECT_EQ(curve(line, 2, {1, 2}), "");
    EXPECT_EQ(curve(line, 2, {0, 2}), "weights");
    EXPECT_EQ(curve(bent, 3, {1, 1, 1}), "knots");

    const auto surface = [&](const Arr<double>& uKnots, const Arr<double>& vKnots, int numPoints) {
        return refusedArgumentOf([&] {
            NURBSValidation::validate_isValidNurbsSurfaceData_(id, 1, "u", 1, "v", uKnots, "uKnots", vKnots,
                                                               "vKnots", Arr<XYZ>(numPoints), "points");
        });
    };
    EXPECT_EQ(surface(line, bent, 6), "");
    EXPECT_EQ(surface(line, {0, 1, 2, 3}, 4), "vKnots");
    Arr<double> many(65538); // 65,536 points each way, whose product is 0 in 32 bits
    for (int i = 0; i < many.size(); ++i) many[i] = std::clamp(i, 1, many.size() - 2);
    EXPECT_EQ(surface(many, many, 0), "points");
}

} // namespace
