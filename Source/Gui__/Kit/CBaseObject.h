#pragma once

#include <atomic>
#include <string_view>

// Base of bitmaps and views: a reference count that starts at 1. The last `forget` deletes the object. An
// owner with a smart pointer must not call `forget`, as the pointer deletes the object.
class CBaseObject {
public:
    CBaseObject() = default;
    CBaseObject(const CBaseObject&) {}    // a copy has a reference count of its own
    CBaseObject& operator=(const CBaseObject&) = delete;
    virtual ~CBaseObject() = default;

    void remember() { ++users; }
    void forget()
    {
        if (--users == 0)
            delete this;
    }

    virtual bool isTypeOf(std::string_view name) const { return name == "CBaseObject"; }
    virtual CBaseObject* newCopy() const { return nullptr; }    // returns a copy for the caller, or null

private:
    std::atomic<int> users = 1;
};
