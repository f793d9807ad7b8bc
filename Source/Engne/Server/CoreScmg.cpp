#include "CoreScmg.h"

#include "CoreLog_.h"

#include <mutex>

namespace {

bool isTrue(int result)
{
    return (result & 0xff) != 0;
}

}

int CoreScmg::sdset(std::string_view image)
{
    if (!manager->keys.verified(image)) {
        CoreLog_::loger("A code module was refused: no key here has signed it", 1);
        return -1;
    }
    const auto code = std::make_shared<CoreDlls>(image.data(), static_cast<int>(image.size()), manager);
    std::lock_guard hold(modulesLock);
    modules[nextModule] = code;
    return nextModule++;
}

bool CoreScmg::sdust(int number)
{
    CoreSptr<CoreDlls> last;    // destroyed after the lock is released
    std::lock_guard hold(modulesLock);
    const auto found = modules.find(number);
    if (found == modules.end())
        return false;
    last = std::move(found->second);
    modules.erase(found);
    std::erase_if(instances, [number](const auto& entry) { return entry.second.module == number; });
    return true;
}

CoreSptr<CoreDlls> CoreScmg::module(int number)
{
    std::lock_guard hold(modulesLock);
    const auto found = modules.find(number);
    return found == modules.end() ? nullptr : found->second;
}

long CoreScmg::handleOf(int module, long instance)
{
    std::lock_guard hold(modulesLock);
    const auto found = instances.find(instance);
    return found == instances.end() || found->second.module != module ? 0 : found->second.handle;
}

bool CoreScmg::sdcnn(int number, int entry)
{
    const auto code = module(number);
    return code && entry >= CoreDlls::newInstance && entry <= CoreDlls::predict && code->getpd(entry);
}

int CoreScmg::sdivs(int number)
{
    const auto code = module(number);
    return code ? code->versn() : 0;
}

long CoreScmg::sdin4(int number)
{
    const auto code = module(number);
    const long handle = code ? code->newi4() : 0;
    if (handle == 0)
        return 0;
    std::lock_guard hold(modulesLock);
    instances[nextInstance] = {number, handle};
    return nextInstance++;
}

void CoreScmg::sdid4(int number, long instance)
{
    const auto code = module(number);
    const long handle = handleOf(number, instance);
    if (!code || handle == 0)
        return;
    {
        std::lock_guard hold(modulesLock);
        if (instances.erase(instance) == 0)
            return;    // another client has just deleted the instance
    }
    code->deli4(handle);
}

bool CoreScmg::sdil4(int number, long instance, const int (&setup)[4], std::string_view bytes)
{
    const auto code = module(number);
    const long handle = handleOf(number, instance);
    return code && handle != 0 &&
           isTrue(code->loai4(handle, setup, bytes.data(), static_cast<int>(bytes.size())));
}

bool CoreScmg::sdip4(int number, long instance, const float* input, int inputs, float* output, int outputs)
{
    const auto code = module(number);
    const long handle = handleOf(number, instance);
    return code && handle != 0 && isTrue(code->prdi4(handle, input, inputs, output, outputs));
}
