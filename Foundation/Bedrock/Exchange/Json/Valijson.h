// The validation library, with BoundedRegex in place of the standard library's regular expressions. Only
// JSONSchema.cpp includes it: it is slow to compile.
#pragma once

#include "Bedrock/Exchange/Json/BoundedRegex.h"
#include "Bedrock/Exchange/Json/RapidJson.h"

// The library has no setting for its regular expressions. Inside its namespace, `std::regex` finds these
// first.
namespace valijson::std {

using namespace ::std;
using regex = BoundedRegex;

struct smatch {
    struct Group {
        const string& text;
        string str() const { return text; }
    };
    Group operator[](size_t index) const { return {groups.at(index)}; }
    vector<string> groups;
};

inline bool regex_search(const string& text, const regex& pattern) { return pattern.occursIn(text); }
inline bool regex_match(const string& text, const regex& pattern) { return pattern.matches(text); }
inline bool regex_match(const string& text, smatch& match, const regex& pattern) {
    return pattern.matches(text, &match.groups);
}

} // namespace valijson::std

// The adapter defines an assertion of its own, which must not reach RapidJSON.
#pragma push_macro("RAPIDJSON_ASSERT")
#undef RAPIDJSON_ASSERT
#include <valijson/adapters/rapidjson_adapter.hpp>
#pragma pop_macro("RAPIDJSON_ASSERT")

// The adapter would wrap an integer beyond the signed range to a negative one. It counts as a double as well,
// which the library asks for first.
template <> inline bool valijson::adapters::GenericRapidJsonValue<rapidjson::Value>::isDouble() const {
    return m_value.IsNumber() && !m_value.IsInt64();
}

template <>
inline bool valijson::adapters::GenericRapidJsonValue<rapidjson::Value>::getDouble(double& result) const {
    if (!isDouble()) return false;
    result = m_value.GetDouble();
    return true;
}

#include <valijson/schema.hpp>
#include <valijson/schema_parser.hpp>
#include <valijson/validator.hpp>
