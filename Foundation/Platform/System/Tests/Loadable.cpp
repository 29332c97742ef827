// The module that the tests load and unload.
#include "Platform/System/Resources.h"

extern "C" int loadableAnswer();
int loadableAnswer() { return 42; }

extern "C" const Resource platformResources[];
const Resource platformResources[] = {
    {RT_STRING, 100, u"Ready"}, {RT_RCDATA, 100, "\1\2\3", 3}, {RT_VERSION, 1, u"7.5.0"}, {}};
