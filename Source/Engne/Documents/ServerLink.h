#pragma once

#include "CoreAnsx.h"

#include <string>

// A connection to an engine on a server, which provides files and runs code modules. Without a connection,
// local files are read and modules run in this process. Operations don't throw. On failure, setsd returns -1,
// and the others 0 or false.
class ServerLink {
public:
    virtual ~ServerLink() = default;

    virtual bool iscst() const = 0;                                        // returns whether it is connected
    virtual bool getfc(const CoreAnsx& path, std::string& content) = 0;    // reads a whole file of the server

    // Code modules on the server. `instance` is a handle from newi4, which only the server can use.
    virtual int setsd(const char* image, int size) = 0;    // sends a module; returns its number
    virtual void release(int module) = 0;
    virtual bool binds(int module, int entry) = 0;    // makes an entry callable; returns whether it exists
    virtual long newi4(int module) = 0;
    virtual void deli4(int module, long instance) = 0;
    virtual int versn(int module) = 0;
    // sdilo loads a model into an instance, and sdipr runs that model.
    virtual bool sdilo(int module, long instance, const int (&setup)[4], const char* bytes, int size) = 0;
    virtual bool sdipr(int module, long instance, const float* input, int inputs, float* output,
                       int outputs) = 0;
};
