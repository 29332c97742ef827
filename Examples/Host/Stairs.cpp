// A module of the host's own, loaded by Libraries.cpp. It exports a function, and a table of what it carries
// besides code.
#include "Platform/System/Resources.h"

extern "C" int stepsFor(int height);
int stepsFor(int height) { return (height + 179) / 180; }

extern "C" const Resource platformResources[];
constexpr char rule[] = "no step is higher than 180 mm";
const Resource platformResources[] = {{RT_RCDATA, 1, rule, sizeof rule - 1}, {}};
