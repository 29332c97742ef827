// Searching as one types. A search text is cut into words at blanks, tabs and line ends; a word is found
// anywhere inside a string, whatever the case of its letters.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

// A range of characters in one of several strings.
class MatchItem {
public:
    MatchItem() = default;
    MatchItem(int whichString, int startIndex, int length)
        : m_whichString(whichString), m_startIndex(startIndex), m_length(length) {}

    int getWhichString() const { return m_whichString; }
    int getStartIndex() const { return m_startIndex; }
    int getLength() const { return m_length; }
    int getEndIndex() const { return m_startIndex - 1 + m_length; } // of the last character
    void setWhichString(int whichString) { m_whichString = whichString; }
    void setStartIndex(int startIndex) { m_startIndex = startIndex; }
    void setLength(int length) { m_length = length; }

    bool isValid() const { return m_whichString >= 0 && m_startIndex >= 0 && m_length >= 1; }
    // Returns the first difference that is not 0: of the strings, the starts or the lengths.
    int compareTo(const MatchItem& other) const;
    bool isOverlappedWith(const MatchItem& other) const;

private:
    int m_whichString = 0;
    int m_startIndex = 0;
    int m_length = 0;
};

class Matcher {
public:
    // Tells whether the strings together hold every word, each at a place of its own. A blank search text
    // matches.
    static bool match(const Arr<AString>& strings, const AString& searchText);
    // Returns the ranges of `text` that hold any of the words, in order. Ranges that overlap are merged;
    // those that only touch are not.
    static Arr<MatchItem> computeHighlightMatchItems(const AString& text, const AString& searchText);
};
