// A million points through a Trf, beside a plain loop over doubles; a search in an interval tree, beside a
// binary search, in few objects and in many; the LU decomposition of a Matrix, beside the same steps
// over one flat array.
#include "Bedrock/Geometry/Intervals/IntervalTree.h"
#include "Bedrock/Geometry/Transforms/Trf.h"
#include "Bedrock/Numerics/Matrices/LinearSolvers.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <vector>

namespace {

// Times three pieces of geometry and numerics against plain code for the same job: transforming
// points, searching intervals and decomposing a matrix. All input comes from one generator with a
// fixed seed, so both sides of a pair work on the same numbers. Preparation stays outside the
// loops, except that each decomposition copies its matrix in every pass because it overwrites it.
constexpr int NumPoints = 1'000'000;
constexpr int MatrixSize = 500;

std::vector<double> randomNumbers(int count, double high = 1) {
    // The engine starts afresh on each call, so equal arguments give equal numbers.
    std::mt19937 engine(1);
    std::vector<double> numbers(count);
    std::ranges::generate(numbers, [&] { return std::uniform_real_distribution(0.0, high)(engine); });
    return numbers;
}

void pointsByPlainLoop(benchmark::State& state) {
    // The first nine of the twelve numbers are the matrix, three to a row of the sums below, and
    // the last three are the translation.
    const std::vector<double> m = randomNumbers(12), in = randomNumbers(3 * NumPoints);
    std::vector<double> out(in.size());
    for (auto _ : state) {
        for (int i = 0; i < 3 * NumPoints; i += 3) {
            const double x = in[i], y = in[i + 1], z = in[i + 2];
            const double outX = m[9] + m[0] * x + m[1] * y + m[2] * z;
            const double outY = m[10] + m[3] * x + m[4] * y + m[5] * z;
            const double outZ = m[11] + m[6] * x + m[7] * y + m[8] * z;
            out[i] = outX;
            out[i + 1] = outY;
            out[i + 2] = outZ;
        }
        benchmark::DoNotOptimize(out.data());
    }
}
BENCHMARK(pointsByPlainLoop)->Unit(benchmark::kMillisecond);

void pointsByTrf(benchmark::State& state) {
    const std::vector<double> numbers = randomNumbers(3 * NumPoints);
    const Trf trf(&numbers[0], &numbers[3], &numbers[6], &numbers[9]);
    // The output has its full size from the start, so the loop writes into existing elements and
    // never allocates.
    Arr<XYZ> in, out(NumPoints);
    for (int i = 0; i < NumPoints; ++i) in.appendOne(XYZ(&numbers[3 * i]));
    for (auto _ : state) {
        for (int i = 0; i < NumPoints; ++i) trf.transformPoint(in[i], out[i]);
        benchmark::DoNotOptimize(out.data());
    }
}
BENCHMARK(pointsByTrf)->Unit(benchmark::kMillisecond);

// A few queries repeat, so that their paths stay in the cache and the time reflects the number of steps.
constexpr int NumQueries = 16;

void binarySearch(benchmark::State& state) {
    const int size = int(state.range(0));
    // The range grows with the count, which keeps about one key to each unit of length at both
    // sizes.
    std::vector<double> keys = randomNumbers(size, size);
    const std::vector<double> queries = randomNumbers(NumQueries, size);
    std::ranges::sort(keys);
    // Unsigned, so that it may wrap round. 16 divides the number of its values, so the queries
    // carry on in turn even then.
    unsigned next = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(std::ranges::lower_bound(keys, queries[next++ % NumQueries]));
}
// 256 keys take about 8 halvings and 65,536 about 16, so the second search needs roughly twice the
// steps.
BENCHMARK(binarySearch)->Arg(1 << 8)->Arg(1 << 16);

struct Span final : IntervalObject {
    explicit Span(double start) : low(start) {}
    double getLow() const override { return low; }
    // With about one start to each unit, a point q lies in the spans that start between q - 3 and
    // q, hence about three.
    double getHigh() const override { return low + 3; }
    double low;
};

// A query finds about three objects at every size.
void intervalTreeSearch(benchmark::State& state) {
    const int size = int(state.range(0));
    const std::vector<double> starts = randomNumbers(size, size), queries = randomNumbers(NumQueries, size);
    // The array and the tree are built from pointers to these elements. The vector is const and
    // declared first, so it neither moves them nor dies before the tree.
    const std::vector<Span> spans(starts.begin(), starts.end());
    Arr<const IntervalObject*> objects, found;
    for (const Span& span : spans) objects.appendOne(&span);
    const IntervalTree tree(objects);
    unsigned next = 0;
    for (auto _ : state) {
        found.clear();
        tree.searchByPoint(queries[next++ % NumQueries], found);
    }
}
BENCHMARK(intervalTreeSearch)->Arg(1 << 8)->Arg(1 << 16);

void luOverFlatArray(benchmark::State& state) {
    constexpr int n = MatrixSize;
    const std::vector<double> original = randomNumbers(n * n);
    for (auto _ : state) {
        std::vector<double> values = original;
        double* const a = values.data();
        // Gives an entry less the product of the first count entries of its row and of its column,
        // the parts already decomposed.
        const auto reduced = [&](int row, int column, int count) {
            double sum = 0;
            for (int k = 0; k < count; ++k) sum += a[row * n + k] * a[k * n + column];
            return a[row * n + column] - sum;
        };
        // Step j finishes column j from the diagonal down, then row j to the right of it. For rows
        // (1, 2) and (4, 6), step 0 swaps them to put 4 on the diagonal and turns the 6 into 6 / 4
        // = 1.5. Step 1 leaves 2 - 1 * 1.5 = 0.5. The lower factor has rows (4, 0) and (1, 0.5),
        // and the upper one has ones on its diagonal, which are not stored.
        for (int j = 0; j < n; ++j) {
            int pivot = j;
            for (int i = j; i < n; ++i) {
                a[i * n + j] = reduced(i, j, j);
                if (std::fabs(a[i * n + j]) > std::fabs(a[pivot * n + j])) pivot = i;
            }
            // Whole rows change places, so the finished entries on the left move along with those
            // still to be worked on.
            if (pivot != j) std::swap_ranges(a + j * n, a + (j + 1) * n, a + pivot * n);
            const double inverse = 1 / a[j * n + j];
            for (int c = j + 1; c < n; ++c) a[j * n + c] = reduced(j, c, j) * inverse;
        }
        benchmark::DoNotOptimize(a);
    }
}
BENCHMARK(luOverFlatArray)->Unit(benchmark::kMillisecond);

void luOfMatrix(benchmark::State& state) {
    Matrix original(MatrixSize, MatrixSize);
    // Fills all rows through a pointer to the first, which relies on the rows lying one after
    // another in memory. The count and seed match those of luOverFlatArray, so both decompose the
    // same matrix.
    std::ranges::copy(randomNumbers(MatrixSize * MatrixSize), original[0]);
    Arr<int> pivots(MatrixSize);
    for (auto _ : state) {
        // LUDecomp is given this copy to work on, so the original serves every pass.
        Matrix a = original;
        if (failed(LUDecomp(&a, &pivots))) state.SkipWithError("the matrix is singular");
    }
}
BENCHMARK(luOfMatrix)->Unit(benchmark::kMillisecond);

} // namespace
