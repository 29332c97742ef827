// The end of the library, when it is unloaded and when the process ends. Ending.cpp calls the two functions.
#pragma once

// Stops what runs on other threads, and detaches the library from the process. If other threads may still use
// the library when the process ends, everything is left to them: see `DllRoots`.
void detachLibrary();

// Records the end of the session and closes the journal.
void closeSession();
