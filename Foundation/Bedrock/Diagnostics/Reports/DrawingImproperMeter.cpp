/*
 * Holds the count of live instances, shared by all threads.
 */
#include "Bedrock/Diagnostics/Reports/DrawingImproperMeter.h"

constinit std::atomic<int> DrawingImproperMeter::s_count = 0;
