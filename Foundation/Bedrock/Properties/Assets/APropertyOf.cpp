#include "Bedrock/Properties/Assets/APropertyOf.h"

#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Properties/Assets/APropertyInt64.h"
#include "Bedrock/Properties/Assets/APropertyStorage.h"
#include "Bedrock/Properties/Assets/PropertyInternals.h"

#include <cerrno>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <span>
#include <string>

namespace {

using Nested = Owner<AProperty>;

// A single value is treated as an array of one element.
template <class Value> auto elementsOf(Value& value) {
    if constexpr (std::is_array_v<Value>)
        return std::span(value);
    else
        return std::span<Value, 1>(&value, 1);
}

template <class Element> Element copyOf(const Element& element) { return element; }
Nested copyOf(const Nested& element) { return PropertyInternals::cloneOf(element); }

template <class Value> void copyValue(const Value& source, Value& target) {
    std::ranges::transform(elementsOf(source), elementsOf(target).begin(),
                           [](const auto& element) { return copyOf(element); });
}

template <class Real> bool isClose(Real a, Real b, Real tolerance) {
    if (a == b || (std::isnan(a) && std::isnan(b))) return true;
    return std::isfinite(a - b) && std::abs(std::max(a, b)) * tolerance >= std::abs(a - b);
}

template <class Element> bool isSame(const Element& a, const Element& b) { return a == b; }
bool isSame(double a, double b) { return isClose(a, b, 1e-9); }
bool isSame(float a, float b) { return isClose(a, b, 3e-5f); }
bool isSame(const Nested& a, const Nested& b) { return a && b ? a->isEqual(*b) : !a && !b; }

AString tokenOf(int value) { return AString().assign(value); }
AString tokenOf(double value) { return AString().format("%g", value); }
AString tokenOf(const AString& value) { return value; }
AString tokenOf(Int64Wrapper value) { return std::to_string(Int64(value)).c_str(); }
AString tokenOf(UInt64Wrapper value) { return std::to_string(UInt64(value)).c_str(); }

// Each `parse` leaves the value unchanged if it returns false.

template <class Integer>
bool parseWith(Integer (*convert)(const char*, char**, int), const AString& token, Integer& value) {
    const NarrowString text(token);
    char* end;
    errno = 0;
    const Integer number = convert(text.nstr(), &end, 10);
    if (end == text.nstr() || *end || errno == ERANGE) return false;
    value = number;
    return true;
}

bool parse(const AString& token, int& value) {
    long long number;
    if (!parseWith(std::strtoll, token, number) || number < INT_MIN || number > INT_MAX) return false;
    value = int(number);
    return true;
}

bool parse(const AString& token, Int64Wrapper& value) {
    long long number;
    if (!parseWith(std::strtoll, token, number)) return false;
    value = number;
    return true;
}

bool parse(const AString& token, UInt64Wrapper& value) {
    unsigned long long number;
    if (!parseWith(std::strtoull, token, number)) return false;
    value = number;
    return true;
}

bool parse(const AString& token, bool& value) {
    int number;
    if (!token.toInt(&number)) return false;
    value = number != 0;
    return true;
}

bool parse(const AString& token, double& value) { return token.toDouble(&value); }

bool parse(const AString& token, float& value) {
    double number;
    if (!token.toDouble(&number)) return false;
    value = float(number);
    return true;
}

bool parse(const AString& token, AString& value) {
    value = token;
    return true;
}

} // namespace

template <class Value> APropertyOf<Value>::APropertyOf(const APropertyOf& other) : AProperty(other) {
    copyValue(other.m_value, m_value);
}

template <class Value> void APropertyOf<Value>::assign(const AProperty& other) {
    if (!isCompatible(other)) return;
    Value value{}; // copied first, since either step may destroy `other`
    copyValue(static_cast<const APropertyOf&>(other).m_value, value);
    AProperty::assign(other);
    std::ranges::move(elementsOf(value), elementsOf(m_value).begin());
}

template <class Value> bool APropertyOf<Value>::isEqual(const AProperty& other) const {
    return AProperty::isEqual(other) &&
           std::ranges::equal(elementsOf(m_value), elementsOf(static_cast<const APropertyOf&>(other).m_value),
                              [](const auto& a, const auto& b) { return isSame(a, b); });
}

template <class Value> bool APropertyOf<Value>::write(AStorage& storage) const {
    AProperty::write(storage);
    if constexpr (!std::is_same_v<Value, Nested>)
        for (const auto& element : elementsOf(m_value)) storage.addToken(tokenOf(element));
    return true;
}

template <class Value> bool APropertyOf<Value>::read(AStorage& storage) {
    if constexpr (std::is_same_v<Value, Nested>) {
        return AProperty::read(storage);
    } else {
        AProperty::read(storage);
        for (auto& element : elementsOf(m_value)) {
            const AString token = storage.nextToken();
            if (storage.hasFailed() || !parse(token, element)) return false;
        }
        return true;
    }
}

template <class Value> bool APropertyOf<Value>::isValidValue_(Passed value) const {
    if (!canValidate_()) return true;
    Owner<AProperty> trial(clone());
    static_cast<APropertyOf&>(*trial).setValueInternal_(std::move(value));
    return isAcceptedByOwner(std::move(trial));
}

template class APropertyOf<bool>;
template class APropertyOf<int>;
template class APropertyOf<float>;
template class APropertyOf<double>;
template class APropertyOf<AString>;
template class APropertyOf<float[3]>;
template class APropertyOf<double[2]>;
template class APropertyOf<double[3]>;
template class APropertyOf<double[4]>;
template class APropertyOf<double[16]>;
template class APropertyOf<Int64Wrapper>;
template class APropertyOf<UInt64Wrapper>;
template class APropertyOf<Nested>;
