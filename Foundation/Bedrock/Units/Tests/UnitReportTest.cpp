/*
 * Captures the plain text report of the units and checks its opening, its end and some lines
 * between them.
 */
#include "Bedrock/Units/UnitReport.h"

#include "Testing/DumpedText.h"

#include <gtest/gtest.h>

namespace {

std::string report() {
    std::string text = dumpedText(dumpUnitInfo);
    // The expected parts use bare line feeds, so carriage returns are dropped first.
    std::erase(text, '\r');
    return text;
}

TEST(UnitReport, ListsEachDimensionWithItsTypesAndUnits) {
    const std::string text = report();
    EXPECT_TRUE(text.starts_with("BEGIN unit info\n\nDimension: (unitless)\nUnit types:\n"
                                 "  Number, \"NUMBER\", Common, has restricted display unit type list:\n"
                                 "    General, Fixed, Currency, Percentage\n"));
    // Each part is searched for in the whole text, so their order here is free. Together they
    // cover a negative exponent, a hidden type, an input-only unit, symbols, an offset and the
    // list of purposes.
    for (const char* const part : {
             "\n\nDimension: Length^-3 * Mass^1\n",
             "  Sheet length (hidden in UI), \"PAPER LENGTH\", Common\n",
             "m^2 (input only); accuracy: 0.001000000000; conversion factor: 1.000000000000\n",
             "  Kelvin, \"KELVIN\"; symbols: K; accuracy",
             "; conversion offset: 273.150000000000\n",
             "purposes:\n\nnumber:\ngeneral, number_fixed, currency, percentage\n\n",
         })
        EXPECT_NE(text.find(part), std::string::npos) << part;
    EXPECT_TRUE(text.ends_with("\n\nEND unit info\n"));
}

} // namespace
