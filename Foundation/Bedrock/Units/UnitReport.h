// The unit catalogs as text, for those who write documentation.
#pragma once

class ADumpContext;

// Lists the unit types and display units of each dimension. Then lists, for the unit types that the running
// product offers, the keys that a type catalog may use.
void dumpUnitInfo(ADumpContext& dc);
