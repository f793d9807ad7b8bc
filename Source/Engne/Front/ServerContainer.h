#pragma once

#include "CoreAnsx.h"
#include "CoreSptr.h"

#include <functional>

class CoreDdst;
struct AEffect;

// How an instance opens.
struct InstanceFlags {
    bool localOnly = false;           // whether the instance opens without linking its engine to a server
    bool served = false;              // whether the instance runs in a server, for a client
    bool hiddenMaster = false;        // whether the instance belongs to the server itself, not to a client
    bool alternateControl = false;    // whether the client uses the server's mixing console
    bool startsWhenAsked = false;     // whether the controller waits until the client starts it
};

// An instance of the plug-in that a server runs for a client.
class ServedInstance {
public:
    virtual ~ServedInstance() = default;

    virtual CoreSptr<CoreDdst> engine() = 0;    // returns null if the instance is closed
    virtual AEffect* effect() = 0;
    virtual bool opened() = 0;
};

// A server: listens for clients, and holds their instances, which are numbered.
class ServerContainer {
public:
    // Creates an instance from a setup file. `setup` is the full path of that file.
    using MakeInstance = std::function<CoreSptr<ServedInstance>(const CoreAnsx& setup, const InstanceFlags&)>;

    virtual ~ServerContainer() = default;    // implementations end all connections

    virtual void addrf(int number) = 0;    // adds a reference to an instance
    virtual void subrf(int number) = 0;    // removes a reference; an instance without references ends
    virtual CoreSptr<ServedInstance> getnb(int number) = 0;    // returns the instance, or null
};
