// What the imaging library throws: always a pointer to an object made with `new`, which the handler deletes.
// Catch `PICTORException*` for every failure of the library; the code tells the failures of one class apart.
#pragma once

#include "Pictor/Session/StringBuffer.h"

namespace Pictor {

class PICTORException {
public:
    PICTORException() = default;
    explicit PICTORException(const StringBuffer& message) : m_message(message) {}
    virtual ~PICTORException();
    const StringBuffer& message() const { return m_message; }

private:
    StringBuffer m_message;
};

class CodedException : public PICTORException {
public:
    CodedException(const StringBuffer& message, unsigned code) : PICTORException(message), m_code(code) {}
    CodedException(const char* message, unsigned code) : CodedException(AsciiStringBuffer(message), code) {}
    ~CodedException() override;
    unsigned code() const { return m_code; }

private:
    unsigned m_code;
};

#define PICTOR_EXCEPTION(Name)                                                                               \
    class Name : public CodedException {                                                                     \
    public:                                                                                                  \
        using CodedException::CodedException;                                                                \
        ~Name() override;                                                                                    \
    };
#include "Pictor/Session/Exceptions.def"
#undef PICTOR_EXCEPTION

} // namespace Pictor
