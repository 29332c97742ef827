/*
 * Runs NewtonSolver on small systems with known roots. System wraps a lambda as the residual
 * function and forms the Jacobian from it, solveFrom starts the solver and keeps its solution and
 * rank, and the tests compare these with values worked out by hand. The systems cover differing
 * shapes, a limited domain, large offsets, mixed units and input that must fail.
 */
#include "Bedrock/Numerics/Analysis/NewtonSolver.h"

#include "Testing/ReportRecorder.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>

class VarSolver {
public:
    static FriendOf<VarSolver> key() { return {}; }
};

namespace {

using Vector = Arr<double>;

// Differentiates its equations numerically.
struct System final : NewtonSolver {
    System(int equations, int variables, std::function<Vector(const Vector&)> f)
        : NewtonSolver(equations, variables, 50, 2), f(std::move(f)) {}

    // Either output may be null, so each is filled only on request. Column j of the Jacobian is a
    // forward difference: x[j] moves by 1e-7 and the change of every residual is divided by that.
    Err evaluateEquations(const Vector& x, Vector* residuals, Matrix* jacobian, double*) override {
        if (residuals) *residuals = f(x);
        for (int j = 0; jacobian && j < x.size(); ++j) {
            Vector moved = x;
            moved[j] += 1e-7;
            for (int i = 0; i < getNumEqs(); ++i) (*jacobian)(i, j) = (f(moved)[i] - f(x)[i]) / 1e-7;
        }
        if (jacobian && shrinksJacobian) jacobian->deleteRow(0);
        return Err::Success;
    }
    Err solveFrom(const Vector& start) { return solve(&start, &solution, nullptr, nullptr, nullptr, &rank); }

    std::function<Vector(const Vector&)> f;
    bool shrinksJacobian = false;
    Vector solution;
    MatrixRankType rank{};
};

TEST(NewtonSolver, SolvesSquareOverAndUnderdeterminedSystems) {
    System square(2, 2,
                  [](const Vector& x) { return Vector{x[0] * x[0] + x[1] * x[1] - 25, x[0] - x[1] + 1}; });
    ASSERT_EQ(square.solveFrom({1, 1}), Err::Success);
    EXPECT_NEAR(square.solution[0], 3, 1e-9);
    EXPECT_EQ(square.rank, MatrixRankType::Full);

    System over(2, 1, [](const Vector& x) { return Vector{x[0] * x[0] - 4, x[0] - 2}; });
    ASSERT_EQ(over.solveFrom({1}), Err::Success);
    EXPECT_NEAR(over.solution[0], 2, 1e-9);

    // One equation leaves a whole curve of solutions, so only the product is checked and the rank
    // is deficient.
    System under(1, 2, [](const Vector& x) { return Vector{x[0] * x[1] - 6}; });
    ASSERT_EQ(under.solveFrom({1, 2}), Err::Success);
    EXPECT_NEAR(under.solution[0] * under.solution[1], 6, 1e-9);
    EXPECT_EQ(under.rank, MatrixRankType::Deficient);
}

TEST(NewtonSolver, DampsAStepThatWouldLeaveTheDomain) {
    // At 30 the full step is (ln 30 - 1) * 30, about 72, which lands near -42, where the logarithm
    // is NaN. Only a shorter step can go on.
    System logarithm(1, 1, [](const Vector& x) { return Vector{std::log(x[0]) - 1}; });
    ASSERT_EQ(logarithm.solveFrom({30}), Err::Success);
    EXPECT_NEAR(logarithm.solution[0], std::exp(1), 1e-9);
}

TEST(NewtonSolver, FinishesFarFromTheOriginWhereItsLastStepsAreNegligible) {
    constexpr double origin = 1e5;
    System crossing(2, 2, [](const Vector& x) {
        const double u = x[0] - origin, v = x[1] - origin;
        return Vector{u * u + v * v - 25, 4 * u - 3 * v};
    });
    for (const double distance : {0.03, 0.5}) {
        ASSERT_EQ(crossing.solveFrom({origin + 3 + distance, origin + 4}), Err::Success) << distance;
        EXPECT_NEAR(crossing.solution[0], origin + 3, 1e-9);
    }
}

TEST(NewtonSolver, LeavesAVariableWithoutInfluenceInItsPlace) {
    // x[2] is added and taken away again, so its Jacobian column holds nothing but rounding noise.
    // Dividing by that noise could throw x[2] far off.
    System crossing(3, 3, [](const Vector& x) {
        const double u = (x[0] + x[2]) - x[2] - 1000, v = (x[1] + x[2]) - x[2] - 1000;
        return Vector{u * u + v * v - 25, 4 * u - 3 * v, u * v - 12};
    });
    ASSERT_EQ(crossing.solveFrom({1003.5, 1004.7, 1000.3}), Err::Success);
    EXPECT_NEAR(crossing.solution[2], 1000.3, 0.1);
}

TEST(NewtonSolver, SolvesForVariablesOfDifferentUnits) {
    System system(
        2, 2, [](const Vector& x) { return Vector{1e6 * (x[0] * x[0] - 4), x[1] * x[1] * x[1] - 4 * x[0]}; });
    ASSERT_EQ(system.solveFrom({3, 3}), Err::Success);
    EXPECT_NEAR(system.solution[1], 2, 1e-9);

    // At the start the second residual is only -5e-4, although x[1] is 5000 away from its root.
    System weak(2, 2, [](const Vector& x) { return Vector{x[0] - 3, 1e-7 * (x[1] - 5000)}; });
    ASSERT_EQ(weak.solveFrom({0, 0}), Err::Success);
    EXPECT_NEAR(weak.solution[1], 5000, 1e-6);
}

TEST(NewtonSolver, ReportsNoFailureAsSuccess) {
    const ReportRecorder reports;
    System logarithm(1, 1, [](const Vector& x) { return Vector{std::log(x[0]) - 1}; });
    EXPECT_NE(logarithm.solveFrom({-1}), Err::Success);
    logarithm.setResidualTolerance(1e-6, VarSolver::key());
    EXPECT_NE(logarithm.solveFrom({-1}), Err::Success);
    logarithm.shrinksJacobian = true;
    EXPECT_EQ(logarithm.solveFrom({1}), Err::WrongJacobianSize);
    EXPECT_TRUE(logarithm.solution.empty());
    // exp(1) already meets the tolerance of 1e-6 set above, so the solve ends without an iteration
    // and the shrunken Jacobian does not matter.
    EXPECT_EQ(logarithm.solveFrom({std::exp(1)}), Err::Success);
    EXPECT_EQ(logarithm.numIterations(), 0);

    // The least-squares optimum x = 0 leaves residuals of -1 and 1; settling there must not count
    // as a solution.
    System inconsistent(2, 1, [](const Vector& x) { return Vector{x[0] - 1, x[0] + 1}; });
    EXPECT_EQ(inconsistent.solveFrom({5}), Err::Failure);
}

} // namespace
