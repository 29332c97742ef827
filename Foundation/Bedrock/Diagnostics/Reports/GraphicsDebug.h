// Counts what drawing point clouds costs, for a developer to read.
#pragma once

#include <atomic>

// Three independent atomic counters that any thread may add to. A measurement clears them, draws
// and reads them; since each is read on its own, values read during drawing may not belong
// together.
class GraphicsDebug {
public:
    static void clearNumPointCloudPointCells() { s_numPointCloudPointCells = 0; }
    static int getNumPointCloudPointCells() { return s_numPointCloudPointCells; }
    static void incNumPointCloudPointCells() { ++s_numPointCloudPointCells; }

    static void clearNumPointCloudPoints() { s_numPointCloudPoints = 0; }
    static int getNumPointCloudPoints() { return s_numPointCloudPoints; }
    // Adds a whole batch: after a clear, calls with 500 and 200 leave 700.
    static void incNumPointCloudPoints(int points) { s_numPointCloudPoints += points; }

    static void clearNumPointCloudPointsReadPointsCalls() { s_numPointCloudPointsReadPointsCalls = 0; }
    static int getNumPointCloudPointsReadPointsCalls() { return s_numPointCloudPointsReadPointsCalls; }
    static void incNumPointCloudPointsReadPointsCalls() { ++s_numPointCloudPointsReadPointsCalls; }

private:
    static std::atomic<int> s_numPointCloudPointCells;
    static std::atomic<int> s_numPointCloudPoints;
    static std::atomic<int> s_numPointCloudPointsReadPointsCalls;
};
