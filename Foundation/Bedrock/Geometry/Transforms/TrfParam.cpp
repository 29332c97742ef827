/*
 * Fits, composes, inverts and applies the map from t to scale * t + translation. Fitting and
 * inversion report a scale near 0 as Degenerate, but only inversion leaves the transform untouched
 * then. Points take the translation, vectors only the scale.
 */
#include "Bedrock/Geometry/Transforms/TrfParam.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

TrfParam::TrfParam(TrfParamType kind) : m_scale(kind == IdentityTrfParam) {
    if (kind != ZeroTrfParam && kind != IdentityTrfParam) crashWithMessage("Unexpected type for TrfParam.");
}

TrfParam::TrfParam(const TrfParam* other) {
    if (other)
        *this = *other;
    else
        dbgWarn("Null input to TrfParam copy constructor.");
}

Err TrfParam::setFromSpanningPoints(double t0, double t1, double s0, double s1) {
    // Testing the differences rejects infinite and NaN inputs and also finite ones whose
    // difference overflows.
    if (almostEqual(t0, t1) || !std::isfinite(t1 - t0) || !std::isfinite(s1 - s0))
        return informAndReturn(Err::InvalidInput, "Invalid input for TrfParam::setFromSpanningPoints.");
    m_scale = (s1 - s0) / (t1 - t0);
    // Taking 2 to 11 and 4 to 21 gives scale 10 / 2 = 5 and translation 11 - 5 * 2 = 1.
    m_translation = s0 - m_scale * t0;
    return almostEqual(m_scale, 0) ? Err::Degenerate : Err::Success;
}

void TrfParam::getVectors(double* scale, double* translation) const {
    if (scale) *scale = m_scale;
    if (translation) *translation = m_translation;
}

TrfParam* TrfParam::concatTrfParam(const TrfParam* a, const TrfParam* b, TrfParam* out) {
    // Both arguments are computed before anything is stored, which is why `out` may be `a` or `b`.
    return out->setVectors(a->m_scale * b->m_scale, a->m_scale * b->m_translation + a->m_translation);
}

Err TrfParam::invert() {
    if (!std::isfinite(m_scale) || !std::isfinite(m_translation)) return Err::Failure;
    if (std::fabs(m_scale) <= Tolerance::Length) return Err::Degenerate;
    m_scale = 1 / m_scale;
    // Relies on the scale being inverted already: scale 2 and translation 6 become 0.5 and 6 *
    // -0.5 = -3.
    m_translation *= -m_scale;
    return Err::Success;
}

bool TrfParam::isIdentity(double eps) const {
    return std::fabs(1 - m_scale) <= eps && std::fabs(m_translation) <= eps;
}

// The negated comparison makes a NaN scale singular too.
bool TrfParam::isSingular() const { return !(m_scale >= Tolerance::Length); }

double* TrfParam::transformPoint(double t, double* out) const {
    if (!out) return warnAndReturn(out, "Null output argument for TrfParam::transformPoint.");
    *out = m_scale * t + m_translation;
    return out;
}

double* TrfParam::transformVector(double t, double* out) const {
    if (!out) return warnAndReturn(out, "Null output argument for TrfParam::transformVector.");
    *out = m_scale * t;
    return out;
}

bool trfParamsAreAlmostEqual(const TrfParam& a, const TrfParam& b) {
    return almostEqual(a.getScale(), b.getScale()) && almostEqual(a.getTranslation(), b.getTranslation());
}
