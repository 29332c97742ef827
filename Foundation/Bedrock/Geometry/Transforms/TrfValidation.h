// The predicates with which the add-in interface checks transforms.
#pragma once

#include "Bedrock/Geometry/Transforms/Trf.h"

class TrfValidation {
public:
    static bool isConformal(const Trf& trf) { return trf.isConformal(); } // the zero transform is
    static bool isNotNull(const Trf& trf) { return !trf.isNull(Tolerance::Length); }
    static bool isRigidBodyTransformation(const Trf& trf) {
        return trf.isRigidBodyTransformation(/*allowMirror=*/false);
    }
    // Tests the cube root of |det|, whether or not the transform is conformal.
    static bool isScalePositive(const Trf& trf);

    // Both throw ArgumentNullException for null.
    static bool isConformal(const Trf* trf);
    static bool isScalePositive(const Trf* trf);
    // Both return false for null.
    static bool isConformal_(const Trf* trf) { return trf && isConformal(*trf); }
    static bool isScalePositive_(const Trf* trf) { return trf && isScalePositive(*trf); }
};
