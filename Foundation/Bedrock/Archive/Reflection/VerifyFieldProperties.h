// Asks for what the interface files declare about the layout of their classes. Each observer answers with
// `verify`.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Managers/Events/Events.h"

class VerifyFieldProperties : public Event<VerifyFieldProperties, MutableEvent> {
public:
    static constexpr char s_name[] = "VerifyFieldProperties";

    struct OstinClass {
        const ARuntimeClass* m_runtimeClass = nullptr;
        bool m_declaresSizeAndAlignment = false;
        bool m_pointerFree = false;
        std::size_t m_declaredSize = 0;
        std::size_t m_declaredAlignment = 0;
        bool m_allowMultipleBlobs = false;
        const char* m_interfaceFile = "";
        std::size_t m_size = 0; // as compiled
        std::size_t m_alignment = 0;
    };

    // With `setProperties`, each answer sets whether the table of its class allows several blobs.
    VerifyFieldProperties(bool setProperties, bool collectRecords)
        : m_setProperties(setProperties), m_collectRecords(collectRecords) {}

    void verify(const OstinClass& record);
    const Arr<OstinClass>& getRecords() const { return m_records; } // in the order of the answers

private:
    Arr<OstinClass> m_records;
    bool m_setProperties;
    bool m_collectRecords;
};

// Writes where the declarations disagree with the dictionary analysis, and returns the number of such
// classes.
int optimizeDD(ADumpContext& dc);
