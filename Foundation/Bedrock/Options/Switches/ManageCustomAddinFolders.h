// Further folders in which add-ins are looked for in this run. Of spellings that differ only in case the
// first stays.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"

class ManageCustomAddinFolders : public Published<ManageCustomAddinFolders, Manage> {
public:
    const char* getManagerName() const override { return "ManageCustomAddinFolders"; }

    void addCustomAddinFolders(const Arr<AString>& folders) {
        for (const AString& folder : folders) m_folders.insert(folder);
    }
    void addCustomAddinFolders(const vmk::Set<AString>& folders) {
        for (const AString& folder : folders) m_folders.insert(folder);
    }
    void setCustomAddinFolders(const vmk::Set<AString>& folders) { m_folders = folders; }
    const vmk::Set<AString>& getCustomAddinFolders() const { return m_folders; }

private:
    vmk::Set<AString> m_folders;
};

inline ManageCustomAddinFolders* manageCustomAddinFolders() { return &ManageCustomAddinFolders::singleton(); }
