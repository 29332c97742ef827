/*
 * Checks quaternions, compact isometric transforms and the interpolation between two transforms.
 * Motions are converted there and back, or blended, and compared with a transform built directly
 * by the helpers in Transforms.h. Input without a usable answer must give a particular error and,
 * where it matters, a known output.
 */
#include "Bedrock/Geometry/Transforms/Quaternion.h"
#include "Bedrock/Geometry/Transforms/Tests/Transforms.h"
#include "Bedrock/Geometry/Transforms/TrfInterpolation.h"
#include "Bedrock/Geometry/Transforms/TrfIsometric.h"
#include "Testing/ReportRecorder.h"

namespace {

constexpr XYZ Z = XYZ::basisZ();

TEST(Quaternion, ConvertsMatricesOfAllQuadrantsAndBack) {
    RandomValues random;
    // Steps of 30 degrees include no turn and the half turn, where the matrix is symmetric and the
    // difference from its transpose cannot show the axis.
    for (double angle = 0; angle < TwoPi; angle += Pi / 6) {
        const Trf trf = rotation(random.direction(), angle);
        const Quaternion q(trf);
        EXPECT_EQ(Trf(q.getX(), q.getY(), q.getZ(), nullptr), trf);
        Trf inverse;
        ASSERT_EQ(q.getInverse().getTrf(&inverse, /*checkUnit=*/true), Err::Success);
        EXPECT_TRUE((inverse * trf).isIdentity(1e-12));
    }
}

TEST(Quaternion, RefusesWhatIsNoRotation) {
    const ReportRecorder reports;
    EXPECT_TRUE(Quaternion(scaling(2, 2, 2)).isZero());
    EXPECT_TRUE(Quaternion(1, XYZ()).isZero());
    // The squared norm is 1 + 1.5e-9, which is outside the 1e-9 of checkUnit but inside the 2e-9
    // of isUnit.
    const Quaternion nearlyUnit(std::sqrt(1 + 1.5e-9), 0, 0, 0);
    Trf trf;
    EXPECT_TRUE(nearlyUnit.isUnit());
    EXPECT_EQ(nearlyUnit.getTrf(&trf, /*checkUnit=*/true), Err::InvalidInput);
    EXPECT_TRUE(trf.isNull(0));
}

TEST(TrfIsometric, KeepsRigidAndMirroredMotions) {
    RandomValues random;
    for (int run = 0; run < 200; ++run) {
        const int sign = run % 2 ? -1 : 1;
        // Runs 0 and 1 use the identity, plain and mirrored; later runs use random motions,
        // mirrored in the odd ones.
        const Trf motion = (run < 2 ? Trf(IdentityTrf) : randomMotion(random)) * scaling(sign, 1, 1);
        TrfIsometric compact;
        ASSERT_EQ(compact.assignFromTrf(motion), Err::Success);
        EXPECT_EQ(compact.det(), sign);
        Trf restored;
        compact.convertToTrf(&restored);
        EXPECT_EQ(restored, motion);
    }
    const ReportRecorder reports;
    EXPECT_EQ(TrfIsometric().assignFromTrf(scaling(2, 2, 2)), Err::InvalidInput);
    EXPECT_EQ(TrfIsometric().assignFromTrf(Trf()), Err::Degenerate);
}

TEST(TrfInterpolation, BlendsAlongTheShorterArcInPlace) {
    for (const double mirror : {1, -1}) {
        // Angle, origin and scale are all linear in t, so at(t) is itself the expected blend. At t
        // = 2 it extrapolates to the angle 0.5 - 3 = -2.5 and the scale 5.
        const auto at = [&](double t) {
            return rotation(Z, 0.5 - 1.5 * t, XYZ(4 * t, 1, 0)) *
                   *scaling(1, 1, mirror).scaleRight(1 + 2 * t);
        };
        for (const double t : {0.0, 0.5, 1.0, 2.0}) {
            Trf trf = at(0);
            ASSERT_EQ(interpolateTransforms(trf, at(1), t, &trf), Err::Success);
            EXPECT_EQ(trf, at(t)) << t;
        }
    }
}

TEST(TrfInterpolation, RefusesWhatHasNoSingleAnswer) {
    // Both ways round to a half turn are equally short, so t = 0.5 has no single answer, though t
    // = 1 does. Growing from 1 to 3 and going back to t = -1 would need the scale 1 - 2 = -1.
    const struct {
        Trf to;
        double t;
        Err expected;
    } cases[] = {{rotation(Z, Pi), 0.5, Err::Degenerate},    {rotation(Z, Pi), 1, Err::Success},
                 {scaling(3, 3, 3), -1, Err::InvalidInput},  {scaling(-1, 1, 1), 0.5, Err::InvalidInput},
                 {scaling(1, 2, 1), 0.5, Err::InvalidInput}, {Trf(IdentityTrf), NAN, Err::InvalidInput}};
    const ReportRecorder reports;
    for (const auto& c : cases) {
        Trf out(IdentityTrf);
        EXPECT_EQ(interpolateTransforms(out, c.to, c.t, &out), c.expected);
        // A refusal overwrites the identity in out with zero.
        EXPECT_EQ(out.isNull(0), failed(c.expected));
    }
}

} // namespace
