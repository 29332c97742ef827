/*
 * Converts whole maps between plain ids and references into another document; the keys stay as
 * they are and only the values change.
 */
#include "Bedrock/Core/Values/ForeignElemRef.h"

namespace {

template <class To, class From, class Convert>
vmk::Map<ElementId, To> convertValues(const vmk::Map<ElementId, From>& from, Convert convert) {
    vmk::Map<ElementId, To> result;
    // Both maps have the same key type, so entries arrive in the result's own order and belong at
    // its end.
    for (const auto& [key, value] : from) result.insert(result.end(), {key, convert(value)});
    return result;
}

} // namespace

vmk::Map<ElementId, ElementId>
ForeignElemRefMapUtil::toIdMap(const vmk::Map<ElementId, ForeignElemRef>& references) {
    return convertValues<ElementId>(references,
                                    [](const ForeignElemRef& reference) { return reference.id(); });
}

vmk::Map<ElementId, ForeignElemRef>
ForeignElemRefMapUtil::fromIdMap(const vmk::Map<ElementId, ElementId>& ids) {
    return convertValues<ForeignElemRef>(ids, [](ElementId id) { return ForeignElemRef(id); });
}
