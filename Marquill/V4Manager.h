#pragma once

#include "PluginBundle.h"
#include "Properties.h"

#include <memory>
#include <string>

// One instance of the engine, created as a host creates it, and then controlled through its handle.
class V4Manager {
public:
    // `folder` is the setup's folder, and ends with a separator. Throws a std::runtime_error if the bundle
    // can't create an instance.
    V4Manager(std::shared_ptr<PluginBundle> bundle, const std::string& folder, const char* setupName);
    ~V4Manager();
    V4Manager(const V4Manager&) = delete;
    V4Manager& operator=(const V4Manager&) = delete;

    void becomeMaster() { request(2); }    // opens the engine that `text`, `whole` and `connect` use
    void becomeServer() { request(1); }

    std::string text(Property::Text id) const;
    int whole(Property::Whole id) const;
    void connect(const std::string& address, int port);    // links the engine to a server

private:
    void request(int which) { dispatch(EffectCall::vendorSpecific, which, 0, handle); }
    void dispatch(int call, int index = 0, intptr_t value = 0, void* pointer = nullptr, float number = 0);

    const std::shared_ptr<PluginBundle> bundle;
    AEffect* effect;
    void* handle = nullptr;
};
