#pragma once

#include "CoreAnsx.h"
#include "CoreSptr.h"

#include <functional>

class CoreDdst;
struct AEffect;

// How an instance opens.
struct InstanceFlags {
    bool localOnly = false;           // its engine never links to a server
    bool served = false;              // it runs in a server for a client
    bool hiddenMaster = false;        // the server's own
    bool alternateControl = false;    // its client has a console
    bool startsWhenAsked = false;     // its controller waits for the client
};

// An instance of the plug-in that a server runs for a client.
class ServedInstance {
public:
    virtual ~ServedInstance() = default;

    virtual CoreSptr<CoreDdst> engine() = 0;    // empty unless it opened
    virtual AEffect* effect() = 0;
    virtual bool opened() = 0;
};

// The server of one engine: it listens, and holds the served instances in numbered slots.
class ServerContainer {
public:
    // Makes an instance from a setup file, with its whole path.
    using MakeInstance = std::function<CoreSptr<ServedInstance>(const CoreAnsx& setup, const InstanceFlags&)>;

    virtual ~ServerContainer() = default;    // ends all connections

    virtual void addrf(int slot) = 0;    // one reference more,
    virtual void subrf(int slot) = 0;    // one less: the last lets the instance go
    virtual CoreSptr<ServedInstance> getnb(int slot) = 0;
};
