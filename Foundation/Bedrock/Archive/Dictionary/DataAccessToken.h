// Every object of a model belongs to an element. A token is one word that names that element, or a token
// further up the chain of owners; through it, code announces that it is about to touch the element or has
// changed it. Tokens are handed down while objects are loaded: the helper of a class trades the owner's token
// for its own.
#pragma once

#include "Bedrock/Archive/Dictionary/DetachedVirtualSlot.h"
#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Values/ElementId.h"

#include <cstdint>

class ADumpContext;
class Element;                // the application's
enum AtomType : std::int32_t; // the application's: which part of an element changes

class DataAccessTokenBase {
public:
    BEDROCK_PERSISTENT_VALUE(DataAccessTokenBase) // without fields: a token is never stored

    // 3 and 4 are parents of the application's that name no element.
    enum ParentType : std::int32_t { PT_None = 0, PT_Element = 1, PT_Token = 2 };

    constexpr DataAccessTokenBase() = default;
    // The parent must be aligned to 4 bytes: its two low bits hold the type.
    DataAccessTokenBase(const void* parent, ParentType type)
        : m_word(type == PT_None ? 0 : reinterpret_cast<std::uintptr_t>(parent) + unsigned(type) - 1) {}

    void* getParent() const { return reinterpret_cast<void*>(m_word & ~s_typeBits); }
    ParentType getParentType() const { return m_word ? ParentType((m_word & s_typeBits) + 1) : PT_None; }
    void dump(ADumpContext& dc) const;
    friend bool operator==(const DataAccessTokenBase&, const DataAccessTokenBase&) = default;

private:
    static constexpr std::uintptr_t s_typeBits = 3;

    std::uintptr_t m_word = 0;
};

class DataAccessToken : public DataAccessTokenBase {
public:
    using DataAccessTokenBase::DataAccessTokenBase;
    constexpr DataAccessToken() = default;
    explicit DataAccessToken(const DataAccessTokenBase& token) : DataAccessTokenBase(token) {}
    explicit DataAccessToken(Element* element) : DataAccessTokenBase(element, PT_Element) {}
    explicit DataAccessToken(const DataAccessToken* parent) : DataAccessTokenBase(parent, PT_Token) {}

    // Follows the chain of tokens; null if it ends in no element. Warns if a token in it is null.
    Element* getElementFromToken();
    const Element* getElementFromToken() const;

    // These raise the events of TouchEvents.h on the calling thread, unless the token names no element.
    void preTouchElement() const;
    void markAtomTouched(AtomType type, int otherData);
    void markAtomTouched(AtomType type, ElementId otherId);
};

// Makes the token that the objects of one class hand to their parts. It is registered while it lives.
class DataAccessTokenHelper : public DetachedVirtualSlot {
public:
    explicit DataAccessTokenHelper(const ARuntimeClass* cls);

    StaticRegistrar* getStaticRegistrar() const final { return &s_registrar(); }
    // `cls` is the class of the helper; the object may be of a derived one.
    virtual DataAccessTokenBase trade(void* object, const ARuntimeClass* cls,
                                      const DataAccessTokenBase& ownerToken) const = 0;

    // The helper of exactly this class.
    static DataAccessTokenHelper* getSlot(const ARuntimeClass* cls);
    static bool hasTokenHelper(const ARuntimeClass* cls) { return getSlot(cls) != nullptr; }
    // Asks the helper of the class or of its nearest base. Returns `token` without object, class or helper.
    static DataAccessTokenBase tradeDataAccessTokenBase(void* object, const ARuntimeClass* cls,
                                                        const DataAccessTokenBase& token);
    static StaticRegistrar& s_registrar();
};
