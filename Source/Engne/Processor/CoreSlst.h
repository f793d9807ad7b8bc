#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <mutex>
#include <set>
#include <vector>

// A sorted list of different texts. Any thread may use it.
class CoreSlst {
public:
    void set__(const CoreAnsx& text)    // "0" is none
    {
        std::lock_guard hold(lock);
        if (text != "0")
            texts.insert(text);
    }
    void unset(const CoreAnsx& text)
    {
        std::lock_guard hold(lock);
        texts.erase(text);
    }
    std::vector<CoreAnsx> all__() const    // as they are now
    {
        std::lock_guard hold(lock);
        return {texts.begin(), texts.end()};
    }

private:
    mutable CoreSmph lock;
    std::set<CoreAnsx> texts;
};
