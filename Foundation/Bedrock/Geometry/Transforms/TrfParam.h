// An affine map of one parameter: t becomes scale * t + translation.
#pragma once

#include "Bedrock/Core/Values/Err.h"

enum TrfParamType : int { ZeroTrfParam, IdentityTrfParam };

class TrfParam {
public:
    // The default is the zero transform.
    constexpr TrfParam() = default;
    constexpr TrfParam(double scale, double translation) : m_scale(scale), m_translation(translation) {}
    explicit TrfParam(TrfParamType kind);
    explicit TrfParam(const TrfParam* other); // null warns and gives zero
    void assign(const TrfParam& other) { *this = other; }

    TrfParam* setVectors(double scale, double translation) { return &(*this = {scale, translation}); }
    TrfParam* setToIdentity() { return setVectors(1, 0); }
    TrfParam* setToZero() { return setVectors(0, 0); }
    // Takes t0 to s0 and t1 to s1. Returns InvalidInput, and changes nothing, if t0 and t1 are almost equal.
    // Returns Degenerate, but sets the transform, if the scale is almost 0.
    Err setFromSpanningPoints(double t0, double t1, double s0, double s1);

    double getScale() const { return m_scale; }
    double getTranslation() const { return m_translation; }
    void getVectors(double* scale, double* translation) const; // skips null arguments
    double det() const { return m_scale; }

    // out = a b, which applies `b` first; `out` may be an input. Returns `out`.
    static TrfParam* concatTrfParam(const TrfParam* a, const TrfParam* b, TrfParam* out);
    // Returns Degenerate, and changes nothing, if |scale| <= 1e-9; Failure for NaN or infinity.
    Err invert();

    bool isIdentity(double eps) const;
    // Also true for a negative scale, although that can be inverted.
    bool isSingular() const;

    // Both return `out`, and warn if it is null.
    double* transformPoint(double t, double* out) const;
    double* transformVector(double t, double* out) const;

private:
    double m_scale = 0;
    double m_translation = 0;
};

bool trfParamsAreAlmostEqual(const TrfParam& a, const TrfParam& b);
