// What other modules implement to take part in the web services, and register with `CvWebServicesBase`. They
// override the private operations.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Life/InterfaceBase.h"
#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Core/Values/GUIDvalue.h"
#include "Bedrock/Interface/CloudEnums.h"

// One parameter of a request to be signed.
class RequestParam : public ReferenceableClass {
public:
    RequestParam(const AString& name, const AString& value) : m_name(name), m_value(value) {}

    AString getName() const { return m_name; }
    AString getValue() const { return m_value; }
    void setName(const AString& name) { m_name = name; }
    void setValue(const AString& value) { m_value = value; }

private:
    AString m_name;
    AString m_value;
};

// Is notified of the user's signing in and out, possibly on a thread of the web-services library. It may add
// and remove observers, itself included, during a notification. One that throws is warned of, and agrees to a
// sign-out.
class ICvWebServicesObserver : public ReferenceableClass, public InterfaceBase {
public:
    GUIDvalue getId() const; // identifies it among the observers; must not change
    void LoggedIn();
    void LoggedOut();
    void AccountCreated();
    void TokenRefreshed();
    void ServerChanged();
    bool AboutToLogout(); // returns whether the user may be signed out
    void LoggingOut();

protected:
    ICvWebServicesObserver() = default;

private:
    virtual GUIDvalue getId_() const = 0;
    virtual void LoggedIn_() = 0;
    virtual void LoggedOut_() = 0;
    virtual void AccountCreated_() = 0;
    virtual void TokenRefreshed_() = 0;
    virtual void ServerChanged_() = 0;
    virtual bool AboutToLogout_() = 0;
    virtual void LoggingOut_() = 0;
};

// Signs requests in place of the web-services library.
class ICvWebServicesSignRequestCallback : public ReferenceableClass, public InterfaceBase {
public:
    // The arguments and the result are those of `CvWebServicesBase::signRequest`. The caller owns the
    // parameters.
    AString signRequest(const AString& url, Arr<RequestParam*>& params, HttpMethod::Enum method,
                        ParsingMode::Enum mode, const AString& text1, const AString& text2);

protected:
    ICvWebServicesSignRequestCallback() = default;

private:
    virtual AString signRequest_(const AString& url, Arr<RequestParam*>& params, HttpMethod::Enum method,
                                 ParsingMode::Enum mode, const AString& text1, const AString& text2) = 0;
};
