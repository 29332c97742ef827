// The order and the validity of element names.
#pragma once

class AString;

class NamingUtils {
public:
    // -1, 0 or 1. Numbers in names count by their value.
    static int compareNames(const AString& a, const AString& b);
    static bool isValidName(const AString& name);
};
