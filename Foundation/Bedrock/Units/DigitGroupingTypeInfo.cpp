/*
 * Holds the fixed list of number styles, built on the first call and then shared by all callers,
 * and the constructor that checks each row of it.
 */
#include "Bedrock/Units/DigitGroupingTypeInfo.h"

#include "Bedrock/Interface/PublicFrame.h"
#include "Platform/Base/NeverDestroyed.h"

const Arr<DigitGroupingTypeInfo>& DigitGroupingTypeInfo::getDigitGroupingTypeInfoArr() {
    // The order is decimal symbol, grouping symbol, amount: the third row writes 1 234 567,8. No
    // row uses one character for both symbols, which the constructor does not check.
    static const NeverDestroyed<Arr<DigitGroupingTypeInfo>> styles(Arr<DigitGroupingTypeInfo>{
        {DecimalSymbol::Dot, DigitGroupingSymbol::Comma, DigitGroupingAmount::Three},
        {DecimalSymbol::Comma, DigitGroupingSymbol::Dot, DigitGroupingAmount::Three},
        {DecimalSymbol::Comma, DigitGroupingSymbol::Space, DigitGroupingAmount::Three},
        {DecimalSymbol::Dot, DigitGroupingSymbol::Apostrophe, DigitGroupingAmount::Three},
        {DecimalSymbol::Dot, DigitGroupingSymbol::Comma, DigitGroupingAmount::Two},
        {DecimalSymbol::Comma, DigitGroupingSymbol::Dot, DigitGroupingAmount::Two},
        {DecimalSymbol::Dot, DigitGroupingSymbol::Space, DigitGroupingAmount::Two},
        {DecimalSymbol::Dot, DigitGroupingSymbol::Apostrophe, DigitGroupingAmount::Two},
    });
    return *styles;
}

DigitGroupingTypeInfo::DigitGroupingTypeInfo(DecimalSymbol::Enum dst, DigitGroupingSymbol::Enum dgst,
                                             DigitGroupingAmount::Enum dga)
    : m_decimalSymbol(dst), m_digitGroupingSymbol(dgst), m_digitGroupingAmount(dga) {
    // The members are already set here, but a throw means that no object comes into being.
    CHECK_ENUM(dst);
    CHECK_ENUM(dgst);
    CHECK_ENUM(dga);
}
