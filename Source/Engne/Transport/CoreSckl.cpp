#include "CoreSckl.h"

#include "Addresses.h"

#include <ifaddrs.h>
#include <memory>
#include <mutex>
#include <net/if.h>
#include <netdb.h>
#include <utility>

namespace {

CoreAnsx dotted(const sockaddr* address)
{
    return dotted(*reinterpret_cast<const sockaddr_in*>(address));
}

CoreAnsx ownAddress()
{
    ifaddrs* first = nullptr;
    if (::getifaddrs(&first) != 0)
        return {};
    const std::unique_ptr<ifaddrs, decltype(&::freeifaddrs)> interfaces(first, ::freeifaddrs);

    CoreAnsx loopback;
    for (const ifaddrs* each = first; each; each = each->ifa_next) {
        if (!each->ifa_addr || each->ifa_addr->sa_family != AF_INET || !(each->ifa_flags & IFF_UP))
            continue;
        if (!(each->ifa_flags & IFF_LOOPBACK))
            return dotted(each->ifa_addr);
        loopback = dotted(each->ifa_addr);
    }
    return loopback;
}

}

CoreAnsx CoreSckl::gethi(const CoreAnsx& name)
{
    if (name == "0")
        return ownAddress();

    addrinfo wanted = {};
    wanted.ai_family = AF_INET;
    addrinfo* first = nullptr;
    if (::getaddrinfo(name.c_str(), nullptr, &wanted, &first) != 0)
        return {};
    const std::unique_ptr<addrinfo, decltype(&::freeaddrinfo)> found(first, ::freeaddrinfo);
    return dotted(found->ai_addr);
}

bool CoreSckl::setbc()
{
    const auto socket = held();
    const int on = 1;
    return socket && ::setsockopt(socket->number, SOL_SOCKET, SO_BROADCAST, &on, sizeof on) == 0 &&
           ::setsockopt(socket->number, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on) == 0;
}

void CoreSckl::close()
{
    CoreSptr<Descriptor> closed;
    {
        std::lock_guard hold(lock);
        closed = std::exchange(descriptor, nullptr);
    }
    if (closed)
        closed->wake();
}

bool CoreSckl::ready() const
{
    return held() != nullptr;
}

int CoreSckl::port() const
{
    const auto socket = held();
    sockaddr_in address = {};
    socklen_t length = sizeof address;
    if (!socket || ::getsockname(socket->number, generic(address), &length) != 0)
        return 0;
    return address.sin_family == AF_INET ? ntohs(address.sin_port) : 0;
}

void CoreSckl::take(int number)
{
    auto taken = number < 0 ? nullptr : std::make_shared<Descriptor>(number);
    std::lock_guard hold(lock);
    descriptor = std::move(taken);
}

CoreSptr<Descriptor> CoreSckl::held() const
{
    std::lock_guard hold(lock);
    return descriptor;
}
