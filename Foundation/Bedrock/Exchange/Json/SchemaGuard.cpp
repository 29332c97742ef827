/*
 * Finds every subschema that can be reached from the root of a schema, checks them, and then
 * rewrites them in place. Building the graph resolves the references and checks the patterns; the
 * longest chain, computed next, shows whether references lead in a circle; only then does
 * `addKeywords` change the tree. That order is needed because the graph knows subschemas by their
 * address and reads their original keywords. Failed checks surface as std::runtime_error, through
 * `require`.
 */
#include "Bedrock/Exchange/Json/SchemaGuard.h"

#include "Bedrock/Exchange/Json/BoundedRegex.h"
#include "Bedrock/Exchange/Json/RapidJson.h"

#include <algorithm>
#include <limits>
#include <rapidjson/pointer.h>
#include <span>
#include <string>
#include <unordered_map>

using JSON::RapidValue;

namespace JSONSchema {
namespace {

// The keywords that hold subschemas.
struct Applicator {
    const char* keyword;
    bool holdsThemByName;
    // Only these links count for chains and circles. The others lead down to an element or member
    // of the value, so a recursion through them ends with the value's own depth.
    bool appliesToSameValue;
};
constexpr Applicator applicators[] = {
    {.keyword = "allOf", .holdsThemByName = false, .appliesToSameValue = true},
    {.keyword = "anyOf", .holdsThemByName = false, .appliesToSameValue = true},
    {.keyword = "oneOf", .holdsThemByName = false, .appliesToSameValue = true},
    {.keyword = "not", .holdsThemByName = false, .appliesToSameValue = true},
    {.keyword = "dependencies", .holdsThemByName = true, .appliesToSameValue = true},
    {.keyword = "items", .holdsThemByName = false, .appliesToSameValue = false},
    {.keyword = "additionalItems", .holdsThemByName = false, .appliesToSameValue = false},
    {.keyword = "contains", .holdsThemByName = false, .appliesToSameValue = false}, // of a later draft
    {.keyword = "properties", .holdsThemByName = true, .appliesToSameValue = false},
    {.keyword = "patternProperties", .holdsThemByName = true, .appliesToSameValue = false},
    {.keyword = "additionalProperties", .holdsThemByName = false, .appliesToSameValue = false},
};

const RapidValue* memberOf(const RapidValue& object, const char* name) {
    const auto found = object.FindMember(name);
    return found == object.MemberEnd() ? nullptr : &found->value;
}

std::string textOf(const RapidValue& string) { return {string.GetString(), string.GetStringLength()}; }

void require(bool condition, const std::string& reason) {
    if (!condition) throw std::runtime_error(reason);
}

// RapidJSON wants nearly every character of a reference to be encoded.
std::string encodedForm(const std::string& reference) {
    std::string result = "#";
    for (const char c : std::string_view(reference).substr(1)) {
        // The rest of the array is zero, so a plain character is already a terminated string, and
        // "%3A" with its terminator just fits. A "%" is passed on, so what was encoded before
        // stays so: "#/$defs/a:b" becomes "#/%24defs/a%3Ab".
        char code[4] = {c};
        if (!std::isalnum(std::uint8_t(c)) && std::string_view("/~%-._").find(c) == std::string_view::npos)
            std::snprintf(code, sizeof code, "%%%02X", std::uint8_t(c));
        result += code;
    }
    return result;
}

bool isExclusive(const RapidValue& schema, const char* limit, const char* exclusive) {
    const RapidValue* const flag = memberOf(schema, exclusive);
    require(!flag || (flag->IsBool() && memberOf(schema, limit)),
            std::string("'") + exclusive + "' must be true or false, and go with '" + limit + "'.");
    return flag && flag->IsTrue();
}

// What it costs to go through the schema's entries for each value, in steps. A missing name becomes an error.
int costOfEntries(const RapidValue& schema) {
    constexpr std::pair<const char*, int> costs[] = {
        {"required", 8}, {"properties", 1}, {"patternProperties", 1}, {"dependencies", 1}};
    // Two required names and one property cost 2 * 8 + 1 = 17. The sum is kept in 64 bits and is
    // cut to the range of int only at the end.
    Int64 cost = 0;
    for (const auto& [keyword, each] : costs)
        if (const RapidValue* const held = memberOf(schema, keyword))
            cost += each * Int64(held->IsArray() ? held->Size() : held->IsObject() ? held->MemberCount() : 0);
    return int(std::min<Int64>(cost, std::numeric_limits<int>::max()));
}

void checkKeywords(const RapidValue& schema) {
    if (const RapidValue* const pattern = memberOf(schema, "pattern")) {
        require(pattern->IsString(), "'pattern' must be a string.");
        BoundedRegex(textOf(*pattern));
    }
    if (const RapidValue* const patterns = memberOf(schema, "patternProperties");
        patterns && patterns->IsObject())
        for (const auto& member : patterns->GetObject()) BoundedRegex(textOf(member.name));
}

// The subschemas that can be reached from the root, and which of them apply to the same value.
class SchemaGraph {
public:
    explicit SchemaGraph(const RapidValue& root) : m_root(root) {
        if (const RapidValue* const id = root.IsObject() ? memberOf(root, "id") : nullptr;
            id && id->IsString())
            m_ownId = textOf(*id).substr(0, textOf(*id).find('#'));
        indexOf(root);
        // `expand` appends what it finds to `m_nodes` while this loop runs, so the size is read
        // again each time. The loop ends because `indexOf` adds each value only once.
        for (std::size_t next = 0; next < m_nodes.size(); ++next) expand(next);
    }

    bool contains(const RapidValue& value) const { return m_indices.contains(&value); }
    std::size_t size() const { return m_nodes.size(); }

    // A reference may name the schema by its own id. Returns it without that.
    std::string localForm(const RapidValue& reference) const {
        const std::string text = textOf(reference);
        const std::size_t fragment = std::min(text.find('#'), text.size());
        if (text.substr(0, fragment) != m_ownId) return text;
        return fragment < text.size() ? text.substr(fragment) : "#";
    }

    // Visits the nodes in topological order; those that are never reached lie on a circle.
    std::size_t longestChain() {
        // Uses up the counts in `unvisitedUsers`, so it works only once for each graph. For
        // {"allOf":[{"not":{}}]} the nodes get the chains 1, 2 and 3, and the result is 3.
        std::vector<std::size_t> ready;
        for (std::size_t i = 0; i < size(); ++i)
            if (m_nodes[i].unvisitedUsers == 0) ready.push_back(i);
        std::size_t longest = 0;
        for (std::size_t next = 0; next < ready.size(); ++next) {
            const Node& node = m_nodes[ready[next]];
            longest = std::max(longest, node.chain);
            for (const std::size_t used : node.sameValue) {
                m_nodes[used].chain = std::max(m_nodes[used].chain, node.chain + 1);
                // A node becomes ready with its last user, so its chain is final when its own turn
                // comes.
                if (--m_nodes[used].unvisitedUsers == 0) ready.push_back(used);
            }
        }
        // {"items":{"$ref":"#"}} passes: "items" makes no counted link, so the subschema comes
        // first and the root after it. In {"$ref":"#"} the root waits for itself.
        require(ready.size() == size(), "The references of the schema lead in a circle.");
        return longest;
    }

private:
    struct Node {
        const RapidValue* schema;
        std::vector<std::size_t> sameValue = {};
        std::size_t unvisitedUsers = 0;
        std::size_t chain = 1;
    };

    std::size_t indexOf(const RapidValue& schema) {
        // The address is the identity: a subschema that is reached along two ways gets one node,
        // while equal ones in two places get two.
        const auto [entry, isNew] = m_indices.try_emplace(&schema, m_nodes.size());
        if (isNew) m_nodes.push_back({&schema});
        return entry->second;
    }

    void link(std::size_t from, const RapidValue& subschema, bool appliesToSameValue) {
        // Even a subschema for another value gets its node, to be expanded and given the keywords.
        // `m_nodes[from]` is looked up only after this call, which may move the nodes.
        const std::size_t to = indexOf(subschema);
        if (!appliesToSameValue) return;
        m_nodes[from].sameValue.push_back(to);
        ++m_nodes[to].unvisitedUsers;
    }

    const RapidValue& resolve(const RapidValue& reference) const {
        require(reference.IsString(), "'$ref' must be a string.");
        const std::string text = localForm(reference);
        require(text.starts_with('#'), "The schema refers to another document: " + text);
        // The library reads these differently from the standard, so it might follow another way than the one
        // checked. An encoded "~" is among them.
        require(text.find("//") == text.npos && !text.ends_with('/') && text.find("%7E") == text.npos &&
                    text.find("%7e") == text.npos,
                "Unsupported reference: " + text);
        const std::string encoded = encodedForm(text);
        const rapidjson::Pointer pointer(encoded.data(), encoded.size());
        const RapidValue* const target = pointer.IsValid() ? pointer.Get(m_root) : nullptr;
        require(target, "The schema has nothing at " + text);
        return *target;
    }

    void expand(std::size_t index) {
        const RapidValue& schema = *m_nodes[index].schema;
        if (!schema.IsObject()) return;
        // Patterns and subschemas beside a "$ref" are neither checked nor followed.
        if (const RapidValue* const reference = memberOf(schema, "$ref"))
            return link(index, resolve(*reference), /*appliesToSameValue=*/true);
        checkKeywords(schema);
        for (const Applicator& applicator : applicators) {
            const RapidValue* const held = memberOf(schema, applicator.keyword);
            if (!held) continue;
            if (held->IsArray())
                for (const RapidValue& subschema : held->GetArray())
                    link(index, subschema, applicator.appliesToSameValue);
            else if (held->IsObject() && applicator.holdsThemByName)
                for (const auto& member : held->GetObject())
                    link(index, member.value, applicator.appliesToSameValue);
            else
                link(index, *held, applicator.appliesToSameValue);
        }
    }

    const RapidValue& m_root;
    std::string m_ownId;
    std::vector<Node> m_nodes;
    std::unordered_map<const RapidValue*, std::size_t> m_indices;
};

// Children come first, because adding a member moves the others.
void addKeywords(RapidValue& value, const SchemaGraph& graph, JSON::RapidPool& pool) {
    if (value.IsArray())
        for (RapidValue& element : value.GetArray()) addKeywords(element, graph, pool);
    if (!value.IsObject()) return;
    for (auto& member : value.GetObject()) addKeywords(member.value, graph, pool);
    // Only subschemas are rewritten. Data in an "enum" keeps its names, and so does a property
    // that is called "minimum", because the object under "properties" is a map and no node, unless
    // a reference leads to it.
    if (!graph.contains(value)) return;
    const int cost = costOfEntries(value);
    // The flags are read before the loop renames them and their limits. A wrong flag throws when
    // the children are already changed, so after a failure the schema is no longer what it was.
    const bool isAbove = isExclusive(value, "minimum", "exclusiveMinimum");
    const bool isBelow = isExclusive(value, "maximum", "exclusiveMaximum");
    for (auto& [name, content] : value.GetObject()) {
        if (name == "exclusiveMinimum" || name == "exclusiveMaximum") name.SetString("$unusedFlag");
        // The exclusive names must be set before the loop below, which would turn "minimum" into
        // "$minimum". {"minimum":3,"exclusiveMinimum":true} thus becomes
        // {"$exclusiveMinimum":3,"$unusedFlag":true}.
        if (name == "minimum" && isAbove) name.SetString(rapidjson::StringRef(exclusiveMinimumKeyword));
        if (name == "maximum" && isBelow) name.SetString(rapidjson::StringRef(exclusiveMaximumKeyword));
        // `own + 1` is the name without its "$". `StringRef` keeps only the pointer, so the text
        // must be a constant that lives as long as the program.
        for (const char* const own : {formatKeyword, multipleOfKeyword, uniqueItemsKeyword, enumKeyword,
                                      minimumKeyword, maximumKeyword})
            if (name == own + 1) name.SetString(rapidjson::StringRef(own));
        // Ids would make the library follow references along another way than the one checked.
        if (name == "id") name.SetString("$unusedId");
        // `localForm` returns a temporary, so this text has to be copied into the pool.
        if (name == "$ref" && content.IsString()) content.SetString(graph.localForm(content).c_str(), pool);
    }
    value.AddMember(stepKeyword, RapidValue(cost), pool);
}

} // namespace

SchemaExtent guardSchema(JSON::Value& schema) {
    SchemaGraph graph(schema.rjValue());
    // Must come before `addKeywords`, which moves values that the nodes point to.
    // {"additionalProperties":false} gives 2 subschemas, since the false is a node too, and a
    // chain of 1.
    const SchemaExtent extent = {.subschemas = graph.size(), .longestChain = graph.longestChain()};
    addKeywords(schema.rjValue(), graph, schema.rjPool());
    return extent;
}

} // namespace JSONSchema
