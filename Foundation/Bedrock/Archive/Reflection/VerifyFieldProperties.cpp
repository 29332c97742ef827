/*
 * Compares what the interface files declare about class layouts with what the dictionary analysis
 * found, and writes advice where they disagree. optimizeDD raises the event, verify collects the
 * answers, and report passes each class to one of two checks, which return true for a finding. The
 * analysis is initialized first because the checks rely on its results in the class tables.
 */
#include "Bedrock/Archive/Reflection/VerifyFieldProperties.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Reflection/DumpRuntimeClass.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace {

using Record = VerifyFieldProperties::OstinClass;

constexpr int indentation = 3;

bool reportDeclarations(ADumpContext& dc, const Record& record, const ADDTable& table) {
    const bool declaresItsLayout = record.m_declaresSizeAndAlignment &&
                                   record.m_declaredSize == record.m_size &&
                                   record.m_declaredAlignment == record.m_alignment;
    // A blobbable class needs a correct declaration, any other class none. Declaring size 8 and
    // alignment 4 is a finding if the class is blobbable and compiled with 8 and 8, and also if it
    // is not blobbable.
    if (table.isBlobbable() ? declaresItsLayout : !record.m_declaresSizeAndAlignment) return false;

    dc.printf("%s is %s.\n", record.m_runtimeClass->getName(),
              table.isBlobbable() ? "blobbable" : "not blobbable");
    const auto indented = dc.addIndent(indentation);
    dc.printf("%s\n", record.m_interfaceFile);
    if (table.isBlobbable())
        dc.printf("Add these declarations:\nsize %d\nalignment %d\n\n", int(record.m_size),
                  int(record.m_alignment));
    else
        dc.printf("Remove the 'size' and 'alignment' declarations.\n");
    return true;
}

bool reportBlobs(ADumpContext& dc, const Record& record, const ADDTable& table) {
    const bool isSplit = table.getNumBlobs() > 1;
    const bool couldBeOneBlob = record.m_pointerFree && !table.isBlobbable();
    // The two findings do not exclude each other: both lines may be written above the same dump.
    if (!isSplit && !couldBeOneBlob) return false;

    const AString name = record.m_runtimeClass->getName();
    if (isSplit) dc.printf("%s has %d blobs.\n", name, table.getNumBlobs());
    if (couldBeOneBlob) dc.printf("%s appears pointer-free to RIDL, but is not blobbable.\n", name);
    const auto indented = dc.addIndent(indentation);
    dc.printf("%s\n", record.m_interfaceFile);
    dumpRuntimeClass(dc, record.m_runtimeClass, nullptr, /*withSerialization=*/true, /*withLayout=*/false);
    dc.printf("\n");
    return true;
}

bool report(ADumpContext& dc, const Record& record) {
    const ADDTable* const table = record.m_runtimeClass->getDDTable();
    // The record picks the check, so a class gets advice about its blobs or about its
    // declarations, not both.
    if (table)
        return record.m_allowMultipleBlobs ? reportBlobs(dc, record, *table)
                                           : reportDeclarations(dc, record, *table);
    dbgWarn("Unserializable");
    return true;
}

} // namespace

void VerifyFieldProperties::verify(const OstinClass& record) {
    if (const ADDTable* const table = record.m_runtimeClass->getDDTable(); table && m_setProperties)
        table->setAllowMultipleBlobs(record.m_allowMultipleBlobs);
    if (m_collectRecords) m_records.push_back(record);
}

int optimizeDD(ADumpContext& dc) {
    dictionaryAnalysis().initialize();
    // Only collects, so that asking again leaves the settings of the tables alone.
    VerifyFieldProperties event(/*setProperties=*/false, /*collectRecords=*/true);
    event.raise();
    std::set<AString> reported;
    int numFindings = 0;
    // The first record of a class decides. Its name is inserted even when there is nothing to
    // report, so later records of that class are skipped.
    for (const Record& record : event.getRecords())
        if (reported.insert(record.m_runtimeClass->getName()).second && report(dc, record)) ++numFindings;
    return numFindings;
}
