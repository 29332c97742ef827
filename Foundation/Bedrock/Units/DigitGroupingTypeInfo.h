// The styles of writing numbers that users can choose from: 1,234,567.8 or 12.34.567,8 and so on.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Interface/FormatEnums.h"

class DigitGroupingTypeInfo {
public:
    // Thread-safe; the table lasts as long as the process.
    static const Arr<DigitGroupingTypeInfo>& getDigitGroupingTypeInfoArr();

    DigitGroupingTypeInfo() = default;
    // Throws ArgumentOutOfRangeException for the first value without a name.
    DigitGroupingTypeInfo(DecimalSymbol::Enum dst, DigitGroupingSymbol::Enum dgst,
                          DigitGroupingAmount::Enum dga);
    Owner<DigitGroupingTypeInfo> copy() const { return makeOwner<DigitGroupingTypeInfo>(*this); }
    bool operator==(const DigitGroupingTypeInfo&) const = default;

    DecimalSymbol::Enum getDecimalSymbol() const { return m_decimalSymbol; }
    DigitGroupingSymbol::Enum getDigitGroupingSymbol() const { return m_digitGroupingSymbol; }
    DigitGroupingAmount::Enum getDigitGroupingAmount() const { return m_digitGroupingAmount; }

private:
    DecimalSymbol::Enum m_decimalSymbol = DecimalSymbol::Dot;
    DigitGroupingSymbol::Enum m_digitGroupingSymbol = DigitGroupingSymbol::Comma;
    DigitGroupingAmount::Enum m_digitGroupingAmount = DigitGroupingAmount::Three;
};
