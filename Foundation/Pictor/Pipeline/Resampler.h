// The kernels of resampling, and the lists of weights that they give: which source samples, with which
// weights, make up each output sample along one axis.
//
// Output sample i is centered on source position i / scale, without a shift of half a sample, and the weights
// are not normalized. Indices beyond the ends of the line are reflected into it.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace Pictor {

enum class ResampleKernel : unsigned {
    Nearest, // no kernel: the `Scale` filter
    Triangle,
    Cubic,
    Bell,
    BSpline,
    Lanczos3,
    Mitchell,
    Flat, // for 1-bit images; its weights add up to more than 1, which keeps thin lines dark
};

struct ResampleWeight {
    float weight;
    std::int32_t index; // of the source sample
};

// The taps of one output sample.
struct ResampleContribution {
    const ResampleWeight* taps;
    std::int32_t count;

    const ResampleWeight* begin() const { return taps; }
    const ResampleWeight* end() const { return taps + count; }
};

// The contributions of a whole output line, and the pool that they point into.
struct ResampleTable {
    std::vector<ResampleContribution> contributions;
    std::unique_ptr<ResampleWeight[]> pool;
};

class Resampler {
public:
    virtual ~Resampler() = default;

    // The half-width of the kernel: the weight is zero from this distance on.
    virtual double support() const = 0;
    // The value of the kernel at a signed distance.
    virtual double weight(double x) const = 0;

    // An upper bound for the taps of one output sample, and for the stretch of source samples they lie in.
    int windowLength(int inputLength, int outputLength) const;
    // The taps of all samples of a horizontal pass. Taps of weight 0 are left out.
    ResampleTable buildWeights(int inputLength, int outputLength) const;
    // The taps of one row of a vertical pass, written to `taps`, which has room for `windowLength`. Near the
    // start of an enlarged line it has one reflected tap more than `buildWeights` gives.
    ResampleContribution buildWeightsAt(int inputLength, int outputLength, int index,
                                        ResampleWeight* taps) const;
};

#define PICTOR_RESAMPLER(Name, halfWidth)                                                                    \
    class Name final : public Resampler {                                                                    \
    public:                                                                                                  \
        double support() const override { return halfWidth; }                                                \
        double weight(double x) const override;                                                              \
    }
PICTOR_RESAMPLER(TriangleResampler, 1.0);
PICTOR_RESAMPLER(CubicResampler, 1.0);
PICTOR_RESAMPLER(BellResampler, 1.5);
PICTOR_RESAMPLER(BSplineResampler, 2.0);
PICTOR_RESAMPLER(Lanczos3Resampler, 3.0);
PICTOR_RESAMPLER(MitchellResampler, 2.0);
PICTOR_RESAMPLER(FlatResampler, 1.5);
#undef PICTOR_RESAMPLER

// True for Triangle to Mitchell, which every resampling filter accepts.
constexpr bool isGeneralKernel(ResampleKernel kernel) {
    return kernel >= ResampleKernel::Triangle && kernel <= ResampleKernel::Mitchell;
}

// Returns null for Nearest and for unknown values.
std::unique_ptr<Resampler> createResampler(ResampleKernel kernel);

// The footprint of a kernel in source samples, as the scale factory estimates it.
int resamplerTapCount(int inputLength, int outputLength, ResampleKernel kernel);

} // namespace Pictor
