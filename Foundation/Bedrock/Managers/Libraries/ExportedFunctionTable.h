// Functions that the application's libraries publish for one another, without linking to each other. Each has
// a number, and a type that both sides agree on and cast to.
#pragma once

#include <atomic>

enum class ExportedCrossDllFuncType : int {}; // the application's: 0, 1 and 2

class StaticExportedFunctionTable {
public:
    using Function = void (*)();
    // The function's module stays loaded.
    void initCrossDllFunc(ExportedCrossDllFuncType type, Function function);
    Function getCrossDllFunc(ExportedCrossDllFuncType type) const; // null until it is published

private:
    std::atomic<Function> m_functions[3] = {};
};

// The way to the one table of the process.
struct ExportedFunctionTable {
    static const StaticExportedFunctionTable& getStaticExportedFunctionTable();
    static StaticExportedFunctionTable& getStaticExportedFunctionTableForWrite();
};
