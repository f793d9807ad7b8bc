#pragma once

#include "EngineLink.h"

// A request and its answer. The channel and its messages belong to it until it goes.
class EngineLink::Exchange {
public:
    static constexpr size_t mostLate = 1000;    // answers

    // A block was given up, and no server has answered one since. A host plays its instances one after the
    // other, so the others don't wait as long again.
    static inline std::atomic<bool> silence = false;

    CorePtlc& channel;
    bool renders = false;    // nobody hears it now, and a block that is given up would be missing for good

    Exchange(EngineLink& link, Channel which);
    ~Exchange();

    bool owed() const { return which == blocks && !link.late.empty(); }
    bool asks(short code, const CoreTrsp& body);
    bool hears(CoreTrsp& answer, bool acknowledged = true);
    void confirms(const char* call);    // throws the call when it wasn't acknowledged

private:
    CoreSckt& socket() { return *channel.socket; }
    bool awaits(const CoreTrsp& answer);
    bool awaitsSound(const CoreTrsp& answer);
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
