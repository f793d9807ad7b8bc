#pragma once

#include "PluginBundle.h"
#include "Properties.h"

#include <memory>
#include <string>

// One instance of the engine, made as a host makes it and then driven by its handle.
class V4Manager {
public:
    // The setup's folder ends with a separator. Throws a std::runtime_error when there is no such engine.
    V4Manager(std::shared_ptr<PluginBundle> bundle, const std::string& folder, const char* setupName);
    ~V4Manager();
    V4Manager(const V4Manager&) = delete;
    V4Manager& operator=(const V4Manager&) = delete;

    void becomeMaster() { request(2); }    // its engine is the one that the calls below reach
    void becomeServer() { request(1); }

    std::string text(Property::Text id) const;
    int whole(Property::Whole id) const;
    void connect(const std::string& address, int port);

private:
    void request(int which) { dispatch(EffectCall::vendorSpecific, which, 0, handle); }
    void dispatch(int call, int index = 0, intptr_t value = 0, void* pointer = nullptr, float number = 0);

    const std::shared_ptr<PluginBundle> bundle;
    AEffect* effect;
    void* handle = nullptr;
};
