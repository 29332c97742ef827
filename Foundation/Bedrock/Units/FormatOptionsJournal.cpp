// The journal string of a format: ten fields, each written as label<number> and read by its position alone.
#include "Bedrock/Units/FormatOptions.h"

#include "Bedrock/Units/UnitUtils.h"

#include <optional>

namespace {

// The fields in their order.
struct JournalFields {
    // parse overwrites all ten values or returns nothing, so the initial ones show only where
    // toJournalString leaves a field out. A default format is thus written with DUT_GENERAL,
    // although a new FormatOptions holds DUT_METERS.
    double accuracy = 1;
    int symbol = UnitSymbolType::UST_NONE;
    int unit = DisplayUnitType::DUT_GENERAL;
    int suppressLeadingZeros = 0;
    int usePlusPrefix = 0;
    int useDefault = 0;
    int suppressTrailingZeros = 0;
    int suppressSpaces = 0;
    int useGrouping = 0;
    int roundingMethod = RoundingMethod::Nearest;
};

// Recorded journals hold the label with three p's.
AString toText(const JournalFields& fields) {
    // The order must match the list of pointers in parse, since labels are not compared on
    // reading. The accuracy 0.01 is written as 0.01000000000000000021.
    return AString().format("accu<%.20f>_symbol<%d>_units<%d>_suppressLead<%d>_plusPrefix<%d>_useDefault<%d>"
                            "_supppressTrail<%d>_suppressSpace<%d>_Grouping<%d>_roundingMethod<%d>",
                            fields.accuracy, fields.symbol, fields.unit, fields.suppressLeadingZeros,
                            fields.usePlusPrefix, fields.useDefault, fields.suppressTrailingZeros,
                            fields.suppressSpaces, fields.useGrouping, fields.roundingMethod);
}

// Returns the next field from `position` on, and moves past it. Returns the empty string if there is none.
AString nextField(const AString& text, int& position) {
    // The closing bracket is sought from the opening one on, so a stray one in a label does no
    // harm. In "_units<3>", open is 6, close is 8 and the result is "3". An empty pair also gives
    // the empty string, but moves the position.
    const int open = text.find(u'<', position);
    const int close = open < 0 ? -1 : text.find(u'>', open);
    if (close < 0) return {};
    position = close + 1;
    return text.mid(open + 1, close - open - 1);
}

bool readInt(const AString& text, int& position, int* number) {
    const AString field = nextField(text, position);
    return !field.isEmpty() && field.toInt(number);
}

std::optional<JournalFields> parse(const AString& text) {
    JournalFields fields;
    int position = 0;
    const AString accuracy = nextField(text, position);
    if (accuracy.isEmpty() || !accuracy.toDouble(&fields.accuracy)) return {};
    // All nine must be present and read as integers, even if useDefault then makes the others
    // irrelevant.
    for (int* const number : {&fields.symbol, &fields.unit, &fields.suppressLeadingZeros,
                              &fields.usePlusPrefix, &fields.useDefault, &fields.suppressTrailingZeros,
                              &fields.suppressSpaces, &fields.useGrouping, &fields.roundingMethod})
        if (!readInt(text, position, number)) return {};
    // An eleventh field that holds a number makes the text malformed.
    if (int surplus = 0; readInt(text, position, &surplus)) return {};
    return fields;
}

} // namespace

AString FormatOptions::toJournalString() const {
    // The fields of a default format may hold leftovers from the Internal setters. None is
    // written, so all default formats give the same text.
    if (m_bUseDefault) return toText({.useDefault = 1});
    return toText({.accuracy = m_accuracy,
                   .symbol = m_unitSymbol,
                   .unit = m_displayUnits,
                   .suppressLeadingZeros = m_bSuppressLeadingZeros,
                   .usePlusPrefix = m_bUsePlusPrefix,
                   .suppressTrailingZeros = m_bSuppressTrailingZeros,
                   .suppressSpaces = m_bSuppressSpaces,
                   .useGrouping = m_bUseGrouping,
                   .roundingMethod = m_roundingMethod});
}

bool FormatOptions::fromJournalString(const AString& text) {
    const std::optional<JournalFields> fields = parse(text);
    if (!fields) return false;
    // Any number but 0 counts as set.
    if (fields->useDefault) {
        *this = FormatOptions();
        return true;
    }

    const auto unit = DisplayUnitType::Enum(fields->unit);
    const auto symbol = UnitSymbolType::Enum(fields->symbol);
    // The constructor below throws for a unit, symbol or accuracy that does not suit, so these
    // tests turn that into a false result. The unit goes first because the other two tests depend
    // on it.
    if (!UnitUtils::isValidDisplayUnit(unit) || !isValidUnitSymbol(unit, symbol) ||
        !isValidAccuracy(unit, fields->accuracy))
        return false;

    // Settings are gathered in a local format, and *this is assigned only after the last setter
    // has accepted its value.
    FormatOptions format(unit, symbol, fields->accuracy);
    // The setters would throw for an unsupported switch. Turning one off passes for every unit.
    if (!format.validateSetSuppressTrailingZeros(fields->suppressTrailingZeros) ||
        !format.validateSetSuppressLeadingZeros(fields->suppressLeadingZeros) ||
        !format.validateSetSuppressSpaces(fields->suppressSpaces) ||
        !format.validateSetUsePlusPrefix(fields->usePlusPrefix))
        return false;

    *this = format.setSuppressTrailingZeros(fields->suppressTrailingZeros)
                .setSuppressLeadingZeros(fields->suppressLeadingZeros)
                .setSuppressSpaces(fields->suppressSpaces)
                .setUsePlusPrefix(fields->usePlusPrefix)
                .setUseDigitGrouping(fields->useGrouping)
                .setRoundingMethod(RoundingMethod::Enum(fields->roundingMethod));
    return true;
}
