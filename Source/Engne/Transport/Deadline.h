#pragma once

#include <chrono>

// The time at which a wait ends. With 0 milliseconds, the wait has no time limit.
class Deadline {
public:
    explicit Deadline(int milliseconds)
        : moment(milliseconds > 0 ? Clock::now() + std::chrono::milliseconds(milliseconds) : never)
    {
    }

    bool comes() const { return moment != never; }
    int remaining() const    // returns the timeout for poll in milliseconds; -1 for no time limit
    {
        if (!comes())
            return -1;
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(moment - Clock::now()).count();
        return left > 0 ? static_cast<int>(left) : 0;
    }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr Clock::time_point never = Clock::time_point::max();

    Clock::time_point moment;
};
