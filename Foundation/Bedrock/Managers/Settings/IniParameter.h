// Typed settings of a private profile, each with a default. They are members of a `PrivateConfiguration`.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/Latch.h"
#include "Bedrock/Core/Text/AString.h"

class IniParameterBase;
template <class T> class IniParameter;

class IniSection {
public:
    explicit IniSection(const TCHAR* name) : m_name(name) {}
    AString sectionName() const { return m_name; }
    // Latched if the profile has the entry. An unlatched result makes the parameter fall back to
    // its default.
    Latch<AString> getRawString(const IniParameterBase& parameter) const;

    AString getIniStringValue(const IniParameter<AString>& parameter, bool usePreloaded) const;
    LONG getIniLongValue(const IniParameter<LONG>& parameter, bool usePreloaded) const;

private:
    AString m_name;
};

// Lets parameters of different types stand in one list and be loaded in one loop.
class IniParameterBase {
public:
    IniParameterBase(const TCHAR* name, Arr<IniParameterBase*>* list) : m_name(name) {
        // The list keeps the bare address, so the parameter must not move and must live as long as
        // the list is used.
        if (list) list->appendOne(this);
    }
    AString parameterName() const { return m_name; }
    // Loads the profile's value, or the default. Returns 1 if the profile has one.
    virtual int preloadFromProfile(const IniSection& section) = 0;

protected:
    // Protected and not virtual: nobody can delete a parameter through the list.
    ~IniParameterBase() = default;

private:
    AString m_name;
};

template <class T> class IniParameter final : public IniParameterBase {
public:
    IniParameter(const TCHAR* name, const T& defaultValue, Arr<IniParameterBase*>* list = nullptr)
        : IniParameterBase(name, list), m_latch(defaultValue), m_default(defaultValue) {}

    const T& defaultValue() const { return m_default; }
    // A changed default reaches `item()` at the next load, not at once.
    T& defaultValue() { return m_default; }
    const T& item() const { return m_latch.get(); }
    T& item() { return m_latch.get(); }
    bool isExplicitlySpecified() const { return m_latch.isLatched(); }
    void latch() { m_latch.latch(); }

    // Also returns 1 if the value was latched earlier, even when the profile has no entry now.
    int preloadFromProfile(const IniSection& section) override { return accessIniVar(section, m_latch); }

    // Without `usePreloaded` the profile is read anew into a temporary latch, and the loaded value
    // stays as it was.
    T getValueDefaultedIfAppropriate(const IniSection& section, bool usePreloaded) const {
        if (usePreloaded) return item();
        Latch<T> fresh;
        accessIniVar(section, fresh);
        return fresh.get();
    }

private:
    // A latch that was set stays set, also when its value falls back to the default.
    bool accessIniVar(const IniSection& section, Latch<T>& out) const {
        const Latch<AString> raw = section.getRawString(*this);
        // Noted before the assignment below, which replaces the latch and its state. A latched 5
        // whose entry has gone, with a default of 3, becomes 3 and stays latched.
        const bool wasLatched = out.isLatched();
        out = Latch<T>(raw.isLatched() ? parse(raw.get()) : m_default);
        if (wasLatched || raw.isLatched()) out.latch();
        return out.isLatched();
    }

    // Numbers are read as decimal up to the first other character: "12x" gives 12. Text without a
    // number gives 0, not the default.
    static T parse(const AString& text) {
        if constexpr (std::is_same_v<T, AString>)
            return text;
        else
            return wcstol(text, nullptr, 10);
    }

    Latch<T> m_latch;
    T m_default;
};

using IniLong = IniParameter<LONG>;
using IniString = IniParameter<AString>;
