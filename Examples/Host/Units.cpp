// Converts values, sets a document's units, saves and loads them, and exports the catalogs.
#include "Host.h"
#include "ModelStorage.h"

#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"
#include "Bedrock/Units/AUnits.h"
#include "Bedrock/Units/DisplayUnitTypeInfo.h"
#include "Bedrock/Units/UnitJson.h"
#include "Bedrock/Units/UnitUtils.h"

#include <cstdio>

namespace {

using enum DisplayUnitType::Enum;

// Converts single values, takes a document's units through a file and back, and writes the unit
// catalogs to a text file. Each step is checked against an expected outcome, and the last two
// print their result only if the check holds. Values are printed through this function, which puts
// the unit's name, loaded from the resources, in brackets after the number.
AString describe(double value, DisplayUnitType::Enum unit) {
    const AString name = AString().loadStr(DisplayUnitTypeInfo::getDisplayUnitTypeInfo(unit)->getNameResId());
    return AString().format("%g (%s)", value, name);
}

// The expected value is in the target unit. It is compared with a tolerance, as floating-point
// conversion need not give exactly 914.4.
void showConversion(double value, DisplayUnitType::Enum from, DisplayUnitType::Enum to, double expected) {
    const double result = UnitUtils::convert(value, from, to);
    check(almostEqual(result, expected), "a value is converted");
    std::puts(NarrowString(describe(value, from) + " = " + describe(result, to)).nstr());
}

void showDocumentUnits() {
    AUnits units(UnitSystem::Imperial);
    units.setFormatOptions(UnitType::UT_Length, FormatOptions(DUT_METERS, UnitSymbolType::UST_M, 0.001));
    units.setDecimalSymbol(DecimalSymbol::Comma);
    units.setDigitGroupingSymbol(DigitGroupingSymbol::Space);

    const std::filesystem::path path = hostFile("units.model");
    saveModel(units, path);
    const Owner<AUnits> loaded = loadModel<AUnits>(path);
    // The pointer is tested first, because the comparison dereferences it.
    if (!check(loaded && *loaded == units, "a document's units come back")) return;
    const DisplayUnitType::Enum unit = loaded->getDisplayUnitType();
    // The stored number is converted to the document's own length unit first, so that number and
    // unit name belong together.
    std::printf("The loaded document shows a stored length of 10 as %s.\n",
                NarrowString(describe(loaded->getDisplayUnits(10, unit), unit)).nstr());
}

void exportCatalogs() {
    const std::filesystem::path path = hostFile("unit-catalogs.txt");
    ADumpContext dc(new CStdioFile(AString(path.c_str()), CFile::modeCreate | CFile::modeWrite));
    dumpUnitInfoToJson(dc);
    if (check(std::filesystem::file_size(path) > 0, "the catalogs are exported"))
        std::printf("The catalogs, as four JSON documents, are in %s.\n", path.c_str());
}

} // namespace

void showUnits() {
    showConversion(36, DUT_DECIMAL_INCHES, DUT_MILLIMETERS, 914.4);
    showConversion(1.5, DUT_HECTARES, DUT_SQUARE_METERS, 15000);
    // Temperatures need an offset besides a factor: 20 * 1.8 + 32 = 68.
    showConversion(20, DUT_CELSIUS, DUT_FAHRENHEIT, 68);
    // A ratio converts by its reciprocal: 1 in 50 is 100 / 50 = 2 percent.
    showConversion(50, DUT_1_RATIO, DUT_PERCENTAGE, 2);
    showDocumentUnits();
    exportCatalogs();
}
