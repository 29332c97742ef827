// The tokens through which a tree of properties becomes one text, and back.
//
//     record     type, name, child flag (0 or 1), [record], count, record..., the tokens of the class
//     value      one token for each number ("%d" or "%g"), string or time; none for a reference
//     collection count, record...            an asset adds its library name and its asset type
//     list       count, then each member's record without its type
//
// Null entries are neither written nor counted. In the text each token reads "{3, abc}," with its length in
// 16-bit units. A text that does not begin with "{" has one token a line.
#pragma once

#include "Bedrock/Properties/Assets/AProperty.h"

class AProperty::AStorage {
public:
    static constexpr int maxDepth = 1000; // of records inside records

    // Writes the property.
    explicit AStorage(const AProperty* property);
    // Splits the text and reads the root property, which the caller must take from `getRoot` and destroy.
    explicit AStorage(const AString& text);
    // Stands in front of the first of these tokens.
    explicit AStorage(Arr<AString> tokens) : m_aTokens(std::move(tokens)) {}

    AProperty* getRoot() const { return m_pProperty; } // null if reading failed
    AString toText() const;

    void addToken(const AString& token);
    void addInteger(int number) { addToken(AString().assign(number)); }
    void writeProperty(const AProperty* property);               // nothing for null
    void writeProperties(const OwnerArr<AProperty>& properties); // their count and their records

    // Reading fails for good when the tokens run out, a count is impossible, a type cannot be made, or
    // records nest too deeply. From then on tokens are empty and properties null.
    bool hasFailed() const { return m_hasFailed; }
    AString nextToken();
    int nextInteger(int fallback); // `fallback` stands for a token that is no number
    AProperty* readProperty();     // the caller owns the result
    OwnerArr<AProperty> readProperties(int count);

private:
    enum class Mode : std::int32_t { Writing = 129, Reading = 130 };

    bool splitBraced(const AString& text);
    int tokensLeft() const { return m_aTokens.size() - 1 - m_nCursor; }

    Mode m_nMode = Mode::Reading;
    Arr<AString> m_aTokens;
    AProperty* m_pProperty = nullptr;
    int m_nCursor = -1; // the last token taken or added
    int m_depth = 0;
    bool m_hasFailed = false;
};
