#pragma once

#include "CoreSmph.h"

#include <mutex>

// The function that a program without a panel of its own gave, to hear of program changes. Descriptor and
// instances share the record, so that it can be emptied before the receiver goes, whoever is still alive.
class HostNotification {
public:
    enum Code : short {
        loadBegins,
        batchEnded,
        engineStarted,
        firstButton,    // two extra buttons of the panel
        secondButton,
        displayMade,
        programPageShows
    };
    using Function = bool (*)(void* context, short code);

    HostNotification(Function function, void* context) : function(function), context(context) {}

    void operator()(short code)
    {
        std::lock_guard hold(lock);
        if (function)
            function(context, code);
    }
    void detach()    // afterwards nobody is called any more
    {
        std::lock_guard hold(lock);
        function = nullptr;
    }
    bool attached()
    {
        std::lock_guard hold(lock);
        return function;
    }

private:
    CoreSmph lock;
    Function function;
    void* context;
};
