#pragma once

#include "EngineLink.h"

// A request and its answer on one channel of a link. The channel stays locked until the Exchange is
// destroyed.
class EngineLink::Exchange {
public:
    static constexpr size_t mostLate = 1000;    // with so many late answers, control changes and notes fail

    // True from a late answer until a server answers again. During this time, live blocks wait only 10 ms for
    // their answers, as the waits of all instances in a host add up.
    static inline std::atomic<bool> silence = false;

    CorePtlc& channel;
    bool renders = false;    // whether the host renders; then blocks wait until the server answers or is lost

    Exchange(EngineLink& link, Channel which);
    ~Exchange();

    bool hasLateAnswers() const { return which == blocks && !link.late.empty(); }
    bool asks(short code, const CoreTrsp& body);    // sends a request; false if that failed
    // Receives an answer, and returns false if it is late or missing. `acknowledged`: whether an
    // acknowledgement follows the answer.
    bool hears(CoreTrsp& answer, bool acknowledged = true);
    // Waits for the acknowledgement, or adds it to the late answers. Throws the text `call` if the request
    // failed.
    void awaitsAcknowledgement(const char* call);

private:
    CoreSckt& socket() { return *channel.socket; }
    bool awaits(const CoreTrsp& answer);
    bool awaitsSound(const CoreTrsp& answer);
    void addToLate(CoreTrsp& answer);

    EngineLink& link;
    const Channel which;
    const std::lock_guard<CoreSmph> hold;
};

// Returns the result of `work`, or `failed` if `work` throws: operations of ServerLink must not throw.
template <class Work>
auto attempt(Work work, decltype(work()) failed)
{
    try {
        return work();
    } catch (const CoreAnsx&) {
        return failed;
    }
}
