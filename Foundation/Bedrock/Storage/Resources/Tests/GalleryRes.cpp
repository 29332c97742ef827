// The translated resources of the project set "Gallery".
#include "Platform/System/Resources.h"

extern "C" const Resource platformResources[];
[[gnu::section(".data.rel.ro.resources")]] const Resource platformResources[] = {
    {RT_STRING, 20, u"Titel"}, {RT_DIALOG, 21, "form", 4}, {RT_DLGINIT, 21, "init", 4}, {}};
