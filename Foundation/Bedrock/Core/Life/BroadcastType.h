// One-to-many notifications. The sender constructs a broadcast on its stack and calls `broadcast()`. Every
// manager that registered a member function with `addReceiver` is called on the sender's thread, in order of
// registration.
//
//     class BroadcastModelSaved final : public Broadcast<BroadcastModelSaved> {
//     public:
//         static constexpr char s_name[] = "BroadcastModelSaved";
//     };
//
//     // In the manager's establishPrecursors(). The receiver returns 1 if it acted on the broadcast.
//     BroadcastType::addReceiver<&ManageBackups::processBroadcastModelSaved>();
//
//     BroadcastModelSaved().broadcast();
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Text/AString.h"

class Manage;

class BroadcastType {
public:
    enum LoggingOption { LogIfVerbose = 0, NeverLog = 1, AlwaysLog = 2 };
    using Callee = unsigned (*)(BroadcastType&);

    explicit BroadcastType(LoggingOption option = LogIfVerbose) { setLoggingOption(option); }

    virtual void doTransmissions() = 0;
    virtual const char* getBroadcastTypeName() const { return nullptr; }
    virtual AString formatBroadcastTypeData() const { return {}; }
    virtual bool reverseIteration() const { return false; } // the newest receiver first
    virtual ~BroadcastType() = default;
    virtual void doPreBroadcast() {}
    virtual void doPostBroadcast() {}

    void setLoggingOption(LoggingOption option);
    bool shouldLog() const { return m_shouldLog; }

    void broadcast();
    // Whether a receiver acted on the last broadcast.
    bool hasBeenAccepted() const { return m_accepted; }

    // What a receiver returns: notes that the manager acted on the broadcast when `result` is 1.
    unsigned accepted(Manage* manager, unsigned result);
    void logAcceptance(Manage* manager);

    // Names that differ only in case share one list, which stays at its address.
    static Arr<Callee>& getCallees(const AString& name);
    // The callee's module stays loaded. Several threads may add at once, but not while the broadcast is sent
    // on another one.
    static void addCallee(const AString& name, Callee callee);
    // Adds a manager's member function, unless it has been added before.
    template <auto process> static void addReceiver() {
        addReceiverOnce(nameOf(process), &receive<process>, ProcessSlot::of<Receiver<process>>());
    }

    class Transmitter {
    public:
        Transmitter(BroadcastType& broadcast, const Arr<Callee>& callees)
            : m_broadcast(broadcast), m_callees(callees) {}
        void transmitForward();
        void transmitReverse();
        void transmitDirectional(bool reverse) { reverse ? transmitReverse() : transmitForward(); }

    private:
        BroadcastType& m_broadcast;
        const Arr<Callee>& m_callees;
    };

private:
    template <auto process> struct Receiver {}; // its slot identifies `process` in all modules
    template <class M, class B> static const char* nameOf(unsigned (M::*)(B&)) { return B::s_name; }
    static void addReceiverOnce(const char* name, Callee callee, const ProcessSlot& identity);
    template <auto process> static unsigned receive(BroadcastType& broadcast) {
        return receive(process, broadcast);
    }
    template <class M, class B>
    static unsigned receive(unsigned (M::*process)(B&), BroadcastType& broadcast) {
        B* const expected = dynamic_cast<B*>(&broadcast);
        if (!expected) return 0; // it belongs to another add-in, whose class has the same bare name
        M& manager = M::singleton();
        return broadcast.accepted(&manager, (manager.*process)(*expected));
    }

    bool m_shouldLog;
    bool m_accepted = false;
};

// Sends the broadcast. Returns whether a receiver acted on it.
bool sendBroadcast(BroadcastType& broadcast);

// The base of every broadcast class B, which provides its name as `s_name`.
template <class B> class Broadcast : public BroadcastType {
public:
    using BroadcastType::BroadcastType;
    const char* getBroadcastTypeName() const override { return B::s_name; }
    void doTransmissions() override {
        Transmitter(*this, sharedInstance<Callees>().list).transmitDirectional(reverseIteration());
    }

private:
    struct Callees {
        Arr<Callee>& list = getCallees(B::s_name);
    };
};
