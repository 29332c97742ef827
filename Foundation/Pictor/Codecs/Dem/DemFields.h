// Reads and writes the fixed-width fields of a DEM's records.
#pragma once

#include "Pictor/Codecs/Dem/DemFormat.h"

#include <optional>
#include <string>
#include <string_view>

namespace Pictor::DemField {

// --- The record must hold the field.

std::string_view rawText(std::string_view record, Dem::Field field);
// Up to a NUL, and without trailing blanks.
std::string copyTrimmed(std::string_view record, Dem::Field field);
// Both return 0 for what is no number.
int parseInt(std::string_view record, Dem::Field field);
double parseReal(std::string_view record, Dem::Field field);
std::optional<int> parseCheckedInt(std::string_view record, Dem::Field field);

// Degrees from a text such as "LAT:: 45 30 0 N" or "LONG:: -120.25".
std::optional<double> parseLatLonText(std::string_view text);

// --- Each returns `width` characters; asterisks for a number that does not fit.

std::string formatInt(int value, std::size_t width);
std::string formatFixed(double value, std::size_t width, int decimals);
// With a mantissa below 1, as Fortran writes it: "0.300000E+02". Gives up a third of the decimals at most to
// fit.
std::string formatReal(double value, std::size_t width, int decimals, char exponentLetter);

// A record that is being written; blank at first.
class Record {
public:
    const std::string& text() const { return m_text; }

    // At the left end of the field, and cut off at its right end.
    void putText(Dem::Field field, std::string_view text);
    void putInt(Dem::Field field, int value) { putText(field, formatInt(value, field.width)); }
    // Nothing leaves the field blank.
    template <class Code> void putInt(Dem::Field field, const std::optional<Code>& value) {
        if (value) putInt(field, int(*value));
    }
    // D24.15.
    void putReal(Dem::Field field, double value) { putText(field, formatReal(value, field.width, 15, 'D')); }

private:
    std::string m_text = std::string(Dem::recordBytes, ' ');
};

} // namespace Pictor::DemField
