// The callbacks of modules that accumulate figures while a view is opened.
//
//     const ViewOpenAccumulatorReportingRegister g_register([](bool doReport) {
//         if (doReport) reportFigures();
//         resetFigures();
//     });
//
//     void openView() {
//         const ViewOpenAccumulatorReportingRegister::BlockReporter reporter;
//         ...
//     }
//
// For the main thread, and for static initialisers. A callback stays registered, and its module loaded, for
// good.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"

class ViewOpenAccumulatorReportingRegister {
public:
    using Callback = void (*)(bool doReport);

    // Ignores null.
    explicit ViewOpenAccumulatorReportingRegister(Callback callback);
    static Arr<Callback>& getVOAR();

    // Call every callback, with false and with true, in the order of registration; also one that is
    // registered meanwhile. On another thread they warn and call none.
    static void clear();
    static void report();

    static bool getViewOpenStatus();
    static void setViewOpenStatus(bool isOpening);

    // Brackets the opening of a view: sets the status and clears, and at its end reports and resets the
    // status, also that of an outer block. An exception from a callback at the end becomes a warning.
    class BlockReporter {
    public:
        BlockReporter();
        ~BlockReporter();
        BlockReporter(const BlockReporter&) = delete;
        BlockReporter& operator=(const BlockReporter&) = default;
    };
};
