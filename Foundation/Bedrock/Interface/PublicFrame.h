// The checks in front of the operations that add-ins call. A wrong call fails before any work is done, with
// an exception whose FunctionId names the operation that was called. A call that passes costs a test and a
// jump for each check: it builds no string and allocates nothing.
//
//     void Wall::join(Wall* other, JoinType::Enum type, double gap, double* overlap) {
//         CHECK_POINTER(other);                                     // pointers first,
//         CHECK_ENUM(type);                                         // then enumerations,
//         CHECK_STATE(isPlaced(), "This Wall is not placed.");      // then the operation's own rules
//         CHECK_ARGUMENT(gap >= 0, gap, "The gap is negative.");
//         CHECK(gap == 0 || type != JoinType::Miter, ArgumentsInconsistentException,
//               "gap", "A miter has none.");
//         resetOutput(overlap);
//         return TRANSLATED(join_(other, type, gap, overlap));
//     }
//
//     void Wall::join_(Wall* other, JoinType::Enum type, double gap, double* overlap) {
//         CHECK_ARGUMENT(other != this, other, "A Wall cannot join itself."); // reaches the caller of join
//         ...
//     }
//
// Write one check a line, and none inside a lambda: a check takes its line and signature from where it
// stands. Parameter names become part of the exception. Declare parameters with class or built-in names,
// because aliases appear in the signature as written. An operation that only returns or stores something
// needs neither TRANSLATED nor a second function.
#pragma once

#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Interface/PublicEnum.h"

// Throws ArgumentNullException if the pointer is null.
#define CHECK_POINTER(parameter) CHECK((parameter) != nullptr, ArgumentNullException, #parameter)

// Throws ArgumentOutOfRangeException ("Please refer to JoinType.") if the value has no name.
#define CHECK_ENUM(parameter)                                                                                \
    CHECK(::Enum::isValid(parameter), ArgumentOutOfRangeException, #parameter,                               \
          ::Enum::refusalMessage<std::remove_cvref_t<decltype(parameter)>>)

// Throws ArgumentException unless `condition` holds.
#define CHECK_ARGUMENT(condition, parameter, message) CHECK(condition, ArgumentException, #parameter, message)

// Throws InvalidOperationException unless `condition` holds.
#define CHECK_STATE(condition, message) CHECK(condition, InvalidOperationException, message)

// Throws Exception(THIS_FUNCTION_ID, ...) unless `condition` holds. The arguments are evaluated only then.
#define CHECK(condition, Exception, ...)                                                                     \
    do {                                                                                                     \
        if (!(condition)) [[unlikely]]                                                                       \
            ::PublicFrame::raise<Exception>(PUBLIC_FRAME_SITE __VA_OPT__(, ) __VA_ARGS__);                   \
    } while (false)

// Evaluates `call`, the operation's implementation, and yields its result. An ArgumentException or
// InvalidOperationException passes if the implementation itself raised it (the function of the same signature
// with an underscore behind its name, or `constructor_`), or if its shouldPassThrough() is true. Otherwise an
// InternalException with the same FunctionId replaces it. All other exceptions pass. Not for destructors.
#define TRANSLATED(...)                                                                                      \
    ::PublicFrame::translated(PUBLIC_FRAME_SITE, [&]() -> decltype(auto) { return __VA_ARGS__; })

// The FunctionId of the enclosing function at this line. It builds strings: use it where a failure is
// certain, or for a function that throws on behalf of its caller.
#define THIS_FUNCTION_ID (PUBLIC_FRAME_SITE.functionId())

// As a function's first statement, gives its signature for all checks in it. It is needed only where the
// compiler's text lacks something: `const` on a value, `[]`, default template arguments, `struct`, the name
// of an alias of a class template. An operation and its implementation either both have it or both do not.
//     PUBLIC_TEXT("bool __cdecl Wall::isValidHeight(const double) const");
#define PUBLIC_TEXT(text) [[maybe_unused]] const char* const publicFrameText = (text)

// Resets an output parameter, unless it is null. Call it after the last check.
template <class T> void resetOutput(T* output) {
    if (output) *output = T();
}

// What the macros are made of.

inline constexpr const char* publicFrameText = nullptr; // hidden by PUBLIC_TEXT
#define PUBLIC_FRAME_SITE (::PublicFrame::Site{__FILE__, __LINE__, __PRETTY_FUNCTION__, publicFrameText})

namespace PublicFrame {

struct Site {
    const char* file;
    int line;
    const char* compilerText;
    const char* writtenText; // null: derived from compilerText

    FunctionId functionId() const;
};

template <class Exception, class... Arguments>
[[noreturn, gnu::cold, gnu::noinline]] void raise(const Site& site, const Arguments&... arguments) {
    throw Exception(site.functionId(), arguments...);
}

// Throws an InternalException in place of `caught`, unless the operation's implementation raised it.
void replaceIfForeign(const ApplicationException& caught, const Site& operation);

template <class Call> decltype(auto) translated(const Site& operation, const Call& call) {
    try {
        return call();
    } catch (const ArgumentException& caught) {
        replaceIfForeign(caught, operation);
        throw;
    } catch (const InvalidOperationException& caught) {
        if (!caught.shouldPassThrough()) replaceIfForeign(caught, operation);
        throw;
    }
}

} // namespace PublicFrame
