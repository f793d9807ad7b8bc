#include "CoreVars.h"

#include "CoreButl.h"

#include <mutex>

void CoreVars::addit(const CoreAnsx& name, const CoreAnsx& value)
{
    std::lock_guard hold(lock);
    values[CoreButl::getky(name)] = value;
}

CoreAnsx CoreVars::getit(const CoreAnsx& name) const
{
    std::lock_guard hold(lock);
    const auto found = values.find(CoreButl::getky(name));
    if (found == values.end())
        return {};
    return found->second == CoreButl::sCnull ? "0" : found->second;
}

void CoreVars::free_()
{
    std::lock_guard hold(lock);
    values.clear();
}
