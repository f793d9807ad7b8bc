#pragma once

#include "CoreDdst.h"
#include "EngineRig.h"
#include "Soon.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

// The programs of Gains, and one more that loads until `Loading` ends: its response is a pipe.
struct Delayed : Gains {
    explicit Delayed(const std::string& content = "")
    {
        program(name, content + section(1, "Slow.wav"));
        mkfifo(pipe().c_str(), 0600);
    }
    std::string pipe() const { return folder / "Vectors/Slow.wav"; }
    void hurry() const    // lets the program load at once from then on
    {
        std::filesystem::remove(pipe());
        wave("Slow.wav", {1});
    }

    static constexpr const char* name = "Slow";
    static constexpr int slot = 4;
};

// Carries out `load` on a thread, as `load` waits for the slow program. The constructor returns when this
// program has begun to load, and the destructor lets it finish.
class Loading {
public:
    Loading(const Delayed& data, CoreDdst& engine, const std::function<void()>& load)
        : data(data), work([this, load] {
              load();
              ended = true;
          })
    {
        soon([&] { return ended || engine.getbl(Property::programArrival) < 0; });
    }
    ~Loading()
    {
        while (!ended) {
            if (const int writer = ::open(data.pipe().c_str(), O_WRONLY | O_NONBLOCK); writer >= 0)
                ::close(writer);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    bool goesOn() const { return !ended; }

private:
    const Delayed& data;
    std::atomic<bool> ended = false;
    std::jthread work;
};
