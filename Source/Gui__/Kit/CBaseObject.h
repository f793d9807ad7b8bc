#pragma once

#include <atomic>
#include <string_view>

// What pictures and views share: a count of users, 1 at first. The last `forget` deletes the object.
// An owner that holds one in a smart pointer never forgets it, but lets the pointer delete it.
class CBaseObject {
public:
    CBaseObject() = default;
    CBaseObject(const CBaseObject&) {}    // a copy is counted by itself
    CBaseObject& operator=(const CBaseObject&) = delete;
    virtual ~CBaseObject() = default;

    void remember() { ++users; }
    void forget()
    {
        if (--users == 0)
            delete this;
    }

    virtual bool isTypeOf(std::string_view name) const { return name == "CBaseObject"; }
    virtual CBaseObject* newCopy() const { return nullptr; }    // the caller's; none where it makes no sense

private:
    std::atomic<int> users = 1;
};
