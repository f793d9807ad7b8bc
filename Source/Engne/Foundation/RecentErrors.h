#pragma once

#include "CoreAnsx.h"

#include <vector>

// What the log was told to be wrong since the last call, whether it was written there or not; of very much
// only the first. For whoever has to tell a person why something failed.
std::vector<CoreAnsx> recentErrors();

// The first thing that this thread tells the log to be wrong while there is one of these.
class FirstError {
public:
    FirstError();
    ~FirstError();
    FirstError(const FirstError&) = delete;
    FirstError& operator=(const FirstError&) = delete;

    const CoreAnsx& text() const { return first; }
    void hear(const CoreAnsx& error);

private:
    CoreAnsx first;
    FirstError* const outer;
};
