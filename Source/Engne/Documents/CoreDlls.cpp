#include "CoreDlls.h"

#include <mutex>

namespace {

const char* nameOf(int entry)
{
    switch (entry) {
    case CoreDlls::newInstance:
        return "newi4";
    case CoreDlls::deleteInstance:
        return "deli4";
    case CoreDlls::version:
        return "versn";
    case CoreDlls::loadModel:
        return "load_";
    case CoreDlls::predict:
        return "prdct";
    default:
        return nullptr;
    }
}

}

CoreDlls::CoreDlls(const char* bytes, int size, const CoreSptr<CoreDlmg>& manager)
    : image(bytes, size), link(manager ? manager->link : nullptr)
{
    if (link)
        remote = link->setsd(bytes, size);
    else
        local = std::make_unique<CoreDll_>(image);
}

CoreDlls::~CoreDlls()
{
    if (remote >= 0)
        link->release(remote);
}

bool CoreDlls::getpd(int entry)
{
    if (!nameOf(entry))
        return false;
    std::lock_guard hold(lock);
    addresses[entry] = nullptr;
    if (remote >= 0 && link->binds(remote, entry))
        return true;
    if (!local)
        local = std::make_unique<CoreDll_>(image);
    addresses[entry] = local->getpa(nameOf(entry));
    return addresses[entry] != nullptr;
}

void* CoreDlls::getps(int entry) const
{
    return nameOf(entry) ? addresses[entry] : nullptr;
}

long CoreDlls::newi4()
{
    std::lock_guard hold(lock);
    if (isRemote(newInstance))
        return link->newi4(remote);
    const auto call = entryAs<void*()>(newInstance);
    return call ? reinterpret_cast<long>(call()) : 0;
}

void CoreDlls::deli4(long instance)
{
    std::lock_guard hold(lock);
    if (isRemote(deleteInstance))
        link->deli4(remote, instance);
    else if (const auto call = entryAs<void(void*)>(deleteInstance))
        call(reinterpret_cast<void*>(instance));
}

int CoreDlls::versn()
{
    std::lock_guard hold(lock);
    if (isRemote(version))
        return link->versn(remote);
    const auto call = entryAs<int()>(version);
    return call ? call() : 0;
}

int CoreDlls::loai4(long instance, const int (&setup)[4], const char* bytes, int size)
{
    std::lock_guard hold(lock);
    if (isRemote(loadModel))
        return link->sdilo(remote, instance, setup, bytes, size);
    const auto call = entryAs<int(void*, int, int, int, int, const char*, int)>(loadModel);
    return call ? call(reinterpret_cast<void*>(instance), setup[0], setup[1], setup[2], setup[3], bytes, size)
                : 0;
}

int CoreDlls::prdi4(long instance, const float* input, int inputs, float* output, int outputs)
{
    std::lock_guard hold(lock);
    if (isRemote(predict))
        return link->sdipr(remote, instance, input, inputs, output, outputs);
    const auto call = entryAs<int(void*, const float*, int, float*, int)>(predict);
    return call ? call(reinterpret_cast<void*>(instance), input, inputs, output, outputs) : 0;
}
