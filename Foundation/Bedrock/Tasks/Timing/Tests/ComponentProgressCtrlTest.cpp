/*
 * Tests a progress control that works alone with its own range and position, or as the parent of
 * proxies that components drive. A proxy takes its starting range and position from a bar, and the
 * parent sums up its proxies into one share of the whole. The bar below ignores what is set on it,
 * so changed results show what the proxies themselves remember.
 */
#include "Bedrock/Tasks/Timing/ComponentProgressCtrl.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

// Stands in for the application's progress bar.
class ProgressBar final : public AProgressCtrl {
public:
    ProgressBar(int lower, int upper, int position) : m_lower(lower), m_upper(upper), m_position(position) {}
    void SetRange(int, int) override {}
    void GetRange(int& lower, int& upper) override { lower = m_lower, upper = m_upper; }
    int GetPos() override { return m_position; }
    int SetPos(int, bool*) override { return 0; }
    int OffsetPos(int, bool*) override { return 0; }
    bool userCancelled() override { return isCancelled; }
    bool hasUserAlreadyCancelled() const override { return isCancelled; }

    std::atomic<bool> isCancelled = false;

private:
    int m_lower, m_upper, m_position;
};

TEST(ComponentProgressCtrl, KeepsARangeThatIsNeverEmpty) {
    ComponentProgressCtrl control;
    int lower, upper;
    control.SetRange(5, 5);
    control.GetRange(lower, upper);
    EXPECT_EQ(lower, 5);
    EXPECT_EQ(upper, 6);
    bool isCancelled = true;
    // Setters return the position before the call, first -1 and then 10. The position may lie
    // outside the range, and the flag is overwritten with false.
    EXPECT_EQ(control.SetPos(10, &isCancelled), -1);
    EXPECT_EQ(control.OffsetPos(2), 10);
    EXPECT_EQ(control.GetPos(), 12);
    EXPECT_FALSE(isCancelled);
}

TEST(ComponentProgressCtrl, SumsUpItsProxies) {
    const ComponentProgressCtrl parent;
    EXPECT_EQ(parent.computeComponentProgress(), 0);
    ProgressBar empty(7, 7, 7), half(0, 100, 50), begun(0, 300, 0);
    const ComponentProgressCtrl lone;
    lone.createProxyFor(&empty);
    EXPECT_EQ(lone.computeComponentProgress(), 0);
    AProgressCtrl* const child = parent.createProxyFor(&half);
    parent.createProxyFor(&begun);
    // Positions and ranges are added up before dividing: (50 + 0) / (100 + 300) = 0.125, where the
    // mean of the two shares would be 0.25. After SetPos(90) it is 90 / 400.
    EXPECT_EQ(parent.computeComponentProgress(), 0.125);
    child->SetPos(90);
    EXPECT_EQ(parent.computeComponentProgress(), 0.225);

    bool isCancelled = false;
    half.isCancelled = true;
    child->SetPos(91, &isCancelled);
    EXPECT_TRUE(isCancelled);
    EXPECT_FALSE(parent.hasUserAlreadyCancelled());

    const ReportRecorder reports;
    EXPECT_THROW(parent.createProxyFor(nullptr), DbgCrashException);
}

TEST(ComponentProgressCtrl, IsAskedWhileComponentsJoinAndReport) {
    const ComponentProgressCtrl parent;
    ProgressBar bar(0, 1000, 0);
    {
        std::vector<std::jthread> components;
        for (int i = 0; i < 8; ++i)
            components.emplace_back([&] {
                AProgressCtrl* const proxy = parent.createProxyFor(&bar);
                // OffsetPos returns the old position, so the loop ends once 999 has become 1000.
                while (proxy->OffsetPos(1) < 999) {}
            });
        while (parent.computeComponentProgress() < 1) std::this_thread::yield();
    }
    EXPECT_EQ(parent.computeComponentProgress(), 1);
}

} // namespace
