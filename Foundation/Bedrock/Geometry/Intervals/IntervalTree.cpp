/*
 * Builds a binary tree in which a node keeps the objects that contain its split value and hands
 * those wholly below or above it to two subtrees. The constructor picks the split from the ends of
 * the extents, sorts the node's own objects by either end, and recurses. A search enters just the
 * subtrees that the range reaches, and scans the node's own objects from the side that lets it
 * stop early.
 */
#include "Bedrock/Geometry/Intervals/IntervalTree.h"

#include <algorithm>
#include <vector>

namespace {

// Walks two marks towards each other, one up the upper ends and one down the objects in the order of their
// lower ends, and keeps the numbers of steps in balance. The result lies between two upper ends, so that each
// subtree lacks at least one object.
double chooseSplit(std::vector<Interval> extents) {
    constexpr double GoldenRatio = 1.61803;
    std::ranges::sort(extents, {}, &Interval::low);
    std::vector<double> highs;
    for (const Interval& extent : extents) highs.push_back(extent.high());
    std::ranges::sort(highs);

    const int last = int(extents.size()) - 1;
    int numBelow = 0;
    int numAbove = 1;
    // The lower mark is upper end number `numBelow` in ascending order; the upper mark belongs to
    // the object that has `numAbove` - 1 others after it by lower end.
    const auto low = [&] { return highs[numBelow]; };
    const auto high = [&] { return extents[last + 1 - numAbove].high(); };
    const auto canRaise = [&] { return numBelow < last && high() > highs[numBelow + 1]; };
    const auto canLower = [&] { return numAbove <= last && extents[last - numAbove].high() > low(); };
    while (high() > low()) {
        const int stepsBefore = numBelow + numAbove;
        if (numBelow < numAbove && canRaise()) ++numBelow;
        if (numAbove <= numBelow + 1 && canLower()) ++numAbove;
        if (numAbove > (numBelow + 1) * GoldenRatio && canRaise())
            ++numBelow;
        else if (numBelow + 1 > numAbove * GoldenRatio && canLower())
            ++numAbove;
        // No step is left that the balance allows.
        if (numBelow + numAbove == stepsBefore) break;
    }
    const double middle = (high() + low()) * 0.5;
    return middle >= low() && middle <= high() ? middle : low(); // the sum may overflow
}

} // namespace

IntervalTree::IntervalTree(const Arr<const IntervalObject*>& objects) {
    std::vector<const IntervalObject*> usable;
    std::vector<Interval> extents;
    for (const IntervalObject* const object : objects) {
        if (!object || std::isunordered(object->getLow(), object->getHigh())) continue;
        // Given a list, std::minmax returns copies, so the bindings do not dangle; it also lets
        // reversed extents be placed.
        const auto [low, high] = std::minmax({object->getLow(), object->getHigh()});
        usable.push_back(object);
        extents.emplace_back(low, high);
    }
    if (usable.empty()) return;

    m_split = chooseSplit(extents);
    Arr<const IntervalObject*> below;
    Arr<const IntervalObject*> above;
    for (std::size_t i = 0; i < usable.size(); ++i) {
        if (extents[i].high() < m_split)
            below.appendOne(usable[i]);
        else if (extents[i].low() > m_split)
            above.appendOne(usable[i]);
        else
            m_byLow.appendOne(usable[i]);
    }
    m_byHigh = m_byLow;
    std::ranges::sort(m_byLow, {}, &IntervalObject::getLow);
    std::ranges::sort(m_byHigh, {}, &IntervalObject::getHigh);
    if (!below.empty()) m_lower = std::make_unique<IntervalTree>(below);
    if (!above.empty()) m_upper = std::make_unique<IntervalTree>(above);
}

void IntervalTree::searchByInterval(const Interval& range, Arr<const IntervalObject*>& found) const {
    const bool reachesBelow = range.low() < m_split;
    const bool reachesAbove = range.high() > m_split;
    if (reachesBelow && m_lower) m_lower->searchByInterval(range, found);
    if (reachesAbove && m_upper) m_upper->searchByInterval(range, found);

    // The range starts at or above the split, which these objects contain, so the upper end
    // decides: walking down from the highest, the first that lies below the range ends the scan.
    if (reachesAbove && !reachesBelow) {
        for (int i = m_byHigh.size() - 1; i >= 0 && m_byHigh[i]->getHigh() >= range.low(); --i)
            if (m_byHigh[i]->getLow() <= range.high()) found.appendOne(m_byHigh[i]);
        return;
    }
    for (const IntervalObject* const object : m_byLow) {
        // All later objects start at least as high, so none of them can reach the range.
        if (!(object->getLow() <= range.high())) break;
        if (object->getHigh() >= range.low()) found.appendOne(object);
    }
}
