// Raising an event with ten observers, beside ten virtual calls that load an atomic each.
#include "Bedrock/Managers/Events/Events.h"
#include "Bedrock/Managers/Life/ManageManagers.h"

#include <benchmark/benchmark.h>

#include <vector>

namespace {

// Times the delivery of one event to ten observers, by the event's dispatcher and by a bare loop
// over atomic pointers. Both ways end in the same handler, which just counts, so the difference is
// the cost of dispatching.
class Counting : public EventObserver<ConstEventPolicy> {
public:
    AString getObserverName() const override { return "Counting"; }
    void handleEvent(const ConstEvent&) override { ++called; }
    int called = 0;
};

void callTenVirtually(benchmark::State& state) {
    std::vector<Counting> observers(10);
    std::vector<std::atomic<EventObserver<ConstEventPolicy>*>> list(10);
    for (int i = 0; i < 10; ++i) list[i] = &observers[i];
    const UIUpdateEvent event;
    for (auto _ : state)
        for (const auto& observer : list) observer.load()->handleEvent(event);
}
BENCHMARK(callTenVirtually);

void raiseForTenObservers(benchmark::State& state) {
    // The dispatcher is given the observers' addresses, so they have to outlive this call.
    static std::vector<Counting> observers(10);
    // The library may call this function several times. The static runs the registration once, or
    // a second call would make it twenty observers.
    static const bool isReady = [] {
        manageManagers().initAll();
        for (Counting& observer : observers)
            UIUpdateEvent::getDispatcherStatic().registerObserver(ObserverId::generateGenericObserverId(),
                                                                  &observer);
        return true;
    }();
    benchmark::DoNotOptimize(isReady);
    for (auto _ : state) UIUpdateEvent().raise();
}
BENCHMARK(raiseForTenObservers);

} // namespace
