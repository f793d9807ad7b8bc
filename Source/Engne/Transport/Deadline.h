#pragma once

#include <chrono>

// The end of a wait. Made of 0 milliseconds it never comes.
class Deadline {
public:
    explicit Deadline(int milliseconds)
        : moment(milliseconds > 0 ? Clock::now() + std::chrono::milliseconds(milliseconds) : never)
    {
    }

    bool comes() const { return moment != never; }
    int remaining() const    // milliseconds as poll takes them: 0 when the time is up, -1 for ever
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
