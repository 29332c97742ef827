/*
 * Sorts boxes into grids of cubic cells, one grid for each size class, so that a search can skip
 * boxes that lie far away. Adding picks the grid by the longest side and files the box under the
 * cell of its lowest corner. A search walks all grids with one shared budget of cells and gathers
 * candidate groups. It dereferences the levels unchecked, so at least one box must have been added
 * before.
 */
#include "Bedrock/Geometry/Bounds/BoxIndex.h"

#include <algorithm>
#include <climits>
#include <cmath>

std::size_t BoxIndex::CellHash::operator()(const Cell& cell) const {
    std::size_t hash = 0;
    for (const double place : cell) hash = (hash ^ std::hash<double>()(place)) * 0x9E3779B97F4A7C15;
    // Multiplying carries differences only towards higher bits; the shift brings them back into
    // the low ones.
    return hash ^ hash >> 32;
}

BoxIndex::Cell BoxIndex::cellOf(const XYZ& point, int level) {
    Cell cell;
    for (int axis = 0; axis < 3; ++axis) cell[axis] = std::floor(std::ldexp(point[axis], -level));
    return cell;
}

void BoxIndex::add(const Outline& box) {
    const XYZ sides = box.getMaximumPoint() - box.getMinimumPoint();
    // A longest side of 5 gives ilogb 2 and level 3, so cells of 8. The clamp keeps the extreme
    // results for zero, infinity and NaN from overflowing at the + 1.
    const int level = std::clamp(std::ilogb(std::max({sides[0], sides[1], sides[2]})), -2000, 2000) + 1;
    // The member stays null until the end, so an exception in between destroys the levels and
    // leaves the index empty.
    std::unique_ptr<Levels> levels = m_levels ? std::move(m_levels) : std::make_unique<Levels>();
    if (std::isfinite(sides[0] + sides[1] + sides[2]))
        (*levels)[level][cellOf(box.getMinimumPoint(), level)].push_back(box);
    else // every search looks into a level of one cell
        (*levels)[INT_MAX][Cell()].push_back(box);
    m_levels = std::move(levels);
}

std::optional<std::vector<std::vector<Outline>*>> BoxIndex::findNear(const Outline& box,
                                                                     double maxCells) const {
    std::vector<std::vector<Outline>*> groups;
    const XYZ margin(Tolerance::Length, Tolerance::Length, Tolerance::Length);
    for (auto& [level, cells] : *m_levels) {
        Cell first = cellOf(box.getMinimumPoint() - margin, level);
        const Cell last = cellOf(box.getMaximumPoint() + margin, level);
        Cell steps;
        // With cells of 8, a search from 10 to 20 covers cells 1 and 2 and also visits 0, where a
        // box from 7 to 12 is filed.
        for (int axis = 0; axis < 3; ++axis) // a box that begins one cell earlier may still reach this one
            steps[axis] = last[axis] - --first[axis] + 1;
        const double all = double(cells.size());
        const double near = std::min(all, steps[0] * steps[1] * steps[2]); // all if they are no numbers
        maxCells -= near;
        if (maxCells < 0) return std::nullopt;
        if (near == all) {
            for (auto& [cell, group] : cells) groups.push_back(&group);
            continue;
        }
        for (int x = 0; x < steps[0]; ++x)
            for (int y = 0; y < steps[1]; ++y)
                for (int z = 0; z < steps[2]; ++z)
                    if (const auto found = cells.find({first[0] + x, first[1] + y, first[2] + z});
                        found != cells.end())
                        groups.push_back(&found->second);
    }
    return groups;
}
