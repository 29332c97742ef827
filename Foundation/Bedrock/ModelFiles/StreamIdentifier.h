// The streams of a model file other than those of its elements, and the files of a model's flat form.
#pragma once

#include <cstdint>

enum class StreamIdentifier : std::int32_t {
    Global = 0,
    History = 1,
    ElemTable = 2,
    ContentDocuments = 3,
    PartitionTable = 4,
    IncrementTable = 5,
    Formats = 6,
    Contents = 7,
    Preview = 8,
    BasicFileInfo = 9,
    TransmissionData = 10,
    PartAtom = 11,
    ProjectInformation = 12,
};

enum class SubStorageIdentifier : std::int32_t { Global = 0, Formats = 1 };

enum class WhichFlatFileLock : std::int32_t {
    // Permission files; 0 and 1 name no file.
    Users = 2,
    ElementPermissions = 3,
    WorksetPermissions = 4,
    Requests = 5,
    Deltas = 6,

    Mutex = 7,

    // One for each StreamIdentifier, in its order.
    Global = 8,
    History = 9,
    ElemTable = 10,
    ContentDocuments = 11,
    PartitionTable = 12,
    IncrementTable = 13,
    Formats = 14,
    Contents = 15,
    Preview = 16,
    BasicFileInfo = 17,
    TransmissionData = 18,
    PartAtom = 19,
    ProjectInformation = 20,

    ElementStream = 22, // named by the application
};

// What a check of permissions knows about a lock. The application gives the bytes their meaning.
struct PermissionsLockInfo {
    std::uint8_t bytes[4] = {};
};
