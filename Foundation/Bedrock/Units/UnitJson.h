// The unit catalogs as JSON, for tools outside the application.
#pragma once

class ADumpContext;

// Prints four documents, each between a START and an END line: unit groups ("domains"), unit types
// ("measurable_quantities"), display units ("measurement_units") and symbols ("unit_symbols"). Each row is a
// resource object with "type", "id", "attributes" and "relationships" to the others. Names, and the ids of
// the groups, are in the product's language. An inconsistent row is reported as a warning, and written as far
// as its data allow.
void dumpUnitInfoToJson(ADumpContext& dc);
