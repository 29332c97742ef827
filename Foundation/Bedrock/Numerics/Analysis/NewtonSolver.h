// Newton's method for a system of nonlinear equations, which need not be as many as the variables: each step
// is the least-squares solution of least norm. A line search damps the first steps. A derived class supplies
// the equations:
//
//     class SquareRootOfTwo final : public NewtonSolver {
//         Err evaluateEquations(const Arr<double>& x, Arr<double>* residuals, Matrix* jacobian, double*) override {
//             if (residuals) (*residuals)[0] = x[0] * x[0] - 2;
//             if (jacobian) (*jacobian)(0, 0) = 2 * x[0];
//             return Err::Success;
//         }
//     };
//
// One thread uses an object at a time. The equations may themselves solve with another object.
#pragma once

#include "Bedrock/Core/Containers/FriendOf.h"
#include "Bedrock/Numerics/Analysis/Minimizer.h"
#include "Bedrock/Numerics/Matrices/LinearSolvers.h"

class VarSolver; // the application's

// Of the last Jacobian. One that is not square counts as Deficient.
enum class MatrixRankType : int { Unknown = 0, Full = 1, Deficient = 2 };

class NewtonSolver {
public:
    // The line search runs in the first two iterations, and up to `maxLineSearchIts` while it chooses short
    // steps.
    NewtonSolver(int numEqs, int numVars, int maxNumIts, int maxLineSearchIts)
        : m_numEqs(numEqs), m_numVars(numVars), m_maxNumIts(maxNumIts), m_maxLineSearchIts(maxLineSearchIts) {
    }
    virtual ~NewtonSolver() = default;

    int getNumEqs() const { return m_numEqs; }
    void setNumEqs(int count) { m_numEqs = count; }
    int getNumVars() const { return m_numVars; }
    void setNumVars(int count) { m_numVars = count; }
    int getMaxNumIts() const { return m_maxNumIts; }
    void setMaxNumIts(int count) { m_maxNumIts = count; }
    double getResidualTolerance() const { return m_residualTolerance; }
    // Replaces the default test of the residuals: 1e-9, or 1e-12 of their scale.
    Err setResidualTolerance(double tolerance, FriendOf<VarSolver>);

    // Starts from `initialVars`, or from zeros if that is null or has another length. Succeeds when the step
    // is below 1e-9 of each variable and the residuals are small; only then are `solvedVars` and `residuals`
    // written. Returns Failure without convergence, or the failure of an evaluation, a linear solve or the
    // check point. `convergenceRatio` receives the length of the second step divided by that of the first.
    // Every pointer may be null.
    Err solve(const Arr<double>* initialVars, Arr<double>* solvedVars, Arr<double>* residuals,
              const CheckPoint* checkPoint, double* convergenceRatio, MatrixRankType* rankType);
    // Of the last solve; one more than the limit if that was reached.
    int numIterations() const { return m_iteration + 1; }

protected:
    NewtonSolver() = default;

    // Fills the outputs that are not null. `residuals` arrives with numEqs entries, `jacobian` zeroed with
    // numEqs rows and numVars columns. `residualScale` may receive the magnitude of the equations' terms. A
    // failure ends the solve, except in the call for the Jacobian, where it is ignored, and in the line
    // search, which avoids that point.
    virtual Err evaluateEquations(const Arr<double>& vars, Arr<double>* residuals, Matrix* jacobian,
                                  double* residualScale) = 0;
    // Sets `deltas` to the numVars entries that solve jacobian * deltas = residuals.
    virtual Err solveLinearEquationSystem(const Matrix& jacobian, const Arr<double>& residuals,
                                          Arr<double>* deltas, const CheckPoint* checkPoint, int* rank);
    virtual Err subtractDeltasFromVars(const Arr<double>& deltas, Arr<double>* vars);

    // Returns the largest |scales[i] * a[i]| and |scales[i] * b[i]|, or NaN if one is NaN. `b` and `scales`
    // may be null; an `n` of -1 stands for numEqs.
    double maxScaledCoordinateOfVectors(const double* a, const double* b, int n, const double* scales) const;

private:
    class NewtonMinimizer;
    struct State;

    Err findStep(State& state, const CheckPoint* checkPoint, MatrixRankType* rankType);
    void dampStep(State& state);
    Err testResiduals(State& state, bool& areSmall);

    int m_numEqs = 1;
    int m_numVars = 1;
    int m_maxNumIts = 10;
    int m_maxLineSearchIts = 2;
    int m_iteration = -1;
    RankTest m_rankTest = RankTest::ByLargestColumn; // of the linear systems
    double m_residualTolerance = 0;
    bool m_residualToleranceSet = false;
};
