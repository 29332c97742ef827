// A journal's record of the virtual memory that the process held.
#pragma once

#include "Bedrock/Journal/Records/JournalData.h"

class VMCheck final : public JournalData {
public:
    VMCheck() = default;
    VMCheck(const AString& version, int usageKB, int peakKB)
        : m_version(version), m_usageKB(usageKB), m_peakKB(peakKB) {}

    // Writes one, while the debug mode "RecordVMUsageOnEachEvent" is set.
    static void recordVMUsage();

    void serialize(JournalEntryWrapper& entry) override;
    JournalDataClass& getJournalDataClass() const override { return s_class; }
    static JournalDataClass s_class;

private:
    AString m_version; // of the product
    int m_usageKB = 0;
    int m_peakKB = 0;
};
