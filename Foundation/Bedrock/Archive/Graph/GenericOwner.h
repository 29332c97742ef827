// Sole ownership of an object whose class is known at run time only: the result of a load.
//
//     #include "Bedrock/Archive/Graph/StdSerializer.h"
//
//     GenericOwner loaded = archive.LoadModel({});
//     verifyClass(/*exact=*/false, loaded, Building::s_GetARunTimeClass(), &archive);
//     Owner<Building> building(static_cast<Building*>(loaded.relinquish()));
#pragma once

#include <utility>

class ARuntimeClass;

class GenericOwner {
public:
    GenericOwner() = default;
    GenericOwner(void* object, const ARuntimeClass* cls, int storedVersion = 0)
        : m_object(object), m_class(cls), m_storedVersion(storedVersion) {}
    GenericOwner(GenericOwner&& other) noexcept { swap(other); }
    GenericOwner& operator=(GenericOwner other) {
        swap(other);
        return *this;
    }
    ~GenericOwner() { destroy(); }

    void* get() const { return m_object; }
    const ARuntimeClass* getClass() const { return m_class; }
    // The schema number that the object's class had when the object was stored.
    int getStoredVersion() const { return m_storedVersion; }
    explicit operator bool() const { return m_object != nullptr; }

    // Hands the object over to the caller and leaves the owner empty.
    [[nodiscard]] void* relinquish() noexcept {
        m_class = nullptr;
        m_storedVersion = 0;
        return std::exchange(m_object, nullptr);
    }
    // Destroys the object through its class and leaves the owner empty.
    void destroy() noexcept;

    void swap(GenericOwner& other) noexcept {
        std::swap(m_object, other.m_object);
        std::swap(m_class, other.m_class);
        std::swap(m_storedVersion, other.m_storedVersion);
    }

private:
    void* m_object = nullptr;
    const ARuntimeClass* m_class = nullptr;
    int m_storedVersion = 0;
};
