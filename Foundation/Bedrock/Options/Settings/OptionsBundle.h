// The options of another module. It derives a bundle that reads its keys from the same profile, and registers
// it:
//
//     class StairOptions : public OptionsBundle {
//     public:
//         static inline const OptionsBundleType s_type{GUID{0x5A17, 1, 2, {}}};
//         int height = 0;
//
//     protected:
//         OptionsBundleType getBundleType_() const override { return s_type; }
//         void readProfileData_() override { height = Options::getProfileInt(u"Stairs", u"Height", 2500); }
//     };
//     const RegisterOptionsBundle g_registration([]() -> OptionsBundle* { return new StairOptions; });
//
// `getOptions()->getOptionsBundle(StairOptions::s_type)` finds it once the options are loaded.
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Values/GUIDvalue.h"

// For places that need a type without constructors.
struct POD_DoNotUse_OptionsBundleType {
    GUID m_value;
};

class OptionsBundleType {
public:
    BEDROCK_PERSISTENT_VALUE(OptionsBundleType)

    constexpr OptionsBundleType() = default;
    explicit constexpr OptionsBundleType(const GUID& guid) : m_value(guid) {}
    constexpr OptionsBundleType(const POD_DoNotUse_OptionsBundleType& type) : m_value(type.m_value) {}

    bool isValid() const { return !m_value.isNull(); }
    const GUID& getGUID() const { return m_value.asGUID(); }

    friend bool operator==(const OptionsBundleType&, const OptionsBundleType&) = default;
    friend bool operator<(const OptionsBundleType& a, const OptionsBundleType& b) {
        return a.m_value < b.m_value;
    }

private:
    GUIDvalue m_value;
};

class OptionsBundle : public AObject {
public:
    BEDROCK_RUNTIME_CLASS(OptionsBundle, AObject)

    OptionsBundleType getBundleType() const { return getBundleType_(); }
    void readProfileData() { readProfileData_(); }

protected:
    // Returns the same type at every call.
    virtual OptionsBundleType getBundleType_() const = 0;
    // Reads the bundle's keys with `Options::getProfileInt` and `getProfileString`. It is called on the main
    // thread at each load, before the library's own options are read.
    virtual void readProfileData_() = 0;
};

class RegisterOptionsBundle {
public:
    using Creator = OptionsBundle* (*)(); // the options own what it returns, which may be null

    // The bundle is created when the options are loaded, or at once if they have been and there is an
    // application object. The creator's module stays loaded. For load time and the main thread.
    explicit RegisterOptionsBundle(Creator creator);

    // Appends one bundle for each creator that was registered before the load.
    static void createAllBundles(OwnerArr<OptionsBundle>& bundles);
    static void setOptionsLoaded();
};
