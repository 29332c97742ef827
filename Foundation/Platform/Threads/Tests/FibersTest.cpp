/*
 * Checks that a fiber and its maker take turns, that each keeps its own exceptions and fault
 * scopes, and that an unfinished fiber can be deleted. The tests drive a Work: run() enters its
 * fiber, and pause(), or the end of the body, goes back to the maker.
 */
#include "Platform/Threads/Fibers.h"

#include "Platform/Faults/Faults.h"
#include "Platform/Threads/Tests/BeginThread.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

namespace {

// A fiber that runs a callable and then lets its maker go on.
class Work {
public:
    // The fiber keeps the address of this object, so a Work must stay where it was made.
    explicit Work(std::function<void(Work&)> body)
        : m_body(std::move(body)), m_fiber(CreateFiber(
                                       [](void* work) {
                                           static_cast<Work*>(work)->m_body(*static_cast<Work*>(work));
                                           SwitchToFiber(static_cast<Work*>(work)->m_maker);
                                       },
                                       this)) {}
    void run() { SwitchToFiber(m_fiber.get()); }
    void pause() { SwitchToFiber(m_maker); }

private:
    std::function<void(Work&)> m_body;
    // Initialised before the fiber, in the order of declaration: the fiber that constructs a Work
    // is the one that pause() returns to.
    platform::Fiber* const m_maker = GetCurrentFiber();
    platform::OwnedFiber m_fiber;
};

} // namespace

TEST(Fiber, TakesTurnsWithItsMakerOnEveryThread) {
    const auto play = [] {
        std::string order;
        Work work([&](Work& self) {
            for (const char step : {'a', 'b', 'c'}) {
                order += step;
                self.pause();
            }
        });
        // Three runs give a letter each. The fourth resumes behind the last pause and lets the
        // body end, which adds only the dot.
        for (int i = 0; i < 4; ++i) {
            order += '.';
            work.run();
        }
        EXPECT_EQ(order, ".a.b.c.");
        return 0u;
    };
    std::vector<platform::OwnedHandle> threads;
    for (int i = 0; i < 4; ++i) threads.push_back(beginThread(play));
    play();
    for (const auto& thread : threads) WaitForSingleObject(thread.get(), INFINITE);
}

TEST(Fiber, HasExceptionsOfItsOwn) {
    std::string order;
    Work work([&](Work& self) {
        try {
            throw std::runtime_error("inner");
        } catch (const std::exception&) {
            self.pause();
            try {
                // Must find "inner" although the maker is handling "outer" at this moment.
                throw;
            } catch (const std::exception& error) {
                order += error.what();
            }
        }
    });
    work.run();
    EXPECT_EQ(std::current_exception(), nullptr) << "the handler of the fiber is not the caller's";
    try {
        throw std::runtime_error("outer");
    } catch (const std::exception&) {
        work.run();
        try {
            throw;
        } catch (const std::exception& error) {
            order += error.what();
        }
    }
    EXPECT_EQ(order, "innerouter");
}

TEST(Fiber, HasFaultScopesOfItsOwn) {
    // Reads the innermost scope by taking it out and putting it back at once.
    const auto innermost = [] {
        platform::FaultScope* const scope = platform::exchangeFaultScopes(nullptr);
        platform::exchangeFaultScopes(scope);
        return scope;
    };
    const auto ignore = [](void*, EXCEPTION_POINTERS*) {};
    Work work([&](Work& self) {
        EXPECT_EQ(innermost(), nullptr);
        const platform::FaultScope inside(ignore);
        self.pause();
        EXPECT_EQ(innermost(), &inside);
    });
    work.run();
    // Opened while the fiber is paused within its own scope. Neither side may see the scope of the
    // other.
    const platform::FaultScope outside(ignore);
    work.run();
    EXPECT_EQ(innermost(), &outside);
}

TEST(Fiber, MayBeDeletedUnfinished) {
    for (int i = 0; i < 1000; ++i) {
        Work work([&](Work& self) {
            // Never destroyed, as the fiber is deleted in its pause. Up to 14 characters fit into
            // the string object of the common libraries, so no heap memory is lost.
            const std::string left(std::size_t(i % 15), 'x');
            self.pause();
        });
        work.run();
    }
}
