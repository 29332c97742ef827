/*
 * Implements a handle that consists of a shared tree and a pointer to one value in it. The tree
 * and its pool are created when first needed, even by calls that are const. Content that moves
 * between trees passes through takeContent, which copies small parts and otherwise lets the
 * receiving tree share ownership of the source's pools. Adding to a container may move its
 * storage, so arguments are taken out beforehand and references are made afterwards.
 */
#include "Bedrock/Exchange/Json/JSONValue.h"

#include "Bedrock/Exchange/Json/RapidJson.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Platform/Base/Utf8.h"

#include <cstring>

namespace JSON {
namespace {

// Looks at no more of the value than that.
bool isSmallerThan(std::size_t bytes, const RapidValue& value) {
    // A list of open values replaces recursion, so deep nesting cannot exhaust the stack.
    std::vector<const RapidValue*> open = {&value};
    std::size_t counted = 0;
    while (!open.empty() && counted < bytes) {
        const RapidValue& next = *open.back();
        open.pop_back();
        counted += sizeof next;
        if (next.IsString()) counted += next.GetStringLength();
        const std::size_t held = next.IsArray() ? next.Size() : next.IsObject() ? next.MemberCount() : 0;
        // Refuses a wide container before its children are listed. If a value takes 16 bytes and
        // the limit is 4096, an array of 257 elements ends the search at once.
        if (held > bytes / sizeof next) return false;
        if (next.IsArray())
            for (const RapidValue& element : next.GetArray()) open.push_back(&element);
        if (next.IsObject())
            for (const auto& member : next.GetObject())
                open.insert(open.end(), {&member.name, &member.value});
    }
    return counted < bytes;
}

} // namespace

RapidValue copyInto(RapidPool& pool, const RapidValue& source) {
    if (source.IsString()) return RapidValue(source.GetString(), source.GetStringLength(), pool);
    // Builds in the given pool, which it does not own, so the result outlives the builder.
    rapidjson::Document builder(&pool);
    auto generate = [&](rapidjson::Document& handler) {
        traverse(source, handler);
        return true;
    };
    builder.Populate(generate);
    return std::move(static_cast<RapidValue&>(builder));
}

// Keeps `object` intact if memory runs out while it grows. Its raw bytes are saved, as a
// RapidValue cannot simply be copied, and putting them back makes it point to its old members,
// which a pool does not free.
void addMember(RapidValue& object, RapidValue name, RapidValue value, RapidPool& pool) {
    std::byte before[sizeof object];
    std::memcpy(before, &object, sizeof object);
    try {
        object.AddMember(name, value, pool);
    } catch (const std::bad_alloc&) {
        std::memcpy(static_cast<void*>(&object), before, sizeof object);
        throw;
    }
}

Value::Tree::Pool Value::Tree::newPool(std::size_t chunkBytes) {
    auto pool = std::make_shared<RapidPool>(chunkBytes);
    pool->Malloc(1); // a pool without a chunk cannot take over an array of another one that grows
    return pool;
}

// `tree` must not be null. It has been moved from when m_target is set, so m_target reads m_tree,
// which is declared and therefore initialized first.
Value::Value(std::shared_ptr<Tree> tree) : m_tree(std::move(tree)), m_target(&m_tree->root) {}

// A default or moved-from Value gets its tree here. Since even a const call may allocate, reading
// such a Value from two threads needs a lock too.
RapidValue& Value::rjValue() const {
    if (!m_tree) {
        m_tree = std::make_shared<Tree>();
        m_target = &m_tree->root;
    }
    return *m_target;
}

// A tree that holds just a number or a flag needs no pool, so it is made on first demand. The call
// to rjValue makes sure that there is a tree to hold it.
RapidPool& Value::rjPool() const {
    rjValue();
    if (!m_tree->pool) m_tree->pool = Tree::newPool(/*chunkBytes=*/640);
    return *m_tree->pool;
}

// True if no other handle shares the tree and the target is its root, so the tree can be given
// away without anyone noticing.
bool Value::isWholeTree() const { return !m_tree || (m_target == &m_tree->root && m_tree.use_count() == 1); }

// Leaves null in the other's target. A small part is copied, so that it does not keep the memory of the whole
// tree that it comes from.
RapidValue Value::takeContent(const Value& other) const {
    constexpr std::size_t smallBytes = 4096, smallFraction = 16;
    RapidValue content(std::move(other.rjValue()));
    Tree& from = *other.m_tree;
    rjValue();
    const bool hasStorage = content.IsString() || content.IsArray() || content.IsObject();
    // Within one tree the storage already has the right owner, and numbers, flags and null have no
    // storage outside the value itself.
    if (&from == m_tree.get() || !hasStorage) return content;
    // For a tree with 1,600,000 parsed bytes the limit is 100,000; for small trees it is 4096. The
    // source's memory is still held by `other` during the copy.
    if (isSmallerThan(std::max(smallBytes, from.parsedBytes / smallFraction), content))
        return copyInto(rjPool(), content);

    std::set<Tree::Pool>& pools = m_tree->foreignPools;
    // Starts from the larger set to save insertions. The source may lose its own set only because
    // its whole content has just been taken. The next line puts back what this tree held before.
    if (other.isWholeTree() && pools.size() < from.foreignPools.size()) pools.swap(from.foreignPools);
    // The content may point into pools that the source had itself taken over, so those must be
    // kept as well.
    pools.insert(from.foreignPools.begin(), from.foreignPools.end());
    pools.insert(from.pool);
    return content;
}

std::optional<Value> Value::findMember(std::string_view utf8Name, unsigned repetition) const {
    if (!IsObject()) return std::nullopt;
    const RapidValue name(rapidjson::StringRef(utf8Name.data(), utf8Name.size()));
    // The counter goes down on matching names alone. With members a, b, a and a repetition of 1,
    // the second a is found.
    for (auto& member : rjValue().GetObject())
        if (member.name == name && repetition-- == 0) return referTo(member.value);
    return std::nullopt;
}

// `inTree` must lie in this Value's tree, because the reference keeps that tree alive and no
// other.
Value Value::referTo(RapidValue& inTree) const {
    ++accessReferences();
    Value reference;
    reference.m_tree = m_tree;
    reference.m_target = &inTree;
    return reference;
}

Value::Value(const AString& text) { *this = AString(text.astr()); }

Value& Value::operator=(const Value& other) {
    ++accessDeepCopyOps();
    // The copy is complete before this Value changes, so assigning a Value to itself or to a part
    // of itself works, and a failed allocation leaves it as it was.
    Value copy;
    copy.rjValue() = copyInto(copy.rjPool(), other.rjValue());
    m_tree = std::move(copy.m_tree);
    m_target = copy.m_target;
    return *this;
}

Value& Value::operator=(Value&& other) {
    if (this == &other) return *this;
    other.rjValue();
    // Two whole trees need no transfer of content: the handle takes over the other tree, and
    // addresses inside that tree stay valid.
    if (isWholeTree() && other.isWholeTree()) {
        m_tree = std::move(other.m_tree);
        m_target = std::exchange(other.m_target, nullptr);
        return *this;
    }
    RapidValue content = takeContent(other); // the two targets may be one, or lie inside each other
    // The other handle lets go of its tree and starts again as null. Its old target pointer is not
    // used, since rjValue sets a new one when there is no tree.
    other.m_tree.reset();
    rjValue() = content;
    return *this;
}

Value& Value::operator=(int number) {
    rjValue().SetInt(number);
    return *this;
}

Value& Value::operator=(unsigned number) {
    rjValue().SetUint(number);
    return *this;
}

Value& Value::operator=(double number) {
    rjValue().SetDouble(number);
    return *this;
}

Value& Value::operator=(bool flag) {
    rjValue().SetBool(flag);
    return *this;
}

Value& Value::operator=(const AString& text) {
    const std::string utf8 = platform::utf8({text.astr(), std::size_t(text.getLength())});
    return SetString(utf8.data(), unsigned(utf8.size()));
}

Value Value::operator[](const Value& key) {
    // The result is a null Value of its own, so assigning to it changes nothing here.
    if (!key.IsString()) return {};
    RapidValue& object = rjValue();
    if (object.IsObject()) {
        const auto found = object.FindMember(key.rjValue());
        if (found != object.MemberEnd()) return referTo(found->value);
    }
    ++accessDeepCopyOps();
    // Copied before the target becomes an object, since the key may refer to that very target.
    RapidValue name(key.GetString(), key.GetStringLength(), rjPool());
    if (!object.IsObject()) object.SetObject();
    addMember(object, std::move(name), RapidValue(rapidjson::kStringType), rjPool());
    // The address is taken after the addition, which may have moved the members.
    return referTo(object.MemberEnd()[-1].value);
}

Value Value::operator[](unsigned index) const {
    return IsArray() && index < Size() ? referTo(rjValue()[index]) : Value();
}

bool Value::HasMember(const AString& name) const { return HasMember(platform::utf8(name.astr()).c_str()); }
bool Value::HasMember(const char* utf8Name) const {
    return IsObject() && utf8Name && rjValue().HasMember(utf8Name);
}

bool Value::HasMember(const Value& name) const {
    return IsObject() && name.IsString() && rjValue().HasMember(name.rjValue());
}

Value& Value::AddMember(Value& name, Value& value) {
    // A Value cannot become a member of itself. If `name` and `value` are one and the same, its
    // text becomes the name and the member is null.
    if (!IsObject() || !name.IsString() || &value.rjValue() == &rjValue()) return *this;
    // Taken out first: they may lie in the storage that is about to move.
    RapidValue movedName = takeContent(name), movedValue = takeContent(value);
    addMember(rjValue(), std::move(movedName), std::move(movedValue), rjPool());
    return *this;
}

Value& Value::PushBack(Value&& value) {
    if (!IsArray() || &value.rjValue() == &rjValue()) return *this;
    RapidValue moved = takeContent(value); // it may lie in the storage that is about to move
    rjValue().PushBack(moved, rjPool());
    return *this;
}

// Reserving may move the elements, so references to them must be taken afterwards.
Value Value::Reserve(unsigned elements) {
    if (IsArray()) rjValue().Reserve(elements, rjPool());
    return referTo(rjValue());
}

unsigned Value::Size() const {
    if (IsArray()) return rjValue().Size();
    return IsObject() ? rjValue().MemberCount() : 0;
}

// The cast needs the enumerators of Type to have the same numbers as those of RapidJSON.
Type Value::GetType() const { return Type(rjValue().GetType()); }
bool Value::IsInt() const { return rjValue().IsInt(); }
bool Value::IsUint() const { return rjValue().IsUint(); }
bool Value::IsInt64() const { return rjValue().IsInt64(); }
bool Value::IsUint64() const { return rjValue().IsUint64(); }
bool Value::IsDouble() const { return rjValue().IsDouble(); }

UInt64 Value::GetUint64() const {
    if (IsUint64()) return rjValue().GetUint64();
    // A negative number keeps its bits: -1 becomes 2^64 - 1, and GetInt and GetInt64 turn it back
    // into -1. A double gives 0.
    return IsInt64() ? UInt64(rjValue().GetInt64()) : 0;
}

double Value::GetDouble() const { return IsNumber() ? rjValue().GetDouble() : 0; }
const char* Value::GetString() const { return IsString() ? rjValue().GetString() : ""; }
unsigned Value::GetStringLength() const { return IsString() ? rjValue().GetStringLength() : 0; }

Value Value::SetNull() { return referTo(rjValue().SetNull()); }
Value Value::SetBool(bool flag) { return referTo(rjValue().SetBool(flag)); }
Value Value::SetInt64(Int64 number) { return referTo(rjValue().SetInt64(number)); }
Value Value::SetUint64(UInt64 number) { return referTo(rjValue().SetUint64(number)); }
Value Value::SetDouble(double number) { return referTo(rjValue().SetDouble(number)); }

Value& Value::SetObject() {
    rjValue().SetObject();
    return *this;
}

Value& Value::SetArray() {
    rjValue().SetArray();
    return *this;
}

Value& Value::SetString(const char* utf8, unsigned length) {
    // Null bytes give an empty string, whatever the length says.
    RapidValue copy(utf8 ? utf8 : "", utf8 ? length : 0, rjPool()); // the bytes may be the target's own
    rjValue() = copy;
    return *this;
}

} // namespace JSON
