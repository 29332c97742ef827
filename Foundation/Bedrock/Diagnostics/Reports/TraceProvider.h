// The source of this library's events for tracing tools.
#pragma once

#include "Platform/Faults/Tracing.h"

inline constexpr platform::TraceProvider
    g_traceProvider("Corvanta_Ostin_Bedrock",
                    {0xE9BAE088, 0x321E, 0x41DC, {0x8E, 0x36, 0xD3, 0xD9, 0xCC, 0x8B, 0xE7, 0xC9}});

constexpr int VerboseTraces = 5;
