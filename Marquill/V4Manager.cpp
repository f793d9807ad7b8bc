#include "V4Manager.h"

#include <stdexcept>

namespace {

constexpr int rate = 44100;
constexpr int blockSize = 1024;

intptr_t audioMaster(AEffect*, int32_t call, int32_t, intptr_t, void*, float)
{
    return call == HostCall::version ? 2400 : 0;
}

bool V4CallBack(void*, short)
{
    return true;
}

}

V4Manager::V4Manager(std::shared_ptr<PluginBundle> given, const std::string& folder, const char* setupName)
    : bundle(std::move(given)), effect(bundle->create(audioMaster))
{
    if (!effect)
        throw std::runtime_error("the engine makes no instance");
    dispatch(EffectCall::setSampleRate, 0, 0, nullptr, rate);
    dispatch(EffectCall::setBlockSize, 0, blockSize);
    dispatch(EffectCall::open);
    bundle->calls.newv4(&handle, folder.c_str(), setupName, rate, V4CallBack, nullptr);
}

V4Manager::~V4Manager()
{
    bundle->calls.delte(handle);
    dispatch(EffectCall::close);
}

void V4Manager::dispatch(int call, int index, intptr_t value, void* pointer, float number)
{
    effect->dispatcher(effect, call, index, value, pointer, number);
}

std::string V4Manager::text(Property::Text id) const
{
    char text[1024] = "";
    bundle->calls.getbs(handle, text, id, 0, 0);
    return text;
}

int V4Manager::whole(Property::Whole id) const
{
    int value = 0;
    bundle->calls.getbi(handle, &value, id, 0, 0);
    return value;
}

void V4Manager::connect(const std::string& address, int port)
{
    bundle->calls.setbs(handle, address.c_str(), Property::linkToServer, port, 0);
}
