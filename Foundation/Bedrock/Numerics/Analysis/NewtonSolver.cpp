/*
 * Solves nonlinear equations by repeated linearization. In each iteration solve() evaluates the
 * residuals, findStep() solves the linear system for a step, dampStep() may shorten it, and the
 * step is subtracted from the variables. Once a step is negligible, testResiduals() decides
 * between success, further iterations and failure. State carries the vectors from one stage to the
 * next, while m_iteration and m_rankTest are members that the helpers read, so solve() must set
 * both before calling them.
 */
#include "Bedrock/Numerics/Analysis/NewtonSolver.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

#include <algorithm>
#include <numeric>

namespace {

constexpr double epsilon = 1e-9;

double normOf(const Arr<double>& vector) {
    // Lengths below the tolerance count as zero, which keeps rounding noise out of the convergence
    // ratio.
    const double square = std::inner_product(vector.begin(), vector.end(), vector.begin(), 0.0);
    return square < Tolerance::LengthSquared ? 0 : std::sqrt(square);
}

bool isNegligible(const Arr<double>& step, const Arr<double>& vars) {
    // The limit is absolute up to a magnitude of 1 and relative beyond: 1e-9 for x = 0.5, but 1e-6
    // for x = 1000. A NaN step or a variable that is not finite is not negligible.
    return std::ranges::equal(step, vars, [](double delta, double x) {
        return std::isfinite(x) && std::fabs(delta) <= epsilon * std::max(1.0, std::fabs(x));
    });
}

} // namespace

struct NewtonSolver::State {
    Arr<double> vars, residuals, step;
    Matrix jacobian;
    bool choseShortStep = true;
    // Starts infinite, so that any finite residual counts as falling the first time.
    double residualBefore = HUGE_VAL; // the largest one after the last negligible step
};

// The largest residual at vars + t * step: -1 is the full Newton step, 0 none.
class NewtonSolver::NewtonMinimizer final : public Minimizer {
public:
    NewtonMinimizer(NewtonSolver& solver, const State& state)
        : m_solver(solver), m_state(state), m_vars(state.vars), m_residuals(state.residuals) {}

    double evaluate(double t) override {
        // Works on its own copy of the variables, because each trial point is measured from the
        // unchanged state.vars.
        for (int i = 0; i < m_vars.size(); ++i) m_vars[i] = m_state.vars[i] + t * m_state.step[i];
        std::ranges::fill(m_residuals, HUGE_VAL); // stays if the evaluation fails
        m_solver.evaluateEquations(m_vars, &m_residuals, nullptr, nullptr);
        const double largest =
            m_solver.maxScaledCoordinateOfVectors(m_residuals.data(), nullptr, m_residuals.size(), nullptr);
        // Comparisons with NaN are false and would mislead the search; infinity ranks such a point
        // last.
        return std::isnan(largest) ? HUGE_VAL : largest;
    }

private:
    NewtonSolver& m_solver;
    const State& m_state;
    Arr<double> m_vars, m_residuals;
};

Err NewtonSolver::setResidualTolerance(double tolerance, FriendOf<VarSolver>) {
    // Written as a negation so that NaN is rejected as well. Zero is allowed.
    if (!(tolerance >= 0))
        return warnAndReturn(Err::InvalidInput, "Invalid input for NewtonSolver::setResidualTolerance.");
    m_residualTolerance = tolerance;
    m_residualToleranceSet = true;
    return Err::Success;
}

Err NewtonSolver::solveLinearEquationSystem(const Matrix& jacobian, const Arr<double>& residuals,
                                            Arr<double>* deltas, const CheckPoint* checkPoint, int* rank) {
    return lsqCompleteQR(jacobian, residuals, deltas, checkPoint, nullptr, rank, m_rankTest);
}

Err NewtonSolver::subtractDeltasFromVars(const Arr<double>& deltas, Arr<double>* vars) {
    if (!vars || vars->size() != deltas.size()) return assertAndReturn(Err::InvalidInput);
    for (int i = 0; i < deltas.size(); ++i) (*vars)[i] -= deltas[i];
    return Err::Success;
}

double NewtonSolver::maxScaledCoordinateOfVectors(const double* a, const double* b, int n,
                                                  const double* scales) const {
    double largest = 0;
    for (int i = 0; i < (n == -1 ? m_numEqs : n); ++i)
        for (const double* const vector : {a, b})
            if (vector)
                largest =
                    std::max(largest, std::fabs(vector[i] * (scales ? scales[i] : 1)), isLessWithNanLast);
    return largest;
}

Err NewtonSolver::findStep(State& state, const CheckPoint* checkPoint, MatrixRankType* rankType) {
    if (m_iteration == 0)
        if (const Err err = state.jacobian.resize(m_numEqs, m_numVars); failed(err)) return err;
    // An evaluation need only write the entries that are not zero, so those of the previous
    // iteration have to go.
    state.jacobian.makeZero();
    evaluateEquations(state.vars, nullptr, &state.jacobian, nullptr);
    if (m_numEqs != 0 && (state.jacobian.numRows() < m_numEqs || state.jacobian.numCols() < m_numVars))
        return warnAndReturn(Err::WrongJacobianSize, "Matrix is unexpectedly the wrong size in newton");

    int rank = 0;
    const Err err =
        solveLinearEquationSystem(state.jacobian, state.residuals, &state.step, checkPoint, &rank);
    // The rank cannot exceed the smaller dimension: two equations in three variables reach at most
    // 2, not 3, and give Deficient. It is reported even if the solve failed.
    if (rankType)
        *rankType = rank == std::max(m_numEqs, m_numVars) ? MatrixRankType::Full : MatrixRankType::Deficient;
    if (failed(err)) return err;
    // The line search and the subtraction index the step by variable, so its length must match.
    return state.step.size() == m_numVars ? Err::Success : Err::Failure;
}

void NewtonSolver::dampStep(State& state) {
    // From the third iteration on, the search goes on only while the last one chose less than a
    // tenth of the step and the limit is not reached.
    if (m_iteration >= 2 && (!state.choseShortStep || m_iteration >= m_maxLineSearchIts)) return;
    // The step is subtracted, so t runs from -1, the full step, to 0. Eight evaluations locate the
    // minimum only roughly.
    const double fraction = -NewtonMinimizer(*this, state).minimize(-1, 0, epsilon, 5);
    // Shortens only on a clear gain: 0.382 scales the step, while 0.7 leaves it whole. A fraction
    // of 0 gives a zero step, which solve() treats as negligible and passes on to testResiduals().
    if (std::fabs(fraction) <= 0.5)
        for (double& delta : state.step) delta *= fraction;
    state.choseShortStep = std::fabs(fraction) < 0.1;
}

Err NewtonSolver::testResiduals(State& state, bool& areSmall) {
    double scale = 0;
    const Err err =
        evaluateEquations(state.vars, &state.residuals, nullptr, m_residualToleranceSet ? nullptr : &scale);
    if (failed(err)) return err;
    const double largest =
        maxScaledCoordinateOfVectors(state.residuals.data(), nullptr, state.residuals.size(), nullptr);
    if (m_residualToleranceSet) {
        areSmall = largest <= m_residualTolerance;
        return Err::Success;
    }
    // A scale of 1e6 admits residuals up to 1e-6. An infinite scale would admit everything and is
    // ignored; one left at 0 leaves only the absolute limit.
    areSmall = largest <= epsilon || (std::isfinite(scale) && largest <= 1e-12 * scale);
    // Far from the origin a step may be negligible before the solution is exact.
    const bool isFalling = largest < state.residualBefore;
    state.residualBefore = largest;
    // Residuals that are neither small nor lower than after the previous negligible step end the
    // solve. NaN fails both tests and ends it too.
    return areSmall || isFalling
               ? Err::Success
               : warnAndReturn(Err::Failure, "Newton solver converged in domain but not in range space.");
}

Err NewtonSolver::solve(const Arr<double>* initialVars, Arr<double>* solvedVars, Arr<double>* residuals,
                        const CheckPoint* checkPoint, double* convergenceRatio, MatrixRankType* rankType) {
    if (convergenceRatio) *convergenceRatio = 0;
    if (rankType) *rankType = MatrixRankType::Unknown;
    if (m_numEqs < 0 || m_numVars < 0) return Err::InvalidInput;
    // Set anew for each solve, since an earlier one may have ended with the other test.
    m_rankTest = RankTest::ByLargestColumn; // leaves a variable with hardly any influence in its place
    State state;
    state.residuals.resize(m_numEqs);
    state.vars = initialVars && initialVars->size() == m_numVars ? *initialVars : Arr<double>(m_numVars);
    const auto succeed = [&] {
        if (solvedVars) *solvedVars = state.vars;
        if (residuals) *residuals = state.residuals;
        return Err::Success;
    };

    double firstStepLength = 0;
    for (m_iteration = 0; m_iteration < m_maxNumIts; ++m_iteration) {
        if (const Err err = evaluateEquations(state.vars, &state.residuals, nullptr, nullptr); failed(err))
            return err;
        if (state.residuals.size() != m_numEqs) return Err::Failure;
        // A start that already meets the tolerance returns without a step, and numIterations()
        // then gives 0. This is also the only way to succeed without variables.
        if (m_residualToleranceSet && m_iteration == 0 &&
            maxScaledCoordinateOfVectors(state.residuals.data(), nullptr, m_numEqs, nullptr) <
                m_residualTolerance) {
            m_iteration = -1;
            return succeed();
        }
        if (m_numVars == 0) return Err::Failure;
        if (const Err err = findStep(state, checkPoint, rankType); failed(err)) return err;
        dampStep(state);
        // Tested before the subtraction, so the step is compared with the variables it started
        // from.
        const bool hasConverged = isNegligible(state.step, state.vars);
        if (const Err err = subtractDeltasFromVars(state.step, &state.vars); failed(err)) return err;

        if (m_iteration == 0) firstStepLength = normOf(state.step);
        // Both lengths are taken after damping. For x * x = 2 from 1, the steps are -0.5 and about
        // 0.083, a ratio of about 0.167. It stays 0 if the first step is negligible or there is no
        // second.
        if (m_iteration == 1 && convergenceRatio && firstStepLength >= epsilon)
            *convergenceRatio = normOf(state.step) / firstStepLength;
        if (!hasConverged) continue;
        bool areSmall = false;
        if (const Err err = testResiduals(state, areSmall); failed(err)) return err;
        if (areSmall) return succeed();
        m_rankTest = RankTest::ByOwnColumn; // the solution may depend on such a variable
    }
    return Err::Failure;
}
