/*
 * Validates JSON texts with valijson, but replaces several of its keywords by checks of its own. A
 * SchemaHolder first loads a schema, which means parsing it, passing it to guardSchema and
 * compiling it into constraints, and then runs those constraints over a parsed text. The
 * constraints are closures that count their work and their errors in the holder, so a text that
 * costs too much is stopped by an exception and reported as not conforming. Compiling and
 * validating both run in runDeep, on a thread whose stack is sized from the extent that loading
 * found, so a successful `load` must come before `validateJSON`.
 */
#include "Bedrock/Exchange/Json/JSONSchema.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Exchange/Json/JSONDocument.h"
#include "Bedrock/Exchange/Json/SchemaGuard.h"
#include "Bedrock/Exchange/Json/Valijson.h"
#include "Platform/Threads/Threads.h"

#include <cfloat>
#include <cmath>
#include <functional>
#include <map>
#include <unordered_set>

namespace JSONSchema {
namespace {

using Context = std::vector<std::string>;
using valijson::ValidationResults;
using valijson::adapters::Adapter;
using valijson::adapters::RapidJsonAdapter;
using Check = std::function<bool(const Adapter& value, const Context& context, ValidationResults* results)>;

// A keyword of our own. `makeCheck` is called with the keyword's value in each subschema that has it.
class Keyword final : public valijson::ConstraintBuilder {
public:
    explicit Keyword(std::function<Check(const Adapter&)> makeCheck) : m_makeCheck(std::move(makeCheck)) {}
    // Runs while the schema is populated. A keyword value that makeCheck refuses by throwing
    // therefore fails the loading of the schema, not the validation of a text.
    valijson::constraints::Constraint* make(const Adapter& value) const override {
        return new Constraint(m_makeCheck(value));
    }

private:
    // The library stores a constraint by asking for its size and letting it copy itself into
    // memory that the library provides. A copy duplicates the std::function, so state that must
    // not be duplicated has to sit behind a shared_ptr, as in makeFormatCheck and makeEnumCheck.
    struct Constraint final : valijson::constraints::PolyConstraint {
        explicit Constraint(Check check) : check(std::move(check)) {}
        bool validate(const Adapter& value, const Context& context,
                      ValidationResults* results) const override {
            return check(value, context, results);
        }
        valijson::constraints::Constraint* cloneInto(void* place) const override {
            return new (place) Constraint(*this);
        }
        std::size_t sizeOf() const override { return sizeof *this; }

        Check check;
    };

    std::function<Check(const Adapter&)> m_makeCheck;
};

// Leaves the test of the format to the library, through a small schema that has this one
// constraint. That schema is built once, at loading, and the copies of the closure share it.
Check makeFormatCheck(const Adapter& format) {
    valijson::constraints::FormatConstraint constraint;
    constraint.setFormat(format.asString());
    const auto schema = std::make_shared<valijson::Schema>();
    schema->addConstraint(constraint);
    return [schema, name = format.asString()](const Adapter& value, const Context& context,
                                              ValidationResults* results) {
        // A format says nothing about other kinds of values, so they conform. The checks below
        // treat values outside their keyword's kind in the same way.
        if (!value.isString()) return true;
        const std::string text = value.getString();
        // Borrows the bytes of `text` instead of copying them, so `text` must outlive it. The
        // explicit length keeps NULs inside the string.
        const JSON::RapidValue string(text.data(), unsigned(text.size()));
        // No results are passed on, because the error pushed below replaces the library's own.
        if (valijson::Validator().validate(*schema, RapidJsonAdapter(string), nullptr)) return true;
        if (results) results->pushError(context, "String should be a valid " + name);
        return false;
    };
}

// Holds every double and every 64-bit integer exactly.
long double exactNumber(const Adapter& number) {
    // The exactness rests on a long double with at least 64 bits of mantissa. In a plain double,
    // 2^53 + 1 would become 2^53.
    if (!number.isInteger()) return number.getDouble();
    // The getter is signed, so the cast restores the upper half of the unsigned range: -1 becomes
    // 18446744073709551615.
    if (number.isDouble()) return UInt64(number.getInteger()); // beyond the signed range
    return number.getInteger();
}

Check makeMultipleOfCheck(const Adapter& keyword) {
    // Anything but a number counts as 0, so the next test refuses wrong kinds, zero and negative
    // divisors together.
    const long double divisor = keyword.isNumber() ? exactNumber(keyword) : 0;
    if (divisor <= 0) throw std::runtime_error("'multipleOf' must be a number greater than 0.");
    // A decimal fraction such as 0.01 was rounded when it was read, and so was its multiple. Where that error
    // reaches half the divisor, nobody can tell, and every number is accepted.
    const long double tolerance = divisor == std::trunc(divisor) ? 0 : 2 * DBL_EPSILON;
    return [=](const Adapter& value, const Context& context, ValidationResults* results) {
        if (!value.isNumber()) return true;
        const long double number = std::abs(exactNumber(value));
        // std::remainder measures the distance to the nearest multiple, so a number just below one
        // gives a tiny negative result, where fmod would give nearly the whole divisor. For 7 and
        // a divisor of 2 it gives -1, and the check fails.
        if (std::abs(std::remainder(number, divisor)) <= number * tolerance) return true;
        if (results) results->pushError(context, "Value should be a multiple of " + std::to_string(divisor));
        return false;
    };
}

// Compares exactly, which the library does not do beyond 2^53.
Check makeLimitCheck(const Adapter& keyword, const char* should, bool (*holds)(long double, long double)) {
    // Refuses a boolean too, so the exclusive limits must also be given as numbers.
    if (!keyword.isNumber()) throw std::runtime_error("A limit must be a number.");
    // The limit is converted once, at loading. `should` is kept as a bare pointer and must outlive
    // the schema, which the string literals of the callers do.
    return [=, limit = exactNumber(keyword)](const Adapter& value, const Context& context,
                                             ValidationResults* results) {
        if (!value.isNumber() || holds(exactNumber(value), limit)) return true;
        if (results)
            results->pushError(context, std::string("Value should be ") + should + std::to_string(limit));
        return false;
    };
}

// Appends a text that exactly the equal values share. Stops early once the text has more than `longest`
// bytes.
void appendIdentity(const Adapter& value, std::string& identity, std::size_t longest = std::string::npos) {
    // The length in front makes a text delimit itself. ["a","b"] gives ["1:a"1:b], while an array
    // with the one string a"1:b gives ["5:a"1:b], so content cannot imitate structure.
    const auto appendText = [&](const std::string& text) {
        identity += '"' + std::to_string(text.size()) + ':' + text;
    };
    if (value.isArray()) {
        identity += '[';
        value.applyToArray([&](const Adapter& element) {
            appendIdentity(element, identity, longest);
            // Returning false ends the loop. The text is then longer than `longest`, so it cannot
            // equal an accepted one even though it is incomplete.
            return identity.size() <= longest;
        });
        identity += ']';
    } else if (value.isObject()) {
        // The map sorts the members by name, so objects that differ only in the order of their
        // members share a text. The contents of a repeated name are joined under that name.
        std::map<std::string, std::string> members;
        // Starts with what precedes the object, because the members are gathered outside
        // `identity` and would not show in its length until the end.
        std::size_t bytes = identity.size();
        value.applyToObject([&](const std::string& name, const Adapter& member) {
            appendIdentity(member, members[name], longest);
            bytes += name.size() + members[name].size();
            return bytes <= longest;
        });
        identity += '{';
        for (const auto& [name, content] : members) {
            appendText(name);
            identity += content;
        }
        identity += '}';
    } else if (value.isString()) {
        appendText(value.getString());
    } else if (value.isNumber()) {
        char digits[48];
        // Hexadecimal digits lose nothing, and both 1 and 1.0 arrive here as the same long double,
        // so they count as equal. The semicolon ends the number, so that neighbours in an array
        // cannot run together.
        std::snprintf(digits, sizeof digits, "#%La;", exactNumber(value) + 0); // -0 becomes 0
        identity += digits;
    } else if (value.isBool()) {
        identity += value.getBool() ? 't' : 'f';
    } else {
        identity += 'n';
    }
}

// Looks the value up, where the library would compare it with every entry.
Check makeEnumCheck(const Adapter& keyword) {
    if (!keyword.isArray()) throw std::runtime_error("'enum' must be an array.");
    // Shared, because the closure is copied along with its constraint and the set may be large.
    const auto accepted = std::make_shared<std::unordered_set<std::string>>();
    std::size_t longest = 0;
    keyword.applyToArray([&](const Adapter& entry) {
        std::string identity;
        appendIdentity(entry, identity);
        // Must come before the insertion, which moves the text away.
        longest = std::max(longest, identity.size());
        accepted->insert(std::move(identity));
        return true;
    });
    return [=](const Adapter& value, const Context& context, ValidationResults* results) {
        std::string identity;
        // Gives up on values that are longer than any entry. For ["N","S"] the longest text is
        // "1:N with 4 bytes, so an array of a thousand numbers is left after its first element.
        appendIdentity(value, identity, longest);
        if (accepted->contains(identity)) return true;
        if (results) results->pushError(context, "Value should be one of those listed.");
        return false;
    };
}

// `charge` counts steps of the validation.
Check makeUniqueItemsCheck(const Adapter& keyword, std::function<void(Int64)> charge) {
    if (!keyword.maybeBool()) throw std::runtime_error("'uniqueItems' must be true or false.");
    return [required = keyword.asBool(), charge = std::move(charge)](
               const Adapter& value, const Context& context, ValidationResults* results) {
        if (!required || !value.isArray()) return true;
        // Maps the text of each distinct element to the index where it first stood.
        std::map<std::string, std::size_t> firstIndices;
        std::size_t count = 0;
        value.applyToArray([&](const Adapter& element) {
            std::string identity;
            appendIdentity(element, identity);
            // Charged by bytes rather than by elements, since a single element can be a large
            // tree. The call throws once the steps are used up.
            charge(std::ssize(identity));
            // A repeated element leaves the stored index alone. [1,2,1] reports #0 and #2, and
            // ends with 2 entries for 3 elements, which fails the check.
            const auto [first, isNew] = firstIndices.try_emplace(std::move(identity), count);
            if (!isNew && results)
                results->pushError(context, "Elements #" + std::to_string(first->second) + " and #" +
                                                std::to_string(count) + " should differ.");
            ++count;
            return true;
        });
        return firstIndices.size() == count;
    };
}

// Runs work that recurses up to `levels` deep, on a thread whose stack holds that. Rethrows what it throws.
void runDeep(std::size_t levels, const std::function<void()>& work) {
    // The largest stack is (60,000 + 64) * 32 KiB = 1,968,177,152 bytes, which fits a UINT and
    // stays below 2 GiB. The base levels give even the smallest job 2 MiB.
    constexpr std::size_t bytesPerLevel = 32 << 10, mostLevels = 60'000, baseLevels = 64;
    if (levels > mostLevels) throw std::runtime_error("The schema is too large or too deeply nested.");
    // Lives on the stack of the caller, and the new thread uses it by address. That holds because
    // this function does not return before the thread has ended.
    struct Job {
        const std::function<void()>& work;
        std::exception_ptr failure;
    } job = {work, nullptr};
    const auto run = [](void* argument) -> UINT {
        Job& running = *static_cast<Job*>(argument);
        try {
            running.work();
        } catch (const std::exception&) {
            // An exception cannot leave its thread, so it is carried over. It keeps its real type,
            // by which validateJSON tells TooManyErrors from other failures.
            running.failure = std::current_exception();
        }
        return 0;
    };
    const platform::OwnedHandle thread =
        AfxBeginThread(run, &job, /*priority=*/0, UINT((levels + baseLevels) * bytesPerLevel));
    if (!thread) throw std::runtime_error("There is not enough memory for the schema.");
    WaitForSingleObject(thread.get(), INFINITE);
    if (job.failure) std::rethrow_exception(job.failure);
}

// Counts the value itself: a number or an empty array has depth 1, and [[1]] has depth 3. The
// recursion uses the caller's stack, which is acceptable because a parsed text nests no deeper
// than Document::s_maxDepth.
std::size_t depthOf(const JSON::RapidValue& value) {
    std::size_t deepest = 0;
    if (value.IsArray())
        for (const JSON::RapidValue& element : value.GetArray())
            deepest = std::max(deepest, depthOf(element));
    if (value.IsObject())
        for (const auto& member : value.GetObject()) deepest = std::max(deepest, depthOf(member.value));
    return deepest + 1;
}

void report(const ValidationResults& results) {
    FYI::fyiWithThread("Validation failed.");
    int number = 0;
    for (const ValidationResults::Error& error : results) {
        FYI::fyiWithThread(AString().format("Error # %d", ++number));
        for (const std::string& step : error.context)
            FYI::fyiWithThread(AString().format("Context: \"%hs\"", step.c_str()));
        FYI::fyiWithThread(AString().format("Description: \"%hs\"", error.description.c_str()));
    }
}

// Keeps a compiled schema together with the counters that its constraints change. Those
// constraints hold the address of this object, so it must not be copied or moved once a schema is
// loaded.
class SchemaHolder {
public:
    Err load(const AString& schemaText) {
        FYI::fyiWithThread(AString().format("valijson schema to be validated = \"%s\"", schemaText));
        m_schemaLength = schemaText.getLength();
        JSON::Document document;
        if (const Err err = document.parse(schemaText); failed(err)) return err;
        try {
            // Comes before populate because the number of subschemas decides how much stack
            // populate gets.
            m_extent = guardSchema(document);
            runDeep(m_extent.subschemas, [&] { populate(document.rjValue()); });
        } catch (const std::exception& failure) {
            FYI::fyiWithThread(AString().format("Failed to populateSchema because %hs", failure.what()));
            return Err::InvalidInput;
        }
        return Err::Success;
    }

    Err validateJSON(const AString& json) {
        FYI::fyiWithThread("validateJSON");
        JSON::Document document;
        if (const Err err = document.parse(json); failed(err)) {
            FYI::fyiWithThread(AString().format("JSON Parse failure %d.", err));
            return err;
        }
        // Ample for any honest schema, even if each value is compared with every part of it. A crafted one
        // can double the work with each of its lines.
        m_stepsLeft = 30'000'000 + Int64(json.getLength()) * (200 + m_schemaLength / 8);
        m_errors = ValidationResults();
        // Stays false when the validation is broken off, so an exception ends as DoesNotConform.
        bool conforms = false;
        try {
            // At each level of the value the validation may pass through a whole chain of
            // subschemas before it descends, hence the product. Depth 3 and a chain of 5 give 15
            // levels. Too large a product throws in runDeep and also ends as DoesNotConform.
            runDeep(depthOf(document.rjValue()) * m_extent.longestChain, [&] {
                const BoundedRegex::Budget budget(m_stepsLeft);
                // Strong types keep the library from converting, so the string "5" does not pass
                // as a number.
                valijson::Validator validator(valijson::Validator::kStrongTypes);
                conforms = validator.validate(m_schema, RapidJsonAdapter(document.rjValue()), &m_errors);
            });
        } catch (const TooManyErrors& failure) {
            // The errors collected so far are genuine, so they stay and this one is added. The
            // handler must precede the next one, which would catch this type as well.
            m_errors.pushError(Context{"<root>"}, failure.what());
        } catch (const std::exception& failure) {
            // The verdict was not reached, so the journal gets the reason for the stop instead of
            // a partial list.
            m_errors = ValidationResults();
            m_errors.pushError(Context{"<root>"}, failure.what());
        }
        if (conforms) return Err::Success;
        report(m_errors);
        return Err::DoesNotConform;
    }

private:
    struct TooManyErrors : std::runtime_error {
        TooManyErrors() : runtime_error("There are too many errors to go on.") {}
    };

    // The last step may bring the counter to exactly 0; the next one throws. The exception passes
    // through the library and is caught in validateJSON.
    void charge(Int64 steps) {
        m_stepsLeft -= steps;
        if (m_stepsLeft < 0) throw std::runtime_error("The validation takes too many steps.");
    }

    // Results other than our own belong to one of several alternatives: only their number of errors is
    // bounded.
    void limitErrors(ValidationResults* results) const {
        // Exactly 1000 errors are still accepted. The number is looked at when a step check runs,
        // not at each error, so it can be exceeded for a while.
        constexpr std::size_t mostErrors = 1000;
        if (results == &m_errors && results->numErrors() > mostErrors) throw TooManyErrors();
        ValidationResults::Error dropped;
        while (results && results->numErrors() > mostErrors) results->popError(dropped);
    }

    // Never rejects a value by its result. It charges the steps of its subschema and bounds the
    // errors, and ends the validation by throwing.
    Check makeStepCheck(const Adapter& keyword) {
        return [this, costOfEntries = keyword.getInteger()](const Adapter& value, const Context& context,
                                                            ValidationResults* results) {
            const int costOfErrors = results && results->numErrors() > 0 ? 8 : 0;
            const Int64 members = value.isObject() ? Int64(value.getObjectSize()) : 0;
            charge(1 + std::ssize(context) + costOfErrors); // each step copies its context
            // With a cost of 10, an object of 640 members is charged 10 * (1 + 10) = 110 steps,
            // and a value that is not an object 10.
            charge(costOfEntries * (1 + members / 64));     // each entry is looked for among the members
            limitErrors(results);
            return true;
        };
    }

    // The parser goes away at the end, while the checks live on inside m_schema. What they capture
    // must therefore be a value or belong to this object, not to this function.
    void populate(const JSON::RapidValue& schema) {
        valijson::SchemaParser parser(valijson::SchemaParser::kDraft4); // owns its keywords
        const auto add = [&](const char* name, std::function<Check(const Adapter&)> makeCheck) {
            parser.addConstraintBuilder(name, new Keyword(std::move(makeCheck)));
        };
        const auto addLimit = [&](const char* name, const char* should,
                                  bool (*holds)(long double, long double)) {
            // Copies `should` and `holds`, because the parameters of addLimit are gone when the
            // parser calls this.
            add(name, [=](const Adapter& keyword) { return makeLimitCheck(keyword, should, holds); });
        };
        add(stepKeyword, [this](const Adapter& keyword) { return makeStepCheck(keyword); });
        add(formatKeyword, makeFormatCheck);
        add(multipleOfKeyword, makeMultipleOfCheck);
        add(enumKeyword, makeEnumCheck);
        add(uniqueItemsKeyword, [this](const Adapter& keyword) {
            return makeUniqueItemsCheck(keyword, [this](Int64 steps) { charge(steps); });
        });
        addLimit(minimumKeyword, "at least ",
                 [](long double value, long double limit) { return value >= limit; });
        addLimit(maximumKeyword, "at most ",
                 [](long double value, long double limit) { return value <= limit; });
        addLimit(exclusiveMinimumKeyword, "above ",
                 [](long double value, long double limit) { return value > limit; });
        addLimit(exclusiveMaximumKeyword, "below ",
                 [](long double value, long double limit) { return value < limit; });
        // Comes last, since the parser needs the builders when it meets their keywords.
        parser.populateSchema(RapidJsonAdapter(schema), m_schema);
    }

    valijson::Schema m_schema;
    // Set by `load`: `subschemas` sizes the stack for populate, and `longestChain` the one for
    // validating.
    SchemaExtent m_extent;
    // Raises the allowance of steps. A text of 1,000 characters and a schema of 8,000 get
    // 30,000,000 + 1,000 * (200 + 1,000) = 31,200,000 steps.
    Int64 m_schemaLength = 0;
    // Set anew for each text and shared by the step checks and the uniqueItems checks.
    Int64 m_stepsLeft = 0;
    // Its address matters: limitErrors recognizes by it the results that are reported in the end.
    ValidationResults m_errors;
};

} // namespace

Err validateSchema(const AString& schema) { return SchemaHolder().load(schema); }

// The schema is loaded first, so if both texts are bad, the result speaks of the schema.
Err validateAgainstSchema(const AString& json, const AString& schema) {
    SchemaHolder holder;
    const Err err = holder.load(schema);
    return failed(err) ? err : holder.validateJSON(json);
}

} // namespace JSONSchema
