// The order and the validity of element names.
#pragma once

class AString;

class NamingUtils {
public:
    // Returns -1, 0 or 1. Numbers in names are compared by value.
    static int compareNames(const AString& a, const AString& b);
    static bool isValidName(const AString& name);
};
