/*
 * Converts between the number arrays of these properties and the forms that callers use: value
 * arrays, points, packed colors, dates and transforms. Setters turn their argument into a pointer
 * to the first number and end in setValueInternal_, which the date setter and the internal setters
 * reach without validation here. The other setters first ask isValidValue_ and throw if it
 * refuses. The checked forms test the edit scope before that.
 */
#include "Bedrock/Properties/Assets/APropertyArrays.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Core/Values/Limits.h"
#include "Bedrock/Geometry/Transforms/Trf4.h"
#include "Bedrock/Properties/Assets/PropertyInternals.h"

#include <array>

namespace {

constexpr const char* refusedDouble4 = "Invalid value for this APropertyDouble4 property.";

int truncated(double value) { return limit_cast<int>(value, "APropertyArrays", __LINE__); }

std::array<double, 4> unpackColor(DWORD color) {
    // The lowest byte is the first channel, the top byte is ignored, and the fourth channel is set
    // to 1. For example, 0x80FF gives 1.0, 128 / 255, 0.0 and 1.0.
    return {(color & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color >> 16 & 0xFF) / 255.0, 1.0};
}

DWORD packColor(const double* channels) {
    constexpr double textRounding = 0.001; // the six digits of the text form may lie just below a byte
    DWORD color = 0;
    // The byte 50 is 0.196078 in the text form, and times 255 that is 49.99989, which would be cut
    // to 49; with the addition it becomes 50 again. The mask keeps a channel from spilling into
    // its neighbor's byte. The fourth channel is not packed.
    for (int i = 0; i < 3; ++i) color |= DWORD(truncated(channels[i] * 255.0 + textRounding) & 0xFF) << 8 * i;
    return color;
}

// Null if there are too few.
const double* firstOf(const Arr<double>& values, int count) {
    // The pointer leads into `values` and is valid no longer than that array. Further numbers are
    // ignored.
    return values.size() >= count ? values.data() : nullptr;
}

} // namespace

BEDROCK_DEFINE_PERSISTENT(APropertyFloat3) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyDouble2) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyDouble3) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyDouble4) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyDouble44) { DD_ENTRY(m_value); }

// --- three numbers

void APropertyDouble3::setValueAsDoublesInternal_(Arr<double> values) {
    setValueInternal_(firstOf(values, 3));
}

bool APropertyDouble3::isValidValue(XYZ xyz) const {
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidValue_(xyz.asVec3dPtr()));
}

void APropertyDouble3::setValueAsXYZ(XYZ xyz) {
    CHECK_EDITABLE();
    CHECK_VALUE(xyz, "AssetPropertyDoubleArray3d");
    TRANSLATED(setValueAsXYZ_(xyz));
}

void APropertyDouble3::setValueAsXYZ_(XYZ value) {
    CHECK_ARGUMENT(isValidValue_(value.asVec3dPtr()), value,
                   "Invalid value for this APropertyDouble3 property.");
    setValueInternal_(value.asVec3dPtr());
}

DWORD APropertyDouble3::getValueAsColor_() const { return packColor(m_value); }

// The unpacked array is a temporary that lives until the end of this statement, so the pointer
// must not be kept.
void APropertyDouble3::setValueAsColor_(DWORD color) { setValueInternal_(unpackColor(color).data()); }

COleDateTime APropertyDouble3::getValueAsDate() const {
    // The fields that are not set below stay zero, so the result is midnight of that day.
    SYSTEMTIME time{};
    time.wYear = WORD(truncated(m_value[0]));
    time.wMonth = WORD(truncated(m_value[1]));
    time.wDay = WORD(truncated(m_value[2]));
    return COleDateTime(time);
}

void APropertyDouble3::setValueAsDate(COleDateTime date) {
    SYSTEMTIME time;
    // `time` is not filled in if the date is invalid, and it is not read then: -1 is stored three
    // times. getValueAsDate turns -1 into the WORD 65535, which is no valid month, so the date
    // reads back as invalid. The time of day is not kept.
    const XYZ fields = date.GetAsSystemTime(time) ? XYZ(time.wYear, time.wMonth, time.wDay) : XYZ(-1, -1, -1);
    setValueInternal_(fields.asVec3dPtr());
}

// --- four numbers

APropertyDouble4::APropertyDouble4(const AString& name, DWORD color)
    : APropertyOf(name, unpackColor(color).data()) {}

bool APropertyDouble4::isValidValue(Arr<double> value) const {
    PUBLIC_TEXT("bool __cdecl APropertyDouble4::isValidValue(const class Arr<double>) const");
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidValue_(firstOf(value, 4)));
}

void APropertyDouble4::setValueAsDoubles(Arr<double> value) {
    PUBLIC_TEXT("void __cdecl APropertyDouble4::setValueAsDoubles(const class Arr<double>)");
    CHECK_EDITABLE();
    CHECK_VALUE(value, "AssetPropertyDoubleArray4d");
    TRANSLATED(setValueAsDoubles_(value));
}

void APropertyDouble4::setValueAsDoubles_(Arr<double> value) {
    PUBLIC_TEXT("void __cdecl APropertyDouble4::setValueAsDoubles_(const class Arr<double>)");
    // The test must come before the move below, which may leave `value` empty. Too few numbers
    // reach it as null.
    CHECK_ARGUMENT(isValidValue_(firstOf(value, 4)), value, refusedDouble4);
    setValueAsDoublesInternal_(std::move(value));
}

void APropertyDouble4::setValueAsDoublesInternal_(Arr<double> values) {
    setValueInternal_(firstOf(values, 4));
}

DWORD APropertyDouble4::getValueAsColor_() const { return packColor(m_value); }

bool APropertyDouble4::isValidValue(DWORD color) const {
    CHECK_IN_EDIT_SCOPE();
    return TRANSLATED(isValidValue_(unpackColor(color).data()));
}

void APropertyDouble4::setValueAsColor(DWORD color) {
    CHECK_EDITABLE();
    CHECK_VALUE(color, "AssetPropertyDoubleArray4d");
    TRANSLATED(setValueAsColor_(color));
}

void APropertyDouble4::setValueAsColor_(DWORD value) {
    CHECK_ARGUMENT(isValidValue_(unpackColor(value).data()), value, refusedDouble4);
    setValueAsColorInternal_(value);
}

void APropertyDouble4::setValueAsColorInternal_(DWORD color) { setValueInternal_(unpackColor(color).data()); }

// --- the matrix

APropertyDouble44::APropertyDouble44(const AString& name, const Trf& trf) : APropertyOf(name, nullptr) {
    // The base gets no numbers, because getVectors writes straight into the array, which exists
    // once the base is constructed. The vectors start at 0, 4, 8 and 12, so there is a row of four
    // for each.
    trf.getVectors(m_value, m_value + 4, m_value + 8, m_value + 12);
}

APropertyDouble44::APropertyDouble44(const AString& name, const Trf4& trf)
    : APropertyOf(name, trf.getMatrix()) {}
