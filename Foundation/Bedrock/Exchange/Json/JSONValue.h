// A handle on one JSON value. A Value owns its value, or refers to a member or an element inside another's
// tree; either way that is its target, and everything but copy assignment works on the target.
//
//     JSON::Value wall;
//     wall["name"] = "North";
//     wall["heights"].SetArray().PushBack(JSON::Value(2.5));
//     wall["door"] = std::move(door); // without the move only the temporary handle would change
//
// A referring Value keeps its tree alive, but is detached from it when the container that holds its target
// grows: use it at once. An operation on a target of the wrong kind does nothing, and returns 0, false, an
// empty string or a null Value.
//
// Values that were built apart share nothing, so each thread may work with its own. One tree on several
// threads needs the caller's lock. A tree keeps what it no longer uses, and gives all of it back when the
// last Value that refers into it is gone.
#pragma once

#include "Bedrock/Core/Text/AString.h"

#include <memory>
#include <optional>
#include <string_view>
#include <utility>

namespace rapidjson {
template <class> struct UTF8;
class CrtAllocator;
template <class> class MemoryPoolAllocator;
template <class, class> class GenericValue;
} // namespace rapidjson

namespace JSON {

using RapidPool = rapidjson::MemoryPoolAllocator<rapidjson::CrtAllocator>;
using RapidValue = rapidjson::GenericValue<rapidjson::UTF8<char>, RapidPool>;

enum class Type { Null = 0, False = 1, True = 2, Object = 3, Array = 4, String = 5, Number = 6 };

class Value {
public:
    Value() = default; // null
    // Both take the text up to its first NUL.
    Value(const AString& text);
    Value(const char* text) : Value(AString(text)) {}
    // Turns integers and flags into doubles: Value(5) is 5.0, and Value(true) 1.0. Assign these instead.
    Value(double number) { SetDouble(number); }
    Value(const Value& other) { *this = other; }
    Value(Value&& other) noexcept // refers to what `other` referred to
        : m_tree(std::move(other.m_tree)), m_target(std::exchange(other.m_target, nullptr)) {}
    virtual ~Value() = default;

    // Makes this Value own a deep copy. A tree that it referred into does not change.
    Value& operator=(const Value& other);
    // Moves the content of the other's target, which becomes null, into this one's.
    Value& operator=(Value&& other);
    Value& operator=(int number);
    Value& operator=(unsigned number);
    Value& operator=(double number);
    Value& operator=(bool flag);
    Value& operator=(const AString& text); // with its NULs
    Value& operator=(const char* text) { return *this = AString(text); }
    Value& operator=(const TCHAR* text) { return *this = AString(text); }

    // Refers to the first member of that name. A target that is not an object becomes an empty one, and a
    // missing member is added with an empty string, even if the result is only read.
    Value operator[](const Value& key);
    // Refers to an element of an array.
    Value operator[](unsigned index) const;
    Value operator[](unsigned index) { return std::as_const(*this)[index]; }
    // Refers to the member of that name, if there is one, and adds none. With `repetition` it refers to a
    // later one of the same name.
    std::optional<Value> findMember(std::string_view utf8Name, unsigned repetition = 0) const;
    bool HasMember(const AString& name) const;
    bool HasMember(const char* utf8Name) const;
    bool HasMember(const Value& name) const;
    // These move the content out of their arguments, which become null. Names may repeat: `AddMember` looks
    // for none, and so is the quick way to add thousands of members.
    Value& AddMember(Value& name, Value& value);
    Value& PushBack(Value&& value);
    Value Reserve(unsigned elements);
    unsigned Size() const; // of an array or an object

    Type GetType() const;
    bool IsNull() const { return GetType() == Type::Null; }
    bool IsTrue() const { return GetType() == Type::True; }
    bool IsFalse() const { return GetType() == Type::False; }
    bool IsBool() const { return IsTrue() || IsFalse(); }
    bool IsObject() const { return GetType() == Type::Object; }
    bool IsArray() const { return GetType() == Type::Array; }
    bool IsString() const { return GetType() == Type::String; }
    bool IsNumber() const { return GetType() == Type::Number; }
    // An integer has every form that its value fits. A number that was set as a double, or written with a
    // fraction or an exponent, is only a double.
    bool IsInt() const;
    bool IsUint() const;
    bool IsInt64() const;
    bool IsUint64() const;
    bool IsDouble() const;

    bool GetBool() const { return IsTrue(); }
    // The low bits of an integer.
    int GetInt() const { return int(GetUint64()); }
    unsigned GetUint() const { return unsigned(GetUint64()); }
    Int64 GetInt64() const { return Int64(GetUint64()); }
    UInt64 GetUint64() const;
    double GetDouble() const; // of any number
    // Zero-terminated UTF-8, valid until the target changes.
    const char* GetString() const;
    unsigned GetStringLength() const; // in bytes

    // These replace a target of any kind. A returned Value refers to it.
    Value SetNull();
    Value SetBool(bool flag);
    Value SetInt(int number) { return SetInt64(number); }
    Value SetUint(unsigned number) { return SetUint64(number); }
    Value SetInt64(Int64 number);
    Value SetUint64(UInt64 number);
    Value SetDouble(double number);
    Value& SetObject();
    Value& SetArray();
    Value& SetString(const char* utf8, unsigned length);

    // The target, and the pool that must allocate its content, for code that includes RapidJson.h.
    RapidValue& rjValue() const;
    RapidPool& rjPool() const;

protected:
    struct Tree;

    explicit Value(std::shared_ptr<Tree> tree);

private:
    Value referTo(RapidValue& inTree) const;
    bool isWholeTree() const;
    RapidValue takeContent(const Value& other) const;

    // Null stands for a null value that is not allocated yet.
    mutable std::shared_ptr<Tree> m_tree;
    mutable RapidValue* m_target = nullptr; // in the tree
};

} // namespace JSON
