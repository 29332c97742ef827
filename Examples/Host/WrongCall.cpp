// An add-in calls an operation with an argument that it does not accept.
#include "Host.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Geometry/Bounds/Outline.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"

#include <cstdio>

void showWrongCall() {
    const IncrementAPICallDepth servingAnAddIn; // its mistakes are expected, and write no dump
    Outline box(XYZ(0, 0, 0), XYZ(3, 4, 0));
    try {
        box.scale(-2);
        check(false, "a negative scale is refused");
    } catch (const ArgumentException& refusal) {
        const FunctionId where = refusal.getFunctionId();
        const AString text = AString().format(
            "%s for \"%s\": %s\n  in %s\n  at %s:%d", refusal.getClassName(), refusal.getArgument(),
            refusal.getMessage(), where.getFunction(), where.getFile(), where.getLine());
        std::puts(StringUtil::toUtf8(text).c_str());
    }
    check(box.getDiagonalLength() == 5, "the box is unchanged");
}
