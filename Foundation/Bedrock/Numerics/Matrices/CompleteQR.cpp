// The complete orthogonal decomposition, and the two functions of LinearSolvers.h that rest on it.
//
// With rank r, the decomposed matrix holds: in rows and columns below r, the upper triangle T; below the
// diagonal of those columns, the Householder vectors applied from the left; in the columns from r on of those
// rows, the ones applied from the right. The leading 1 of each vector is implied.
#include "Bedrock/Numerics/Matrices/LinearSolvers.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"
#include "Bedrock/Numerics/Matrices/MatrixProducts.h"

#include <algorithm>

namespace {

// Storage that a thread keeps between calls, so that repeated solves do not allocate.
struct ThreadLocalArray {
    Arr<double> squaredNorms, thresholds;
    Arr<int> exchanges;
};

ThreadLocalArray& getThreadLocalArray() { return ThreadLocal<ThreadLocalArray>::ofThisThread(); }

// Takes an array out of the thread's record while it is in use: a check point may solve another system.
template <class T> class Borrowed {
public:
    explicit Borrowed(Arr<T>& home) : m_home(home) { values.swap(m_home); }
    ~Borrowed() { values.swap(m_home); }
    Borrowed(const Borrowed&) = delete;
    Borrowed& operator=(const Borrowed&) = delete;

    Arr<T> values;

private:
    Arr<T>& m_home;
};

double columnSquare(const Matrix& a, int column, int firstRow) {
    double sum = 0;
    for (int i = firstRow; i < a.numRows(); ++i) sum += a(i, column) * a(i, column);
    return sum;
}

// Replaces the diagonal element by its reflection, and returns the divisor of the Householder vector.
double reflectDiagonal(double& diagonal, double squaredNorm) {
    const double sigma = diagonal <= 0 ? -std::sqrt(squaredNorm) : std::sqrt(squaredNorm);
    const double divisor = diagonal + sigma;
    diagonal = -sigma;
    return divisor;
}

// The reflection whose vector stands below a(k, k).
class LeftReflection {
public:
    LeftReflection(const Matrix& a, int k) : m_a(a), m_k(k), m_factor(2 / (1 + columnSquare(a, k, k + 1))) {}

    // `element(i)` returns a reference to element i of the target.
    template <class Element> void apply(const Element& element) const {
        double sum = 0;
        for (int i = m_k + 1; i < m_a.numRows(); ++i) sum += m_a(i, m_k) * element(i);
        const double amount = (element(m_k) + sum) * m_factor;
        element(m_k) -= amount;
        for (int i = m_k + 1; i < m_a.numRows(); ++i) element(i) -= amount * m_a(i, m_k);
    }
    void applyToColumn(Matrix& target, int column) const {
        apply([&](int i) -> double& { return target(i, column); });
    }

private:
    const Matrix& m_a;
    int m_k;
    double m_factor;
};

// The reflection whose vector stands in row k, in the columns from `rank` on.
class RightReflection {
public:
    RightReflection(const Matrix& a, int k, int rank)
        : m_vector(a[k] + rank), m_length(a.numCols() - rank), m_k(k), m_rank(rank),
          m_factor(2 / (1 + dotProduct(m_vector, m_vector, m_length))) {}

    void apply(double* target) const {
        double* const tail = target + m_rank;
        const double amount = (target[m_k] + dotProduct(tail, m_vector, m_length)) * m_factor;
        target[m_k] -= amount;
        for (int j = 0; j < m_length; ++j) tail[j] -= amount * m_vector[j];
    }

private:
    const double* m_vector;
    int m_length;
    int m_k;
    int m_rank;
    double m_factor;
};

void clearBelowDiagonal(Matrix& a, int k, Arr<double>& squaredNorms) {
    // A fresh sum: the tracked norm has lost digits, and serves only to choose the column.
    const double inverse = 1 / reflectDiagonal(a(k, k), columnSquare(a, k, k));
    for (int i = k + 1; i < a.numRows(); ++i) a(i, k) *= inverse;
    const LeftReflection reflection(a, k);
    for (int j = k + 1; j < a.numCols(); ++j) {
        reflection.applyToColumn(a, j);
        squaredNorms[j] -= a(k, j) * a(k, j);
    }
}

void clearBeyondRank(Matrix& a, int k, int rank) {
    double* const row = a[k];
    const double tailSquare = dotProduct(row + rank, row + rank, a.numCols() - rank);
    const double divisor = reflectDiagonal(row[k], row[k] * row[k] + tailSquare);
    for (int j = rank; j < a.numCols(); ++j) row[j] /= divisor;
    const RightReflection reflection(a, k, rank);
    for (int i = k - 1; i >= 0; --i) reflection.apply(a[i]);
}

// Returns the largest column from k on that does not depend on those before, or -1.
int findPivot(const Arr<double>& squaredNorms, const Arr<double>& thresholds, int k) {
    int chosen = -1;
    for (int j = k; j < squaredNorms.size(); ++j)
        if (squaredNorms[j] > thresholds[j] && (chosen == -1 || squaredNorms[j] > squaredNorms[chosen]))
            chosen = j;
    return chosen;
}

Err completeQRDecomp(Matrix& a, RankTest rankTest, int& rankOut, Arr<int>& pivots,
                     const CheckPoint* checkPoint) {
    Borrowed normScratch(getThreadLocalArray().squaredNorms);
    Borrowed thresholdScratch(getThreadLocalArray().thresholds);
    Arr<double>&norms = normScratch.values, &thresholds = thresholdScratch.values;
    pivots.resize(a.numCols());
    norms.resize(a.numCols());
    thresholds.resize(a.numCols());
    double largest = 0;
    for (int j = 0; j < a.numCols(); ++j) {
        norms[j] = columnSquare(a, j, 0);
        largest = std::max(largest, norms[j]);
    }
    if (!allFinite(norms)) return Err::InvalidInput;
    // A column of rounding errors is zero.
    const double noise = rankTest == RankTest::ForPoints
                             ? 1e-12 * std::min(largest, double(a.numRows()))
                             : Tolerance::Relative * Tolerance::Relative * largest;
    for (int j = 0; j < a.numCols(); ++j)
        thresholds[j] = rankTest == RankTest::ByLargestColumn
                            ? Tolerance::Relative * largest
                            : std::max(Tolerance::Relative * norms[j], noise);

    int rank = std::min(a.numRows(), a.numCols());
    for (int k = 0; k < rank; ++k) {
        const int chosen = findPivot(norms, thresholds, k);
        if (chosen != -1) {
            a.swapCols(k, chosen);
            std::swap(norms[k], norms[chosen]);
            std::swap(thresholds[k], thresholds[chosen]);
            pivots[k] = chosen;
            clearBelowDiagonal(a, k, norms);
        } else {
            rank = k;
        }
        if (const Err err = passCheckPoint(checkPoint); failed(err)) return err;
    }
    for (int k = rank - 1; k >= 0 && rank < a.numCols(); --k) {
        clearBeyondRank(a, k, rank);
        if (const Err err = passCheckPoint(checkPoint); failed(err)) return err;
    }
    rankOut = rank;
    return Err::Success;
}

// Turns `x` from the right-hand side into the solution.
Err solveDecomposed(const Matrix& a, int rank, const Arr<int>& pivots, Arr<double>& x,
                    const CheckPoint* checkPoint) {
    for (int k = 0; k < rank; ++k) {
        LeftReflection(a, k).apply([&](int i) -> double& { return x[i]; });
        if (const Err err = passCheckPoint(checkPoint); failed(err)) return err;
    }
    for (int i = rank - 1; i >= 0; --i)
        x[i] = (x[i] - dotProduct(a[i] + i + 1, x.data() + i + 1, rank - i - 1)) / a(i, i);
    x.resize(a.numCols());
    std::fill(x.begin() + rank, x.end(), 0.0);
    for (int k = 0; k < rank && rank < a.numCols(); ++k) {
        RightReflection(a, k, rank).apply(x.data());
        if (const Err err = passCheckPoint(checkPoint); failed(err)) return err;
    }
    for (int k = rank - 1; k >= 0; --k) std::swap(x[k], x[pivots[k]]);
    return allFinite(x) ? Err::Success : Err::InvalidInput;
}

} // namespace

Err lsqCompleteQR(Matrix* a, const Arr<double>& b, Arr<double>* x, const CheckPoint* checkPoint,
                  Arr<int>* pivots, int* rank, RankTest rankTest) {
    if (rank) *rank = 0;
    if (!x || (a && b.size() != a->numRows())) return assertAndReturn(Err::InvalidInput);
    if (!a || !allFinite(b)) return Err::InvalidInput;
    Borrowed scratch(getThreadLocalArray().exchanges);
    Arr<int>& exchanges = pivots ? *pivots : scratch.values;
    exchanges.clear();
    int foundRank = 0;
    if (const Err err = completeQRDecomp(*a, rankTest, foundRank, exchanges, checkPoint); failed(err))
        return err;
    if (x != &b) {
        x->clear();
        x->concat(b);
    }
    if (const Err err = solveDecomposed(*a, foundRank, exchanges, *x, checkPoint); failed(err)) return err;
    if (rank) *rank = foundRank;
    return Err::Success;
}

Err lsqCompleteQR(const Matrix& a, const Arr<double>& b, Arr<double>* x, const CheckPoint* checkPoint,
                  Arr<int>* pivots, int* rank, RankTest rankTest) {
    Matrix copy = a;
    return lsqCompleteQR(&copy, b, x, checkPoint, pivots, rank, rankTest);
}

Err rangeAndComplement(Matrix* a, Matrix* q, int* rank, const CheckPoint* checkPoint) {
    if (!a || !q || !rank || q == a) return warnAndReturn(Err::Failure, "Bad call to rangeAndComplement");
    Arr<int> pivots;
    if (const Err err = completeQRDecomp(*a, RankTest::ByLargestColumn, *rank, pivots, checkPoint);
        failed(err))
        return err;
    q->resize(a->numRows(), a->numRows());
    q->makeIdentity();
    for (int k = *rank - 1; k >= 0; --k) {
        const LeftReflection reflection(*a, k);
        for (int j = k; j < q->numCols(); ++j) {
            reflection.applyToColumn(*q, j);
            if (const Err err = passCheckPoint(checkPoint); failed(err)) return err;
        }
    }
    return Err::Success;
}

Err rangeAndComplement(const Matrix& a, Matrix* q, int* rank, const CheckPoint* checkPoint) {
    Matrix copy = a;
    return rangeAndComplement(&copy, q, rank, checkPoint);
}
