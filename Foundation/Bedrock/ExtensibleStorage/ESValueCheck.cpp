/*
 * Checks values on their way into or out of fields and returns converted copies. The number
 * overloads copy their argument and run each component through `translate`, which works in place
 * and reports failure; the overload turns that into an ArgumentException for the whole value.
 * Strings are only measured. Entities are matched with the wanted schema GUID and, if they are to
 * be stored, cut off from shared blocks.
 */
#include "Bedrock/ExtensibleStorage/ESValueCheck.h"

#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/ExtensibleStorage/ESEntity.h"
#include "Bedrock/ExtensibleStorage/ESSchemaManager.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Units/AUnits.h"

#include <cmath>
#include <limits>

namespace {

constexpr const char* s_notFinite = "Invalid floating-point value.";

// Converts in double precision. Returns false if the number is not finite, before or afterwards.
template <class Number, class Parameters> bool translate(Number* number, const Parameters& units) {
    // Tested before the units are compared, so that a NaN is refused even where nothing is
    // converted.
    if (!std::isfinite(*number)) return false;
    // Leaving before any arithmetic keeps the number's exact bits. The default parameters, with
    // both units undefined, take this way too.
    if (units.from == units.to) return true;
    const double converted = AUnits::convertDisplayUnits(units.from, *number, units.to);
    // The range is tested while the number is still a double: 1e39 is finite there but above the
    // float maximum of about 3.4e38, so it must be refused before the cast. On failure `*number`
    // keeps its old value.
    if (!std::isfinite(converted) || std::abs(converted) > std::numeric_limits<Number>::max()) return false;
    *number = Number(converted);
    return true;
}

} // namespace

float esCheckAndTranslateValue(const float& value, const ESCopierParameters<float>& parameters, bool) {
    PUBLIC_TEXT("const float __cdecl esCheckAndTranslateValue(const float &,const struct "
                "ESCopierParameters<float> &,bool)");
    float result = value;
    CHECK_ARGUMENT(translate(&result, parameters), value, s_notFinite);
    return result;
}

double esCheckAndTranslateValue(const double& value, const ESCopierParameters<double>& parameters, bool) {
    PUBLIC_TEXT("const double __cdecl esCheckAndTranslateValue(const double &,const struct "
                "ESCopierParameters<double> &,bool)");
    double result = value;
    CHECK_ARGUMENT(translate(&result, parameters), value, s_notFinite);
    return result;
}

UV esCheckAndTranslateValue(const UV& value, const ESCopierParameters<UV>& parameters, bool) {
    PUBLIC_TEXT("const class UV __cdecl esCheckAndTranslateValue(const class UV &,const struct "
                "ESCopierParameters<class UV> &,bool)");
    UV result = value;
    // The first bad component ends the loop. The exception carries the whole value as it was
    // given, not the partly converted copy.
    for (int i = 0; i < 2; ++i) CHECK_ARGUMENT(translate(&result[i], parameters), value, s_notFinite);
    return result;
}

XYZ esCheckAndTranslateValue(const XYZ& value, const ESCopierParameters<XYZ>& parameters, bool) {
    PUBLIC_TEXT("const class XYZ __cdecl esCheckAndTranslateValue(const class XYZ &,const struct "
                "ESCopierParameters<class XYZ> &,bool)");
    XYZ result = value;
    for (int i = 0; i < 3; ++i) CHECK_ARGUMENT(translate(&result[i], parameters), value, s_notFinite);
    return result;
}

AString esCheckAndTranslateValue(const AString& value, const ESCopierParameters<AString>&, bool) {
    PUBLIC_TEXT("const class AString __cdecl esCheckAndTranslateValue(const class AString &,const struct "
                "ESCopierParameters<class AString> &,bool)");
    // The limit itself still passes: 16,777,216 characters are accepted, 16,777,217 are not.
    if (std::size_t(value.getLength()) > AStringCollectionManager::s_maxLength) {
        const AString problem = AStringCollectionManager::tooLongMessage(value.getLength());
        // Throws unless the debug mode is set. With it, the warning follows and the string is
        // returned whole, not cut.
        CHECK_ARGUMENT(DebugModes::DontAbortLoadForTooManyExceptions.isSet(), value, problem);
        dbgWarn(problem);
    }
    return value;
}

ESEntity esCheckAndTranslateValue(const ESEntity& value, const ESCopierParameters<ESEntity>& parameters,
                                  bool unshare) {
    PUBLIC_TEXT("const class ESEntity __cdecl esCheckAndTranslateValue(const class ESEntity &,const struct "
                "ESCopierParameters<class ESEntity> &,bool)");
    const GUIDvalue given = value.getSchemaGUID();
    const GUIDvalue& wanted = parameters.subSchemaGUID;
    // A null `wanted`, the default, takes an entity of any schema, and a null `given` lets an
    // invalid entity into any field.
    CHECK_ARGUMENT(given.isNull() || wanted.isNull() || given == wanted, value,
                   AString().format("Trying to store an Entity of GUID %s into a Field of GUID %s.",
                                    given.asAString(), wanted.asAString()));
    // Without `unshare` the copy may go on sharing its block. An invalid entity must leave here
    // too, because the next check dereferences its schema.
    if (!unshare || !value.isValid()) return value;

    CHECK_ARGUMENT(!getSchemaManager().isSuperseded(*value.getSchema()), value,
                   "The Entity's Schema has been replaced by a different Schema with the same identity.");
    // Storing adds a level, hence the strict comparison: with a limit of 1000, an entity that is
    // 999 deep may still enter a field.
    CHECK_ARGUMENT(value.getNestingDepth() < Archive::SchemaClasses::s_maxDepth, value,
                   "The Entities would be nested too deeply.");
    ESEntity result = value;
    result.removeSharingOfCOWPtrs_();
    return result;
}
