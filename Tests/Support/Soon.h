#pragma once

#include <chrono>
#include <thread>

// Waits until the condition holds. Returns false if the time limit ends first.
template <class Condition>
bool soon(Condition isSo, std::chrono::seconds limit = std::chrono::seconds(30))
{
    using namespace std::chrono_literals;
    for (auto end = std::chrono::steady_clock::now() + limit; std::chrono::steady_clock::now() < end;) {
        if (isSo())
            return true;
        std::this_thread::sleep_for(5ms);
    }
    return false;
}
