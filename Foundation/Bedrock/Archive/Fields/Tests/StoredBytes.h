// Archives over the bytes of a string.
#pragma once

#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Testing/ThrownCause.h"

template <class Store> std::string bytesStoredBy(Store store) {
    TestFile file;
    MyArchive ar(&file, MyArchive::store);
    store(ar);
    ar.Close();
    return file.bytes;
}

// Returns the cause of the archive exception, or `NothingThrown`.
template <class Load> int loadFrom(const std::string& bytes, Load load) {
    TestFile file(bytes);
    MyArchive ar(&file, MyArchive::load);
    return thrownCause<CArchiveException>([&] { load(ar); });
}
