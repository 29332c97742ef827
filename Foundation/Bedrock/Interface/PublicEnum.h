// Enumerations of the add-in interface and their names. A value is valid exactly if it has a name. A room
// adds an enumeration of its own in a header, outside every namespace:
//
//     #define JOIN_TYPE_VALUES(VALUE) VALUE(Butt, 0) VALUE(Miter, 1)
//     PUBLIC_ENUM(JoinType, JOIN_TYPE_VALUES)
//
//     JoinType::Enum type = JoinType::Miter;
//     const char* name = Enum::getNameAsConstChar(type); // "Miter"
//
// Inside a class that has an `Enum` of its own, write ::Enum::getNameAsConstChar.
#pragma once

namespace Enum {

// Returns the enumerator's identifier, a static string, or null if `value` has none. Thread-safe.
template <class E> const char* getNameAsConstChar(E value) noexcept;

template <class E> bool isValid(E value) noexcept { return getNameAsConstChar(value) != nullptr; }

// The message with which an argument without a name is refused.
template <class E> inline constexpr const char* refusalMessage = nullptr;

} // namespace Enum

// Defines the class `Scope`, the enumeration `Scope::Enum` and its names.
#define PUBLIC_ENUM(Scope, VALUES)                                                                           \
    class Scope {                                                                                            \
    public:                                                                                                  \
        enum Enum : int { VALUES(PUBLIC_ENUMERATOR) };                                                       \
    };                                                                                                       \
    PUBLIC_ENUM_NAMES(Scope, VALUES)

// Defines the names of a `Scope::Enum : int` that is declared already.
#define PUBLIC_ENUM_NAMES(Scope, VALUES)                                                                     \
    template <> inline const char* Enum::getNameAsConstChar(Scope::Enum value) noexcept {                    \
        switch (int(value)) { VALUES(PUBLIC_ENUM_CASE) }                                                     \
        return nullptr;                                                                                      \
    }                                                                                                        \
    DECLARE_PUBLIC_ENUM_NAMES(Scope)

// For a large table in a .def file: declares the names in the header. The source file defines the
// specialization of getNameAsConstChar, as a switch over the rows expanded with PUBLIC_ENUM_CASE.
#define DECLARE_PUBLIC_ENUM_NAMES(Scope)                                                                     \
    template <> const char* Enum::getNameAsConstChar(Scope::Enum value) noexcept;                            \
    template <>                                                                                              \
    inline constexpr const char* Enum::refusalMessage<Scope::Enum> = "Please refer to " #Scope ".";

#define PUBLIC_ENUMERATOR(name, code) name = code,
#define PUBLIC_ENUM_CASE(name, code)                                                                         \
    case code:                                                                                               \
        return #name;
