// For tests of the exceptions that are thrown by pointer and carry a cause:
//
//     EXPECT_EQ(thrownCause<CFileException>([&] { file.Seek(-1, CFile::begin); }), CFileException::badSeek);
#pragma once

#include "Platform/Base/Exceptions.h"

constexpr int NothingThrown = -1;

template <class Exception, class Operation> int thrownCause(Operation operation) {
    try {
        operation();
    } catch (Exception* failure) {
        const OwnedException owned(failure);
        return failure->m_cause;
    }
    return NothingThrown;
}
