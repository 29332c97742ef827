/*
 * Tests the floating-point scopes and the typed exceptions by causing real faults, and by handing
 * made-up fault records to the translator. Outcomes are compared as text, in which a prefix marks
 * the floating-point type. Other tests read the control word before, within and after a scope, to
 * show what is restored and that threads and loops do not inherit the unmasked state.
 */
#include "Bedrock/Diagnostics/Exceptions/FloatControl.h"

#include "Bedrock/Core/Text/AString.h"
#include "Platform/Faults/FloatingPoint.h"
#include "Platform/Threads/Tests/BeginThread.h"
#include "Testing/DeliberateFaults.h"
#include "Testing/PrintText.h"

#include <cfenv>
#include <string>
#include <tbb/parallel_for.h>

namespace {

std::string caught(const auto& fails) {
    try {
        // The derived type has to be caught before std::exception, or the prefix would be lost.
        fails();
    } catch (const FloatingPointException& fault) {
        return std::string("floating ") + fault.what();
    } catch (const std::exception& fault) {
        return fault.what();
    }
    return "nothing";
}

} // namespace

TEST(FPExceptionUnmasker, ThrowsTypedExceptionsEveryTime) {
    SKIP_UNDER_TSAN();
    const unsigned before = _control87(0, 0);
    EXPECT_EQ(caught(divideFloatByZero), "nothing");
    {
        const FPExceptionUnmasker unmasker;
        // The second pass shows that a throw leaves the thread ready: the status is cleared and
        // the exceptions are still unmasked.
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(caught(divideFloatByZero), "floating EXCEPTION_FLT_DIVIDE_BY_ZERO");
            EXPECT_EQ(caught(readNull), "EXCEPTION_ACCESS_VIOLATION");
        }
        // Destroyed before the unmasker, so the words are restored in reverse order and the thread
        // ends with the one it began with.
        const FPExceptionMasker masker;
        EXPECT_EQ(caught(divideFloatByZero), "nothing");
    }
    EXPECT_EQ(caught(divideFloatByZero), "nothing");
    EXPECT_EQ(_control87(0, 0), before);
}

TEST(FPExceptionUnmasker, LeavesNothingToThreadsAndParallelLoopsThatBeginInIt) {
    unsigned inThread = 0, inLoop = 0;
    {
        const FPExceptionUnmasker unmasker;
        const platform::OwnedHandle thread = beginThread([&] {
            inThread = _control87(0, 0);
            return 0u;
        });
        // The thread writes to a local variable by reference, so it must end before the value is
        // read or the scope is left.
        WaitForSingleObject(thread.get(), INFINITE);
        // Starts a loop while exceptions are unmasked, so that the scheduler could pick up this
        // control word; the loop after the scope shows whether it did.
        tbb::parallel_for(0, 1, [](int) {});
    }
    tbb::parallel_for(0, 1, [&](int) { inLoop = _control87(0, 0); });
    EXPECT_EQ(inThread & _MCW_EM, unsigned(_MCW_EM));
    EXPECT_EQ(inLoop & _MCW_EM, unsigned(_MCW_EM));
}

TEST(FPExceptionMasker, LeavesRoundingAndDenormalNumbersAlone) {
    const unsigned before = _control87(0, 0);
    // Both settings differ from the defaults, so a scope that restored only the exception masks
    // after its reset would be noticed.
    _control87(_DN_FLUSH, _MCW_DN);
    std::fesetround(FE_UPWARD);
    { const FPExceptionMasker masker; }
    EXPECT_EQ(_control87(0, 0) & _MCW_DN, unsigned(_DN_FLUSH));
    EXPECT_EQ(std::fegetround(), FE_UPWARD);
    // Gives the thread its old word back for the tests that follow.
    _control87(before, ~0u);
}

TEST(StructuredException, IsThrownForAMemberOfANullObject) {
    SKIP_UNDER_TSAN();
    // Volatile keeps the compiler from using the known address, so the access really happens and
    // faults.
    AString* volatile member = reinterpret_cast<AString*>(8); // of a null object
    const AString hall = u"Hall";
    const StructuredExceptionTranslator translator;
    // Copying from the address faults on reading; the assignment below uses it as the target.
    EXPECT_EQ(caught([&] { AString name = *member; }), "EXCEPTION_ACCESS_VIOLATION");
    EXPECT_EQ(caught([&] { *member = hall; }), "EXCEPTION_ACCESS_VIOLATION");
}

TEST(StructuredException, KeepsACodeThatHasNoName) {
    // throwTyped reads nothing but the code, so a record without a context is enough and no fault
    // has to occur.
    EXCEPTION_RECORD record{.ExceptionCode = 0xE0434352};
    EXCEPTION_POINTERS fault = {&record, nullptr};
    try {
        StructuredExceptionTranslator::throwTyped(nullptr, &fault);
    } catch (const StructuredException& exception) {
        EXPECT_STREQ(exception.what(), "EXCEPTION_UNKNOWN");
        // The number is kept although the text can only say that it is unknown.
        EXPECT_EQ(exception.code(), int(0xE0434352));
    }
    record.ExceptionCode = EXCEPTION_FLT_STACK_CHECK;
    EXPECT_THROW(StructuredExceptionTranslator::throwTyped(nullptr, &fault), FloatingPointException);
}

TEST(FloatControl, NamesTheBitsOfAWord) {
    // Three of the names belong to fields that are zero in this word: denormals, infinity and
    // rounding.
    EXPECT_EQ(FloatControl::describe(_EM_INVALID | _PC_53),
              u" _DN_SAVE | _EM_INVALID | _IC_PROJECTIVE | _RC_NEAR | _PC_53");
    // _RC_UP and _RC_DOWN are not named although their bits are set, and precision zero reads as
    // _PC_64.
    EXPECT_EQ(FloatControl::describe(_RC_CHOP), u" _DN_SAVE | _IC_PROJECTIVE | _RC_CHOP | _PC_64");
}
