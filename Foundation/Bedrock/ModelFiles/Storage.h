// Owns one reference to a storage of a compound file.
#pragma once

#include "Platform/Files/CompoundFile.h"

class Storage {
public:
    Storage() = default;
    ~Storage() {
        if (m_storage) m_storage->Release();
    }
    Storage(const Storage&) = delete;
    Storage& operator=(const Storage&) = delete;

    // For a function that gives a reference, or takes the address of one.
    IStorage** address() { return &m_storage; }
    IStorage* get() const { return m_storage; }

private:
    IStorage* m_storage = nullptr;
};
