#include "Exchange.h"

EngineLink::Exchange::Exchange(EngineLink& link, Channel which)
    : channel(link.channels[which]), link(link), which(which), hold(channel.lock)
{
    while (hasLateAnswers() && socket().holds(link.late.front()->getsz(), 0) &&
           link.late.front()->recve(socket())) {
        link.late.erase(link.late.begin());
        silence = false;
    }
}

EngineLink::Exchange::~Exchange()
{
    if (!socket().ready())
        link.broken = true;
}

bool EngineLink::Exchange::asks(short code, const CoreTrsp& body)
{
    const bool hasLastWord = code == CorePtlc::writeChunk;
    const bool tooManyAreLate = which == blocks && link.late.size() >= mostLate && !hasLastWord;
    if (!socket().ready() || !link.mayAsk() || tooManyAreLate)
        return false;
    channel.header.setvl(0, code);
    channel.header.send_(socket());
    return body.sendf(socket());
}

bool EngineLink::Exchange::hears(CoreTrsp& answer, bool acknowledged)
{
    if (awaits(answer))
        return answer.recve(socket());
    addToLate(answer);
    if (acknowledged)
        addToLate(channel.acknowledgement);
    return false;
}

void EngineLink::Exchange::awaitsAcknowledgement(const char* call)
{
    if (!hasLateAnswers() && awaits(channel.acknowledgement))
        channel.acknowledgement.getak(socket(), call);
    else if (!socket().ready())
        throw CoreAnsx(call);
    else
        addToLate(channel.acknowledgement);
}

// Waits until an answer begins. Returns false if the link is lost or, on the channel `blocks`, if the answer
// is late (awaitsSound).
bool EngineLink::Exchange::awaits(const CoreTrsp& answer)
{
    if (which == blocks && !link.fixedLimit)
        return awaitsSound(answer);
    while (!socket().awaits())
        if (!socket().ready() || !link.answersStill())
            return false;
    return true;
}

// Waits until the whole answer has arrived, as a network can pause in the middle of it. Returns false if the
// answer is late, or if the link is lost. While the host renders, answers are never late.
bool EngineLink::Exchange::awaitsSound(const CoreTrsp& answer)
{
    constexpr int shortly = 10;
    const int limit = renders ? patience : silence ? shortly : blockPatience;
    while (!socket().holds(answer.getsz(), limit)) {
        if (!socket().ready())    // closed: later blocks fail at once, so `silence` needn't shorten waits
            return false;
        silence = true;
        if (!renders || !link.answersStill())
            return false;
    }
    silence = false;
    return true;
}

void EngineLink::Exchange::addToLate(CoreTrsp& answer)
{
    if (socket().ready())
        link.late.push_back(&answer);
}
