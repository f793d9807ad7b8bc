#include "CoreDlls.h"

#include "CoreLog_.h"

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
    : image(bytes, size), manager(manager ? manager : std::make_shared<CoreDlmg>())
{
    if (this->manager->link && this->manager->link->iscst())
        remote = this->manager->link->setsd(bytes, size);
    else
        linkHere();
}

CoreDlls::~CoreDlls()
{
    if (remote >= 0)
        manager->link->release(remote);
}

void CoreDlls::linkHere()
{
    const auto code = manager->keys.verified(image);
    if (!code)
        CoreLog_::loger("Code module refused: no key of MODULEKEYS fits its signature", 1);
    local = std::make_unique<CoreDll_>(code.value_or(""));
}

bool CoreDlls::getpd(int entry)
{
    if (!nameOf(entry))
        return false;
    std::lock_guard hold(lock);
    if (remote >= 0 && manager->link->binds(remote, entry))
        return true;
    if (!local)
        linkHere();
    return addresses[entry] = local->getpa(nameOf(entry));
}

void* CoreDlls::getps(int entry) const
{
    return nameOf(entry) ? addresses[entry].load() : nullptr;
}

long CoreDlls::newi4()
{
    if (isRemote(newInstance)) {
        std::lock_guard hold(lock);
        return manager->link->newi4(remote);
    }
    const auto call = entryAs<void*()>(newInstance);
    return call ? reinterpret_cast<long>(call()) : 0;
}

void CoreDlls::deli4(long instance)
{
    if (isRemote(deleteInstance)) {
        std::lock_guard hold(lock);
        manager->link->deli4(remote, instance);
    } else if (const auto call = entryAs<void(void*)>(deleteInstance)) {
        call(reinterpret_cast<void*>(instance));
    }
}

int CoreDlls::versn()
{
    if (isRemote(version)) {
        std::lock_guard hold(lock);
        return manager->link->versn(remote);
    }
    const auto call = entryAs<int()>(version);
    return call ? call() : 0;
}

int CoreDlls::loai4(long instance, const int (&setup)[4], const char* bytes, int size)
{
    if (isRemote(loadModel)) {
        std::lock_guard hold(lock);
        return manager->link->sdilo(remote, instance, setup, bytes, size);
    }
    const auto call = entryAs<int(void*, int, int, int, int, const char*, int)>(loadModel);
    return call ? call(reinterpret_cast<void*>(instance), setup[0], setup[1], setup[2], setup[3], bytes, size)
                : 0;
}

int CoreDlls::prdi4(long instance, const float* input, int inputs, float* output, int outputs)
{
    if (isRemote(predict)) {
        std::lock_guard hold(lock);
        return manager->link->sdipr(remote, instance, input, inputs, output, outputs);
    }
    const auto call = entryAs<int(void*, const float*, int, float*, int)>(predict);
    return call ? call(reinterpret_cast<void*>(instance), input, inputs, output, outputs) : 0;
}
