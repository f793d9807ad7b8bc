#pragma once

#include "EngineLink.h"

// A request and its answer. The channel and its messages belong to it until it goes.
class EngineLink::Exchange {
public:
    static constexpr size_t mostLate = 1000;    // answers

    CorePtlc& channel;

    Exchange(EngineLink& link, Channel which);
    ~Exchange();

    bool owed() const { return which == blocks && !link.late.empty(); }
    bool asks(short code, const CoreTrsp& body);
    bool hears(CoreTrsp& answer, bool acknowledged = true);
    void confirms(const char* call);    // throws the call when it wasn't acknowledged

private:
    CoreSckt& socket() { return *channel.socket; }
    bool awaits();
    void owe(CoreTrsp& answer);

    EngineLink& link;
    const Channel which;
    const std::lock_guard<CoreSmph> hold;
};

// File trees and modules take a failure for an answer.
template <class Work>
auto attempt(Work work, decltype(work()) failed)
{
    try {
        return work();
    } catch (const CoreAnsx&) {
        return failed;
    }
}
