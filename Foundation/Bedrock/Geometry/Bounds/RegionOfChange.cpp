#include "Bedrock/Geometry/Bounds/RegionOfChange.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>

namespace {

constexpr int manyBoxes = 500; // a search among fewer is faster without the index

bool coversEverything(const Outline& box) { return box.containsOtherOutline(Outline::infinite(), 0); }

} // namespace

Err RegionOfChange::addOutline(const Outline& box) {
    if (isAnyNull(box))
        return warnAndReturn(Err::InvalidInput, "Invalid input for RegionOfChange::addOutline.");
    for (int axis = 0; axis < Outline::Dim; ++axis)
        if (box[0][axis] + Tolerance::Length > box[1][axis]) return Err::Success;
    if (coversEverything(box)) makeInfinite();
    if (isInfinite()) return Err::Success;
    if (m_index.isEmpty() && m_boxes.size() >= manyBoxes)
        for (const Outline& stored : m_boxes) m_index.add(stored);

    const auto containsNew = [&](const Outline& stored) {
        return stored.containsOtherOutline(box, Tolerance::Length);
    };
    const auto isAbsorbed = [&](const Outline& stored) {
        return box.containsOtherOutline(stored, Tolerance::Length);
    };
    bool mayAbsorb = true;
    if (m_index.isEmpty()) {
        if (std::ranges::any_of(m_boxes, containsNew)) return Err::Success;
    } else {
        const std::vector<std::vector<Outline>*> groups = m_index.findNear(box);
        for (const std::vector<Outline>* const group : groups)
            if (std::ranges::any_of(*group, containsNew)) return Err::Success;
        mayAbsorb = false;
        for (std::vector<Outline>* const group : groups) mayAbsorb |= std::erase_if(*group, isAbsorbed) > 0;
        m_index.add(box);
    }
    if (mayAbsorb)
        m_boxes.shrink(int(std::remove_if(m_boxes.begin(), m_boxes.end(), isAbsorbed) - m_boxes.begin()));
    m_boxes.appendOne(box);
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
        if (!m_index.isEmpty())
            for (const Outline& box : other.m_boxes) m_index.add(box);
        m_boxes.concat(other.m_boxes);
    }
}

void RegionOfChange::copyOf(const RegionOfChange& other) {
    if (isAnyNull(other)) return dbgWarn("Invalid input for RegionOfChange::copyOf.");
    *this = other;
}

bool RegionOfChange::isInfinite() const { return m_boxes.size() == 1 && coversEverything(m_boxes[0]); }

Err RegionOfChange::intersectsOutline(const Outline& box, bool* result, double tolerance) const {
    if (result) *result = false;
    if (!result || isAnyNull(box))
        return warnAndReturn(Err::InvalidInput, "Invalid input for RegionOfChange::intersectsOutline.");
    *result = std::ranges::any_of(m_boxes,
                                  [&](const Outline& stored) { return stored.intersects(box, tolerance); });
    return Err::Success;
}

void RegionOfChange::dbgDraw() const {
    for (const Outline& box : m_boxes) box.dbgDraw();
}
