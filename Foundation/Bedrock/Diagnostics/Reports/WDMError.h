// Findings of the checks of a model's consistency. Constructing a finding writes it into the journal:
//
//     WDMCheckUndoNecessity(u"Wall", u"", u"Element 5 changed", u"", u"Join", u"");
//
// writes this line:
//
//     <WDMError> key='wdm{CheckUndoNecessity}cls{Wall}fn{Join}' addInfo='#1# Element 5 changed' </WDMError>
//
// Regression runs select findings by the key. The additional information is free detail, such as a call
// stack: what was written before is written again as its number alone.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"

class BroadcastJournalExit;

enum class WDMErrorType : std::int32_t {
#define WDM_ERROR(text, name, value, run) text = value,
#include "Bedrock/Diagnostics/Reports/WDMErrorTypes.def"
#undef WDM_ERROR
    Illegal = 26
};

class WDMError {
public:
    using WDMErrorType = ::WDMErrorType;
    enum WDMRegressionJobType : std::int32_t { RegularRun, SlowDebugRun };
    using Callback = void (*)(const AString& key, const AString& additionalInformation);

    // Writes a finding of any type; false when there is no such type. A memory leak goes to the callback.
    // While a journal is played, the finding may also fail the run: section "WDMError" of the private
    // profiles names the types and keys that do.
    static bool report(WDMErrorType type, const AString& className, const AString& diag,
                       const AString& additionalInformation, const AString& altName, const AString& fnName,
                       const AString& modName, Callback callback = nullptr);
    // Returns Illegal, with a note, if `name` is not a type.
    static WDMErrorType WDMType(const AString& name);

    WDMErrorType getErrorType() const { return m_type; }
    WDMRegressionJobType getRunType() const; // the regression run that the finding belongs to

protected:
    WDMError(WDMErrorType type, const AString& className, const AString& diag,
             const AString& additionalInformation, const AString& altName, const AString& fnName,
             const AString& modName);

    AString getKey() const;
    AString getAdditionalInformation() const; // numbered
    AString getModName() const;               // below the folder of the sources
    void post() const;
    void postWithCallback(Callback callback) const;

private:
    WDMErrorType m_type;
    AString m_className, m_diag, m_altName, m_fnName, m_modName, m_additionalInformation;
};

template <WDMErrorType type> class WDMFinding : public WDMError {
public:
    WDMFinding(const AString& className, const AString& diag, const AString& additionalInformation,
               const AString& altName, const AString& fnName, const AString& modName)
        : WDMError(type, className, diag, additionalInformation, altName, fnName, modName) {
        post();
    }
};

// Writes nothing itself.
template <> class WDMFinding<WDMErrorType::CheckMemoryLeaks> : public WDMError {
public:
    WDMFinding(const AString& className, const AString& diag, const AString& additionalInformation,
               const AString& altName, const AString& fnName, const AString& modName, Callback callback)
        : WDMError(WDMErrorType::CheckMemoryLeaks, className, diag, additionalInformation, altName, fnName,
                   modName) {
        postWithCallback(callback);
    }
};

#define WDM_ERROR(text, name, value, run) using name = WDMFinding<WDMErrorType::text>;
#include "Bedrock/Diagnostics/Reports/WDMErrorTypes.def"
#undef WDM_ERROR

// The keys of the findings that fail the run. Use them while no other thread reports findings.
vmk::Set<AString>& getWDMRegistry();

// Lists the findings that fail the run when a journal ends.
class ReportWDMErrors : public Published<ReportWDMErrors, Manage> {
public:
    const char* getManagerName() const override { return "ReportWDMErrors"; }
    static void establishPrecursors();
    unsigned processBroadcastJournalExit(BroadcastJournalExit&);
};
