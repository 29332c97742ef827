// Holds one key of the registry open, and reads and writes its values by type. Reading and writing need an
// open key; they return false for a value that is missing or of another type, and leave the output alone.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Platform/Files/Registry.h"

// Opens an existing key for reading.
class RegistryAccess {
public:
    RegistryAccess() = default;
    RegistryAccess(HKEY root, const AString& path, const AString& subKey) {
        RegistryAccess::open(root, path, subKey);
    }
    virtual ~RegistryAccess() { RegistryAccess::close(); }
    RegistryAccess(const RegistryAccess&) = delete;
    RegistryAccess& operator=(const RegistryAccess&) = delete;

    virtual bool open(HKEY root, const AString& path, const AString& subKey); // `subKey` may be empty
    virtual void close();
    bool isOpen() const { return m_key != nullptr; }
    operator HKEY() const { return m_key; }

    bool readDWord(const AString& name, DWORD* value) const;
    bool readQword(const AString& name, Int64* value) const;
    bool readString(const AString& name, AString* value) const; // expands a REG_EXPAND_SZ
    // Returns one of the REG_ types, with the size in bytes; 0 for a missing value.
    DWORD valueType(const AString& name, DWORD* size) const;
    // Gives the next value of type REG_DWORD at each call. Opening a key does not start from the first again.
    bool enumerateDWord(DWORD* value);

protected:
    bool checkOpen() const;

    HKEY m_key = nullptr;

private:
    template <class Number> bool readNumber(const AString& name, DWORD type, Number* value) const;

    DWORD m_position = 0;
};

// Opens a key for reading and writing, and creates it when it is missing.
class RegistryWriteAccess : public RegistryAccess {
public:
    RegistryWriteAccess() = default;
    RegistryWriteAccess(HKEY root, const AString& path, const AString& subKey) {
        RegistryWriteAccess::open(root, path, subKey);
    }

    bool open(HKEY root, const AString& path, const AString& subKey) override;
    void close() override;
    // REG_CREATED_NEW_KEY or REG_OPENED_EXISTING_KEY; 0 while closed.
    DWORD disposition() const { return m_disposition; }

    bool writeDWord(const AString& name, DWORD value);
    bool writeQword(const AString& name, Int64 value);
    bool writeString(const AString& name, const AString& value, bool expandable = false);

private:
    bool write(const AString& name, DWORD type, const void* data, std::size_t size);

    DWORD m_disposition = 0;
};

class RegistryTestAccess : public RegistryWriteAccess {
public:
    // Whether a key can be created below the root. It tries with one, which it deletes again.
    bool isWriteable(HKEY root);
};
