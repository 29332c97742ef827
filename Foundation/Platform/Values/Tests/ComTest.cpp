/*
 * Checks how variants change their type, what is left of them when they cannot, and how GUIDs are
 * written and read. The conversions are tried both through `ChangeType`, which throws, and through
 * `VariantChangeType`, which returns a code.
 */
#include "Platform/Values/Com.h"

#include "Platform/Base/Exceptions.h"
#include "Testing/PrintText.h"

TEST(Variant, ChangesEachTypeIntoEachOther) {
    const struct {
        _variant_t value;
        LONG integer;
        double real;
        const TCHAR* text;
        bool truth;
    } cases[] = {
        {{}, 0, 0, u"", false},          {LONG(7), 7, 7, u"7", true}, {std::int16_t(-7), -7, -7, u"-7", true},
        {2.5, 2, 2.5, u"2.5", true},     {true, -1, -1, u"-1", true}, {u" 12.5 ", 12, 12.5, u" 12.5 ", true},
        {1e-7, 0, 1e-7, u"1E-07", true},
    };
    for (const auto& c : cases) {
        // Converts a fresh copy each time, so that no result passes through an earlier conversion.
        const auto as = [&c](VARTYPE type) {
            _variant_t value = c.value;
            value.ChangeType(type);
            return value;
        };
        EXPECT_EQ(as(VT_I4).lVal, c.integer) << c.value.vt;
        EXPECT_EQ(as(VT_R8).dblVal, c.real) << c.value.vt;
        EXPECT_EQ(CString(as(VT_BSTR).bstrVal), c.text) << c.value.vt;
        // True is -1 in a variant. 1e-7 counts as true although its integer is 0.
        EXPECT_EQ(as(VT_BOOL).boolVal, c.truth ? -1 : 0) << c.value.vt;
    }
}

TEST(Variant, KeepsItsValueWhenItCannotChange) {
    _variant_t value(u"wall");
    // Source and target are the same variant, so the old text must survive until the conversion
    // has succeeded.
    EXPECT_EQ(VariantChangeType(&value, &value, VT_I4), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(CString(value.bstrVal), u"wall");
    // One more than the largest LONG, 2147483647.
    value = 2147483648.0;
    try {
        value.ChangeType(VT_I4);
        FAIL();
    } catch (COleException* exception) {
        const OwnedException owned(exception);
        EXPECT_EQ(exception->m_sc, DISP_E_OVERFLOW);
    }
}

TEST(Guid, IsReadOnlyInTheFormItIsWritten) {
    GUID guid, read;
    ASSERT_EQ(CoCreateGuid(&guid), S_OK);
    const CString text = StringFromCLSID(guid);
    EXPECT_EQ(CLSIDFromString(text, &read), S_OK);
    EXPECT_EQ(read, guid);
    EXPECT_EQ(UuidToString({0x12ABCDEF, 1, 2, {3, 4, 5, 6, 7, 8, 9, 10}}),
              u"12abcdef-0001-0002-0304-05060708090a");
    // In turn: no braces, a blank at the end, cut short, a "g" for the first digit, and empty.
    for (const CString& bad :
         {UuidToString(guid), text + u" ", text.Left(20), CString(u"{g" + text.Mid(2)), CString()}) {
        EXPECT_EQ(CLSIDFromString(bad, &read), CO_E_CLASSSTRING) << readable(bad);
        EXPECT_EQ(read, GUID());
    }
}
