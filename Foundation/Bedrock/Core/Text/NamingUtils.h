// The order and the validity of element names.
#pragma once

class AString;

class NamingUtils {
public:
    static int compareNames(const AString& a,
                            const AString& b); // -1, 0 or 1; numbers in names by their value
    static bool isValidName(const AString& name);
};
