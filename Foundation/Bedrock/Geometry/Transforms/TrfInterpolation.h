// Blends two conformal transforms.
#pragma once

#include "Bedrock/Core/Values/Err.h"

class Trf;

// Interpolates scale and origin linearly, and the rotation along the shorter arc; `t` may lie outside [0, 1].
// `out` may be an input, and is zero after a failure. Returns InvalidInput unless both are conformal, of one
// handedness and of positive scale, also at `t`; Degenerate if they differ by a half turn and `t` is no
// integer.
Err interpolateTransforms(const Trf& a, const Trf& b, double t, Trf* out);
