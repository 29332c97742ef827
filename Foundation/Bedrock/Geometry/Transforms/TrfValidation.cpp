/*
 * Forwards each question to the transform itself; the throwing pointer forms check for null first
 * and then share the underscored forms.
 */
#include "Bedrock/Geometry/Transforms/TrfValidation.h"

#include "Bedrock/Interface/PublicFrame.h"

bool TrfValidation::isScalePositive(const Trf& trf) {
    double scale = 0;
    trf.isConformal(nullptr, &scale);
    return scale > Tolerance::Length;
}

bool TrfValidation::isConformal(const Trf* trf) {
    CHECK_POINTER(trf);
    return isConformal_(trf);
}

bool TrfValidation::isScalePositive(const Trf* trf) {
    CHECK_POINTER(trf);
    return isScalePositive_(trf);
}
