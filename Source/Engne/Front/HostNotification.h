#pragma once

#include "CoreSmph.h"

#include <mutex>

// Notifies a client that has no panel of its own about program changes and other events. The client's
// instances share this object, and can live longer than the client. detach prevents later calls to the
// client.
class HostNotification {
public:
    enum Code : short {
        loadBegins,
        batchEnded,
        engineStarted,
        firstButton,    // the user has pressed the panel's first extra button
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
