// Where time goes: blocks of code are timed, and the journal reports them. What they time is a function that
// gives one result after the other and goes on where it paused.
#include "Host.h"

#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Tasks/Parallel/FiberFunction.h"
#include "Bedrock/Tasks/Timing/BlockTimerToJournal.h"

#include <cstdio>

namespace {

class Primes final : public FiberFunction {
public:
    int next() {
        advance();
        return m_prime;
    }

private:
    void run() override {
        for (m_prime = 2;; ++m_prime)
            if (isPrime(m_prime)) yield();
    }
    static bool isPrime(int number) {
        for (int factor = 2; factor * factor <= number; ++factor)
            if (number % factor == 0) return false;
        return true;
    }

    int m_prime = 0;
};

} // namespace

void showTiming() {
    const std::filesystem::path path = hostFile("timing.txt");
    ManageLogging::changeActiveLog(
        makeOwner<CStdioFile>(path.u16string().c_str(), CFile::modeCreate | CFile::modeWrite));
    {
        const BlockTimerToJournal whole("Find primes", {.threshold = 0});
        Primes primes;
        for (const int limit : {1'000, 10'000, 100'000}) {
            const BlockTimerToJournal part(AString().format("up to %d", limit), {.threshold = 0});
            while (primes.next() < limit) {}
        }
    }
    ManageLogging::changeActiveLog({});
    std::puts("A search for primes is timed in three steps and as a whole, in seconds.");
    printFile(path);
}
