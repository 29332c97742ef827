/*
 * Turns a tree of properties into a flat run of tokens and back, and that run into one text.
 * Writing and reading share the token array and a cursor that stands on the last token used. Each
 * property handles its own tokens, and nested ones come back here through writeProperty and
 * readProperty, so both directions must keep the same order. A failure while reading sets a flag
 * that stays set, so a caller can read on and test it once at the end.
 */
#include "Bedrock/Properties/Assets/APropertyStorage.h"

#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Properties/Assets/PropertyInternals.h"
#include "Platform/Base/IgnoreFailure.h"

#include <string_view>

AProperty::AStorage::AStorage(const AProperty* property)
    : m_nMode(Mode::Writing), m_pProperty(const_cast<AProperty*>(property)) {
    writeProperty(property);
}

AProperty::AStorage::AStorage(const AString& text) {
    if (text.isEmpty()) return;
    if (text.astr()[0] == u'{')
        m_hasFailed = !splitBraced(text);
    else
        StringUtil::extractStringsToArray(text, m_aTokens, u'\n');
    m_pProperty = readProperty();
}

// The length alone decides where a token ends, so braces and commas may occur inside it: "{4,
// a},b}," yields the token "a},b".
bool AProperty::AStorage::splitBraced(const AString& text) {
    std::u16string_view rest(text.astr(), text.getLength());
    const auto take = [&rest](std::size_t count) {
        const AString part = CString(rest.data(), int(count));
        rest.remove_prefix(count);
        return part;
    };
    const auto skip = [&rest](std::u16string_view expected) {
        if (!rest.starts_with(expected)) return false;
        rest.remove_prefix(expected.size());
        return true;
    };
    while (!rest.empty()) {
        if (!skip(u"{")) return false;
        const std::size_t comma = rest.find(u',');
        int length;
        if (comma == rest.npos || !take(comma).toInt(&length) || !skip(u", ")) return false;
        if (length < 0 || std::size_t(length) > rest.size()) return false;
        m_aTokens.appendOne(take(length));
        if (!skip(u"},")) return false;
    }
    return true;
}

AString AProperty::AStorage::toText() const {
    AString text;
    for (const AString& token : m_aTokens)
        text.append(u'{').append(token.getLength()).append(u", ").append(token).append(u"},");
    return text;
}

void AProperty::AStorage::addToken(const AString& token) {
    m_aTokens.appendOne(token);
    ++m_nCursor;
}

void AProperty::AStorage::writeProperty(const AProperty* property) {
    if (!property) return;
    // The type goes first because readProperty must create the object before that object can read
    // the rest.
    addInteger(property->getType());
    property->write(*this);
}

void AProperty::AStorage::writeProperties(const OwnerArr<AProperty>& properties) {
    addInteger(PropertyInternals::countPresent(properties));
    for (const auto& property : properties) writeProperty(property.get());
}

AString AProperty::AStorage::nextToken() {
    if (tokensLeft() <= 0) m_hasFailed = true;
    return m_hasFailed ? AString() : m_aTokens[++m_nCursor];
}

int AProperty::AStorage::nextInteger(int fallback) {
    int number = fallback;
    nextToken().toInt(&number);
    return number;
}

AProperty* AProperty::AStorage::readProperty() {
    const auto type = PropertyType::Enum(nextInteger(/*fallback=*/-1));
    // Nested records recurse through read, so this bounds the stack. Depths 0 to 999 pass, and a
    // record at depth 1000 fails.
    if (m_depth >= maxDepth) m_hasFailed = true;
    if (m_hasFailed) return nullptr;
    Owner<AProperty> property = PropertyInternals::createForReading(type);
    if (!property) {
        m_hasFailed = true;
        return nullptr;
    }
    const TemporaryValueSetter<int> deeper(m_depth, m_depth + 1);
    property->read(*this);
    // Only the flag decides. What read returned is ignored, so a property that merely disliked its
    // value is still handed over.
    return m_hasFailed ? nullptr : property.relinquish();
}

OwnerArr<AProperty> AProperty::AStorage::readProperties(int count) {
    // A record takes at least one token, so a larger count cannot be true.
    if (count < 0 || count > tokensLeft()) m_hasFailed = true;
    OwnerArr<AProperty> properties;
    while (properties.size() < count && !m_hasFailed) {
        // Null comes only with the flag set, so the loop always ends.
        Owner<AProperty> property(readProperty());
        if (property) properties.appendOne(std::move(property));
    }
    return properties;
}

AString AProperty::toString(const AProperty* property) {
    AString text;
    ignoreFailure([&] { text = AStorage(property).toText(); });
    return text;
}

AProperty* AProperty::fromString(const AString& text) { return AStorage(text).getRoot(); }
