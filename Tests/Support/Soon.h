#pragma once

#include <chrono>
#include <thread>

// Waits until the condition holds. Returns false if the time limit ends first. `pause` is the time between
// two looks at the condition.
template <class Condition>
bool soon(Condition isSo, std::chrono::seconds limit = std::chrono::seconds(30),
          std::chrono::milliseconds pause = std::chrono::milliseconds(5))
{
    for (auto end = std::chrono::steady_clock::now() + limit; std::chrono::steady_clock::now() < end;) {
        if (isSo())
            return true;
        std::this_thread::sleep_for(pause);
    }
    return false;
}

// Waits until an effect has done what it does by itself after a change, such as telling its host of moved
// controls, or keeping the state of its engine on a server. For that, it makes rounds in the background. In
// every 20th round it asks its host for the sample rate. These questions are counted, as a fixed time could
// be too short on a busy machine.
template <class Host>
bool worksOn(const Host& host, int questions = 3)
{
    return soon([&, before = host.rateQuestions.load()] { return host.rateQuestions >= before + questions; });
}
