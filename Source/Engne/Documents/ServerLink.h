#pragma once

#include "CoreAnsx.h"

#include <string>

// A connection to an engine elsewhere, as file trees and code modules see it. Without one, or while it isn't
// linked, all stays local. No operation throws: what fails answers 0 or false.
class ServerLink {
public:
    virtual ~ServerLink() = default;

    virtual bool iscst() const = 0;                                        // is it linked?
    virtual bool getfc(const CoreAnsx& path, std::string& content) = 0;    // a whole file of the server

    // Code modules that run there. An instance is a handle that only the server can read.
    virtual int setsd(const char* image, int size) = 0;    // the new module, or -1
    virtual void release(int module) = 0;
    virtual bool binds(int module, int entry) = 0;
    virtual long newi4(int module) = 0;
    virtual void deli4(int module, long instance) = 0;
    virtual int versn(int module) = 0;
    virtual bool sdilo(int module, long instance, const int (&setup)[4], const char* bytes, int size) = 0;
    virtual bool sdipr(int module, long instance, const float* input, int inputs, float* output,
                       int outputs) = 0;
};
