// Read-only views of a sequence that the caller keeps in its own form.
#pragma once

template <class T> class ConstVecAccessor {
public:
    virtual int size() const = 0;
    virtual const T& operator[](int index) const = 0;

protected:
    ~ConstVecAccessor() = default;
};

template <class T> class VecAccessorByValue {
public:
    virtual int size() const = 0;
    virtual T operator[](int index) const = 0;

protected:
    ~VecAccessorByValue() = default;
};
