// Callable objects with one virtual call, for interfaces that take a function from another module. A caller
// derives from the form it needs, or wraps a lambda:
//
//     const auto isPositive = vmk::closure<vmk::Closure1<int, bool>>([](int i) { return i > 0; });
#pragma once

#include <utility>

namespace vmk {

template <class Result, class... Args> class Closure {
public:
    virtual ~Closure() = default;
    virtual Result operator()(Args... args) const = 0;
};

template <class Result> using Closure0 = Closure<Result>;
template <class Arg, class Result> using Closure1 = Closure<Result, Arg>;
template <class Arg1, class Arg2, class Result> using Closure2 = Closure<Result, Arg1, Arg2>;

template <class Function, class Result, class... Args>
class FunctionClosure final : public Closure<Result, Args...> {
public:
    explicit FunctionClosure(Function function) : m_function(std::move(function)) {}
    Result operator()(Args... args) const override { return m_function(std::forward<Args>(args)...); }

private:
    mutable Function m_function;
};

// Whether a value is an element of a set, which must outlive the predicate.
template <class Set> class IsMemberOf final : public Closure1<typename Set::value_type, bool> {
public:
    explicit IsMemberOf(const Set& set) : m_set(&set) {}
    bool operator()(typename Set::value_type value) const override { return m_set->contains(value); }

private:
    const Set* m_set;
};

namespace detail {
template <class Function, class Result, class... Args>
FunctionClosure<Function, Result, Args...> wrap(Function function, const Closure<Result, Args...>*) {
    return FunctionClosure<Function, Result, Args...>(std::move(function));
}
} // namespace detail

template <class Form, class Function> auto closure(Function function) {
    return detail::wrap(std::move(function), static_cast<const Form*>(nullptr));
}

} // namespace vmk
