// Describes a kind of record to the journal: its name, the journal version that introduced it, its factory,
// and the instance last read from the journal being played. Each concrete record has a static one:
//
//     #include "Bedrock/Journal/Records/MessageBoxData.h"
//
//     JournalDataClass s_class(newJournalData<MessageBoxData>, "MessageBox", "0.0", /*isBlocking=*/true,
//                              /*isDirective=*/false, /*thirdFlag=*/true);
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Journal/Records/JournalData.h"

template <class T> Owner<JournalData> newJournalData() { return makeOwner<T>(); }

class JournalDataClass {
public:
    using Factory = Owner<JournalData> (*)();

    // The strings must be literals. The application defines the meaning of `thirdFlag`.
    JournalDataClass(Factory factory, const char* externalName, const char* phaseInVersion, bool isBlocking,
                     bool isDirective, bool thirdFlag);
    JournalDataClass(const JournalDataClass&) = delete; // it is known by its address
    JournalDataClass& operator=(const JournalDataClass&) = delete;
    ~JournalDataClass();

    // Null when no class has the name. Letter case counts.
    static JournalDataClass* getClass(const AString& name);

    // A new record takes the place of the one from the file.
    JournalData* instantiate();
    JournalData* dataFromFile() const { return m_dataFromFile.get(); }

    const char* getExternalName() const { return m_externalName; }
    const char* getPhaseInVersion() const { return m_phaseInVersion; }
    bool isBlocking() const { return m_isBlocking; }
    bool isDirective() const { return m_isDirective; }
    bool thirdFlag() const { return m_thirdFlag; }
    // Whether the journal that is played was written before there was such a record.
    bool filePlayingIsOlderThan() const;

private:
    Factory m_factory;
    Owner<JournalData> m_dataFromFile;
    const char* m_externalName;
    const char* m_phaseInVersion;
    bool m_isBlocking;
    bool m_isDirective;
    bool m_thirdFlag;
};

// Replaces the class registered under `name`, or hides it if `replacement` is null, until the end of the
// scope. An unknown name stays unknown.
class JournalDataClassRegistrySetter {
public:
    JournalDataClassRegistrySetter(const char* name, JournalDataClass* replacement);
    ~JournalDataClassRegistrySetter();
    JournalDataClassRegistrySetter(const JournalDataClassRegistrySetter&) = delete;
    JournalDataClassRegistrySetter& operator=(const JournalDataClassRegistrySetter&) = delete;

private:
    AString m_name;
    JournalDataClass* m_saved = nullptr;
};
