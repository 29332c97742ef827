/*
 * Publishing and looking up both go to one table, a singleton of the process, so a function stored
 * by one library is found by the others.
 */
#include "Bedrock/Managers/Libraries/ExportedFunctionTable.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <bit>
#include <iterator>

void StaticExportedFunctionTable::initCrossDllFunc(ExportedCrossDllFuncType type, Function function) {
    // As unsigned, -1 becomes 4294967295, so one comparison refuses negative numbers as well as 3
    // and above.
    if (unsigned(type) >= std::size(m_functions)) return dbgAssertionFailed();
    // Comes before the store: a reader must not get a pointer into a module that may still be
    // unloaded.
    keepModuleLoaded(std::bit_cast<const void*>(function));
    m_functions[int(type)] = function;
}

StaticExportedFunctionTable::Function
StaticExportedFunctionTable::getCrossDllFunc(ExportedCrossDllFuncType type) const {
    if (unsigned(type) < std::size(m_functions)) return m_functions[int(type)];
    dbgAssertionFailed();
    return nullptr;
}

const StaticExportedFunctionTable& ExportedFunctionTable::getStaticExportedFunctionTable() {
    return getStaticExportedFunctionTableForWrite();
}

StaticExportedFunctionTable& ExportedFunctionTable::getStaticExportedFunctionTableForWrite() {
    return sharedInstance<StaticExportedFunctionTable>();
}
