// Every class of application exception, by the kind of failure. Each constructor takes the operation's
// `FunctionId` first.
#pragma once

#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationException.h"

// For classes that differ from their base only in type. They inherit its constructors, and with
// them its arguments and its choice of when to warn. The name has to be overridden in each class,
// or it would be reported under the name of its base.
#define EXCEPTION(Class, Base)                                                                               \
    class Class : public Base {                                                                              \
    public:                                                                                                  \
        using Base::Base;                                                                                    \
        AString getClassName() const override { return #Class; }                                             \
    };

// Bad arguments.
class ArgumentException : public ApplicationException {
public:
    // The flags false and true mean: silent while API mode is on, reported otherwise. The report
    // is made by the base constructor, before m_argument is set, so the warning names the argument
    // only if `message` does.
    ArgumentException(const FunctionId& id, const AString& argument, const AString& message)
        : ApplicationException(id, message, false, true), m_argument(argument) {}
    AString getClassName() const override { return "ArgumentException"; }
    const AString& getArgument() const { return m_argument; }

private:
    AString m_argument;
};

// Fixes the message, so it takes two arguments where the classes below take three. A handler for
// ArgumentException catches it as well.
class ArgumentNullException : public ArgumentException {
public:
    ArgumentNullException(const FunctionId& id, const AString& argument)
        : ArgumentException(id, argument, "Null argument") {}
    AString getClassName() const override { return "ArgumentNullException"; }
};

// These are constructed from the id, the argument and a message, and keep getArgument() for
// whoever catches them as ArgumentException.
EXCEPTION(ArgumentOutOfRangeException, ArgumentException)
EXCEPTION(ArgumentsInconsistentException, ArgumentException)
EXCEPTION(FileArgumentNotFoundException, ArgumentException)
EXCEPTION(FileArgumentAlreadyExistsException, ArgumentException)
EXCEPTION(InvalidPathArgumentException, ArgumentException)

// What the current state does not allow.
class InvalidOperationException : public ApplicationException {
public:
    // Misuse of the current state is treated like a bad argument: no report while API mode is on,
    // a dump and a warning otherwise.
    InvalidOperationException(const FunctionId& id, const AString& message)
        : ApplicationException(id, message, false, true) {}
    AString getClassName() const override { return "InvalidOperationException"; }
    // Whether the caller of the add-in interface sees it, and not an InternalException in its place.
    virtual bool shouldPassThrough() const { return false; }
};

// This group keeps shouldPassThrough() at false, while the classes made by PASSING_EXCEPTION
// return true. Moving a class from one group to the other therefore changes what
// shouldPassThrough() tells its callers.
EXCEPTION(InvalidObjectException, InvalidOperationException)
EXCEPTION(InvalidExternalObjectException, InvalidOperationException)
EXCEPTION(ObjectAccessException, InvalidOperationException)
EXCEPTION(InapplicableDataException, InvalidOperationException)
EXCEPTION(FamilyContextException, InvalidOperationException)
EXCEPTION(RegenerationFailedException, InvalidOperationException)
EXCEPTION(AutoJoinFailedException, InvalidOperationException)
EXCEPTION(OptionalFunctionalityNotAvailableException, InvalidOperationException)

#define PASSING_EXCEPTION(Class)                                                                             \
    class Class : public InvalidOperationException {                                                         \
    public:                                                                                                  \
        using InvalidOperationException::InvalidOperationException;                                          \
        AString getClassName() const override { return #Class; }                                             \
        bool shouldPassThrough() const override { return true; }                                             \
    };
PASSING_EXCEPTION(ModificationOutsideTransactionException)
PASSING_EXCEPTION(ModificationForbiddenException)
PASSING_EXCEPTION(InsufficientResourcesException)
PASSING_EXCEPTION(SaveFileFailedException)
PASSING_EXCEPTION(ForbiddenForDynamicUpdateException)
PASSING_EXCEPTION(WrongUserException)
PASSING_EXCEPTION(TransmittedModelException)
PASSING_EXCEPTION(NotTransmittedModelException)
PASSING_EXCEPTION(CannotOpenBothCentralAndLocalException)
PASSING_EXCEPTION(InvalidPathException)
PASSING_EXCEPTION(TransientElementCreationException)
#undef PASSING_EXCEPTION

// Files.
class IOException : public ApplicationException {
public:
    // There is no getClassName() here, so the class stays abstract: it can be caught, but only the
    // classes derived from it can be thrown.
    IOException(const FunctionId& id, const AString& message)
        : ApplicationException(id, message, false, true) {}
};

// EXCEPTION supplies the missing getClassName(), which makes these four concrete. They share the
// constructor of IOException and its warning flags.
EXCEPTION(FileNotFoundException, IOException)
EXCEPTION(DirectoryNotFoundException, IOException)
EXCEPTION(FileAccessException, IOException)
EXCEPTION(InvalidDataStreamException, IOException)

// A fault of the library itself; unexpected even while an add-in's call is being served.
class InternalException : public ApplicationException {
public:
    // With both flags true this is reported in either mode, and only a safe scope keeps it quiet.
    // The message can be left out, so an id is enough to throw one.
    explicit InternalException(const FunctionId& id,
                               const AString& message = "An internal error has occurred.")
        : ApplicationException(id, message, true, true) {}
    AString getClassName() const override { return "InternalException"; }
};

// The second macro argument is written into the constructor, so whether a class warns outside API
// mode is settled for the class and can't be chosen where it is thrown.
#define ROOT_EXCEPTION(Class, warnOutsideApiMode)                                                            \
    class Class : public ApplicationException {                                                              \
    public:                                                                                                  \
        Class(const FunctionId& id, const AString& message)                                                  \
            : ApplicationException(id, message, false, warnOutsideApiMode) {}                                \
        AString getClassName() const override { return #Class; }                                             \
    };
// The two worker exceptions pass false and so have both flags off: constructing one neither writes
// a dump nor warns, in any mode. The first two are reported outside API mode.
ROOT_EXCEPTION(ExternalApplicationException, true)
ROOT_EXCEPTION(CorruptModelException, true)
ROOT_EXCEPTION(OstinWorkerCancelledJobException, false)
ROOT_EXCEPTION(OstinWorkerTerminateRequestException, false)
#undef ROOT_EXCEPTION

class OperationCanceledException : public ApplicationException {
public:
    // Here the code that throws decides, because the flag is an ordinary argument. While API mode
    // is on, no cancellation is reported.
    OperationCanceledException(const FunctionId& id, const AString& message, bool warnOutsideApiMode)
        : ApplicationException(id, message, false, warnOutsideApiMode) {}
    AString getClassName() const override { return "OperationCanceledException"; }
};

class HttpRequestFailedException : public ApplicationException {
public:
    // Both flags are off, so a failed request never causes a dump or a warning by itself. The
    // status code isn't added to the message; a handler has to ask for it.
    HttpRequestFailedException(const FunctionId& id, const AString& message, int statusCode)
        : ApplicationException(id, message, false, false), m_statusCode(statusCode) {}
    AString getClassName() const override { return "HttpRequestFailedException"; }
    int getStatusCode() const { return m_statusCode; }

private:
    int m_statusCode;
};

// The central model that a team shares, and the server that keeps it. `throwMe` throws a copy as its own
// class.
#define SERVER_EXCEPTION_ROOT(Class)                                                                         \
    class Class : public ApplicationException {                                                              \
    public:                                                                                                  \
        Class(const FunctionId& id, const AString& message, bool warnOutsideApiMode)                         \
            : ApplicationException(id, message, false, warnOutsideApiMode) {}                                \
        AString getClassName() const override { return #Class; }                                             \
        [[noreturn]] virtual void throwMe() const { throw Class(*this); }                                    \
        virtual Err getErrorCode() const { return Err::Failure; }                                            \
    };
// Kept apart from the class head so that a class with members of its own can use it too. It leaves
// the access at public. throwMe() must be repeated in every class: it copies the object as the
// class it is written in, so an inherited version would throw the base and lose the rest.
#define SERVER_EXCEPTION_MEMBERS(Class, Base, errorCode)                                                     \
public:                                                                                                      \
    using Base::Base;                                                                                        \
    AString getClassName() const override { return #Class; }                                                 \
    [[noreturn]] void throwMe() const override { throw Class(*this); }                                       \
    Err getErrorCode() const override { return Err(errorCode); }
// The short form for classes without members of their own. The constructors come from the base,
// including the flag for warning outside API mode.
#define SERVER_EXCEPTION(Class, Base, errorCode)                                                             \
    class Class : public Base {                                                                              \
        SERVER_EXCEPTION_MEMBERS(Class, Base, errorCode)                                                     \
    };

// The root itself answers Err::Failure, and derived classes give their own number. When a
// CentralModelAccessDeniedException is held as a CentralModelException, throwMe() still throws the
// derived class, and getErrorCode() gives Err(119).
SERVER_EXCEPTION_ROOT(CentralModelException)
SERVER_EXCEPTION(CentralFileCommunicationException, CentralModelException, 58)
SERVER_EXCEPTION(CentralModelAccessDeniedException, CentralModelException, 119)

class CentralModelContentionException : public CentralModelException {
    // The macro comes first and makes the members after it public, up to the next access
    // specifier.
    SERVER_EXCEPTION_MEMBERS(CentralModelContentionException, CentralModelException, 118)
    // The user who holds what the caller asked for.
    const AString& getCurrentUser() const { return m_currentUser; }
    // Set after construction, since the inherited constructors have no argument for the user. A
    // warning made during construction therefore can't show the user through this member. The name
    // must be set before throwing if the handler is to see it.
    void setCurrentUser(const AString& user) { m_currentUser = user; }

private:
    // Part of the object that throwMe() copies, so the user's name survives being thrown again.
    AString m_currentUser;
};

// Derived from the contention exception, so it carries the user as well and is caught by the same
// handlers. It also shares the number 118, and several classes below share 1, so the error code
// alone doesn't identify the class. A derived class can also differ from its base:
// OstinServerLowDiskSpaceNativeException gives 141, though it is caught as
// OstinServerInternalNativeException, which gives 1.
SERVER_EXCEPTION(CentralModelContentionRetryDismissedException, CentralModelContentionException, 118)
SERVER_EXCEPTION(CentralModelIncompatibleRollbackException, CentralModelException, 1)
SERVER_EXCEPTION(CentralModelIncompatibleRelinquishException, CentralModelException, 1)
SERVER_EXCEPTION(CentralModelIncompatibleSTCWithoutSaveException, CentralModelException, 1)
SERVER_EXCEPTION(CentralModelIncompatibleOverwrittenException, CentralModelException, 121)
SERVER_EXCEPTION(CentralModelIncompatibleMergeException, CentralModelException, 1)
SERVER_EXCEPTION(CentralModelIsOldVersionException, CentralModelException, 122)
SERVER_EXCEPTION(CentralModelMissingException, CentralModelException, 135)
SERVER_EXCEPTION(OutdatedDirectlyOpenedCentralException, CentralModelException, 1)
SERVER_EXCEPTION(CentralModelHasNewVersionException, CentralModelException, 134)
SERVER_EXCEPTION(CentralModelAlreadyExistsException, CentralModelException, 144)

SERVER_EXCEPTION_ROOT(OstinServerNativeException)
SERVER_EXCEPTION(OstinServerCommunicationNativeException, OstinServerNativeException, 116)
SERVER_EXCEPTION(OstinServerInternalNativeException, OstinServerNativeException, 1)
SERVER_EXCEPTION(OstinServerLowDiskSpaceNativeException, OstinServerInternalNativeException, 141)
SERVER_EXCEPTION(OstinServerUnauthorizedNativeException, OstinServerNativeException, 136)
SERVER_EXCEPTION(OstinServerUnauthenticatedUserNativeException, OstinServerNativeException, 137)
SERVER_EXCEPTION(OstinServerCollaborationNotAvailableNativeException, OstinServerNativeException, 145)

#undef EXCEPTION
#undef SERVER_EXCEPTION
#undef SERVER_EXCEPTION_MEMBERS
#undef SERVER_EXCEPTION_ROOT
