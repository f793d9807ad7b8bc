#pragma once

#include "CoreSmph.h"

#include <mutex>

// Tells a client that has no panel of its own about program changes and other events. The client's descriptor
// and all instances share this object, so the client can be detached while instances still live.
class HostNotification {
public:
    enum Code : short {
        loadBegins,
        batchEnded,
        engineStarted,
        firstButton,    // firstButton and secondButton are extra buttons of the panel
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
    void detach()    // after detach has returned, the function isn't called any more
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
