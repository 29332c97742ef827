#include "Bedrock/Exchange/Json/JSONSchema.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Exchange/Json/JSONDocument.h"
#include "Bedrock/Exchange/Json/SchemaGuard.h"
#include "Bedrock/Exchange/Json/Valijson.h"
#include "Platform/Threads/Threads.h"

#include <functional>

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
    valijson::constraints::Constraint* make(const Adapter& value) const override {
        return new Constraint(m_makeCheck(value));
    }

private:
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

Check makeFormatCheck(const Adapter& format) {
    valijson::constraints::FormatConstraint constraint;
    constraint.setFormat(format.asString());
    const auto schema = std::make_shared<valijson::Schema>();
    schema->addConstraint(constraint);
    return [schema, name = format.asString()](const Adapter& value, const Context& context,
                                              ValidationResults* results) {
        if (!value.isString()) return true;
        const std::string text = value.getString();
        const JSON::RapidValue string(text.data(), unsigned(text.size()));
        if (valijson::Validator().validate(*schema, RapidJsonAdapter(string), nullptr)) return true;
        if (results) results->pushError(context, "String should be a valid " + name);
        return false;
    };
}

// Runs work that recurses up to `levels` deep, on a thread whose stack holds that. Rethrows what it throws.
void runDeep(std::size_t levels, const std::function<void()>& work) {
    constexpr std::size_t bytesPerLevel = 32 << 10, mostLevels = 60'000, baseLevels = 64;
    if (levels > mostLevels) throw std::runtime_error("The schema is too large or too deeply nested.");
    struct Job {
        const std::function<void()>& work;
        std::exception_ptr failure;
    } job = {work, nullptr};
    const auto run = [](void* argument) -> UINT {
        Job& running = *static_cast<Job*>(argument);
        try {
            running.work();
        } catch (const std::exception&) {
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

class SchemaHolder {
public:
    Err load(const AString& schemaText) {
        FYI::fyiWithThread(AString().format("valijson schema to be validated = \"%s\"", schemaText));
        JSON::Document document;
        if (const Err err = document.parse(schemaText); failed(err)) return err;
        try {
            m_extent = guardSchema(document.rjValue());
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
        // Ample for any honest schema. A crafted one can double the work with each of its lines.
        m_stepsLeft = 5'000'000 + 200 * Int64(json.getLength());
        ValidationResults results;
        bool conforms = false;
        try {
            runDeep(depthOf(document.rjValue()) * m_extent.longestChain, [&] {
                valijson::Validator validator(valijson::Validator::kStrongTypes);
                conforms = validator.validate(m_schema, RapidJsonAdapter(document.rjValue()), &results);
            });
        } catch (const std::exception& failure) {
            results = ValidationResults();
            results.pushError(Context{"<root>"}, failure.what());
        }
        if (conforms) return Err::Success;
        report(results);
        return Err::DoesNotConform;
    }

private:
    void populate(const JSON::RapidValue& schema) {
        const Check countStep = [this](const Adapter&, const Context& context, ValidationResults*) {
            m_stepsLeft -= 1 + std::ssize(context); // each step copies its context
            if (m_stepsLeft < 0) throw std::runtime_error("The validation takes too many steps.");
            return true;
        };
        valijson::SchemaParser parser(valijson::SchemaParser::kDraft4); // owns its keywords
        parser.addConstraintBuilder(stepKeyword, new Keyword([&](const Adapter&) { return countStep; }));
        parser.addConstraintBuilder(stringFormatKeyword, new Keyword(makeFormatCheck));
        parser.populateSchema(RapidJsonAdapter(schema), m_schema);
    }

    valijson::Schema m_schema;
    SchemaExtent m_extent;
    Int64 m_stepsLeft = 0;
};

} // namespace

Err validateSchema(const AString& schema) { return SchemaHolder().load(schema); }

Err validateAgainstSchema(const AString& json, const AString& schema) {
    SchemaHolder holder;
    const Err err = holder.load(schema);
    return failed(err) ? err : holder.validateJSON(json);
}

} // namespace JSONSchema
