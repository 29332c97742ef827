// Registration of an add-in's COM library.
#pragma once

class AString;

// Loads the library at the absolute `path` and runs its "DllRegisterServer". The classes are registered for
// the machine if the process is elevated under user account control, otherwise for the user. Returns false
// for any failure; a relative path is also a fatal diagnostic.
bool apiRegDll(const AString& path);
