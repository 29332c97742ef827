/*
 * Gathers changed boxes in a list and answers whether a given box touches one of them. A short
 * list is simply scanned; once addOutline finds 500 boxes in it, a BoxIndex with copies of them
 * narrows the search. List and index must then hold the same boxes, so whatever is appended to or
 * removed from one goes to or from the other as well.
 */
#include "Bedrock/Geometry/Bounds/RegionOfChange.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int manyBoxes = 500; // a search among fewer is faster without the index

bool coversEverything(const Outline& box) { return box.containsOtherOutline(Outline::infinite(), 0); }

} // namespace

Err RegionOfChange::addOutline(const Outline& box) {
    if (isAnyNull(box))
        return warnAndReturn(Err::InvalidInput, "Invalid input for RegionOfChange::addOutline.");
    // An empty box, whose minima exceed its maxima, is dropped here too, and still reports
    // success. A NaN coordinate makes the comparison false, so such a box is kept.
    for (int axis = 0; axis < Outline::Dim; ++axis)
        if (box[0][axis] + Tolerance::Length > box[1][axis]) return Err::Success;
    if (coversEverything(box)) makeInfinite();
    if (isInfinite()) return Err::Success;
    // The index is built from the whole list, because append may have stored boxes while there was
    // none.
    if (m_index.isEmpty() && m_boxes.size() >= manyBoxes)
        for (const Outline& stored : m_boxes) m_index.add(stored);

    const auto containsNew = [&](const Outline& stored) {
        return stored.containsOtherOutline(box, Tolerance::Length);
    };
    const auto isAbsorbed = [&](const Outline& stored) {
        return box.containsOtherOutline(stored, Tolerance::Length);
    };
    // Without an index the list has to be swept. With one, the sweep is needed only if a nearby
    // group has lost a box.
    bool mayAbsorb = true;
    if (m_index.isEmpty()) {
        if (std::ranges::any_of(m_boxes, containsNew)) return Err::Success;
    } else {
        const std::vector<std::vector<Outline>*> groups = *m_index.findNear(box);
        // All groups are searched before any is erased from, so that the early return leaves the
        // index in step with the list.
        for (const std::vector<Outline>* const group : groups)
            if (std::ranges::any_of(*group, containsNew)) return Err::Success;
        mayAbsorb = false;
        for (std::vector<Outline>* const group : groups) mayAbsorb |= std::erase_if(*group, isAbsorbed) > 0;
    }
    if (mayAbsorb)
        m_boxes.shrink(int(std::remove_if(m_boxes.begin(), m_boxes.end(), isAbsorbed) - m_boxes.begin()));
    m_boxes.appendOne(box);
    if (!m_index.isEmpty()) m_index.add(m_boxes.last()); // `box` may have been one that has moved
    return Err::Success;
}

void RegionOfChange::makeInfinite() {
    clear();
    m_boxes.appendOne(Outline::infinite());
}

void RegionOfChange::append(const RegionOfChange& other) {
    if (isAnyNull(other)) return dbgWarn("Invalid input for RegionOfChange::append.");
    if (other.isInfinite())
        makeInfinite();
    else if (!isInfinite()) {
        m_boxes.concat(other.m_boxes);
        if (!m_index.isEmpty())
            for (const Outline& box : other.m_boxes) m_index.add(box);
    }
}

void RegionOfChange::copyOf(const RegionOfChange& other) {
    if (isAnyNull(other)) return dbgWarn("Invalid input for RegionOfChange::copyOf.");
    *this = other;
}

// The test of the size relies on makeInfinite, which clears the list before it stores the one
// covering box.
bool RegionOfChange::isInfinite() const { return m_boxes.size() == 1 && coversEverything(m_boxes[0]); }

Err RegionOfChange::intersectsOutline(const Outline& box, bool* result, double tolerance) const {
    if (result) *result = false;
    if (!result || isAnyNull(box))
        return warnAndReturn(Err::InvalidInput, "Invalid input for RegionOfChange::intersectsOutline.");
    const auto touches = [&](const Outline& stored) { return stored.intersects(box, tolerance); };
    // The first boxes answer most questions about a large box, and the index those about a small one.
    const bool mayUseIndex = !m_index.isEmpty() && m_boxes.size() > 4 * manyBoxes;
    // With the index in use, only the first 500 boxes are scanned here and the others are left for
    // below. Otherwise `rest` is the end, and this scan gives the full answer.
    const Outline* const rest = mayUseIndex ? m_boxes.begin() + manyBoxes : m_boxes.end();
    *result = std::ranges::any_of(m_boxes.begin(), rest, touches);
    if (*result || !mayUseIndex) return Err::Success;

    const double size =
        box.getMinimumPoint().length() + box.getMaximumPoint().length() + std::fabs(tolerance);
    Outline reach = box;
    reach.addMargin(tolerance + 1e-15 * size); // since Outline::intersects rounds in other places
    // The search is limited to a twelfth of the number of boxes and to 200 at most: 175 for 2100
    // boxes. If it gives up, or if `reach` is empty, the last scan looks at the remaining boxes.
    if (reach.isNonEmpty()) {
        // If more cells are near, a look at each box is faster.
        if (const auto groups = m_index.findNear(reach, std::min(m_boxes.size() / 12, 200))) {
            *result = std::ranges::any_of(
                *groups, [&](const auto* group) { return std::ranges::any_of(*group, touches); });
            return Err::Success;
        }
    }
    *result = std::ranges::any_of(rest, m_boxes.end(), touches);
    return Err::Success;
}

void RegionOfChange::dbgDraw() const {
    for (const Outline& box : m_boxes) box.dbgDraw();
}
