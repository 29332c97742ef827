/*
 * Defines the three counters, which start at zero without any code at startup.
 */
#include "Bedrock/Diagnostics/Reports/GraphicsDebug.h"

constinit std::atomic<int> GraphicsDebug::s_numPointCloudPointCells = 0;
constinit std::atomic<int> GraphicsDebug::s_numPointCloudPoints = 0;
constinit std::atomic<int> GraphicsDebug::s_numPointCloudPointsReadPointsCalls = 0;
