// Finds those of many boxes that may touch a given one.
#pragma once

#include "Bedrock/Geometry/Bounds/Outline.h"

#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

class BoxIndex {
public:
    BoxIndex() = default;
    // A copy is empty: it can be built again, and is seldom needed.
    BoxIndex(const BoxIndex&) {}
    BoxIndex& operator=(const BoxIndex&) {
        m_levels.reset();
        return *this;
    }
    BoxIndex(BoxIndex&&) = default;
    BoxIndex& operator=(BoxIndex&&) = default;

    bool isEmpty() const { return !m_levels; }
    void add(const Outline& box); // if memory runs out, the index is empty afterwards
    // Returns groups that hold all boxes within Tolerance::Length of `box`, which must not be empty, and
    // others nearby; or nothing if it would search more than `maxCells` cells. Boxes may be removed from the
    // groups until one is added.
    std::optional<std::vector<std::vector<Outline>*>> findNear(const Outline& box,
                                                               double maxCells = INFINITY) const;

private:
    using Cell = std::array<double, 3>;
    struct CellHash {
        std::size_t operator()(const Cell& cell) const;
    };
    // A level holds the boxes whose longest side is below one power of two and not below the next. That is
    // also the size of its cells, in which the boxes lie by their lowest corners.
    using Levels = std::map<int, std::unordered_map<Cell, std::vector<Outline>, CellHash>>;
    std::unique_ptr<Levels> m_levels; // a pointer, since an Arr moves its elements as bytes

    static Cell cellOf(const XYZ& point, int level);
};
